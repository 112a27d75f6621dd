import { expect, test } from 'vitest';
import { queries } from './drizzle.ts';
import { cashFundsTable, orvekAccountsTable, productsTable } from './schema/index.ts';
import { openTestDatabase } from './testing/testDatabase.ts';

test('values are read with the types that they were written with', async () => {
  const database = await openTestDatabase();
  const db = queries(database);
  await db
    .insert(orvekAccountsTable)
    .values({ id: 1, email: 'ana@example.test', passwordHash: '', fullName: 'Ana', businessName: 'Shop' });
  const expiresAt = new Date('2026-03-01T00:00:00.123Z');
  const [rice] = await db
    .insert(productsTable)
    .values({ orvekAccountId: 1, name: 'Rice', pricePiece: '2.000', expiresAt, barcodes: ['480'] })
    .returning();
  expect(rice).toMatchObject({
    pricePiece: '2.000',
    costPrice: '0',
    active: true,
    expiresAt,
    barcodes: ['480'],
    syncId: null,
  });
  expect(rice!.updatedAt).toEqual(rice!.createdAt);
  expect(rice!.createdAt.getTime() % 1000).toBe(0);
  expect(Math.abs(Date.now() - rice!.createdAt.getTime())).toBeLessThan(5000);

  // This trigger sets `updated_at` too. Without it only the query layer does.
  await database.exec('DROP TRIGGER cash_funds_bump_updated_at');
  const old = new Date(5000);
  const session = { syncId: 's', orvekAccountId: 1, branchId: 1, userId: 1, userName: 'Ana', date: '2026-03-01' };
  await db.insert(cashFundsTable).values({ ...session, updatedAt: old });
  await db.update(cashFundsTable).set({ closeAmount: '12' });
  const fund = await db.select().from(cashFundsTable).get();
  expect(fund).toMatchObject({ closeAmount: '12', adjustments: [] });
  expect(fund!.updatedAt > old).toBe(true);
});
