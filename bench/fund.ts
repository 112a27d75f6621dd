import { type Figure, median } from './figures.ts';
import { type BenchShop, openBareServer } from './shop.ts';

/** The balance of the store fund. It is added up each time it is needed, but never for a sale. */
export async function fundFigures({ server, ask }: BenchShop): Promise<Figure[]> {
  const sum = 'SELECT type, total(amount) FROM revolving_fund_entries WHERE orvek_account_id = 2 GROUP BY type';
  const bare = await openBareServer(() => server.database.all(sum));
  const took = await median(() => ask('GET', '/api/fund/balance'));
  const baseline = await median(() => bare.ask('GET', '/'));
  bare.close();
  return [
    {
      name: 'balance of the store fund after three years',
      took,
      baseline,
      unit: 'ms',
      against: 'bare sum over HTTP',
      wanted: '2 ×',
    },
  ];
}
