import { setTimeout } from 'node:timers/promises';
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest';
import { ordersTable } from '../../database/schema/index.ts';
import { formatPrintedDateTime } from '../../domain/dates.ts';
import type { ClosingReport } from '../../domain/register/closingReport.ts';
import { tallyRegister } from '../../domain/register/tally.ts';
import { computeReading, currentReading } from '../../domain/register/zReading.ts';
import { PASSWORD, startTestShop, type TestBrowser, type TestShop } from '../../server/testing.ts';

let shop: TestShop;
let [cashier, manager, admin]: TestBrowser[] = [];
beforeAll(async () => {
  shop = await startTestShop();
  cashier = await shop.signedIn('cashier');
  manager = await shop.signedIn('manager');
  admin = await shop.signedIn();
});
afterAll(() => shop.close());

let id: number;
beforeEach(async () => {
  const opened = await cashier!.post('/api/cash-funds/open', { openAmount: 100, deviceId: cashier!.deviceId });
  expect(opened.status).toBe(201);
  id = opened.body.id;
  return async () => {
    await admin!.post(`/api/cash-funds/${id}/force-close`);
  };
});

test('a cashier closes their own register with a count, once', async () => {
  const close = (closeAmount?: unknown) => cashier!.post(`/api/cash-funds/${id}/close`, { closeAmount });
  expect((await close()).body).toEqual({ error: 'Actual cash count is required.' });
  expect((await close(99.5)).body).toMatchObject({ closeAmount: 99.5, closeTime: expect.any(String) });
  expect((await close(99.5)).status).toBe(403);

  const report = { cashFundId: id, snapshot: { variance: -0.5 }, htmlReport: '<p>', syncId: `close ${id}` };
  const [first, again] = [
    await cashier!.post('/api/closing-reports', report),
    await cashier!.post('/api/closing-reports', report),
  ];
  expect(first).toMatchObject({ status: 201, body: { userId: expect.any(Number), snapshot: { variance: -0.5 } } });
  expect(again.body).toEqual(first.body);
  const settle = () => manager!.patch(`/api/closing-reports/${first.body.id}/settle-short`);
  expect((await settle()).body).toMatchObject({ shortPaidAt: expect.any(String) });
  expect((await settle()).body).toEqual({ error: 'Short already settled' });
});

test('a close that was counted against older figures is refused, and leaves no report', async () => {
  const { post, get, deviceId } = await shop.signedIn('cashier');
  const path = `/api/cash-funds/${(await post('/api/cash-funds/open', { openAmount: 100, deviceId })).body.id}`;
  const report = { snapshot: { variance: 0 }, htmlReport: `<p>${path}` };
  const close = (state: string) => post(`${path}/close`, { closeAmount: 100, report, state });
  const state = async () => (await get(`${path}/takings`)).body.state;
  const reports = async () =>
    (await admin!.get('/api/closing-reports')).body.filter(
      ({ htmlReport }: ClosingReport) => htmlReport === report.htmlReport,
    );
  const items = [{ productName: 'Rice', quantity: 1, unitPrice: 50, subtotal: 50 }];
  const sell = () => post('/api/orders', { deviceId, items, total: 50 });
  const { body: sold } = await sell();
  for (const change of [
    sell,
    () => post(`${path}/adjust`, { amount: -5, reason: 'ice' }),
    () => post(`/api/orders/${sold.id}/refund`, { full: true, refundMethod: 'cash' }),
  ]) {
    const before = await state();
    expect((await change()).status).toBeLessThan(300);
    expect(await close(before)).toMatchObject({ status: 409, body: { isChanged: true } });
  }
  expect(await reports()).toEqual([]);
  expect((await close(await state())).status).toBe(200);
  expect(await reports()).toMatchObject([report]);
});

test('a cashier cannot force-close the register of another one', async () => {
  const other = await shop.signedIn('cashier');
  expect((await other.post(`/api/cash-funds/${id}/force-close`)).status).toBe(403);
});

