/*
 * Lets phones and the office take back the same sales, or pay and delete the same customers,
 * without knowing of each other, and checks that goods, debts and points are counted once while
 * each drawer shows the cash that really moved. `sellAndPart` makes a sale in the office and
 * leaves the phones with a copy but no connection. After the conflicting actions, `afterwards` or
 * `drawersAfterwards` syncs the phones and reads the result from the office. The tests share the
 * product, the customer Ben and three registers, and build on the amounts that earlier ones left,
 * so their order matters.
 */
import { afterAll, beforeAll, expect, onTestFinished, test, vi } from 'vitest';
import { customersTable, productsTable } from '../database/schema/index.ts';
import { tallyRegister } from '../domain/register/tally.ts';
import { PASSWORD, startTestShop, type TestBrowser, type TestShop } from '../server/testing.ts';
import { startTestPhone } from './testing.ts';

let shop: TestShop;
let office: TestBrowser;
let phones: Awaited<ReturnType<typeof startTestPhone>>[];
/** The registers of the office and of the phones, each opened with 1000. */
let registers: number[];

beforeAll(async () => {
  vi.spyOn(console, 'warn').mockReturnValue();
  shop = await startTestShop();
  office = await shop.signedIn();
  // This is the only product. Its stock starts at 100, and the tests that return everything they
  // sold expect to find 100 again.
  await shop.db.insert(productsTable).values({ orvekAccountId: 2, syncId: 'rice', name: 'Rice', stock: '100' });
  // Ben has the fixed id 1, which the queries and paths of the tests use directly.
  const ben = { id: 1, orvekAccountId: 2, syncId: 'ben', name: 'Ben', phone: '-', loyaltyPointsBalance: 9000 };
  await shop.db.insert(customersTable).values(ben);
  // Sales earn no points at this rate, so his balance of 9000 changes only when points are
  // redeemed or come back.
  await office.put('/api/settings', { loyaltyEnabled: 'true', loyaltyEarnPerDollar: 0 });
  phones = [await startTestPhone(shop.url), await startTestPhone(shop.url)];
  // The office comes first and the phones follow in their own order. The expected lists of drawers
  // rely on these positions.
  registers = [(await office.post('/api/cash-funds/open', { openAmount: 1000, deviceId: office.deviceId })).body.id];
  for (const phone of phones) {
    await phone.ask('POST', '/auth/login', { username: 'admin', password: PASSWORD });
    registers.push((await phone.ask('POST', '/cash-funds/open', { openAmount: 1000, deviceId: phone.id })).id);
  }
});
afterAll(() => shop.close());

/** Sells three pieces for 120 in the office, and leaves the phones without a connection. */
async function sellAndPart(payment: object) {
  // The list price is 3 x 50 = 150, but the sale totals 120. A refunded piece therefore gives back
  // 40 and not 50, which shows that the discount is shared out.
  const items = [{ productSyncId: 'rice', productName: 'Rice', quantity: 3, unitPrice: 50, subtotal: 150 }];
  const { body } = await office.post('/api/orders', { total: 120, items, deviceId: office.deviceId, ...payment });
  for (const phone of phones) {
    await phone.goOnline(true);
    await phone.goOnline(false);
  }
  // The path lacks the /api prefix, which `ask` on a phone does without and which calls to the
  // office add. `items` builds the refund lines for any number of pieces of this sale.
  return { path: `/orders/${body.id}`, items: (qty: number) => [{ orderItemId: body.items[0].id, qty }] };
}

/** Syncs all phones, and returns what each drawer should then hold. */
async function drawersAfterwards(): Promise<number[]> {
  // Two rounds are needed for the first phone to get what the second one sends. The phones are
  // connected when this returns, so a test that calls it in between must disconnect them again.
  for (const phone of [...phones, ...phones]) expect(await phone.goOnline(true)).toEqual({ ok: true });
  const drawers = registers.map(async (id) => {
    const { body: register } = await office.get(`/api/cash-funds/${id}`);
    const { body: takings } = await office.get(`/api/cash-funds/${id}/takings`);
    // Computes the expected cash with the same tally that the app's domain code has, from the
    // register and takings as the office reports them.
    return tallyRegister({ register, ...takings, accounts: [] }).expectedCash;
  });
  return Promise.all(drawers);
}

const pointsIn = async ({ database }: Pick<TestShop, 'database'>) =>
  (await database.all('SELECT loyalty_points_balance FROM customers WHERE id = 1'))[0]?.[0];

