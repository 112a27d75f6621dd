import type { Database } from '../src/database/database.ts';
import { type Figure, median, medianUnderLoad } from './figures.ts';
import { sell } from './sale.ts';
import { type BenchShop, openBareServer, openTill } from './shop.ts';
import { hireStaff, STAFF, FULL_YEAR as YEAR } from './staff.ts';

/** The pay of two hundred people for half a month, and their 13th month, which needs the whole year. */
export async function payrollFigures(shop: BenchShop): Promise<Figure[]> {
  const { database } = shop.server;
  await hireStaff(database, 'kinsenas');
  const period = (days: string) => `${YEAR}-06-${days}`;
  const path = `/api/attendance/payroll?asOf=${period('10')}`;
  const listed = await median(() => shop.ask('GET', `${path}&dailyBreakdown=false`), 20);
  const printed = await median(() => shop.ask('GET', path), 20);
  const baseline = await medianOfReads(database, [period('01'), period('15')]);
  const report: unknown = JSON.parse((await shop.ask('GET', path)).text);
  const besidePapers = await medianOfReads(database, [period('01'), period('15')], report);
  const year = await median(() => shop.ask('GET', `/api/thirteenth-month?year=${YEAR}`), 5);
  const readsOfYear = await medianOfReads(database, [`${YEAR}-01-01`, `${YEAR}-12-31`]);

  const till = await openTill(shop.server.url, 'till-beside-payroll');
  const alone = await median((run) => sell(till, run), 100);
  const payroll = () => shop.ask('GET', path);
  const meanwhile = await medianUnderLoad([payroll], (run) => sell(till, run), 100);

  const unit = 'ms';
  const against = 'its bare reads over HTTP';
  return [
    { name: `payroll of ${STAFF} staff for half a month`, took: listed, baseline, unit, against, wanted: '3 ×' },
    {
      name: 'the same with all that papers tell',
      took: printed,
      baseline: besidePapers,
      unit,
      against: 'the reads, and an answer as long',
      wanted: '3 ×',
    },
    { name: 'their 13th month, of a whole year', took: year, baseline: readsOfYear, unit, against, wanted: '3 ×' },
    { name: 'a sale meanwhile', took: meanwhile, baseline: alone, unit, against: 'a sale alone', wanted: '2 ×' },
  ];
}

async function medianOfReads(database: Database, days: string[], answer?: unknown): Promise<number> {
  const bare = await openBareServer(async () => {
    const rows = [];
    for (const text of READS) rows.push(await database.all(text, text.includes('?') ? days : []));
    return answer ?? rows;
  });
  const time = await median(() => bare.ask('GET', '/'), 10);
  bare.close();
  return time;
}

const READS = [
  // A night shift belongs to the day on which it began, also across the end of a period.
  `SELECT user_id, day_bucket, clock_in, clock_out, duration_minutes, branch_id FROM attendance_records
   WHERE orvek_account_id = 2 AND day_bucket BETWEEN date(?, '-1 day') AND date(?, '+1 day') ORDER BY day_bucket, clock_in`,
  'SELECT * FROM pos_users WHERE orvek_account_id = 2',
  'SELECT * FROM user_schedules WHERE orvek_account_id = 2',
  'SELECT * FROM user_pay_adjustments WHERE orvek_account_id = 2',
  'SELECT * FROM holidays WHERE orvek_account_id = 2',
  'SELECT * FROM user_schedule_overrides WHERE orvek_account_id = 2 AND date BETWEEN ? AND ?',
  'SELECT * FROM attendance_requests WHERE orvek_account_id = 2 AND target_date BETWEEN ? AND ?',
  'SELECT * FROM pay_period_adjustments WHERE orvek_account_id = 2 AND effective_date BETWEEN ? AND ?',
];
