import { formatLocalDate } from '../src/domain/dates.ts';
import { type Figure, median } from './figures.ts';
import { type BenchShop, openBareServer } from './shop.ts';

const DAY = 86_400_000;

/** The dashboard of a day and of a month, the sales and reports of a year, as their screens ask for them. */
export async function dashboardFigures({ server: { database }, ask }: BenchShop): Promise<Figure[]> {
  const dayBefore = (days: number) => formatLocalDate(new Date(Date.now() - days * DAY));
  const dashboard = (days: number, runs: number) =>
    median(() => ask('GET', `/api/dashboard?from=${dayBefore(days)}&to=${dayBefore(1)}&recentOrders=false`), runs);
  const [day, month, allYear] = [await dashboard(1, 20), await dashboard(30, 8), await dashboard(365, 4)];
  const bare = await openBareServer(() => database.all(LINES, [Date.now() - 30 * DAY]));
  const pass = await median(() => bare.ask('GET', '/'), 8);
  bare.close();
  const year = `from=${dayBefore(365)}&to=${dayBefore(1)}`;
  const report = (path: string) => median(() => ask('GET', `/api/dashboard/${path}&${year}`), 8);
  const bareYear = await openBareServer(() => database.all(HOURS, [Date.now() - 365 * DAY]));
  const hours = await median(() => bareYear.ask('GET', '/'), 8);
  bareYear.close();
  const bareLines = await openBareServer(() => database.all(LINES, [Date.now() - 365 * DAY]));
  const passOfYear = await median(() => bareLines.ask('GET', '/'), 4);
  bareLines.close();
  return [
    { name: 'dashboard of a day', took: day, baseline: 0, unit: 'ms', against: '', wanted: '100 ms' },
    {
      name: "a page of a year's sales",
      took: await report('orders?skip=50000&most=25'),
      baseline: 0,
      unit: 'ms',
      against: '',
      wanted: '100 ms',
    },
    {
      name: 'dashboard of a month',
      took: month,
      baseline: pass,
      unit: 'ms',
      against: 'one pass over its lines',
      wanted: '3 ×',
    },
    {
      name: 'dashboard of a year',
      took: allYear,
      baseline: passOfYear,
      unit: 'ms',
      against: 'one pass over its lines',
      wanted: '3 ×',
    },
    {
      name: 'books of a year',
      took: await median(() => ask('GET', `/api/books/report?${year}`), 4),
      baseline: passOfYear,
      unit: 'ms',
      against: 'one pass over its lines',
      wanted: '3 ×',
    },
    {
      name: 'own report: a year of sales by day',
      took: await report('sales-report?group=day'),
      baseline: hours,
      unit: 'ms',
      against: 'one pass over its sales',
      wanted: '5 ×',
    },
    {
      name: 'own report: the first sales of a year',
      took: await report('sales-report?most=100'),
      baseline: hours,
      unit: 'ms',
      against: 'one pass over its sales',
      wanted: '1 ×',
    },
  ];
}

const LINES = `SELECT i.product_id, i.product_name, total(i.quantity * i.packs_per_unit), total(i.subtotal),
    total(i.cost_price * i.quantity * i.packs_per_unit)
  FROM orders o JOIN order_items i ON i.order_id = o.id WHERE o.orvek_account_id = 2 AND o.created_at >= ? GROUP BY 1, 2
  ORDER BY 3 DESC LIMIT 10`;

const HOURS = `SELECT created_at / 3600000, count(*), total(total), total(refunded_total) FROM orders
  WHERE orvek_account_id = 2 AND created_at >= ? GROUP BY 1`;