test('a takeover needs both passwords, and its report is stored under the name of the cashier', async () => {
  const other = await shop.signedIn('cashier');
  const right = {
    cashierPassword: PASSWORD,
    supervisorUsername: manager!.user.username,
    supervisorPassword: PASSWORD,
    closeAmount: 0,
    snapshot: { variance: { cash: -100, ewallet: 0 }, takeover: 'mine' },
    htmlReport: '<p>',
  };
  const takeOver = (changes: object) => manager!.post(`/api/cash-funds/${id}/takeover-close`, { ...right, ...changes });
  for (const [changes, status, error] of [
    [{ cashierPassword: '' }, 400, "Original cashier's password is required."],
    [{ supervisorPassword: '' }, 400, 'Supervisor credentials are required.'],
    [{ closeAmount: 'x' }, 400, 'Actual cash count is required.'],
    [{ htmlReport: '' }, 400, 'snapshot and htmlReport are required.'],
    [{ cashierPassword: 'wrong' }, 401, expect.stringMatching(/^Wrong password for .* themselves\.$/)],
    [{ supervisorUsername: other.user.username }, 403, 'Supervisor must be an admin or manager.'],
  ] as const) {
    expect(await takeOver(changes)).toMatchObject({ status, body: { error } });
  }
  // Two at once: checking a password takes a while, but a register is closed only once.
  const [first, second] = (await Promise.all([takeOver({}), takeOver({})])).sort((a, b) => a.status - b.status);
  expect([first!.status, second!.status]).toEqual([200, 409]);
  expect(first!.body.fund).toMatchObject({ closeAmount: 0 });
  const { body: report } = await admin!.get(`/api/closing-reports/${first!.body.reportId}`);
  expect(report).toMatchObject({
    userName: first!.body.fund.userName,
    snapshot: { variance: { cash: -100 }, takeover: { mode: 'takeover', supervisorRole: 'manager' } },
  });
});

test('a manager sees everything that was taken at a register, and nothing of another till', async () => {
  const { deviceId, user } = cashier!;
  const item = { productName: 'Rice', quantity: 1, unitPrice: 50, subtotal: 50 };
  await cashier!.post('/api/orders', { deviceId, items: [item], subtotal: 50, total: 50, cashReceived: 50 });
  await cashier!.post(`/api/cash-funds/${id}/adjust-ewallet`, { amount: 900, reason: 'x', ewalletAccountSyncId: 'A' });
  const cashIn = { platform: 'GCash', recipientAccount: '0917', amount: 300, serviceFee: 10, deviceId };
  expect((await cashier!.post('/api/remittance', cashIn)).status).toBe(201);
  const { body: customer } = await cashier!.post('/api/customers', { name: 'Lita', phone: '0917' });
  const payment = { amount: 20, paymentMethod: 'cash', acceptedByCashierId: user.id, cashierPassword: PASSWORD };
  const pay = `/api/customers/${customer.id}/payments`;
  await cashier!.post(pay, { ...payment, deviceId });
  await admin!.post(pay, { ...payment, deviceId: 'another till' });
  const takings = { orders: [{ total: 50 }], remittances: [{ amount: 300, serviceFee: 10 }], ledger: [{ amount: 20 }] };
  expect((await manager!.get(`/api/cash-funds/${id}/takings`)).body).toMatchObject(takings);
  // In the list of remittances, only administrators see those of others.
  expect((await admin!.get('/api/remittance')).body).toMatchObject(takings.remittances);
  expect((await manager!.get('/api/remittance')).body).toEqual([]);

  // People of other branches may not see the takings. After the close, sales of later shifts are left out.
  const elsewhere = await shop.signedIn('multibranch');
  expect((await elsewhere.get(`/api/cash-funds/${id}/takings`)).status).toBe(403);
  await cashier!.post(`/api/cash-funds/${id}/close`, { closeAmount: 0 });
  await shop.db.update(ordersTable).set({ createdAt: new Date(Date.now() + 2000) });
  expect((await manager!.get(`/api/cash-funds/${id}/takings`)).body).toMatchObject({ ...takings, orders: [] });
});

test('money counts in the drawer of the cashier who takes it, even if a request names the device of another one', async () => {
  const { post, get, user, deviceId: own } = await shop.signedIn('cashier');
  const { deviceId } = cashier!;
  const path = `/api/cash-funds/${(await post('/api/cash-funds/open', { openAmount: 100, deviceId: own })).body.id}`;
  const items = [{ productName: 'Rice', quantity: 1, unitPrice: 50, subtotal: 50 }];
  await post('/api/orders', { deviceId, items, total: 50 });
  await post(`${path}/adjust-ewallet`, { amount: 900, reason: 'x', ewalletAccountSyncId: 'B' });
  await post('/api/remittance', { platform: 'GCash', recipientAccount: '0917', amount: 300, serviceFee: 10, deviceId });
  const { body: customer } = await post('/api/customers', { name: 'Nena', phone: '0918' });
  const payment = { amount: 20, paymentMethod: 'cash', acceptedByCashierId: user.id, cashierPassword: PASSWORD };
  const pay = (deviceId: string) => post(`/api/customers/${customer.id}/payments`, { ...payment, deviceId });
  expect((await pay(deviceId)).status).toBe(403);
  expect((await pay('unused')).status).toBe(201);
  const takings = { orders: [{ total: 50 }], remittances: [{ amount: 300 }], ledger: [{ amount: 20 }] };
  expect((await get(`${path}/takings`)).body).toMatchObject(takings);
});