/** Syncs all phones, and returns the drawers, the stock, what Ben owes, his points, and what was refunded. */
async function afterwards(path: string) {
  const drawers = await drawersAfterwards();
  const { body: order } = await office.get(`/api${path}`);
  const { body: ben } = await office.get('/api/customers/1');
  const [[stock]] = (await shop.database.all('SELECT stock FROM products')) as [[string]];
  const points = await pointsIn(shop);
  // The phones must hold the same stock and points as the shop, so the values returned below stand
  // for all three databases.
  for (const phone of phones) {
    expect(await phone.database.all('SELECT stock FROM products')).toEqual([[stock]]);
    expect(await pointsIn(phone)).toBe(points);
  }
  const { refundedTotal, refundStatus, items } = order;
  const refundedQty = items[0].refundedQty;
  return { drawers, stock, owed: ben.balance, points, refundedTotal, refundStatus, refundedQty };
}

/**
 * Closes a register from the office, dated back by two seconds. Sales and payments are stored in whole seconds, so the
 * next one of the phone could otherwise seem to be from before the close.
 */
async function closeEarlier(id: number) {
  expect((await office.post(`/api/cash-funds/${id}/force-close`, {})).status).toBe(200);
  // Shifts the stored time of the close by a number of milliseconds, negative for earlier.
  const moveClose = (ms: number) =>
    shop.database.run('UPDATE cash_funds SET close_time = close_time + ? WHERE id = ?', [ms, id]);
  await moveClose(-2000);
  // The right time is restored after the test. Otherwise the register would lack what earlier tests took in those two
  // seconds.
  onTestFinished(async () => {
    await moveClose(2000);
  });
}

test('goods that two phones refund return to the stock once, and each drawer lacks the money that it paid out', async () => {
  const { path, items } = await sellAndPart({});
  // Phone 0 refunds two pieces and phone 1 all three, so five are taken back although only three
  // were sold.
  for (const [at, phone] of phones.entries()) {
    await phone.ask('POST', `${path}/refund`, { items: items(2 + at), refundMethod: 'cash' });
  }
  // The stock rises by three and not by five, and the order shows 120 as refunded. The drawers
  // keep the whole truth: 80 left one phone and 120 the other, while the office holds its 1000
  // plus the sale of 120.
  expect(await afterwards(path)).toEqual({
    drawers: [1120, 1000 - 80, 1000 - 120],
    stock: '100',
    owed: 0,
    points: 9000,
    refundedTotal: 120,
    refundStatus: 'full',
    refundedQty: 3,
  });
});

test('a sale that one phone voids and another refunds returns its goods and its debt once', async () => {
  const split = { paymentMethod: 'split', splitCashAmount: 50, splitCreditAmount: 70, customerId: 1 };
  const { path, items } = await sellAndPart(split);
  await phones[0]!.ask('POST', `${path}/void`, {});
  await phones[1]!.ask('POST', `${path}/refund`, { items: items(3), refundMethod: 'cash' });
  // The drawers continue from the test before. The sale brought the office 50 in cash, and each
  // phone gave those 50 back. The other 70 were credit, so they come off the debt, and only once,
  // or Ben would end with a balance below zero.
  expect(await afterwards(path)).toMatchObject({
    drawers: [1120 + 50, 920 - 50, 880 - 50],
    stock: '100',
    owed: 0,
  });
});

// The sale costs 100 of the 9000 points, which leaves 8900. One of three pieces brings back 33 and
// two bring back 67, so two phones with one piece each see 8933 and the synced balance is 8967. If
// the two refunds cover the sale or one is a void, all 100 return.
test.each([
  // Each phone refunds so many of the three pieces, or voids the sale (0).
  { pieces: [1, 1], shown: [8933, 8933], left: 8967 },
  { pieces: [3, 2], shown: [9000, 8967], left: 9000 },
  { pieces: [0, 1], shown: [9000, 8933], left: 9000 },
])('points that paid for goods come back once, if two phones take back $pieces', async ({ pieces, shown, left }) => {
  const { path, items } = await sellAndPart({ loyaltyCustomerId: 1, loyaltyRedeemPoints: 100 });
  for (const [at, phone] of phones.entries()) {
    const qty = pieces[at]!;
    await phone.ask('POST', `${path}/${qty ? 'refund' : 'void'}`, { items: items(qty) });
    // The phones are still apart here, so each balance reflects only what that phone took back
    // itself.
    expect(await pointsIn(phone)).toBe(shown[at]);
  }
  expect(await afterwards(path)).toMatchObject({ points: left });
  // The rest brings back the other points, and nothing comes back twice.
  if (left < 9000) await phones[0]!.ask('POST', `${path}/refund`, { full: true });
  expect(await afterwards(path)).toMatchObject({ points: 9000 });
});

