import { addDays, todayLocalDate } from '../src/domain/dates.ts';
import { type Figure, median } from './figures.ts';
import { type BenchShop, openBareServer } from './shop.ts';

/** The sales history of one day, which people open every day, and a search through two years, which is rare. */
export async function orderFigures({ server, ask }: BenchShop): Promise<Figure[]> {
  const day = addDays(todayLocalDate(), -1);
  const start = new Date(`${day}T00:00:00+08:00`).getTime();
  const rowsOf = `SELECT id, ref_number, created_at, cashier_name, total, payment_method, ewallet_provider,
    split_cash_amount, split_ewallet_amount, split_credit_amount, refund_status, refunded_total, voided_at FROM orders WHERE orvek_account_id = 2 AND cashier_id = 1`;
  const bare = await openBareServer(() =>
    server.database.all(`${rowsOf} AND created_at >= ? AND created_at < ? ORDER BY created_at DESC`, [
      start,
      start + 86_400_000,
    ]),
  );
  const bareDay = await median(() => bare.ask('GET', '/'));
  bare.close();
  const bareSearch = await openBareServer(() =>
    server.database.all(`${rowsOf} AND instr(lower(ref_number), 'ord-1999') ORDER BY created_at DESC`),
  );
  const search = await median(() => bareSearch.ask('GET', '/'), 10);
  bareSearch.close();

  const page = (filter: string) => ask('GET', `/api/orders/page?cashierId=1&${filter}`);
  const ofDay = `from=${day}&to=${day}`;
  const { orders } = JSON.parse((await page(ofDay)).text);
  return [
    {
      name: `sales history of one day, ${orders.length} sales`,
      took: await median(() => page(ofDay)),
      baseline: bareDay,
      unit: 'ms',
      against: 'its bare statement over HTTP',
      wanted: '2 ×',
    },
    {
      name: 'a search through all 200,000 sales',
      took: await median(() => page('search=ord-1999'), 10),
      baseline: search,
      unit: 'ms',
      against: 'its bare statement over HTTP',
      wanted: '4 ×, beside the tills',
    },
  ];
}
