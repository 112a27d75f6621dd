import { expect, test } from 'vitest';
import { queries } from '../../database/drizzle.ts';
import { productsTable, suppliersTable } from '../../database/schema/index.ts';
import { startTestDevice } from '../testing.ts';

const HOUR_MS = 60 * 60 * 1000;

test('expired stock comes first, then what expires within the days asked for', async () => {
  const { database, ask } = await startTestDevice();
  const expiring = (name: string, hours: number, active = true) => {
    return { orvekAccountId: 2, name, active, expiresAt: new Date(Date.now() + hours * HOUR_MS) };
  };
  await queries(database)
    .insert(productsTable)
    .values([
      expiring('Next week', 8 * 24),
      expiring('Tonight', 5),
      expiring('Yesterday', -36),
      expiring('No longer sold', 5, false),
      { orvekAccountId: 2, name: 'Never' },
    ]);
  const listed = async (query: string) =>
    (await ask('GET', `/products/expiring-soon${query}`)).body.map(
      (item: { name: string; daysRemaining: number }) => `${item.name} ${item.daysRemaining}`,
    );
  expect(await listed('')).toEqual(['Yesterday -2', 'Tonight 0']);
  expect(await listed('?withinDays=9')).toEqual(['Yesterday -2', 'Tonight 0', 'Next week 7']);
});

test('empties are claimed from their supplier at cost, those on hand only', async () => {
  const { database, ask } = await startTestDevice();
  const db = queries(database);
  await db.insert(suppliersTable).values({ id: 5, orvekAccountId: 2, companyName: 'Brewery' });
  const container = { orvekAccountId: 2, isContainerDeposit: true, costPrice: '5' };
  await db.insert(productsTable).values([
    { ...container, name: 'Jar', stock: '-1' },
    { ...container, name: 'Bottle', stock: '24', supplierId: 5 },
    { ...container, name: 'Crate', stock: '0', supplierId: 5 },
  ]);
  expect((await ask('GET', '/products/empties-on-hand')).body).toMatchObject([
    {
      supplierName: 'Brewery',
      itemCount: 2,
      totalEmpties: 24,
      totalDepositValue: 120,
      items: [{ name: 'Bottle', depositValue: 120 }],
    },
    { supplierId: null, itemCount: 1, totalEmpties: 0, items: [] },
  ]);
});
