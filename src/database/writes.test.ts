import { eq } from 'drizzle-orm';
import { expect, test } from 'vitest';
import { queries } from './drizzle.ts';
import { orvekAccountsTable, productsTable } from './schema/index.ts';
import { openTestDatabase } from './testing/testDatabase.ts';
import { insertStored } from './writes.ts';

test('an insert returns the row as the query layer reads it, whatever columns were set', async () => {
  const database = await openTestDatabase();
  const db = queries(database);
  await insertStored(database, orvekAccountsTable, {
    id: 2,
    email: 'owner@example.com',
    passwordHash: '-',
    fullName: 'Owner',
    businessName: 'Shop',
  });
  const expiresAt = new Date(1_800_000_000_123);
  for (const row of [
    { name: 'Rice' },
    { name: 'Cola', barcodes: ['480'], active: false, expiresAt },
    { name: 'Salt', barcodes: [], active: true, expiresAt: null },
  ]) {
    const stored = await insertStored(database, productsTable, { ...row, orvekAccountId: 2, description: undefined });
    expect(stored).toMatchObject(row);
    expect(stored).toEqual(await db.select().from(productsTable).where(eq(productsTable.id, stored.id)).get());
  }
});
