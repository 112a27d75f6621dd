import { beforeEach, expect, test } from 'vitest';
import { startTestDevice, type TestDevice } from '../testing.ts';

let device: TestDevice;
let productId: number;
beforeEach(async () => {
  device = await startTestDevice();
  const { body: supplier } = await device.ask('POST', '/suppliers', { companyName: 'Brewery' });
  const form = { name: 'Soda', stock: 10, costPrice: 12.5, supplierId: supplier.id };
  productId = (await device.ask('POST', '/products', form)).body.id;
});

const claim = (changes: object = {}) =>
  device.ask('POST', '/supplier-returns', { productId, quantity: 4, type: 'bad_order', reason: 'expired', ...changes });
const settle = (id: number, form: object) => device.ask('POST', `/supplier-returns/${id}/settle`, form);
const stock = async () => (await device.ask('GET', `/products/${productId}`)).body.stock;

test('claimed goods leave the stock at once, and their replacement is added only once', async () => {
  const { status, body } = await claim({ notes: ' torn ' });
  expect([status, await stock()]).toEqual([201, 6]);
  expect(body).toMatchObject({ supplierName: 'Brewery', totalValue: '50.00', status: 'pending', notes: 'torn' });
  const [adjustment] = (await device.ask('GET', '/stock-adjustments?reason=supplier_return')).body;
  expect(adjustment).toMatchObject({ id: body.stockAdjustmentId, deltaQty: -4, note: 'Bad Order: expired — torn' });

  const replaced = { action: 'replaced', replacedQty: 5 };
  const answers = await Promise.all([settle(body.id, replaced), settle(body.id, replaced)]);
  expect(answers.map((answer) => answer.status)).toEqual([200, 409]);
  expect(answers[1]!.body.error).toBe('Claim is already replaced; cannot re-settle.');
  expect(await stock()).toBe(11);
});

test('fractions of goods sold by weight can be claimed, replaced and written off', async () => {
  await device.ask('PUT', `/products/${productId}`, { allowFraction: true });
  const first = (await claim({ quantity: 0.4 })).body;
  expect([first.quantity, first.totalValue, await stock()]).toEqual([0.4, '5.00', 9.6]);
  expect((await settle(first.id, { action: 'replaced', replacedQty: 0 })).body.error).toBe(
    'replacedQty must be a positive number',
  );
  expect((await settle(first.id, { action: 'replaced', replacedQty: 0.3 })).body.replacedQty).toBe(0.3);
  const second = (await claim({ quantity: 0.4 })).body;
  await device.ask('PUT', `/products/${productId}`, { allowFraction: false });
  expect((await settle(second.id, { action: 'replaced', replacedQty: 0.4 })).status).toBe(200);
  await device.ask('PUT', `/products/${productId}`, { allowFraction: true });
  for (const quantity of [0.1, 0.2]) {
    const { id } = (await claim({ quantity })).body;
    await settle(id, { action: 'written_off' });
  }
  await device.ask('POST', '/stock-adjustments', { productId, deltaQty: -0.35, reason: 'spoilage' });
  expect(await stock()).toBe(9.25);
  expect((await device.ask('GET', '/stock-adjustments/spoilage-rates')).body.items).toMatchObject([
    { totalLossQty: 0.65, byReason: { written_off: 0.3, spoilage: 0.35 } },
  ]);
});

test('a retry of a claim takes the goods out only once', async () => {
  const claims = [await claim({ syncId: 'claim-1' }), await claim({ syncId: 'claim-1' })];
  expect(claims[1]).toEqual(claims[0]);
  expect(await stock()).toBe(6);
});

test('the list has the latest 200 claims, but all that are pending', async () => {
  for (let at = 0; at < 201; at++) await claim({ quantity: 1 });
  const count = async (query: string) => (await device.ask('GET', `/supplier-returns${query}`)).body.length;
  expect([await count(''), await count('?status=pending')]).toEqual([200, 201]);
});

test('a refund is an amount, and moves no stock', async () => {
  const { id } = (await claim({ type: 'return', quantity: '3' })).body;
  expect((await settle(id, { action: 'refunded', refundAmount: 0 })).status).toBe(400);
  const settled = await settle(id, { action: 'refunded', refundAmount: 150.5 });
  expect(settled.body).toMatchObject({ status: 'refunded', refundAmount: '150.50', replacedQty: null });
  expect(await stock()).toBe(7);
});

test.each([
  [{ quantity: 2.5 }, 'quantity must be a positive integer'],
  [{ quantity: 2.5, productId: 999 }, 'quantity must be a positive integer'],
  [{ type: 'gift' }, 'type must be one of: return, bad_order'],
  [{ reason: 'old' }, 'reason must be one of: expired, damaged, defective, other'],
  [{ productId: 999 }, 'Product not found'],
])('%j is refused', async (wrong, error) => {
  expect((await claim(wrong)).body).toEqual({ error });
  expect(await stock()).toBe(10);
});
