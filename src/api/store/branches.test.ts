import { eq } from 'drizzle-orm';
import { beforeEach, expect, test } from 'vitest';
import { queries } from '../../database/drizzle.ts';
import {
  ordersTable,
  productBranchStockTable,
  productsTable,
  purchaseOrdersTable,
  stockTransfersTable,
  userBranchScopesTable,
  usersTable,
} from '../../database/schema/index.ts';
import { startTestDevice, type TestDevice } from '../testing.ts';

const [MAIN, ANNEX, FOREIGN] = [2, 1, 3];

let device: TestDevice;
let db: ReturnType<typeof queries>;
beforeEach(async () => {
  device = await startTestDevice();
  db = queries(device.database);
});

const sale = { orvekAccountId: 2, syncId: 'sale', refNumber: '1', total: '50' };
const transfer = { orvekAccountId: 2, fromBranchId: MAIN, toBranchId: ANNEX };

test('a branch is opened, corrected and closed', async () => {
  const opened = await device.ask('POST', '/branches', {
    name: ' Depot ',
    tin: ' ',
    isWarehouse: 'true',
    active: false,
  });
  expect(opened).toMatchObject({
    status: 201,
    body: { name: 'Depot', tin: null, isMain: false, isWarehouse: false, active: true },
  });
  const path = `/branches/${opened.body.id}`;
  await device.ask('PUT', path, { address: 'Rizal St. 5', isWarehouse: true, isMain: true });
  const closed = { ...opened.body, address: 'Rizal St. 5', isWarehouse: true, active: false };
  expect((await device.ask('PUT', path, { active: false })).body).toEqual(closed);
  expect((await device.ask('GET', '/branches')).body).toContainEqual(closed);
  expect((await device.ask('DELETE', path)).status).toBe(204);
  expect(device.takeOutbox().map(({ op }) => op)).toEqual(['insert', 'update', 'update', 'delete']);
});

test('a retry adds no second branch', async () => {
  const send = (name: string) => device.ask('POST', '/branches', { name, syncId: 'kiosk' });
  const [first, again] = [await send('Kisok'), await send('Kiosk')];
  expect(again.body).toEqual({ ...first.body, name: 'Kiosk', createdAt: again.body.createdAt });
});

test('the records and staff of a merged branch move to the one that stays', async () => {
  await db.insert(ordersTable).values({ ...sale, branchId: ANNEX });
  await db
    .insert(purchaseOrdersTable)
    .values({ orvekAccountId: 2, syncId: 'po', branchId: ANNEX, poNumber: '1', supplier: 'Mill' });
  await db.update(usersTable).set({ branchId: ANNEX }).where(eq(usersTable.id, 2));

  const merged = await device.ask('POST', '/branches/merge', { keepId: MAIN, mergeIds: [ANNEX, `${ANNEX}`, MAIN] });
  expect(merged).toEqual({ status: 200, body: { ok: true, kept: MAIN, merged: 1, withoutBranch: [] } });
  expect((await device.ask('GET', '/branches')).body).toMatchObject([{ id: MAIN }]);
  for (const table of [ordersTable, purchaseOrdersTable]) {
    expect(await db.select({ branchId: table.branchId }).from(table)).toEqual([{ branchId: MAIN }]);
  }
  const [staff, branch] = device.takeOutbox();
  expect(staff).toMatchObject({ tableName: 'pos_users', op: 'update', payload: { id: 2, branchSyncId: 'branch-2' } });
  expect(branch).toMatchObject({ tableName: 'branches', op: 'delete', syncId: 'branch-1' });
});

