/*
 * Drives the purchase and payment routes of a test shop through their paths and compares orders,
 * registers and the store fund afterwards. The shop and its registers are started once and shared,
 * while each test gets a fresh order of 10 soaps at 100, so 1000 is the total behind many amounts
 * below. Register entries and the fund balance carry over from test to test. An expected number of
 * entries therefore relies on what earlier tests left behind.
 */
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest';
import { startTestShop, type TestBrowser, type TestShop } from '../../server/testing.ts';

let shop: TestShop;
/**
 * Undefined until `beforeAll` has signed these people in, which is why the helpers accept
 * undefined and assert with `!`.
 */
let [admin, manager, cashier]: TestBrowser[] = [];
let orderId: number;
/** The id of each person's open register. */
const funds = new Map<TestBrowser, number>();

beforeAll(async () => {
  shop = await startTestShop();
  [admin, manager, cashier] = [await shop.signedIn(), await shop.signedIn('manager'), await shop.signedIn('cashier')];
  // The administrator opens no register. The test of the store fund relies on that when it expects
  // a cash payment to be refused.
  for (const person of [manager, cashier]) {
    const form = { openAmount: 5000, deviceId: person!.deviceId };
    funds.set(person!, (await person!.post('/api/cash-funds/open', form)).body.id);
  }
});
afterAll(() => shop.close());

beforeEach(async () => {
  const items = [{ productId: 1, productName: 'Soap', quantity: 10, unitCost: 100, orderMode: 'retail' }];
  orderId = (await admin!.post('/api/purchase-orders', { supplier: 'Lumbra', items })).body.id;
});

const path = (rest = '') => `/api/purchase-orders/${orderId}/payments${rest}`;
const pay = (person: TestBrowser | undefined, amount: number, method = 'cash', details: object = {}) =>
  person!.post(path(), { amount, method, ...details });
const order = async () =>
  (await admin!.get('/api/purchase-orders')).body.find(({ id }: { id: number }) => id === orderId);
const balance = async () => (await admin!.get('/api/fund/balance')).body.balance;

/**
 * `side` picks the list within the register: `adjustments` for cash, `ewalletAdjustments` for
 * e-wallets. The register is looked up in `funds`, so a test that signs in somebody new has to add
 * theirs first.
 */
async function entriesOf(person: TestBrowser | undefined, side = 'adjustments') {
  return (await person!.get(`/api/cash-funds/${funds.get(person!)}`)).body[side];
}

test('the payment of a cashier leaves the drawer at once, but the order is paid only when it is approved', async () => {
  const before = await balance();
  // The payment is pending, so the register loses 300 while the order still shows 0 as paid. The
  // spaces around the note must be gone in the answer.
  const { status, body } = await pay(cashier, 300, 'cash', { note: ' First half ' });
  expect(status).toBe(201);
  expect(body).toMatchObject({
    payment: { amount: 300, status: 'pending', note: 'First half' },
    purchaseOrder: { amountPaid: 0, paymentStatus: 'not_paid' },
  });
  expect(await entriesOf(cashier)).toMatchObject([
    {
      id: body.payment.adjustmentLinkId,
      amount: -300,
      category: 'Inventory',
      recipient: 'Lumbra',
      poPaymentLink: true,
    },
  ]);
  expect(await order()).toMatchObject({ lastPaidByName: null, amountToApprove: 300 });
  // The pending 300 already takes up part of the 1000. That leaves 700, so 701 is refused although
  // nothing counts as paid yet.
  expect((await pay(manager, 701)).body.error).toBe(
    'Amount ₱701.00 exceeds remaining balance ₱700.00 (₱300.00 is awaiting approval).',
  );

  const approve = () => manager!.post(path(`/${body.payment.id}/approve`));
  // Of two approvals at the same time one must fail, or the 300 would count twice. Sorting the
  // answers makes it irrelevant which of them wins.
  const answers = await Promise.all([approve(), approve()]);
  expect(answers.map((answer) => answer.status).sort()).toEqual([200, 409]);
  expect(await order()).toMatchObject({
    amountPaid: 300,
    paymentStatus: 'partial',
    lastPaidByName: cashier!.user.fullName,
  });
  expect(await balance()).toBe(before - 300);

  // One of these is rejected and the other deleted while both are pending. Both must give back
  // their register entry and leave the list of payments, so that the 300 from above is what
  // remains.
  const [refused, voided] = [(await pay(cashier, 100)).body.payment, (await pay(cashier, 50)).body.payment];
  expect((await order()).amountToApprove).toBe(150);
  expect((await manager!.post(path(`/${refused.id}/reject`))).body).toMatchObject({ reversedCashAdjustment: true });
  await manager!.delete(path(`/${voided.id}`));
  expect((await order()).amountToApprove).toBe(0);
  expect(await entriesOf(cashier)).toHaveLength(1);
  expect((await manager!.get(path())).body).toHaveLength(1);

  // Voiding an approved payment has to undo three things: the paid amount of the order, the entry
  // in the register and the posting in the store fund.
  const takenBack = await manager!.delete(path(`/${body.payment.id}`));
  expect(takenBack.body).toMatchObject({ reversedCashAdjustment: true, purchaseOrder: { paymentStatus: 'not_paid' } });
  expect([await entriesOf(cashier), await balance()]).toEqual([[], before]);
});

