import type { Database } from '../src/database/database.ts';
import { type Figure, median } from './figures.ts';
import { sell } from './sale.ts';
import { type BenchShop, openBareServer, openTill } from './shop.ts';

const STAFF = 200;
const YEAR = new Date().getFullYear() - 1;

/** Two hundred people who clocked in and out twice a day for a year. */
export async function payrollFigures(shop: BenchShop): Promise<Figure[]> {
  const { database } = shop.server;
  await hireStaff(database);
  const period = (days: string) => `${YEAR}-06-${days}`;
  const path = `/api/attendance/payroll?asOf=${period('10')}`;
  const took = await median(() => shop.ask('GET', path), 20);
  const beside = await medianOfReads(database, [period('01'), period('15')]);
  const year = await median(() => shop.ask('GET', `/api/thirteenth-month?year=${YEAR}`), 5);
  const readsOfYear = await medianOfReads(database, [`${YEAR}-01-01`, `${YEAR}-12-31`]);

  const till = await openTill(shop.server.url, 'till-beside-payroll');
  const alone = await median((run) => sell(till, run), 100);
  let isOver = false;
  const payroll = (async () => {
    while (!isOver) await shop.ask('GET', path);
  })();
  const meanwhile = await median((run) => sell(till, run), 100);
  isOver = true;
  await payroll;

  const unit = 'ms';
  const against = 'its bare reads over HTTP';
  return [
    { name: `payroll of ${STAFF} staff for half a month`, took, beside, unit, against, wanted: '3 ×' },
    { name: 'their 13th month, of a whole year', took: year, beside: readsOfYear, unit, against, wanted: '3 ×' },
    { name: 'a sale meanwhile', took: meanwhile, beside: alone, unit, against: 'a sale alone', wanted: '2 ×' },
  ];
}

async function medianOfReads(database: Database, days: string[]): Promise<number> {
  const bare = await openBareServer(async () => {
    const rows = [];
    for (const text of READS) rows.push(await database.all(text, text.includes('?') ? days : []));
    return rows;
  });
  const time = await median(() => bare.ask('GET', '/'), 10);
  bare.close();
  return time;
}

const READS = [
  `SELECT user_id, day_bucket, clock_in, clock_out, duration_minutes FROM attendance_records
   WHERE orvek_account_id = 2 AND day_bucket BETWEEN ? AND ? ORDER BY day_bucket, clock_in`,
  'SELECT * FROM pos_users WHERE orvek_account_id = 2',
  'SELECT * FROM user_schedules WHERE orvek_account_id = 2',
  'SELECT * FROM user_pay_adjustments WHERE orvek_account_id = 2',
  'SELECT * FROM holidays WHERE orvek_account_id = 2',
  'SELECT * FROM user_schedule_overrides WHERE orvek_account_id = 2 AND date BETWEEN ? AND ?',
  'SELECT * FROM attendance_requests WHERE orvek_account_id = 2 AND target_date BETWEEN ? AND ?',
  'SELECT * FROM pay_period_adjustments WHERE orvek_account_id = 2 AND effective_date BETWEEN ? AND ?',
];

const WORKERS = `id BETWEEN 7001 AND ${7000 + STAFF}`;

/** Nobody else is paid. */
async function hireStaff(database: Database): Promise<void> {
  const count = (n: number) => `WITH RECURSIVE n(i) AS (SELECT 1 UNION ALL SELECT i + 1 FROM n WHERE i < ${n})`;
  const start = Date.parse(`${YEAR}-01-01T00:00+08:00`);
  await database.withTransaction((tx) =>
    tx.exec(`
      UPDATE pos_users SET pay_type = NULL;
      ${count(STAFF)} INSERT INTO pos_users (id, sync_id, orvek_account_id, username, password_hash, full_name, role, pay_type,
          pay_rate, pay_schedule, created_at)
        SELECT 7000 + i, 'worker-' || i, 2, 'worker' || i, '-', 'Worker ' || i, 'staff', 'daily', '600', 'kinsenas', ${start} FROM n;
      INSERT INTO user_schedules (sync_id, orvek_account_id, user_id, slot, days_of_week, morning_clock_in, morning_clock_out,
          afternoon_clock_in, afternoon_clock_out)
        SELECT 'hours-' || id, 2, id, 1, '1,2,3,4,5,6', '08:00', '12:00', '13:00', '17:00' FROM pos_users WHERE ${WORKERS};
      INSERT INTO user_pay_adjustments (sync_id, orvek_account_id, user_id, name, kind, amount_type, amount)
        SELECT 'tax-' || id, 2, id, 'Tax', 'deduction', 'percentage', '5' FROM pos_users WHERE ${WORKERS};
      ${count(730)} INSERT INTO attendance_records (sync_id, orvek_account_id, user_id, user_name, clock_in, clock_out,
          duration_minutes, day_bucket)
        SELECT 'clocked-' || u.id || '-' || i, 2, u.id, u.full_name, time, time + 144e5, 240,
          date(time / 1000 + 28800, 'unixepoch')
        FROM (SELECT i, ${start} + (i / 2) * 864e5 + 288e5 + i % 2 * 18e6 + i % 7 * 6e4 AS time FROM n) CROSS JOIN pos_users u
        WHERE u.${WORKERS};`),
  );
}