test('the goods of a merged or deleted branch move to the main one, and its staff may work anywhere', async () => {
  const { id: kiosk } = (await device.ask('POST', '/branches', { name: 'Kiosk' })).body;
  await db.insert(productsTable).values([7, 8].map((id) => ({ id, orvekAccountId: 2, name: `${id}`, stock: '60' })));
  const shelves = [
    [7, MAIN, '30'],
    [7, ANNEX, '20'],
    [7, kiosk, '10'],
    [8, ANNEX, '60'],
  ] as const;
  await db
    .insert(productBranchStockTable)
    .values(shelves.map(([productId, branchId, stock]) => ({ orvekAccountId: 2, productId, branchId, stock })));
  await db.update(usersTable).set({ branchId: kiosk }).where(eq(usersTable.id, 2));
  const held = async () => {
    const rows = await db.select().from(productBranchStockTable).orderBy(productBranchStockTable.productId);
    return rows.map(({ productId, branchId, stock }) => [productId, branchId, stock]);
  };
  device.takeOutbox();

  await device.ask('POST', '/branches/merge', { keepId: MAIN, mergeIds: [ANNEX] });
  expect(await held()).toEqual([
    [7, MAIN, '50'],
    [7, kiosk, '10'],
    [8, MAIN, '60'],
  ]);
  await device.ask('DELETE', `/branches/${kiosk}`);
  expect(await held()).toEqual([
    [7, MAIN, '60'],
    [8, MAIN, '60'],
  ]);
  expect(device.takeOutbox()).toMatchObject([
    { tableName: 'branches', op: 'delete' },
    { tableName: 'pos_users', payload: { branchId: null } },
    { tableName: 'branches', op: 'delete' },
  ]);
});

test('deleting a branch during a stock take does not change the counts of other branches', async () => {
  const ask = async (method: string, path: string, body?: object) => (await device.ask(method, path, body)).body;
  const { id: kiosk } = await ask('POST', '/branches', { name: 'Kiosk' });
  const { id: productId } = await ask('POST', '/products', { name: 'Rice', stock: 30 });
  for (const [branchId, deltaQty] of [
    [ANNEX, 20],
    [kiosk, 10],
  ]) {
    await ask('POST', '/stock-adjustments', { productId, branchId, deltaQty, reason: 'correction' });
  }
  const takes = [];
  for (const [branchId, qty] of [
    [MAIN, 30],
    [ANNEX, 20],
    [kiosk, 10],
  ]) {
    const { id } = await ask('POST', '/stock-take-sessions', { name: '-', branchId });
    await ask('PUT', `/stock-take-sessions/${id}/counts`, { counts: { [productId]: qty } });
    takes.push(id);
  }
  await new Promise((resolve) => setTimeout(resolve, 2));
  await ask('POST', '/branches/merge', { keepId: MAIN, mergeIds: [ANNEX] });
  await ask('DELETE', `/branches/${kiosk}`);
  const answers = [];
  for (const id of takes) answers.push(await ask('POST', `/stock-take-sessions/${id}/commit`));
  const cancelled = { error: 'Session is already cancelled.' };
  expect(answers).toEqual([expect.objectContaining({ adjustments: [] }), cancelled, cancelled]);
  expect(await ask('GET', `/branches/${MAIN}/stock`)).toEqual([{ productId, stock: 60 }]);
});

test('products of merged branches can be sold at the one that stays', async () => {
  const { id: kiosk } = (await device.ask('POST', '/branches', { name: 'Kiosk' })).body;
  const onlyAt = (...ids: number[]) => ids.map((branchId) => ({ branchId, mode: 'include' }));
  const products = [];
  for (const branchOverrides of [onlyAt(ANNEX, kiosk), onlyAt(ANNEX, MAIN), onlyAt(kiosk), []]) {
    products.push((await device.ask('POST', '/products', { name: '-', branchOverrides })).body.id);
  }
  const people = [
    { id: 8, username: 'ben', fullName: 'Ben', branches: [ANNEX] },
    { id: 9, username: 'eva', fullName: 'Eva', branches: [ANNEX, kiosk] },
  ];
  for (const { branches, ...person } of people) {
    await db.insert(usersTable).values({ ...person, orvekAccountId: 2, passwordHash: '-', role: 'multibranch' });
    const scopes = branches.map((branchId) => ({ orvekAccountId: 2, userId: person.id, branchId }));
    await db.insert(userBranchScopesTable).values(scopes);
  }
  const merged = await device.ask('POST', '/branches/merge', { keepId: MAIN, mergeIds: [ANNEX] });
  expect(merged.body.withoutBranch).toEqual(['Ben']);
  const places = [];
  for (const id of products) places.push((await device.ask('GET', `/products/${id}`)).body.branchOverrides);
  expect(places).toEqual([onlyAt(kiosk, MAIN), onlyAt(MAIN), onlyAt(kiosk), []]);
});

