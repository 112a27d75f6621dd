import { beforeEach, expect, test } from 'vitest';
import { startTestDevice, type TestDevice } from '../testing.ts';

let device: TestDevice;
let id: number;
const products: Record<string, number> = {};
const ask = (method: string, path: string, body?: object) => device.ask(method, path, body);
const stockOf = async (name: string) => (await ask('GET', `/products/${products[name]}`)).body.stock;
const shelfOf = async (name: string, branchId: number) =>
  (await ask('GET', `/branches/${branchId}/stock`)).body.find(
    ({ productId }: { productId: number }) => productId === products[name],
  )?.stock;

beforeEach(async () => {
  device = await startTestDevice();
  for (const [name, stock] of [
    ['Rice', 20],
    ['Soap', 5],
    ['Salt', 10.5],
  ] as const) {
    products[name] = (await ask('POST', '/products', { name, stock, costPrice: 2.5 })).body.id;
  }
});

async function startCount(branchId?: number) {
  const { status, body } = await ask('POST', '/stock-take-sessions', { name: ' December ', branchId });
  expect([status, body.name, body.plannedItemCount]).toEqual([201, 'December', 3]);
  id = body.id;
}
const count = (counts: object, removed?: number[]) =>
  ask('PUT', `/stock-take-sessions/${id}/counts`, { counts, removed });
const commit = () => ask('POST', `/stock-take-sessions/${id}/commit`);

test('a committed count corrects the stock by whole pieces, and only once', async () => {
  await ask('DELETE', '/branches/1');
  await startCount();
  expect((await commit()).body).toEqual({ error: 'Session has no counts to commit.' });
  await count({ [products.Rice!]: 18, [products.Soap!]: 4.6, [products.Salt!]: 12 });
  // A value that is not a number is ignored, and not taken as 0.
  for (const quantity of [null, '', true, 'x']) await count({ [products.Rice!]: quantity });
  device.takeOutbox();
  const [first, second] = await Promise.all([commit(), commit()]);
  expect([first.status, second.status]).toEqual([200, 409]);
  expect(first.body.session).toMatchObject({
    status: 'committed',
    committedVarianceCount: 2,
    committedVarianceValue: '10.00',
  });
  expect(first.body.adjustments).toMatchObject([
    { deltaQty: -2, reason: 'stock_take', stockTakeSessionId: id },
    { deltaQty: 2 },
  ]);
  expect([await stockOf('Rice'), await stockOf('Soap'), await stockOf('Salt')]).toEqual([18, 5, 12.5]);
  const { products: shown } = (await ask('GET', `/stock-take-sessions/${id}`)).body;
  expect(shown).toContainEqual(expect.objectContaining({ name: 'Soap', stock: '5' }));
  // No stock change is sent: the store server works it out from the counts.
  const [session, ...adjustments] = device.takeOutbox();
  expect(session).toMatchObject({ tableName: 'stock_take_sessions', payload: { status: 'committed' } });
  expect(adjustments.map(({ tableName }) => tableName)).toEqual(['stock_adjustments', 'stock_adjustments']);
  expect((await ask('POST', `/stock-take-sessions/${id}/cancel`)).status).toBe(409);
});

test('after a count, goods sold by weight have exactly the counted stock', async () => {
  await ask('PUT', `/products/${products.Rice}`, { stock: 20.95, costPrice: 365.5, allowFraction: true });
  await startCount();
  await count({ [products.Rice!]: 20.4, [products.Salt!]: 10.1 });
  const { body } = await commit();
  expect(body.adjustments).toMatchObject([{ productId: products.Rice, deltaQty: -0.55 }]);
  expect(body.session).toMatchObject({ committedVarianceCount: 1, committedVarianceValue: '201.03' });
  expect([await stockOf('Rice'), await stockOf('Salt')]).toEqual([20.4, 10.5]);
  // The session still shows fractions after the product is set to whole pieces.
  await ask('PUT', `/products/${products.Rice}`, { allowFraction: false });
  const { products: shown } = (await ask('GET', `/stock-take-sessions/${id}`)).body;
  expect(shown[0]).toMatchObject({ name: 'Rice', stock: '20.95', allowFraction: true });
});

test('a count corrects the half pieces of goods that are sold in half packs', async () => {
  await ask('PUT', `/products/${products.Salt}`, { allowHalfPack: true });
  await startCount();
  await count({ [products.Salt!]: 8 });
  expect((await commit()).body.adjustments).toMatchObject([{ deltaQty: -2.5 }]);
  expect(await stockOf('Salt')).toBe(8);
});

test.each([
  ['the count has missed some', 12, [9, -9, 9], 12, 1],
  ['in two steps, and the count has missed all', 5, [9, -4, -5, 9], 5, 1],
  ['the count has found all', 14, [9, -9, 9], 14, 0],
  ['the mistake was made after the count', 5, [9, 3, -3], 5, 1],
])('correcting a delivery leaves the counted stock: %s', async (_, found, [first, ...rest], expected, toCountAgain) => {
  const line = { productId: products.Soap, productName: 'Soap', quantity: 9, unitCost: 25, orderMode: 'retail' };
  const order = (await ask('POST', '/purchase-orders', { supplier: 'Mill', items: [line] })).body;
  const receive = (receivedQty?: number) =>
    ask('POST', `/purchase-orders/${order.id}/receive`, {
      receivedItems: [{ ...line, receivedQty }],
      markComplete: false,
    });
  await receive(first);
  await startCount();
  await count({ [products.Soap!]: found });
  await commit();
  for (const quantity of rest) await receive(quantity);
  const [session] = (await ask('GET', '/stock-take-sessions?counts=total')).body;
  expect([await stockOf('Soap'), session.toCountAgain]).toEqual([expected, toCountAgain]);
});

