import type { Statements } from '../../database/database.ts';
import { IDS_OF_A_DEVICE } from '../../database/rowIds.ts';
import { CLOCK_TOLERANCE_MS, formatLocalDate, formatPrintedTime } from '../../domain/dates.ts';
import type { NotificationItem } from '../../domain/reports/reminders.ts';
import { resolveTz } from '../frame/localDays.ts';
import type { RouteRequest } from '../frame/request.ts';

/**
 * When tills have sold last, if the clock of this computer stands well before that: of the account, or of any. Registers
 * find their takings by time, and with a clock that went back they would count those of others. Sales of phones tell
 * nothing: theirs may be ahead.
 */
export async function lastSaleAhead(
  statements: Statements,
  now: number,
  account: number | null = null,
): Promise<number | undefined> {
  const [[last] = []] = await statements.all(
    `SELECT max((SELECT created_at FROM orders WHERE orvek_account_id = a.id AND id < ?1 AND created_at > ?2
                 ORDER BY created_at DESC LIMIT 1))
     FROM orvek_accounts a WHERE ?3 IS NULL OR a.id = ?3`,
    [IDS_OF_A_DEVICE, now + CLOCK_TOLERANCE_MS, account],
  );
  return Number(last) || undefined;
}

/** Only the shop's computer can tell: a phone has a clock of its own. */
export async function clockReminder(req: RouteRequest, now: Date): Promise<NotificationItem[]> {
  if (req.host.deviceNumber !== 0) return [];
  const last = await lastSaleAhead(req.sql, now.getTime(), req.orvekAccountId);
  if (!last) return [];
  const written = (time: Date | number) => formatPrintedTime(time, resolveTz(req.header('x-orvek-tz')));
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
