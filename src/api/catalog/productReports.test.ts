import { expect, test } from 'vitest';
import { queries } from '../../database/drizzle.ts';
import {
  orderItemsTable,
  ordersTable,
  productsTable,
  purchaseOrdersTable,
  suppliersTable,
} from '../../database/schema/index.ts';
import { addDays, todayLocalDate } from '../../domain/dates.ts';
import type { PurchaseOrder, ReceivedItem } from '../../domain/purchasing/purchaseOrders.ts';
import { startTestDevice } from '../testing.ts';

const HOUR_MS = 60 * 60 * 1000;

test('expired stock comes first, then what expires within the days asked for', async () => {
  const { database, ask } = await startTestDevice();
  const expiring = (name: string, days: number, active = true) => {
    return { orvekAccountId: 2, name, active, expiresAt: new Date(addDays(todayLocalDate(), days)) };
  };
  await queries(database)
    .insert(productsTable)
    .values([
      expiring('In 8 days', 8),
      expiring('In a week', 7),
      expiring('Tomorrow', 1),
      expiring('Yesterday', -1),
      expiring('No longer sold', 1, false),
      { orvekAccountId: 2, name: 'Never' },
    ]);
  const listed = async (query: string) =>
    (await ask('GET', `/products/expiring-soon${query}`)).body.map(
      (item: { name: string; daysRemaining: number }) => `${item.name} ${item.daysRemaining}`,
    );
  expect(await listed('')).toEqual(['Yesterday -1', 'Tomorrow 1', 'In a week 7']);
  expect(await listed('?withinDays=8')).toContain('In 8 days 8');
});

test('only empties on hand are claimed from their supplier, at cost', async () => {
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

test('reorder suggestions use the sales of a month, which a new phone reads from the store server', async () => {
  const asked: string[] = [];
  const device = await startTestDevice({
    fetchHistory: async (path) => {
      asked.push(path);
      return { ok: false, reason: 'out of reach' };
    },
  });
  const db = queries(device.database);
  await db.insert(suppliersTable).values([
    { id: 5, orvekAccountId: 2, companyName: 'Market' },
    { id: 6, orvekAccountId: 2, companyName: 'Mill' },
  ]);
  await db.insert(productsTable).values([
    { id: 1, orvekAccountId: 2, name: 'Rice', stock: '10', supplierId: 6 },
    { id: 2, orvekAccountId: 2, name: 'Sold long ago', stock: '0' },
  ]);
  const sell = (id: number, daysAgo: number, line: Partial<typeof orderItemsTable.$inferInsert>, voidedAt?: Date) => {
    const sale = { id, voidedAt, orvekAccountId: 2, syncId: `sale ${id}`, branchId: 2, refNumber: `${id}`, total: '0' };
    const item = {
      orderId: id,
      syncId: `item ${id}`,
      productName: 'It',
      quantity: '64',
      unitPrice: '1',
      subtotal: '0',
    };
    return db
      .insert(ordersTable)
      .values({ ...sale, createdAt: new Date(Date.now() - daysAgo * 24 * HOUR_MS) })
      .then(() => db.insert(orderItemsTable).values({ ...item, ...line }));
  };
  await sell(1, 10, { productId: 1, quantity: '6', refundedQty: 1, priceType: 'wholesale', packsPerUnit: 12 });
  await sell(3, 10, { productId: 1 }, new Date());
  const suggestions = async () => (await device.ask('GET', '/products/reorder-suggestions')).body;
  // The shop sells 2 a day. 7 days until the delivery and 3 in reserve need 20, and it has 10.
  expect(await suggestions()).toMatchObject([
    { name: 'Rice', supplierName: 'Mill', velocityPerDay: 2, leadTimeDays: 7, suggestedQty: 10 },
  ]);
  expect(asked).toEqual(['/api/sync/reorder-suggestions?']);

  await sell(2, 31, { productId: 2 });
  expect(await suggestions()).toHaveLength(1);
});

test('a reorder suggestion says what open purchase orders still bring', async () => {
  const { database, ask } = await startTestDevice();
  const db = queries(database);
  await db.insert(productsTable).values({ id: 1, orvekAccountId: 2, name: 'Soda', reorderPoint: '5' });
  const pieces = { productId: 1, productName: 'Soda', unitCost: 10, orderMode: 'retail' } as const;
  const cases = { ...pieces, orderMode: 'wholesale', packsPerUnit: 12 } as const;
  const order = (branchId: number, status: PurchaseOrder['status'], item: object, received?: object) => {
    const syncId = crypto.randomUUID();
    const items = [{ ...pieces, quantity: 10, ...item }];
    const receivedItems = received && [{ ...items[0], ...received } as ReceivedItem];
    return { orvekAccountId: 2, syncId, poNumber: syncId, supplier: 'Mill', branchId, status, items, receivedItems };
  };
  await db
    .insert(purchaseOrdersTable)
    .values([
      order(1, 'pending', {}),
      order(2, 'partially_received', { ...cases, quantity: 3 }, { receivedQty: 1 }),
      order(2, 'partially_received', { ...cases, quantity: 1 }, { ...pieces, receivedQty: 12 }),
      order(2, 'received', {}, { receivedQty: 4 }),
      order(2, 'cancelled', {}),
    ]);
  expect((await ask('GET', '/products/reorder-suggestions')).body).toMatchObject([
    { name: 'Soda', suggestedQty: 1, toCome: { pieces: 34, orders: 2 } },
  ]);
});