test('a sale on credit that two people void returns its goods and its debt once', async () => {
  const { path } = await sellAndPart({ paymentMethod: 'credit', customerId: 1 });
  const before = await drawersAfterwards();
  // Reading the drawers has connected the phones, so they are disconnected again. Otherwise the
  // two voids might not happen unaware of each other.
  for (const phone of phones) await phone.goOnline(false);
  await phones[0]!.ask('POST', `${path}/void`, {});
  expect((await office.post(`/api${path}/void`, {})).status).toBe(200);
  // No cash moved in a sale on credit, so voiding it leaves all drawers as they were.
  expect(await afterwards(path)).toMatchObject({ drawers: before, stock: '100', owed: 0 });
});

test.each([0, 1])(
  'a customer who has paid a debt and returns the goods gets the money once, whichever phone took the payment',
  async (payer) => {
    const { path, items } = await sellAndPart({ paymentMethod: 'credit', customerId: 1 });
    const before = await drawersAfterwards();
    for (const phone of phones) await phone.goOnline(false);
    const paid = { amount: 120, paymentMethod: 'cash', acceptedByCashierId: office.user.id, cashierPassword: PASSWORD };
    // Only the paying phone knows that the debt of 120 is settled. The other one still sees it as
    // open.
    await phones[payer]!.ask('POST', '/customers/1/payments', { ...paid, deviceId: phones[payer]!.id });
    for (const phone of phones) await phone.ask('POST', `${path}/refund`, { items: items(3), refundMethod: 'cash' });
    // The phone that took the payment gives the 120 back in cash, so its drawer is even again. The
    // other takes its refund off the debt that it still sees and pays out nothing. After the sync
    // neither side effect may count twice.
    expect(await afterwards(path)).toMatchObject({ drawers: before, stock: '100', owed: 0 });
  },
);

test.each([
  // The customer has no debt, so the refund of 120 is paid out in cash.
  [200, 80],
  // The customer owes 80 of the 120. Both phones take them off the debt, but only once in the end. The other 40 are
  // paid out.
  [40, 0],
])(
  'a customer whom the shop owes %d is owed %d after a purchase on credit that two phones refund',
  async (before, left) => {
    const { id } = (await office.post('/api/customers', { name: 'Cora', phone: '-' })).body;
    const signed = { acceptedByCashierId: office.user.id, cashierPassword: PASSWORD, deviceId: office.deviceId };
    // A payment without any debt puts the customer in credit with the shop, so her balance starts
    // at -200 or -40. After buying for 120 it stands at -80 or 80.
    await office.post(`/api/customers/${id}/payments`, { amount: before, paymentMethod: 'cash', ...signed });
    const { path, items } = await sellAndPart({ paymentMethod: 'credit', customerId: id });
    for (const phone of phones) await phone.ask('POST', `${path}/refund`, { items: items(3), refundMethod: 'cash' });
    await drawersAfterwards();
    // Written as a subtraction because `-left` would be -0 for a `left` of 0, and the matcher
    // tells -0 from 0.
    expect((await office.get(`/api/customers/${id}`)).body).toMatchObject({ balance: 0 - left });
  },
);

test('goods that a phone has refunded stay refunded there, even if a pull comes before the refund is sent', async () => {
  const { path, items } = await sellAndPart({});
  const [phone] = phones as [(typeof phones)[0]];
  const one = { items: items(1), refundMethod: 'cash' };
  await phone.ask('POST', `${path}/refund`, one);
  expect((await office.post(`/api${path}/refund`, one)).status).toBe(200);
  // Marks the waiting refund as failed, so the next connection brings the office's refund before
  // the phone's own has gone out.
  await phone.database.run("UPDATE sync_outbox SET status = 'failed'");
  await phone.goOnline(true);
  // The phone must add its unsent piece to the one that the office refunded. Taking over the
  // office's figure alone would show 1 and let the piece be refunded again.
  expect((await phone.ask('GET', path)).items).toMatchObject([{ refundedQty: 2 }]);
  expect(await afterwards(path)).toMatchObject({ refundedQty: 2, refundedTotal: 80 });
  // Once the refund has been sent, it is part of the office's figure. Still adding it on the phone
  // would show 3.
  expect((await phone.ask('GET', path)).items).toMatchObject([{ refundedQty: 2 }]);
});