test('the register entry of a payment can be changed only from its purchase', async () => {
  await pay(cashier, 300);
  const [entry] = (await entriesOf(cashier)).slice(-1);
  // Hides the outer `path` within this test. This one leads to the register entry, which is
  // addressed by its time.
  const path = `/api/cash-funds/${funds.get(cashier!)}/adjustments/${encodeURIComponent(entry.time)}`;
  const items = [{ productName: 'Soap', quantity: 1, unitCost: 300, orderMode: 'retail' }];
  const conversion = { fundId: funds.get(cashier!), expenseTime: entry.time, supplier: 'Lumbra', items };
  // The calls run one after another while the array is built. The check after the loop makes sure
  // that none of them has altered the entry.
  for (const { status, body } of [
    await admin!.delete(path),
    await admin!.put(path, { amount: 1 }),
    await admin!.post('/api/purchase-orders/convert-from-expense', conversion),
  ]) {
    expect([status, body.error]).toEqual([409, expect.stringContaining("that purchase's payment history")]);
  }
  expect((await entriesOf(cashier)).at(-1)).toEqual(entry);

  // Without its purchase the entry can be deleted. Otherwise it would stay in the register for good.
  const linked = async () =>
    (await admin!.get('/api/cash-funds/expenses')).body.find(({ time }: { time: string }) => time === entry.time)
      .poPaymentLink;
  expect(await linked()).toBe(true);
  await admin!.delete(`/api/purchase-orders/${orderId}`);
  expect(await linked()).toBe(undefined);
  expect((await admin!.delete(path)).status).toBe(200);
});

test('a cashier can note how an order will be paid, but not mark it as paid', async () => {
  const goods = { productId: 1, productName: 'Soap', quantity: 10, unitCost: 100, orderMode: 'retail' };
  const edit = async (person: TestBrowser | undefined, details: object, quantity = 10) =>
    (await person!.put(`/api/purchase-orders/${orderId}`, { items: [{ ...goods, quantity }], ...details })).body;
  const refusal = "Only an admin or manager can mark an order as Paid. Record the payment with 'Pay'.";
  const part = { type: 'cheque', amount: 900, reference: '12' };
  // Setting the status and noting parts that add up to the total, 900 + 100 = 1000, both amount to
  // marking the order as paid, so both are refused.
  for (const paid of [{ paymentStatus: 'paid' }, { paymentSplits: [part, { type: 'cash', amount: 100 }] }]) {
    expect(await edit(cashier, paid)).toEqual({ error: refusal });
  }
  const onCredit = { paymentStatus: 'on_credit', paymentType: 'cheque', paymentReference: '12' };
  expect(await edit(cashier, onCredit)).toMatchObject(onCredit);

  expect(await edit(cashier, { paymentSplits: [part] })).toMatchObject({ paymentStatus: 'partial' });
  const kept = { paymentStatus: 'partial', paymentSplits: [part] };
  // With 9 pieces the total falls to 900, which the noted 900 would cover. Sent by a cashier, the
  // order stays partial all the same.
  expect(await edit(cashier, { paymentSplits: [part] }, 9)).toMatchObject({ ...kept, totalCost: 900 });
  expect(await edit(cashier, { paymentStatus: 'not_paid' })).toMatchObject({ ...kept, totalCost: 1000 });
  // The same 900 against a total of 900 makes the order paid when a manager sends it, and the
  // cashier's edit after it does not turn that back.
  expect(await edit(manager, { paymentSplits: [part] }, 9)).toMatchObject({ paymentStatus: 'paid' });
  expect(await edit(cashier, { paymentStatus: 'not_paid' }, 9)).toMatchObject({ paymentStatus: 'paid' });
});

