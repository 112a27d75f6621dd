import type { Database } from '../src/database/database.ts';
import { calendarAt, formatLocalDate } from '../src/domain/dates.ts';

export const STAFF = 200;
/** Last year. The benchmark's staff began to work on its first day, so it is a full year of pay. */
export const FULL_YEAR = calendarAt().year - 1;

/**
 * Adds the staff with the badges "clerk-1" to "clerk-200" once. They clocked in and out twice a day until yesterday.
 * Nobody else has a pay rate.
 */
export async function hireStaff(database: Database, paySchedule: 'kinsenas' | 'monthly_last'): Promise<void> {
  if ((await database.all("SELECT 1 FROM pos_users WHERE barcode = 'clerk-1'")).length === 0) await fill(database);
  await database.run(`UPDATE pos_users SET pay_schedule = ? WHERE ${WORKERS}`, [paySchedule]);
}

const WORKERS = `id BETWEEN 8001 AND ${8000 + STAFF}`;
const DAY = 86_400_000;

async function fill(database: Database): Promise<void> {
  const count = (n: number) => `WITH RECURSIVE n(i) AS (SELECT 0 UNION ALL SELECT i + 1 FROM n WHERE i < ${n - 1})`;
  const start = Date.parse(`${FULL_YEAR}-01-01T00:00+08:00`);
  const days = Math.round((Date.parse(`${formatLocalDate()}T00:00+08:00`) - start) / DAY);
  await database.withTransaction((tx) =>
    tx.exec(`
      UPDATE pos_users SET pay_type = NULL;
      ${count(STAFF)} INSERT INTO pos_users (id, sync_id, orvek_account_id, username, password_hash, full_name, role, barcode,
          pay_type, pay_rate, created_at)
        SELECT 8001 + i, 'clerk-' || (i + 1), 2, 'clerk' || (i + 1), '-', 'Clerk ' || (i + 1), 'staff', 'clerk-' || (i + 1),
          'daily', '600', ${start} FROM n;
      INSERT INTO user_schedules (sync_id, orvek_account_id, user_id, slot, days_of_week, morning_clock_in, morning_clock_out,
          afternoon_clock_in, afternoon_clock_out)
        SELECT 'hours-' || id, 2, id, 1, '1,2,3,4,5,6', '08:00', '12:00', '13:00', '17:00' FROM pos_users WHERE ${WORKERS};
      INSERT INTO user_pay_adjustments (sync_id, orvek_account_id, user_id, name, kind, amount_type, amount)
        SELECT 'tax-' || id, 2, id, 'Tax', 'deduction', 'percentage', '5' FROM pos_users WHERE ${WORKERS};
      ${count(2 * days)} INSERT INTO attendance_records (sync_id, orvek_account_id, user_id, user_name, clock_in, clock_out,
          duration_minutes, day_bucket)
        SELECT 'clocked-' || u.id || '-' || i, 2, u.id, u.full_name, time, time + 144e5, 240,
          date(time / 1000 + 28800, 'unixepoch')
        FROM (SELECT i, ${start} + (i / 2) * ${DAY} + 288e5 + i % 2 * 18e6 + i % 7 * 6e4 AS time FROM n)
          CROSS JOIN pos_users u WHERE u.${WORKERS};`),
  );
}
