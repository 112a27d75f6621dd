import { lastSaleInFuture } from '../api/reports/wrongClock.ts';
import type { Statements } from '../database/database.ts';
import { formatPrintedDateTime } from '../domain/dates.ts';

/**
 * Returns a clock that stays ahead of stored stock changes and counts, even if the computer's clock is set back or is
 * behind after a power cut. What is sold then must still be later than the counts before it. Phones estimate this clock
 * (`ShopClock`).
 */
export async function steadyClock(statements: Statements): Promise<() => number> {
  const [[known] = []] = await statements.all(LAST_TIME);
  let latest = Number(known);
  // While the computer's clock is behind, the time is measured from these two values.
  let [lastRight, measuredAt] = [latest, performance.now()];
  return () => {
    const [now, measured] = [Date.now(), performance.now()];
    const atLeast = lastRight + Math.floor(measured - measuredAt);
    if (now >= atLeast) [lastRight, measuredAt] = [now, measured];
    latest = Math.max(now, atLeast, latest + 1);
    return latest;
  };
}

/**
 * SQL: the latest stored time of this clock. Other times are left out, because a phone's own clock may be wrong by
 * a year.
 */
const LAST_TIME = `
  SELECT max(at) FROM (
    SELECT max(moved_at) AS at FROM shelf_movements
    UNION ALL SELECT max(counted_at) FROM product_branch_stock
    UNION ALL SELECT max(count.value ->> 'countedAt')
      FROM stock_take_sessions, json_each(iif(json_valid(counts), counts, '{}')) count
      WHERE status = 'open' AND typeof(count.value ->> 'countedAt') = 'integer')`;

export async function warnOfWrongClock(statements: Statements): Promise<void> {
  const now = Date.now();
  const last = await lastSaleInFuture(statements, now);
  if (!last) return;
  console.error(
    `The clock of this computer says ${formatPrintedDateTime(now)}, but the last sale was on ${formatPrintedDateTime(last)}.`,
    'If the clock is wrong, correct it before anyone sells. Otherwise sales may count in the wrong register.',
  );
}