test('a retry with another category corrects the stock take of the first try', async () => {
  const { body: category } = await ask('POST', '/categories', { name: 'Drinks' });
  const start = (categoryId: number | null) =>
    ask('POST', '/stock-take-sessions', { name: 'December', categoryId, syncId: 'count' });
  expect((await start(category.id)).body).toMatchObject({ categoryId: category.id, plannedItemCount: 0 });
  expect((await start(null)).body).toMatchObject({ categoryId: null, categorySyncId: null, plannedItemCount: 3 });
});

test('a count at a branch is compared with the stock of that branch', async () => {
  const [main, annex] = device.branchIds;
  // Annex has 8 of the 20.
  await device.write(async (work) => {
    const { applyBranchStockDelta } = await import('./branchStock.ts');
    const move = { productId: products.Rice!, reason: 'transfer_in' } as const;
    for (const [branchId, held] of [
      [main, 12],
      [annex, 8],
    ] as const) {
      await applyBranchStockDelta(work, { ...move, branchId, delta: 1 });
      await work.sql.run('UPDATE product_branch_stock SET stock = ? WHERE product_id = ? AND branch_id = ?', [
        String(held),
        products.Rice!,
        branchId,
      ]);
    }
  });
  await startCount(annex);
  const { body } = await ask('GET', `/stock-take-sessions/${id}`);
  expect(body.products.map(({ name, stock }: { name: string; stock: string }) => [name, stock])).toContainEqual([
    'Rice',
    '8',
  ]);
  await count({ [products.Rice!]: 5 });
  expect((await commit()).body.adjustments).toMatchObject([{ deltaQty: -3, branchId: annex }]);
  expect([await stockOf('Rice'), await shelfOf('Rice', annex), await shelfOf('Rice', main)]).toEqual([17, 5, 12]);
});

test('a count is void after a correction of the stock, until the product is counted again', async () => {
  const line = { productId: products.Salt, productName: 'Salt', quantity: 1, unitCost: 2, orderMode: 'retail' };
  const order = (await ask('POST', '/purchase-orders', { supplier: 'Mill', items: [line] })).body;
  const receive = (receivedQty: number) =>
    ask('POST', `/purchase-orders/${order.id}/receive`, {
      receivedItems: [{ ...line, receivedQty }],
      markComplete: false,
    });
  await receive(9);
  await startCount();
  await count({ [products.Rice!]: 18, [products.Soap!]: 4, [products.Salt!]: 10.5 });
  await ask('POST', '/stock-adjustments', { productId: products.Rice, deltaQty: -2, reason: 'damage' });
  await ask('PUT', `/products/${products.Soap}`, { stock: 4 });
  // The delivery was entered by mistake, and these goods were never there.
  await receive(-9);
  const isCorrected = async (name: string) =>
    (await ask('GET', `/stock-take-sessions/${id}`)).body.session.counts[products[name]!].isCorrected;
  expect([await isCorrected('Rice'), await isCorrected('Soap')]).toEqual([true, true]);
  await count({ [products.Soap!]: 3 });
  expect((await commit()).body.adjustments).toMatchObject([{ productId: products.Soap, deltaQty: -1 }]);
  expect([await stockOf('Rice'), await stockOf('Soap'), await stockOf('Salt')]).toEqual([18, 3, 10.5]);
  expect([await isCorrected('Rice'), await isCorrected('Soap')]).toEqual([true, undefined]);
  const toCountAgain = async () =>
    (await ask('GET', '/stock-take-sessions?counts=total')).body.map(
      (session: { toCountAgain: number }) => session.toCountAgain,
    );
  expect(await toCountAgain()).toEqual([2]);
  await startCount();
  await count({ [products.Rice!]: 18 });
  await commit();
  expect(await toCountAgain()).toEqual([0, 1]);
});

test('a committed count keeps showing its differences, whatever has changed since', async () => {
  await startCount();
  await count({ [products.Rice!]: 18, [products.Soap!]: 5, [products.Salt!]: 12 });
  await commit();
  await ask('POST', '/stock-adjustments', { productId: products.Soap, deltaQty: -3, reason: 'theft' });
  await ask('PUT', `/products/${products.Rice}`, { costPrice: 99, active: false });
  const { body } = await ask('GET', `/stock-take-sessions/${id}`);
  expect(body.products).toMatchObject([
    { name: 'Rice', stock: '20', costPrice: '2.5' },
    { name: 'Salt', stock: '10', costPrice: '2.5' },
    { name: 'Soap', stock: '5' },
  ]);
});

test('a cleared count is removed from its session', async () => {
  await startCount();
  await count({ [products.Rice!]: 1, [products.Soap!]: 1 });
  device.takeOutbox();
  const { body } = await count({ [products.Salt!]: 2 }, [products.Rice!]);
  expect(Object.keys(body.counts).map(Number)).toEqual([products.Soap, products.Salt]);
  // The device sends only the new and the cleared count, not the earlier ones.
  expect(JSON.stringify(device.takeOutbox())).not.toContain(`"${products.Soap}"`);
  const again = { counts: { [products.Salt!]: 3 } };
  const { body: saved } = await ask('PUT', `/stock-take-sessions/${id}/counts?counts=saved`, again);
  expect(saved.counts).toEqual({ [products.Salt!]: expect.objectContaining({ qty: 3 }) });
  const [listed] = (await ask('GET', '/stock-take-sessions?counts=total')).body;
  expect([listed.countedItems, listed.counts]).toEqual([2, undefined]);
});