test('a restored sale has the refunds that it had, whoever made them and whichever phone connects first', async () => {
  const split = { paymentMethod: 'split', splitCashAmount: 50, splitCreditAmount: 70, customerId: 1 };
  const items = [{ productSyncId: 'rice', productName: 'Rice', quantity: 3, unitPrice: 50, subtotal: 150 }];
  const sale = { total: 120, items, loyaltyRedeemPoints: 10, ...split };
  // Sales come from the office and from both phones, because after a restore only the phones still
  // have any record of them.
  const sellers = [
    async () => (await office.post('/api/orders', { ...sale, deviceId: office.deviceId })).body,
    ...phones.map((phone) => () => phone.ask('POST', '/orders', { ...sale, deviceId: phone.id })),
  ];
  for (const first of phones) {
    const copy = await shop.backUp();
    const sold = [];
    // Each of the three sellers makes four sales, assigned to phone 0, 1, 0 and 1 in turn, twelve
    // in all. The assigned phone is the one that will take the goods back, not the one that sells.
    for (const sell of sellers) for (const phone of [...phones, ...phones]) sold.push({ phone, sale: await sell() });
    await drawersAfterwards();
    for (const [at, { phone, sale }] of sold.entries()) {
      const refund = (qty: number) => {
        const returned = [{ orderItemId: sale.items[0].id, qty }];
        return phone.ask('POST', `/orders/${sale.id}/refund`, { items: returned, refundMethod: 'cash' });
      };
      // Of each seller's four sales, the first two are voided and the last two refunded in steps
      // of one and two pieces. Each phone thus does both to sales of each origin.
      if (at % 4 < 2) await phone.ask('POST', `/orders/${sale.id}/void`, {});
      else for (const qty of [1, 2]) await refund(qty);
    }
    const last = `/orders/${sold.at(-1)!.sale.id}`;
    // The stock is set apart because it is the one value that is expected to differ after the
    // restore.
    const { stock, ...before } = await afterwards(last);
    await copy.restore();
    // The phone that connects first brings back the sales before the other has said anything. The
    // outer loop gives each phone this part once.
    await first.goOnline(true);
    // The goods of the office's own four sales are back in stock, because no phone sends these stock changes again.
    expect(await afterwards(last)).toEqual({ ...before, stock: String(Number(stock) + 4 * 3) });
  }
});

test.each([true, false])(
  'the points of a restored sale come back once (phone had sent its void: %s)',
  async (isSent) => {
    const [phone, other] = phones as [(typeof phones)[0], (typeof phones)[0]];
    // The copy is taken before the sale, so the restored shop knows neither the sale nor its void.
    const copy = await shop.backUp();
    const items = [{ productSyncId: 'rice', productName: 'Rice', quantity: 3, unitPrice: 50, subtotal: 150 }];
    const sale = { total: 120, items, loyaltyCustomerId: 1, loyaltyRedeemPoints: 100 };
    const path = `/orders/${(await phone.ask('POST', '/orders', sale)).id}`;
    // Both phones have to hold the sale before one of them voids it, so that either can bring it
    // back.
    for (const each of phones) await each.goOnline(true);
    await phone.goOnline(false);
    await phone.ask('POST', `${path}/void`, {});
    if (isSent) {
      for (const each of [phone, other]) await each.goOnline(true);
      // The connection breaks off after the void was sent, so only the other phone gets the returned points.
      await phone.database.run("DELETE FROM loyalty_ledger WHERE type = 'return'");
    }
    await copy.restore();
    // The phone that made the void connects first. The balance must come out at 9000 - 100 + 100,
    // both if the void is still waiting and if it had been sent before the restore.
    await phone.goOnline(true);
    expect(await afterwards(path)).toMatchObject({ points: 9000 });
  },
);

test('refunding a sale that a phone made after the office had closed its register takes the money off once', async () => {
  const [phone] = phones as [(typeof phones)[0]];
  const expectedCash = async () => (await office.get('/api/dashboard?recentOrders=false')).body.expectedCash;
  // The phone is not told of the close, so its next sale goes to a register that is already closed
  // in the office.
  await closeEarlier(registers[1]!);
  const items = [{ productSyncId: 'rice', productName: 'Rice', quantity: 1, unitPrice: 50, subtotal: 50 }];
  const sale = await phone.ask('POST', '/orders', { total: 50, items, deviceId: phone.id });
  await phone.goOnline(true);
  const before = await expectedCash();
  expect((await office.post(`/api/orders/${sale.id}/refund`, { full: true, refundMethod: 'cash' })).status).toBe(200);
  // The sale of 50 is part of `before`, since the phone has synced by then. The refund must lower
  // the expected cash by exactly those 50.
  expect(await expectedCash()).toBe(before - 50);
});