test('an override needs a reason, and its report shows the expected money', async () => {
  const { post, deviceId } = await shop.signedIn('cashier');
  const path = `/api/cash-funds/${(await post('/api/cash-funds/open', { openAmount: 100, deviceId })).body.id}`;
  const signed = { supervisorUsername: 'admin', supervisorPassword: PASSWORD };
  const override = (reason: string) => manager!.post(`${path}/override-close`, { ...signed, reason });
  const item = { productName: 'Rice', quantity: 1, unitPrice: 50, subtotal: 50 };
  await post('/api/orders', { deviceId, items: [item], subtotal: 50, total: 50 });
  await post(`${path}/adjust-ewallet`, { amount: 900, reason: 'x', ewalletAccountSyncId: 'A' });
  expect((await override('  ')).body).toEqual({ error: 'A reason is required for an override close.' });
  const { body } = await override('<Sick> & away');
  expect(body.fund.closeAmount).toBeNull();
  const { body: report } = await admin!.get(`/api/closing-reports/${body.reportId}`);
  expect(report.snapshot).toMatchObject({ mode: 'override', reason: '<Sick> & away', openAmount: 100 });
  expect(report.snapshot.expected).toEqual({ cash: 150, ewallet: 900 });
  expect(report.htmlReport).toContain('</b> ₱150.00</p>');
  expect(report.htmlReport).toContain('&lt;Sick&gt; &amp; away');
  expect(report.htmlReport).toContain(`</b> ${formatPrintedDateTime(report.closedAt)}</p>`);
});

test.each([
  ['manager', 403],
  ['admin', 200],
] as const)(
  'only an administrator can sign for the override close of their own register: %s, %i',
  async (role, status) => {
    const own = await shop.signedIn(role);
    const { body: fund } = await own.post('/api/cash-funds/open', { openAmount: 100, deviceId: 'lost tablet' });
    const signed = { supervisorUsername: own.user.username, supervisorPassword: PASSWORD, reason: 'Tablet is gone' };
    expect((await own.post(`/api/cash-funds/${fund.id}/override-close`, signed)).status).toBe(status);
    await admin!.post(`/api/cash-funds/${fund.id}/force-close`);
  },
);

test('two readings at once get two numbers', async () => {
  const reading = { cashFundId: id, htmlReport: '<p>', grossSales: 12.345, voidCount: 'x' };
  const answers = await Promise.all([1, 2, 3].map(() => cashier!.post('/api/z-readings', reading)));
  expect(answers.map(({ body }) => body.zNumber).sort()).toEqual([1, 2, 3]);
  expect((await admin!.get('/api/z-readings')).body[0]).toMatchObject({ grossSales: 12.35, netSales: 0, voidCount: 0 });
});

test('a shift needs a new reading only after a sale, refund or void', async () => {
  const till = await shop.signedIn('cashier');
  const sell = async () => {
    const items = [{ productName: 'Soap', quantity: 2, unitPrice: 25, subtotal: 50 }];
    return (await till.post('/api/orders', { syncId: crypto.randomUUID(), total: 50, items })).body;
  };
  const open = async () => {
    const { body } = await till.post('/api/cash-funds/open', { openAmount: 100, deviceId: till.deviceId });
    return body.id as number;
  };
  const read = async (cashFundId: number) => {
    const { body: shift } = await till.get(`/api/cash-funds/${cashFundId}/takings`);
    const tally = tallyRegister({ ...shift, accounts: [] });
    const reading = computeReading(tally, shift.orders, undefined, shift.takenBackOfEarlier);
    if (currentReading(shift, reading)) return 'the same';
    expect((await till.post('/api/z-readings', { ...reading, cashFundId, htmlReport: '<p>' })).status).toBe(201);
    return reading.takenBackOfEarlier;
  };
  const first = await open();
  const [soldFirst, soldToo] = [await sell(), await sell()];
  expect([await read(first), await read(first)]).toEqual([0, 'the same']);
  await admin!.post(`/api/cash-funds/${first}/force-close`);

  // Sales are stored with whole seconds.
  await setTimeout(1000);
  const second = await open();
  const beside = await shop.browser().signIn('owner2@example.com', till.user.username);
  const { body: elsewhere } = await beside.post('/api/cash-funds/open', { openAmount: 0, deviceId: beside.deviceId });
  await sell();
  expect([await read(second), await read(second)]).toEqual([0, 'the same']);
  await setTimeout(1000);
  const [line] = soldFirst.items;
  await till.post(`/api/orders/${soldFirst.id}/refund`, { items: [{ orderItemId: line.id, qty: 1 }] });
  await till.post(`/api/orders/${soldToo.id}/void`, {});
  expect([await read(second), await read(second)]).toEqual([75, 'the same']);
  // The cashier's other register has refunded nothing.
  expect((await beside.get(`/api/cash-funds/${elsewhere.id}/takings`)).body.takenBackOfEarlier).toEqual([]);
});
