import { formatLocalDate } from '../src/domain/dates.ts';
import { type Figure, median } from './figures.ts';
import { type BenchShop, openBareServer } from './shop.ts';
import { hireStaff, STAFF } from './staff.ts';

/** The attendance of two hundred people in a month. */
export async function attendanceFigures({ server, ask }: BenchShop): Promise<Figure[]> {
  const { database } = server;
  await hireStaff(database, 'monthly_last');
  const [from, to] = [30, 0].map((days) => formatLocalDate(new Date(Date.now() - days * 86_400_000)));
  const days = `day_bucket BETWEEN '${from}' AND '${to}'`;
  const medianOfReads = async (...reads: string[]) => {
    const bare = await openBareServer(() => Promise.all(reads.map((text) => database.all(text))));
    const time = await median(() => bare.ask('GET', '/'), 20);
    bare.close();
    return time;
  };
  const list = await median(() => ask('GET', `/api/attendance?from=${from}&to=${to}`), 20);
  const listed = await medianOfReads(`SELECT * ${RECORDS} AND ${days} ORDER BY clock_in DESC LIMIT 1000`);
  const summary = await median(() => ask('GET', '/api/attendance/summary'), 20);
  const summed = await medianOfReads(
    `SELECT * ${RECORDS} AND clock_out IS NULL`,
    'SELECT * FROM pos_users WHERE orvek_account_id = 2 AND active',
    `SELECT user_id, user_name, day_bucket, sum(duration_minutes) ${RECORDS} AND ${days} GROUP BY user_id, day_bucket`,
  );
  const scan = await median((run) => ask('POST', '/api/attendance-scan', { barcode: `clerk-${run + 1}` }), 100);
  const unit = 'ms';
  return [
    {
      name: "last 1,000 of a month's time records",
      took: list,
      baseline: listed,
      unit,
      against: 'bare',
      wanted: '2 ×',
    },
    {
      name: `the month of ${STAFF} staff, summed up`,
      took: summary,
      baseline: summed,
      unit,
      against: 'bare',
      wanted: '2 ×',
    },
    {
      name: 'a badge at the time clock',
      took: scan,
      baseline: 0,
      unit,
      against: 'until it is answered',
      wanted: '16 ms',
    },
  ];
}

const RECORDS = 'FROM attendance_records WHERE orvek_account_id = 2';