test('the payments of a customer whom two devices delete stay once in the drawer that took them', async () => {
  const before = await drawersAfterwards();
  const [phone] = phones as [(typeof phones)[0]];
  const paid = { amount: 25, paymentMethod: 'cash', acceptedByCashierId: office.user.id, cashierPassword: PASSWORD };
  await office.post('/api/customers/1/payments', { ...paid, deviceId: office.deviceId });
  // The phone needs the payment before it parts. Its deletion then covers the same payment that
  // the office's own deletion covers.
  await phone.goOnline(true);
  await phone.goOnline(false);
  await phone.answer({ method: 'DELETE', url: '/api/customers/1', headers: new Headers(), body: null });
  expect((await office.delete('/api/customers/1')).status).toBe(204);
  // Only the drawer of the office gains the 25, and the two deletions neither remove nor repeat
  // it. Ben is gone after this, so later tests cannot use customer 1.
  expect(await drawersAfterwards()).toEqual([before[0]! + 25, ...before.slice(1)]);
});

test('goods that two people refund are in stock once, whenever somebody counts them', async () => {
  // Only the clock is faked. Timers stay real, so the requests between the phones and the shop go
  // on as usual.
  vi.useFakeTimers({ toFake: ['Date', 'performance'], now: Date.now() });
  // Each step gets a time of its own, one second after the last, so a refund and a count are
  // clearly before or after each other.
  const later = () => vi.setSystemTime(Date.now() + 1000);
  // Reads the stock of the product and that of its branch, which have to stay equal.
  const held = async () => {
    const text = 'SELECT p.stock, s.stock FROM products p JOIN product_branch_stock s ON s.product_id = p.id';
    return (await shop.database.all(text))[0]!.map(Number);
  };
  // In each order at least one refund comes before the count, so the goods are back on the shelf
  // when somebody counts them. The second refund comes before or after the count, from either
  // side.
  for (const steps of [
    ['office', 'phone', 'count'],
    ['phone', 'office', 'count'],
    ['phone', 'count', 'office'],
    ['office', 'count', 'phone'],
  ]) {
    const { path, items } = await sellAndPart({});
    // The stock after the sale plus the three sold pieces, which is both what gets counted and
    // what must remain.
    const before = (await held())[0]! + 3;
    const takeBack = { items: items(3), refundMethod: 'cash' };
    const { id } = (await office.post('/api/stock-take-sessions', { name: '-' })).body;
    for (const step of steps) {
      later();
      if (step === 'phone') await phones[1]!.ask('POST', `${path}/refund`, takeBack);
      if (step === 'office') await office.post(`/api${path}/refund`, takeBack);
      if (step === 'count') await office.put(`/api/stock-take-sessions/${id}/counts`, { counts: { 1: before } });
    }
    later();
    expect((await office.post(`/api/stock-take-sessions/${id}/commit`)).status).toBe(200);
    // The refund of the phone reaches the office only now, after the count has been committed. It
    // must not add three pieces on top of the counted stock.
    await drawersAfterwards();
    // The steps are part of both objects, so a failure shows which order caused it.
    expect({ steps, held: await held() }).toEqual({ steps, held: [before, before] });
  }
  vi.useRealTimers();
});

test('a debt paid at a phone after the office had closed its register is expected once, even if the phone deletes the customer', async () => {
  const [, phone] = phones as [unknown, (typeof phones)[0]];
  const expectedCash = async () => (await office.get('/api/dashboard?recentOrders=false')).body.expectedCash;
  const { id } = (await office.post('/api/customers', { name: 'Cora', phone: '-' })).body;
  // The phone fetches the new customer and then parts, so it learns neither of the close of its
  // register nor of the later order.
  await phone.goOnline(true);
  await phone.goOnline(false);
  await closeEarlier(registers[2]!);
  const before = await expectedCash();
  const paid = { amount: 25, paymentMethod: 'cash', acceptedByCashierId: office.user.id, cashierPassword: PASSWORD };
  await phone.ask('POST', `/customers/${id}/payments`, { ...paid, deviceId: phone.id });
  await phone.answer({ method: 'DELETE', url: `/api/customers/${id}`, headers: new Headers(), body: null });
  const items = [{ productSyncId: 'rice', productName: 'Rice', quantity: 1, unitPrice: 50, subtotal: 50 }];
  const credit = { total: 50, items, paymentMethod: 'credit', customerId: id };
  // This purchase on credit meets the deletion from the phone. It brings no cash, so it does not
  // affect the expected amount.
  expect((await office.post('/api/orders', { ...credit, deviceId: office.deviceId })).status).toBe(201);
  await phone.goOnline(true);
  // The 25 count once, although they were paid into a register that the office had closed and the
  // phone deleted their customer right after.
  expect(await expectedCash()).toBe(before + 25);
});
