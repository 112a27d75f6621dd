import { expect, test } from 'vitest';
import { queries } from '../../database/drizzle.ts';
import { productsTable } from '../../database/schema/index.ts';
import { startTestDevice } from '../testing.ts';

const MAIN = 2;
const EXPIRY = new Date('2027-01-05');

async function shopWithRice(stock: string) {
  const device = await startTestDevice();
  await queries(device.database)
    .insert(productsTable)
    .values([
      { id: 7, orvekAccountId: 2, name: 'Rice', stock, costPrice: '10', expiresAt: EXPIRY },
      { id: 8, orvekAccountId: 3, name: 'Not ours', stock: '9' },
    ]);
  const adjust = (body: object) =>
    device.ask('POST', '/stock-adjustments', { productId: 7, reason: 'damage', ...body });
  const rice = async () => (await device.ask('GET', '/products/7')).body;
  return { ...device, adjust, rice };
}

test('an adjustment changes the stock of account and branch, and is sent before these changes', async () => {
  const { adjust, rice, ask, takeOutbox, announced } = await shopWithRice('4');
  const { status, body } = await adjust({ deltaQty: '-10', reason: ' spoilage ', note: ' wet ' });
  expect(status).toBe(201);
  expect(body).toMatchObject({
    productId: 7,
    branchId: MAIN,
    deltaQty: -10,
    reason: 'spoilage',
    note: 'wet',
    costAtAdjustment: '10',
    createdByName: 'Ana Reyes',
    productSyncId: expect.any(String),
  });
  expect((await rice()).stock).toBe(-6);
  expect((await ask('GET', '/products/7/branch-stock')).body.branches).toEqual([{ branchId: MAIN, stock: -6 }]);
  expect(takeOutbox()).toMatchObject([
    { tableName: 'stock_adjustments', op: 'insert', syncId: body.syncId, payload: { deltaQty: -10 } },
    {
      tableName: 'products',
      op: 'stock_delta',
      syncId: body.productSyncId,
      payload: { delta: -10, reason: 'adjustment' },
    },
    { tableName: 'product_branch_stock', op: 'stock_delta', payload: { delta: -10, reason: 'adjustment' } },
  ]);
  expect(announced).toEqual(['sync:stockAdjustments', 'sync:stock']);
});

test('a retry of an adjustment is applied once', async () => {
  const { adjust, rice } = await shopWithRice('5');
  const answers = [await adjust({ deltaQty: -2, syncId: 'one' }), await adjust({ deltaQty: -2, syncId: 'one' })];
  expect(answers[1]).toEqual(answers[0]);
  expect((await rice()).stock).toBe(3);
});

test.each([
  { reason: 'expired', deltaQty: -5, expires: false },
  { reason: 'expired', deltaQty: -3, expires: true },
  { reason: 'damage', deltaQty: -5, expires: true },
])(
  'after $deltaQty of 5 pieces ($reason), the product still has an expiry date: $expires',
  async ({ expires, ...adjustment }) => {
    const { adjust, rice } = await shopWithRice('5');
    await adjust(adjustment);
    expect((await rice()).expiresAt).toBe(expires ? EXPIRY.toISOString() : null);
  },
);

test.each([
  { body: { productId: 'x' }, status: 400, error: 'productId is required.' },
  { body: { deltaQty: 2.5 }, status: 400, error: 'deltaQty must be a non-zero integer.' },
  { body: { deltaQty: '0' }, status: 400, error: 'deltaQty must be a non-zero integer.' },
  { body: { deltaQty: 2 ** 53 }, status: 400, error: 'deltaQty must be a non-zero integer.' },
  {
    body: { reason: 'Spoilage' },
    status: 400,
    error:
      'reason must be one of: stock_take, spoilage, damage, expired, theft, internal_use, giveaway, correction, supplier_return, transfer_out, transfer_in',
  },
  { body: { branchId: 3 }, status: 400, error: 'Invalid branchId for this tenant.' },
  { body: { productId: 8 }, status: 404, error: 'Product not found.' },
])('$body is refused and changes nothing', async ({ body, status, error }) => {
  const { adjust, rice, ask } = await shopWithRice('5');
  expect(await adjust({ deltaQty: -1, ...body })).toEqual({ status, body: { error } });
  expect((await rice()).stock).toBe(5);
  expect((await ask('GET', '/stock-adjustments')).body).toEqual([]);
});

test('the loss report adds up the lost goods of each product, the costliest first', async () => {
  const { adjust, ask, database } = await shopWithRice('50');
  await queries(database)
    .insert(productsTable)
    .values({ id: 9, orvekAccountId: 2, name: 'Saffron', costPrice: '400.55' });
  await adjust({ deltaQty: -2, reason: 'spoilage' });
  await adjust({ deltaQty: -1, reason: 'theft' });
  await adjust({ deltaQty: 5, reason: 'spoilage' });
  await adjust({ deltaQty: -3, reason: 'supplier_return' });
  await adjust({ deltaQty: -1, productId: 9 });
  expect((await ask('GET', '/stock-adjustments/spoilage-rates?withinDays=0')).body).toEqual({
    withinDays: 30,
    items: [
      {
        productId: 9,
        productName: 'Saffron',
        currentStock: -1,
        totalLossQty: 1,
        totalLossValue: 400.55,
        adjustmentCount: 1,
        byReason: { damage: 1 },
      },
      {
        productId: 7,
        productName: 'Rice',
        currentStock: 49,
        totalLossQty: 3,
        totalLossValue: 30,
        adjustmentCount: 2,
        byReason: { spoilage: 2, theft: 1 },
      },
    ],
  });
});

test('the loss report totals all products, and has claims from the day on which they are written off', async () => {
  const { adjust, ask, database } = await shopWithRice('50');
  await queries(database).insert(productsTable).values({ id: 9, orvekAccountId: 2, name: 'Saffron', costPrice: '400' });
  await adjust({ deltaQty: -1 });
  const claim = async (quantity: number, action: string) => {
    const form = { productId: 9, quantity, type: 'bad_order', reason: 'defective' };
    const { body } = await ask('POST', '/supplier-returns', form);
    await ask('POST', `/supplier-returns/${body.id}/settle`, { action, refundAmount: 1 });
    return body.id;
  };
  await claim(3, 'refunded');
  await claim(2, 'written_off');
  const longAgo = await claim(5, 'written_off');
  await database.run('UPDATE supplier_returns SET settled_at = 0 WHERE id = ?', [longAgo]);
  expect((await ask('GET', '/stock-adjustments/spoilage-rates?limit=1&total=true')).body).toMatchObject({
    items: [{ productName: 'Saffron', totalLossQty: 2, totalLossValue: 800, byReason: { written_off: 2 } }],
    total: { products: 2, value: 810 },
  });
});

test('the list is filtered, newest first, and ignores what it cannot read', async () => {
  const { adjust, ask } = await shopWithRice('50');
  for (const deltaQty of [-1, -2, -3]) await adjust({ deltaQty, reason: deltaQty === -2 ? 'theft' : 'damage' });
  const listed = async (query: string) =>
    (await ask('GET', `/stock-adjustments?${query}`)).body.map((row: { deltaQty: number }) => row.deltaQty);
  expect(await listed('limit=0&reason=unknown&from=never')).toEqual([-3, -2, -1]);
  expect(await listed('reason=damage&productId=7')).toEqual([-3, -1]);
  expect(await listed('limit=-4')).toEqual([-3]);
  expect(await listed('to=2020-01-01')).toEqual([]);
});
