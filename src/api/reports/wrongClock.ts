import type { Statements } from '../../database/database.ts';
import { IDS_PER_DEVICE } from '../../database/rowIds.ts';
import { CLOCK_TOLERANCE_MS, formatLocalDate, formatPrintedDateTime } from '../../domain/dates.ts';
import type { NotificationItem } from '../../domain/reports/reminders.ts';
import { timeZoneOf } from '../frame/localDays.ts';
import type { RouteRequest } from '../frame/request.ts';

/**
 * Returns the time of the last sale at the tills if it is well ahead of this computer's clock. The clock may have gone
 * back: registers find their takings by time, and would then include those of earlier shifts. Sales with ids from
 * phones are ignored, because a phone's clock may be ahead. Without `account`, the sales of all accounts are checked.
 */
export async function lastSaleInFuture(
  statements: Statements,
  now: number,
  account: number | null = null,
): Promise<number | undefined> {
  const [[last] = []] = await statements.all(
    `SELECT max((SELECT created_at FROM orders WHERE orvek_account_id = a.id AND id < ?1 AND created_at > ?2
                 ORDER BY created_at DESC LIMIT 1))
     FROM orvek_accounts a WHERE ?3 IS NULL OR a.id = ?3`,
    [IDS_PER_DEVICE, now + CLOCK_TOLERANCE_MS, account],
  );
  return Number(last) || undefined;
}

/**
 * Reminds people that the clock of the shop's computer seems wrong. A phone can't tell, because it has a clock of its
 * own.
 */
export async function clockReminder(req: RouteRequest, now: Date): Promise<NotificationItem[]> {
  if (req.host.deviceNumber !== 0) return [];
  const last = await lastSaleInFuture(req.sql, now.getTime(), req.orvekAccountId);
  if (!last) return [];
  const written = (time: Date | number) => formatPrintedDateTime(time, timeZoneOf(req));
  return [
    {
      id: 'clock:server',
      type: 'clock',
      severity: 'urgent',
      title: `The clock of the shop's computer says ${written(now)}`,
      detail: `But the last sale was on ${written(last)}. If the clock is wrong, correct it before anyone sells. Otherwise sales may count in the wrong register.`,
      dueDate: formatLocalDate(last),
      link: '/orders',
    },
  ];
}