test('only an administrator can cancel an order whose goods were received', async () => {
  const goods = { productId: 1, productName: 'Soap', unitCost: 100, orderMode: 'retail' };
  const status = async (person: TestBrowser | undefined, status: string) => {
    const { body } = await person!.patch(`/api/purchase-orders/${orderId}/status`, { status });
    return body.error ?? body.status;
  };
  expect([await status(cashier, 'cancelled'), await status(cashier, 'pending')]).toEqual(['cancelled', 'pending']);
  // 16 pieces arrive although 10 were ordered, so the goods are worth 1600. After the payment of
  // 200, 1400 is owed.
  const delivery = { receivedItems: [{ ...goods, receivedQty: 16 }], markComplete: false };
  await cashier!.post(`/api/purchase-orders/${orderId}/receive`, delivery);
  await pay(manager, 200);
  const refusal = 'Its goods were received, and ₱1,400.00 is still owed. Only an admin can cancel it.';
  for (const person of [cashier, manager]) expect(await status(person, 'cancelled')).toBe(refusal);
  // Another status in between makes no difference.
  await status(cashier, 'ordered');
  expect(await status(cashier, 'cancelled')).toBe(refusal);
  const closed = await manager!.post(`/api/purchase-orders/${orderId}/close-partial`);
  expect(closed.body).toMatchObject({ status: 'received', totalCost: 1600 });
  expect(await status(manager, 'cancelled')).toBe(refusal);
  const { payment } = (await pay(manager, 1400)).body;
  const paid = 'Its goods were received and paid for. Only an admin can cancel it.';
  for (const person of [cashier, manager]) expect(await status(person, 'cancelled')).toBe(paid);
  // Without this payment the order owes 1400 again. The administrator claims to have seen 1000, so
  // the cancellation is refused as outdated. Without such a claim it goes through below.
  await manager!.delete(path(`/${payment.id}`));
  const asShown = { status: 'cancelled', shownOwed: 1000 };
  expect((await admin!.patch(`/api/purchase-orders/${orderId}/status`, asShown)).body.error).toBe(
    'This order has changed: ₱1400.00 owed for its goods.',
  );
  expect(await status(admin, 'cancelled')).toBe('cancelled');
});

test('a retry of a payment is applied once, and the last payment completes the order', async () => {
  for (const _ of [1, 2]) await pay(manager, 600, 'ewallet', { syncId: 'half' });
  expect(await entriesOf(manager, 'ewalletAdjustments')).toHaveLength(1);
  // 600 + 399.996 = 999.996. The missing 0.004 does not keep the order from being paid, and the
  // method of this last payment replaces `ewallet` as that of the order.
  expect((await pay(manager, 399.996)).body.purchaseOrder).toMatchObject({
    paymentStatus: 'paid',
    paymentType: 'cash',
  });
});

test('a payment is taken from the e-wallet account that the cashier chose', async () => {
  const payer = await shop.signedIn('manager');
  const ewalletOpenings = ['gcash', 'maya'].map((accountId) => ({ accountId, openAmount: 500 }));
  const { body: register } = await payer.post('/api/cash-funds/open', {
    openAmount: 0,
    ewalletOpenings,
    deviceId: payer.deviceId,
  });
  funds.set(payer, register.id);
  // `bank` is not among the accounts that this register was opened with, so the payment is refused
  // instead of being booked on another one.
  expect((await pay(payer, 300, 'ewallet', { ewalletAccountSyncId: 'bank' })).status).toBe(400);
  await pay(payer, 300, 'ewallet', { ewalletAccountSyncId: 'maya' });
  expect(await entriesOf(payer, 'ewalletAdjustments')).toMatchObject([{ amount: -300, ewalletAccountSyncId: 'maya' }]);
});

test('the store fund pays no more than it has, and gets voided payments back', async () => {
  const held = await balance();
  // Brings the fund to exactly 400, whatever earlier tests have left in it.
  await admin!.post('/api/fund/entries', { type: 'in', category: 'other', amount: 400 - held });
  expect((await pay(cashier, 10, 'fund')).status).toBe(403);
  expect((await pay(admin, 401, 'fund')).body.error).toBe('Amount ₱401.00 exceeds the Store Fund balance ₱400.00.');
  const { payment } = (await pay(admin, 250, 'fund')).body;
  // A payment from the fund has no register entry, hence the null link here and the `false` when
  // it is voided. 400 - 250 leaves 150.
  expect([payment.adjustmentLinkId, await balance()]).toEqual([null, 150]);
  expect((await admin!.delete(path(`/${payment.id}`))).body).toMatchObject({ reversedCashAdjustment: false });
  expect(await balance()).toBe(400);
  // Without a register only the fund can pay.
  expect((await pay(admin, 10)).status).toBe(403);
});

test('people who are limited to some branches reach only the orders of these', async () => {
  const elsewhere = await shop.signedIn('multibranch');
  // Limits this person to branch 1. The order was created without naming a branch and stays out of
  // reach until it is moved there below.
  await shop.database.run('INSERT INTO user_branch_scopes (orvek_account_id, user_id, branch_id) VALUES (2, ?, 1)', [
    elsewhere.user.id,
  ]);
  const denied = { error: 'You do not have access to that branch.' };
  expect((await elsewhere.get(path())).body).toEqual(denied);
  // The empty body holds no valid amount, so this answer also shows that the branch is checked
  // before the payment is read.
  expect((await elsewhere.post(path(), {})).body).toEqual(denied);
  expect((await elsewhere.patch(`/api/purchase-orders/${orderId}/status`, {})).body).toEqual(denied);
  expect((await elsewhere.get(`/api/purchase-orders?id=${orderId}`)).body).toEqual([]);
  expect((await elsewhere.get('/api/purchase-orders?branchId=2')).body).toEqual(denied);
  await admin!.put(`/api/purchase-orders/${orderId}`, { branchId: '1' });
  expect((await elsewhere.get('/api/purchase-orders')).body).toMatchObject([{ id: orderId }]);
  expect((await elsewhere.patch(`/api/purchase-orders/${orderId}/status`, { status: 'ordered' })).status).toBe(200);
});