test.each([
  [400, 'keepId and mergeIds[] are required.', { keepId: MAIN }],
  [400, 'No branches to merge.', { keepId: MAIN, mergeIds: [MAIN, 'x', MAIN + 0.5] }],
  [404, 'Branch 3 not found for this tenant.', { keepId: MAIN, mergeIds: [ANNEX, FOREIGN] }],
  [409, 'Cannot delete the Main branch.', { keepId: ANNEX, mergeIds: [MAIN] }],
  [500, expect.stringMatching(/^Merge failed: .* has stock transfers/), { keepId: MAIN, mergeIds: [ANNEX] }],
])('a merge refused with %i "%s" changes nothing', async (status, error, sent) => {
  await db.insert(ordersTable).values({ ...sale, branchId: ANNEX });
  await db.insert(stockTransfersTable).values(transfer);
  expect(await device.ask('POST', '/branches/merge', sent)).toEqual({ status, body: { error } });
  expect(await db.select({ branchId: ordersTable.branchId }).from(ordersTable)).toEqual([{ branchId: ANNEX }]);
  expect((await device.ask('GET', '/branches')).body).toHaveLength(2);
});

test('the holiday of a merged or deleted branch never becomes a holiday of all branches', async () => {
  const { id: kiosk } = (await device.ask('POST', '/branches', { name: 'Kiosk' })).body;
  const fiesta = { date: '2026-05-15', name: 'Fiesta', multiplier: 2 };
  for (const branchId of [ANNEX, kiosk, null]) await device.ask('POST', '/holidays', { ...fiesta, branchId });
  await device.ask('POST', '/branches/merge', { keepId: MAIN, mergeIds: [ANNEX] });
  await device.ask('DELETE', `/branches/${kiosk}`);
  const { body } = await device.ask('GET', '/holidays');
  expect(body.map(({ branchId }: { branchId: number | null }) => branchId)).toEqual([MAIN, null]);
});

test('the main branch and branches with records cannot be deleted', async () => {
  const inUse = 'This branch still has sales, register sessions, or closing reports linked to it.';
  const remove = async (id: number) => (await device.ask('DELETE', `/branches/${id}`)).body?.error;
  expect(await remove(MAIN)).toBe('Cannot delete the Main branch.');
  expect(await remove(FOREIGN)).toBe('Branch not found');

  await db.insert(ordersTable).values({ ...sale, branchId: ANNEX });
  expect(await remove(ANNEX)).toBe(inUse);
  await db.delete(ordersTable);
  await db.insert(stockTransfersTable).values(transfer);
  expect(await remove(ANNEX)).toBe(inUse);
  await db.delete(stockTransfersTable);
  expect(await remove(ANNEX)).toBeUndefined();
});

test('the stock of a branch is only visible to its own business', async () => {
  await db.insert(productsTable).values({ id: 7, orvekAccountId: 2, name: 'Rice' });
  await db.insert(productBranchStockTable).values({ orvekAccountId: 2, productId: 7, branchId: ANNEX, stock: '1.5' });
  expect((await device.ask('GET', `/branches/${ANNEX}/stock`)).body).toEqual([{ productId: 7, stock: 1.5 }]);
  expect((await device.ask('GET', `/branches/${MAIN}/stock`)).body).toEqual([]);
  expect((await device.ask('GET', `/branches/${FOREIGN}/stock`)).status).toBe(404);
  expect((await device.ask('GET', '/branches/x/stock')).body.error).toBe('Invalid branch id');
});
