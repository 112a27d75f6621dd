import type { Statements } from '../database/database.ts';

/**
 * A clock that never goes back. After a power cut that of the computer may be behind for days, and what is sold then
 * still has to be later than the counts before.
 */
export async function steadyClock(statements: Statements): Promise<() => number> {
  const [[known] = []] = await statements.all(
    `SELECT max(at) FROM (
       SELECT max(moved_at) AS at FROM shelf_movements UNION ALL SELECT max(updated_at) FROM stock_take_sessions)`,
  );
  let latest = Number(known);
  return () => {
    latest = Math.max(Date.now(), latest + 1);
    return latest;
  };
}
