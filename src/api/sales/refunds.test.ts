import { eq } from 'drizzle-orm';
import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import {
  customerLedgerTable,
  customersTable,
  ordersTable,
  posSettingsTable,
  productsTable,
  userBranchScopesTable,
} from '../../database/schema/index.ts';
import { tallyRegister } from '../../domain/register/tally.ts';
import { PASSWORD, startTestShop, type TestBrowser, type TestShop } from '../../server/testing.ts';

const BEN = 1;
let shop: TestShop;
let till: TestBrowser;
beforeAll(async () => {
  vi.spyOn(console, 'warn').mockReturnValue();
  shop = await startTestShop();
  till = await shop.signedIn('cashier');
  await till.post('/api/cash-funds/open', { openAmount: 0, deviceId: till.deviceId });
});
afterAll(() => shop.close());

beforeEach(async () => {
  for (const table of [ordersTable, productsTable, customersTable]) await shop.db.delete(table);
  await shop.db.insert(productsTable).values({ id: 1, syncId: 'rice', orvekAccountId: 2, name: 'Rice', stock: '100' });
  await shop.db.insert(customersTable).values({ id: BEN, syncId: 'ben', orvekAccountId: 2, name: 'Ben', phone: '1' });
});

const rice = { productSyncId: 'rice', productName: 'Rice', quantity: 10, unitPrice: 50, subtotal: 500 };

async function sell(changes: object = {}) {
  const sale = { syncId: crypto.randomUUID(), total: 500, items: [rice], paymentMethod: 'cash', ...changes };
  const { status, body } = await till.post('/api/orders', sale);
  expect([status, body.error]).toEqual([201, undefined]);
  const line = body.items[0].id;
  return {
    id: body.id,
    refund: (qty: number | number[], more: object = {}) => {
      const items = [qty].flat().map((each) => ({ orderItemId: line, qty: each }));
      return till.post(`/api/orders/${body.id}/refund`, { items, ...more });
    },
    void: (more: object = {}) => till.post(`/api/orders/${body.id}/void`, { reason: ' Wrong item ', ...more }),
  };
}

const stock = async () => (await shop.db.select().from(productsTable).get())?.stock;
const ledger = async () =>
  (await shop.db.select().from(customerLedgerTable)).map(({ type, amount, note }) => [type, Number(amount), note]);

test('a refund returns no more than what is left of a line, even if it names the line twice', async () => {
  const sale = await sell();
  expect((await sale.refund(0.5)).body).toMatchObject({ refundStatus: 'partial', refundedTotal: 25 });
  const rest = { refundStatus: 'full', refundedTotal: 500, refunded: [{ qty: 9.5 }] };
  expect((await sale.refund([6, 6])).body).toMatchObject(rest);
  expect(await stock()).toBe('100');
  expect((await sale.refund(1)).body).toEqual({ error: 'Nothing to refund' });
  expect((await sale.void()).status).toBe(409);
});

test('refunds are idempotent, and two at the same time pay only once', async () => {
  const sale = await sell();
  const statuses = (await Promise.all([sale.refund(10), sale.refund(10), sale.void()])).map(({ status }) => status);
  expect(statuses.filter((status) => status === 200)).toHaveLength(1);
  expect(await stock()).toBe('100');

  const other = await sell();
  const answers = [await other.refund(2, { requestId: 'r1' }), await other.refund(2, { requestId: 'r1' })];
  expect(answers.map(({ status, body }) => [status, body.refundedTotal])).toEqual([
    [200, 100],
    [200, 100],
  ]);
});

test('refunded wholesale units return to the stock as pieces', async () => {
  const sale = await sell({ items: [{ ...rice, quantity: 2, priceType: 'wholesale', packsPerUnit: 12 }] });
  expect(await stock()).toBe('76');
  await sale.refund(1);
  expect(await stock()).toBe('88');
});

test('a refund lowers the debt of its sale first', async () => {
  const legs = { splitCashAmount: 300, splitCreditAmount: 200 };
  const split = await sell({ paymentMethod: 'split', customerId: BEN, ...legs });
  for (const qty of [5, 2]) await split.refund(qty);
  expect(await ledger()).toEqual([
    ['charge', 200, null],
    ['refund', 200, "Refund of a split sale's credit (utang) leg"],
  ]);
  await shop.db.delete(customerLedgerTable);
  const credit = await sell({ paymentMethod: 'credit', customerId: BEN });
  for (const qty of [4, 6]) await credit.refund(qty);
  expect((await ledger()).slice(1)).toEqual([
    ['refund', 200, 'Partial refund of credit sale'],
    ['refund', 300, 'Full refund of credit sale'],
  ]);
});

