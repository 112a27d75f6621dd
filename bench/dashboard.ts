import { formatLocalDate } from '../src/domain/dates.ts';
import { type Figure, median } from './figures.ts';
import { type BenchShop, openBareServer } from './shop.ts';

const DAY = 86_400_000;

/** The dashboard of a day and of a month, as the owner's screen asks for them. */
export async function dashboardFigures({ server: { database }, ask }: BenchShop): Promise<Figure[]> {
  const dayBefore = (days: number) => formatLocalDate(new Date(Date.now() - days * DAY));
  const dashboard = (days: number, runs: number) =>
    median(() => ask('GET', `/api/dashboard?from=${dayBefore(days)}&to=${dayBefore(1)}&recentOrders=false`), runs);
  const [day, month] = [await dashboard(1, 20), await dashboard(30, 8)];
  const bare = await openBareServer(() => database.all(LINES, [Date.now() - 30 * DAY]));
  const pass = await median(() => bare.ask('GET', '/'), 8);
  bare.close();
  return [
    { name: 'dashboard of a day', took: day, beside: 0, unit: 'ms', against: '', wanted: '100 ms' },
    {
      name: 'dashboard of a month',
      took: month,
      beside: pass,
      unit: 'ms',
      against: 'one pass over its lines',
      wanted: '3 ×',
    },
  ];
}

const LINES = `SELECT i.product_id, i.product_name, total(i.quantity * i.packs_per_unit), total(i.subtotal),
    total(i.cost_price * i.quantity * i.packs_per_unit)
  FROM orders o JOIN order_items i ON i.order_id = o.id WHERE o.orvek_account_id = 2 AND o.created_at >= ? GROUP BY 1, 2
  ORDER BY 3 DESC LIMIT 10`;