test('a customer who has paid the debt of a sale gets the refund in cash, from this drawer', async () => {
  const pay = async (amount: number) => {
    const signed = { acceptedByCashierId: till.user.id, cashierPassword: PASSWORD, deviceId: till.deviceId };
    await till.post(`/api/customers/${BEN}/payments`, { amount, paymentMethod: 'cash', ...signed });
  };
  const drawer = async () => {
    const { body: register } = await till.get('/api/cash-funds/current');
    const { body: takings } = await till.get(`/api/cash-funds/${register.id}/takings`);
    return tallyRegister({ register, ...takings, accounts: [] }).expectedCash;
  };
  const owed = async () => (await till.get(`/api/customers/${BEN}`)).body.balance;
  const start = await drawer();

  const credit = await sell({ paymentMethod: 'credit', customerId: BEN });
  await pay(350.5);
  const steps = [];
  for (const qty of [2, 4, 4]) {
    await credit.refund(qty);
    steps.push([await owed(), (await drawer()) - start]);
  }
  expect(steps).toEqual([
    [49.5, 350.5],
    [0, 200],
    [0, 0],
  ]);

  const split = await sell({
    paymentMethod: 'split',
    customerId: BEN,
    splitCashAmount: 300,
    splitCreditAmount: 200,
  });
  await pay(150);
  await split.void();
  expect([await owed(), (await drawer()) - start]).toEqual([0, 0]);
});

test('a sale can be refunded after its customer was deleted', async () => {
  const sale = await sell({ paymentMethod: 'credit', customerId: BEN });
  await shop.db.delete(customersTable);
  expect((await sale.refund(10)).body).toMatchObject({ refundStatus: 'full' });
});

test('a sale can be voided only on its own day', async () => {
  const sale = await sell({ paymentMethod: 'credit', customerId: BEN });
  const { body } = await sale.void();
  expect(body).toMatchObject({ voidReason: 'Wrong item', voidedByName: till.user.fullName, refundStatus: 'none' });
  expect([await stock(), (await ledger())[1]]).toEqual(['100', ['void', 500, 'Void of credit sale']]);
  expect((await sale.void()).body).toEqual({ error: 'This order was already voided.' });
  expect((await sale.refund(1)).status).toBe(409);

  const old = await sell();
  await shop.db
    .update(ordersTable)
    .set({ createdAt: new Date(Date.now() - 86_400_000) })
    .where(eq(ordersTable.id, old.id));
  expect((await old.void()).body.error).toMatch(/^Only same-day orders can be voided/);
});

test('a multi-branch manager refunds and voids only sales of the branches that they oversee', async () => {
  const { id } = await sell();
  const overseer = await shop.signedIn('multibranch');
  const [, branchId] = shop.branchIds;
  await shop.db.insert(userBranchScopesTable).values({ orvekAccountId: 2, userId: overseer.user.id, branchId });
  await overseer.post('/api/cash-funds/open', { openAmount: 0, branchId, deviceId: overseer.deviceId });
  const refundOrVoid = { full: true, refundMethod: 'cash', reason: '-' };
  for (const way of ['refund', 'void']) {
    const { status, body } = await overseer.post(`/api/orders/${id}/${way}`, refundOrVoid);
    expect([way, status, body.error]).toEqual([way, 403, 'You do not have access to that branch.']);
  }
  await shop.db.update(ordersTable).set({ branchId });
  expect((await overseer.post(`/api/orders/${id}/refund`, refundOrVoid)).status).toBe(200);
});

test('redeemed points come back with the goods that they paid for, and earned points stay', async () => {
  await (await shop.signedIn()).put('/api/settings', { loyaltyEnabled: 'true', loyaltyEarnPerDollar: 1 });
  await shop.db.update(customersTable).set({ loyaltyPointsBalance: 7 });
  const points = async () => {
    const { loyaltyPointsBalance, loyaltyLifetimePoints } = (await shop.db.select().from(customersTable).get())!;
    return [loyaltyPointsBalance, loyaltyLifetimePoints];
  };
  const member = { loyaltyCustomerId: BEN, loyaltyRedeemPoints: 7 };
  const sale = await sell(member);
  const steps = [await points()];
  // The second refund is sent twice.
  for (const [qty, requestId] of [
    [3, 'p1'],
    [3, 'p2'],
    [3, 'p2'],
    [4, 'p3'],
  ] as const) {
    await sale.refund(qty, { requestId });
    steps.push(await points());
  }
  expect(steps).toEqual([500, 502, 504, 504, 507].map((balance) => [balance, 500]));
  await (await sell(member)).void();
  expect(await points()).toEqual([1007, 1000]);
  await shop.db.update(posSettingsTable).set({ loyaltyEnabled: 'false' });
});

test('a refund needs a supervisor if the settings say so', async () => {
  const admin = await shop.signedIn();
  await shop.db.update(posSettingsTable).set({ requireApprovalForRefund: true });
  const sale = await sell();
  expect((await sale.refund(1)).body).toEqual({ error: 'Supervisor credentials are required.' });
  const signed = { supervisorUsername: admin.user.username, supervisorPassword: PASSWORD };
  expect((await sale.refund(1, signed)).status).toBe(200);
});
