/*
 * Checks that an office and two phones end up with the same stock after they sell, count, correct
 * and move the same goods while out of touch with each other. The shop, the signed-in office and
 * the phones are started once and shared by the tests, so each test creates its own product and
 * compares that product's stock only. A phone usually connects to learn of the product,
 * disconnects, works on its own data, and connects again before the databases are compared. The
 * clock is faked and moved on by hand, because the order of sales, counts and receipts decides the
 * result. Most tests play one fixed conflict, while the first one plays random rounds against a
 * simple model of what lies on the shelves.
 */
import { afterAll, afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { deductProductStock } from '../api/catalog/branchStock.ts';
import type { Database } from '../database/database.ts';
import { sum, withoutRoundingNoise } from '../domain/numbers.ts';
import { PASSWORD, startTestShop, type TestBrowser, type TestShop } from '../server/testing.ts';
import { startTestPhone } from './testing.ts';

let shop: TestShop;
let office: TestBrowser;
let phones: Awaited<ReturnType<typeof startTestPhone>>[];

beforeAll(async () => {
  vi.spyOn(console, 'warn').mockReturnValue();
  shop = await startTestShop();
  office = await shop.signedIn();
  for (const branchId of shop.branchIds) {
    // The device id has to match the `x-orvek-device-id` header that `sell` sends, so that an
    // office sale names the till whose cash fund was opened here for the same branch.
    await office.post('/api/cash-funds/open', { openAmount: 0, branchId, deviceId: `till ${branchId}` });
  }
  // The clock of the second phone is wrong.
  phones = [await startTestPhone(shop.url), await startTestPhone(shop.url, { clockIsBehind: 300_000 })];
  for (const phone of phones) await phone.ask('POST', '/auth/login', { username: 'admin', password: PASSWORD });
});
afterAll(() => shop.close());
// The shop's clock never goes back, so no test begins earlier than the last one ended.
let latest = 0;
// Only the date and `performance` are faked. Real timeouts keep running, so requests between the
// phones and the shop proceed without anyone advancing the clock. `Date.now()` is the real time
// here, because `afterEach` has restored it, and `latest` wins if the last test moved its clock
// further than real time went.
beforeEach(() => void vi.useFakeTimers({ toFake: ['Date', 'performance'], now: Math.max(Date.now(), latest) }));
afterEach(() => {
  // This has to be read before the real timers return, or the seconds that the test added with
  // `later` would be lost.
  latest = Date.now();
  vi.useRealTimers();
});

/** Moves the clock on between two steps, so that a sale and a count have different times. */
const later = () => vi.advanceTimersByTime(1000);

/** What really lies on a shelf. */
interface Shelf {
  branchId: number;
  productId: number;
  there: number;
  /** Pieces that disappeared without a record: all of them, and those that a committed count or a write-off found. */
  stolen: number;
  /**
   * The part of `stolen` that the records already reflect. The stock that the devices should show
   * is therefore `there + stolen - stolenWhenCounted`: pieces that nobody has missed yet still
   * count as stock.
   */
  stolenWhenCounted: number;
  countedAt: number;
}

/** Sells at the office (0), or at the first or second phone. */
async function sell(at: number, productId: number, branchId: number, quantity: number): Promise<void> {
  // A phone's sale is written straight into its own database, so it works without a connection. An
  // office sale is a whole order sent to the server, with a price of 1 so that the total equals
  // the quantity.
  if (at > 0) {
    const sold = { productId, branchId, quantity, reason: 'sale' } as const;
    return phones[at - 1]!.write((work) => deductProductStock(work, sold));
  }
  const line = { productId, productName: '-', unitPrice: 1, quantity, subtotal: quantity };
  const till = { 'x-orvek-device-id': `till ${branchId}` };
  const { status } = await office.ask('POST', '/api/orders', { items: [line], total: quantity }, till);
  expect(status).toBe(201);
}

test('after two phones and the office sell, move and count the same goods separately, all have the right stock', async () => {
  // The run number selects the variant: even runs start with missing pieces, and every third run
  // uses fractions, so runs 6 and 12 combine both. The rounds run one after the other because they
  // share the phones and the clock.
  for (let run = 1; run <= 12; run++) await playRound(run);
});

test('a phone shows no difference for goods that the office has sold since the phone counted them', async () => {
  const { id: productId } = (await office.post('/api/products', { name: 'Salt', stock: 20, branchId: 2 })).body;
  const [phone] = phones;
  const sellAtOffice = async (quantity: number) => {
    later();
    await sell(0, productId, 2, quantity);
    later();
  };
  // The phone learns of the product here and then works from a stock of 20. It hears of the
  // office's sales only when it connects again, after it has counted.
  await phone!.goOnline(true);
  const { id } = await phone!.ask('POST', '/stock-take-sessions', { name: '-', branchId: 2 });
  await sellAtOffice(1);
  await phone!.ask('PUT', `/stock-take-sessions/${id}/counts`, { counts: { [productId]: 19 } });
  await sellAtOffice(5);
  await phone!.goOnline(true);
  const { products } = await phone!.ask('GET', `/stock-take-sessions/${id}`);
  // The stock is 20 - 1 - 5 = 14 by now, but the count is compared with the stock at the time of
  // counting, 20 - 1 = 19. The sale of 1 came before the count and the sale of 5 after it, so the
  // 19 counted pieces need no adjustment.
  expect(products.find((product: { id: number }) => product.id === productId).stock).toBe('19');
  expect((await phone!.ask('POST', `/stock-take-sessions/${id}/commit`)).adjustments).toEqual([]);
});

test('a count that a phone made while its date was ahead can be replaced, and moves no clock', async () => {
  const { id: productId } = (await office.post('/api/products', { name: 'Flour', stock: 20, branchId: 2 })).body;
  const [phone] = phones;
  // Takes the request function as a parameter, so that the same three steps can run on the phone
  // and, with the `/api` prefix added, at the office.
  const count = async (
    ask: (method: string, path: string, body?: object) => Promise<{ id: number }>,
    found: number,
  ) => {
    const { id } = await ask('POST', '/stock-take-sessions', { name: '-', branchId: 2 });
    await ask('PUT', `/stock-take-sessions/${id}/counts`, { counts: { [productId]: found } });
    await ask('POST', `/stock-take-sessions/${id}/commit`);
  };
  await phone!.goOnline(true);
  const [now, ahead] = [Date.now(), 30 * 86_400_000];
  // The phone counts 18 while the date is 30 days ahead. The date is back to normal before the
  // phone connects, so the shop receives a count that seems to lie in the future. The office's
  // count of 15, made a second later by the right date, must still replace it.
  vi.setSystemTime(now + ahead);
  await count(phone!.ask, 18);
  vi.setSystemTime(now);
  await phone!.goOnline(true);
  later();
  await count(async (method, path, body) => (await office.ask(method, `/api${path}`, body)).body, 15);
  // The shop comes back on the same port, because the phone keeps using the address it was started
  // with.
  await shop.restart({ port: Number(new URL(shop.url).port) });
  // The outcome of this request is ignored, so a failed first contact after the restart doesn't
  // end the test.
  await fetch(shop.url).catch(() => undefined);
  for (let round = 0; round < 2; round++) await phone!.goOnline(true);
  for (const { database } of [shop, phone!]) expect(await stockIn(database, productId)).toEqual([15, 15, 0]);
  // The test itself moves the time on by a second or so. A clock that had adopted the phone's
  // wrong date would be about 30 days ahead, so a limit of 15 days tells the two cases apart
  // clearly.
  expect(phone!.clock.now()).toBeLessThan(now + ahead / 2);
});

test.each([
  ['a phone counts', 1, 0],
  ['the office counts', 0, 1],
])(
  'goods that %s and another device writes off leave the stock once, and have to be counted again',
  async (_, counter, corrector) => {
    const { id: productId } = (await office.post('/api/products', { name: 'Eggs', stock: 20, branchId: 2 })).body;
    const [phone] = phones;
    await phone!.goOnline(true);
    await phone!.goOnline(false);
    // Here 0 stands for the office and 1 for the phone, as in the table above. Each request gets
    // its own second, so the write-off is clearly later than the commit of the count.
    const ask = async (at: number, method: string, path: string, body?: object) => {
      later();
      return at ? phone!.ask(method, path, body) : (await office.ask(method, `/api${path}`, body)).body;
    };
    const { id } = await ask(counter, 'POST', '/stock-take-sessions', { name: '-', branchId: 2 });
    await ask(counter, 'PUT', `/stock-take-sessions/${id}/counts`, { counts: { [productId]: 18 } });
    await ask(counter, 'POST', `/stock-take-sessions/${id}/commit`);
    await ask(corrector, 'POST', '/stock-adjustments', { productId, branchId: 2, deltaQty: -2, reason: 'damage' });
    for (let round = 0; round < 2; round++) await phone!.goOnline(true);
    // The count found 18 of 20 and the write-off records the same 2 pieces, so 18 is right, and 16
    // would mean that they left twice. The three numbers are the total, branch 2 and branch 1.
    for (const { database } of [shop, phone!]) expect(await stockIn(database, productId)).toEqual([18, 18, 0]);
    for (const at of [0, 1]) {
      const { session } = await ask(at, 'GET', `/stock-take-sessions/${id}`);
      // The devices can't know whether both records mean the same pieces, so the count stays at 18
      // but is marked, and the list of counts reports one product to count again.
      expect(session.counts[productId]).toMatchObject({ qty: 18, isCorrected: true });
      const listed = await ask(at, 'GET', '/stock-take-sessions?counts=total');
      expect(listed).toContainEqual(expect.objectContaining({ id, toCountAgain: 1 }));
    }
  },
);

test('a delivery that a phone corrects before it has synced a count is added to the stock once', async () => {
  const { id: productId } = (await office.post('/api/products', { name: 'Flour', stock: 20, branchId: 2 })).body;
  const line = { productId, productName: 'Flour', quantity: 5, unitCost: 10, orderMode: 'retail' };
  const order = (await office.post('/api/purchase-orders', { supplier: 'Mill', branchId: 2, items: [line] })).body;
  const [phone] = phones;
  await phone!.goOnline(true);
  await phone!.goOnline(false);
  later();
  const { id } = (await office.post('/api/stock-take-sessions', { name: '-', branchId: 2 })).body;
  await office.put(`/api/stock-take-sessions/${id}/counts`, { counts: { [productId]: 20 } });
  await office.post(`/api/stock-take-sessions/${id}/commit`);
  // The phone books 5 pieces at the wrong cost, takes them back and books them again at the right
  // cost, which adds up to 5. It doesn't know that the office has counted 20 in the meantime. All
  // three bookings are later than that count, so the result is 20 + 5 = 25.
  for (const [receivedQty, unitCost] of [
    [5, 100],
    [-5, 100],
    [5, 10],
  ] as const) {
    later();
    const receivedItems = [{ ...line, receivedQty, unitCost }];
    await phone!.ask('POST', `/purchase-orders/${order.id}/receive`, { receivedItems, markComplete: false });
  }
  for (let round = 0; round < 2; round++) await phone!.goOnline(true);
  for (const { database } of [shop, phone!]) expect(await stockIn(database, productId)).toEqual([25, 25, 0]);
});

test.each([
  ['with a connection, because the phone refuses it', 409],
  ['without a connection', 200],
])('a whole delivery that a phone and the office both record counts once %s', async (_, expected) => {
  const { id: productId } = (await office.post('/api/products', { name: 'Sugar', stock: 5, branchId: 2 })).body;
  const line = { productId, productName: 'Sugar', quantity: 10, unitCost: 30, orderMode: 'retail' };
  const { id } = (await office.post('/api/purchase-orders', { supplier: 'Mill', branchId: 2, items: [line] })).body;
  const [phone] = phones;
  await phone!.goOnline(true);
  // The expected status also decides the connection: the phone stays online for the 409, and is
  // cut off for the 200.
  await phone!.goOnline(expected === 409);
  later();
  const url = `/api/purchase-orders/${id}/receive`;
  // Both devices send the same body, which says that no earlier arrival was known. By the time the
  // phone sends it, the office has already recorded the 10 pieces.
  const delivery = { receivedItems: [{ ...line, receivedQty: 10 }], knownArrivals: 0, markComplete: false };
  await office.post(url, delivery);
  later();
  const request = { method: 'POST', url, headers: new Headers(), body: JSON.stringify(delivery) };
  expect((await phone!.answer(request)).status).toBe(expected);
  for (let round = 0; round < 2; round++) await phone!.goOnline(true);
  // 5 + 10 = 15 holds in both cases. Offline, the phone accepts the delivery at first, and its
  // copy has to drop out when it syncs. A second delivery would show as 25 here and as a higher
  // received quantity in the order below.
  for (const { database } of [shop, phone!]) expect(await stockIn(database, productId)).toEqual([15, 15, 0]);
  const [order] = (await office.get(`/api/purchase-orders?id=${id}`)).body;
  expect(order).toMatchObject({ totalCost: 300, receivedItems: [{ receivedQty: 10 }] });
});

test.each([
  ['the phone itself has', 1],
  ['the office has meanwhile', 0],
])(
  'goods that a phone takes out of an order leave the stock once, and are counted again if %s found them missing',
  async (_, counter) => {
    const { id: productId } = (await office.post('/api/products', { name: 'Flour', stock: 30, branchId: 2 })).body;
    const line = { productId, productName: 'Flour', quantity: 9, unitCost: 10, orderMode: 'retail' };
    const order = (await office.post('/api/purchase-orders', { supplier: 'Mill', branchId: 2, items: [line] })).body;
    const phone = phones[0]!;
    const receive = (receivedQty: number) => {
      later();
      const receivedItems = [{ ...line, receivedQty }];
      return phone.ask('POST', `/purchase-orders/${order.id}/receive`, { receivedItems, markComplete: false });
    };
    await phone.goOnline(true);
    await receive(9);
    await phone.goOnline(true);
    await phone.goOnline(false);
    later();
    const ask = async (method: string, path: string, body?: object) =>
      counter ? phone.ask(method, path, body) : (await office.ask(method, `/api${path}`, body)).body;
    const { id } = await ask('POST', '/stock-take-sessions', { name: '-', branchId: 2 });
    await ask('PUT', `/stock-take-sessions/${id}/counts`, { counts: { [productId]: 30 } });
    await ask('POST', `/stock-take-sessions/${id}/commit`);
    await receive(-9);
    for (let round = 0; round < 2; round++) await phone.goOnline(true);
    for (const { database } of [shop, phone]) {
      // The stock goes from 30 to 39 with the delivery, to 30 with the count, and to 21 when the
      // phone takes the 9 pieces out of the order after the count. The mark checked below asks for
      // a new count, since the count may have missed the same 9 pieces.
      expect(await stockIn(database, productId)).toEqual([21, 21, 0]);
      // The product id is quoted in the path because it is a key of the JSON object. SQLite
      // returns a JSON `true` as 1.
      const mark = `SELECT counts ->> '$."${productId}".isCorrected' FROM stock_take_sessions WHERE id = ?`;
      expect(await database.all(mark, [id])).toEqual([[1]]);
    }
  },
);

test('sales and counts of a phone keep their order, even if its older app version sends no times', async () => {
  const { id: productId } = (await office.post('/api/products', { name: 'Oil', stock: 20, branchId: 2 })).body;
  const [phone] = phones;
  await phone!.goOnline(true);
  await phone!.goOnline(false);
  const { id } = await phone!.ask('POST', '/stock-take-sessions', { name: '-', branchId: 2 });
  const sellThere = async (quantity: number) => {
    later();
    await sell(1, productId, 2, quantity);
    later();
  };
  await sellThere(5);
  // 20 - 5 leaves 15 on record, so a count of 14 finds one piece missing. The sale of 3 comes
  // after the count but before its commit, and must still be deducted from the 14, which gives 11.
  await phone!.ask('PUT', `/stock-take-sessions/${id}/counts`, { counts: { [productId]: 14 } });
  await sellThere(3);
  await phone!.ask('POST', `/stock-take-sessions/${id}/commit`);
  // Imitates the older app version by removing the times from the sales that wait to be sent. This
  // has to happen while the phone is offline, before the outbox is sent.
  await phone!.database.run("UPDATE sync_outbox SET payload = json_remove(payload, '$.at') WHERE op = 'stock_delta'");
  for (let round = 0; round < 2; round++) await phone!.goOnline(true);
  for (const { database } of [shop, phone!]) expect(await stockIn(database, productId)).toEqual([11, 11, 0]);
});

test('a count that a phone commits after its branch was closed is cancelled, and changes nothing elsewhere', async () => {
  const { id: kiosk } = (await office.post('/api/branches', { name: 'Kiosk' })).body;
  const { id: productId } = (await office.post('/api/products', { name: 'Ice', stock: 9, branchId: 2 })).body;
  const [phone] = phones;
  await phone!.goOnline(true);
  const { id } = await phone!.ask('POST', '/stock-take-sessions', { name: '-', branchId: kiosk });
  await phone!.goOnline(true);
  await phone!.goOnline(false);
  // The shop already knows the first count, but this one exists on the phone alone when the branch
  // is closed. After the sync the first is left as cancelled on both sides, and the second is
  // gone.
  const { id: second } = await phone!.ask('POST', '/stock-take-sessions', { name: '-', branchId: kiosk });
  await office.delete(`/api/branches/${kiosk}`);
  for (const session of [id, second]) {
    await phone!.ask('PUT', `/stock-take-sessions/${session}/counts`, { counts: { [productId]: 4 } });
    await phone!.ask('POST', `/stock-take-sessions/${session}/commit`);
    later();
  }
  for (let round = 0; round < 2; round++) await phone!.goOnline(true);
  for (const { database } of [shop, phone!]) {
    expect(await stockIn(database, productId)).toEqual([9, 9, 0]);
    expect(await database.all('SELECT id, status FROM stock_take_sessions WHERE branch_id = ?', [kiosk])).toEqual([
      [id, 'cancelled'],
    ]);
    expect(await database.all('SELECT delta_qty FROM stock_adjustments WHERE product_id = ?', [productId])).toEqual([]);
  }
});

test('an open count has the right stock after a phone merges two branches into the counted one', async () => {
  const merged: number[] = [];
  for (const name of ['Kiosk', 'Stall']) merged.push((await office.post('/api/branches', { name })).body.id);
  const { id: productId } = (await office.post('/api/products', { name: 'Matches', stock: 100, branchId: 2 })).body;
  for (const branchId of merged) {
    await office.post('/api/stock-adjustments', { productId, branchId, deltaQty: 5, reason: 'correction' });
  }
  const { id } = (await office.post('/api/stock-take-sessions', { name: '-', branchId: 2 })).body;
  await office.put(`/api/stock-take-sessions/${id}/counts`, { counts: { [productId]: 100 } });
  const [phone] = phones;
  await phone!.goOnline(true);
  later();
  await phone!.ask('POST', '/branches/merge', { keepId: 2, mergeIds: merged });
  for (let round = 0; round < 2; round++) await phone!.goOnline(true);
  const { products } = await phone!.ask('GET', `/stock-take-sessions/${id}`);
  // The two branches bring 5 pieces each, so branch 2 ends at 110. The open count was made before
  // the merge and is still compared with the 100 of that time, or it would report 10 pieces
  // missing.
  expect(products.find((product: { id: number }) => product.id === productId).stock).toBe('100');
  expect(await stockIn(phone!.database, productId)).toEqual([110, 110, 0]);
});

/** Sends 20 of 50 pieces to the second branch, and disconnects the phone. */
async function sendAndPart() {
  const { id: productId } = (await office.post('/api/products', { name: 'Flour', stock: 50, branchId: 2 })).body;
  const route = { fromBranchId: 2, toBranchId: 1, logisticsName: 'Jun' };
  const items = [{ productId, qtyRequested: 20 }];
  // The path is kept without `/api`, as the phone expects it. Requests to the office add the
  // prefix.
  const path = `/stock-transfers/${(await office.post('/api/stock-transfers', { ...route, items })).body.id}`;
  for (const step of ['approve', 'send']) await office.post(`/api${path}/${step}`);
  // The phone has to connect after the transfer was sent, or it would have nothing to receive once
  // it is offline.
  await phones[0]!.goOnline(true);
  await phones[0]!.goOnline(false);
  return { productId, path };
}

test.each([
  ['a phone', [45, 30, 15]],
  ['a phone with an older app version', [45, 30, 15]],
  ['the office in full and by a phone', [50, 30, 20]],
  ['the office with nothing in it and by a phone', [30, 30, 0]],
  ['another phone with nothing in it and by a phone', [30, 30, 0]],
])(
  'goods that got lost in transit leave the stock once when the transfer is received by %s',
  async (receivers, expected) => {
    const [phone] = phones;
    const { productId, path } = await sendAndPart();
    await phone!.ask('POST', `${path}/receive`, { items: [{ productId, qtyReceived: 15 }] });
    expect(await stockIn(phone!.database, productId)).toEqual([45, 30, 15]);
    if (receivers.includes('older')) {
      // Removes the waiting change of the product's total, as if the older version had not
      // recorded it. The total must still fall from 50 to 45 for the 5 lost pieces.
      await phone!.database.run("DELETE FROM sync_outbox WHERE table_name = 'products' AND op = 'stock_delta'");
    }
    // An empty body receives the whole transfer, as opposed to a list with a quantity of 0. These
    // receipts reach the shop before the phone's 15 do, so they decide the result: 20 or 0 pieces
    // arrive, and the phone's own figure gives way.
    const cameElsewhere = receivers.includes('nothing') ? { items: [{ productId, qtyReceived: 0 }] } : {};
    if (receivers.includes('office')) await office.post(`/api${path}/receive`, cameElsewhere);
    if (receivers.includes('another phone')) {
      await phones[1]!.goOnline(true);
      await phones[1]!.ask('POST', `${path}/receive`, cameElsewhere);
      await phones[1]!.goOnline(true);
    }
    for (let round = 0; round < 2; round++) await phone!.goOnline(true);
    for (const { database } of [shop, phone!]) expect(await stockIn(database, productId)).toEqual(expected);
  },
);

test('goods that two people receive are in stock from the first receipt on, also for a count in between', async () => {
  const [phone] = phones;
  const { productId, path } = await sendAndPart();
  later();
  await phone!.ask('POST', `${path}/receive`);
  const { id: salt } = (await office.post('/api/products', { name: 'Salt', stock: 10, branchId: 1 })).body;
  const count = async (counts: Record<number, number>) => {
    later();
    const { id } = (await office.post('/api/stock-take-sessions', { name: '-', branchId: 1 })).body;
    await office.put(`/api/stock-take-sessions/${id}/counts`, { counts });
    later();
    // The commit is left to the caller, so that a sale and another receipt can come between the
    // count and its commit.
    return { commit: () => office.post(`/api/stock-take-sessions/${id}/commit`) };
  };
  await (await count({ [productId]: 20 })).commit();
  const countOfSalt = await count({ [salt]: 10 });
  await sell(0, salt, 1, 3);
  later();
  await office.post(`/api${path}/receive`);
  for (let round = 0; round < 2; round++) await phone!.goOnline(true);
  for (const { database } of [shop, phone!]) expect(await stockIn(database, productId)).toEqual([50, 30, 20]);
  // The second receipt must not move the sale of the salt to before its count.
  await countOfSalt.commit();
  expect(await stockIn(shop.database, salt)).toEqual([7, 0, 7]);
});

/** Does random work with one product, the same each time for the same `run`. */
async function playRound(run: number): Promise<void> {
  let seed = run;
  const any = (count: number) => {
    // A Lehmer generator: the seed stays between 1 and 2147483646, and the product is small enough
    // to be exact in a double. In run 1 the first seeds are 48271 and 182605794, so step 1 picks
    // device 48271 % 3 = 1 and shelf 182605794 % 2 = 0. An added or removed call shifts all later
    // draws of the round.
    seed = (seed * 48271) % 2147483647;
    return seed % count;
  };
  const ask = async (at: number, method: string, path: string, body?: object) => {
    if (at > 0) return phones[at - 1]!.ask(method, path, body);
    const answer = await office.ask(method, `/api${path}`, body);
    if (answer.status >= 300) throw new Error(`${method} ${path}: ${answer.body.error}`);
    return answer.body;
  };
  // Every third round is about goods that are sold by weight.
  const allowFraction = run % 3 === 0;
  const amount = allowFraction ? 0.35 : 1;
  const form = { name: `Rice ${run}`, stock: 100, branchId: 2, allowFraction };
  const { id: productId } = await ask(0, 'POST', '/products', form);
  // In every other round some pieces are missing from the start. One device may write them off while others count, or
  // after a count that it does not know of yet.
  const gone = run % 2 ? 0 : 3 * amount;
  let isWrittenOff = false;
  // The devices that know of the missing pieces, with 0 for the office. A device in this set
  // doesn't write them off, since it would knowingly record the same loss twice.
  const informed = new Set<number>();
  // The order matters: the final comparison expects branch 2 first and branch 1 second, as
  // `stockIn` returns them, and transfers go from the first shelf to the second.
  const shelves: Shelf[] = shop.branchIds.map((branchId) => {
    const isFull = branchId === 2;
    const stolen = isFull ? gone : 0;
    return { branchId, productId, there: isFull ? 100 - gone : 0, stolen, stolenWhenCounted: 0, countedAt: 0 };
  });
  for (const phone of phones) {
    await phone.goOnline(true);
    await phone.goOnline(false);
  }
  const counts: { at: number; id: number; shelf: Shelf; stolen: number; countedAt: number }[] = [];
  const inTransit: { at: number; id: number; pieces: number }[] = [];

  for (let step = 1; step <= 30; step++) {
    later();
    const at = any(3);
    const shelf = shelves[any(2)]!;
    const { branchId } = shelf;
    const pieces = (1 + any(5)) * amount;
    const count = counts.find((count) => count.at === at && count.shelf === shelf);
    switch (any(7)) {
      case 0:
        if (gone) break;
        shelf.there -= pieces;
        shelf.stolen += pieces;
        break;
      case 1:
        if (at > 0) await phones[at - 1]!.goOnline(true);
        // A connection passes the knowledge both ways between this phone and the office. The other
        // phone learns of it when it connects itself.
        if (informed.has(at) || informed.has(0)) informed.add(at).add(0);
        if (at > 0) await phones[at - 1]!.goOnline(false);
        break;
      case 2: {
        const { id } = count ?? (await ask(at, 'POST', '/stock-take-sessions', { name: '-', branchId }));
        // A device has at most one open count for each shelf. Counting again reuses that session
        // and replaces the figures, including the `stolen` of this moment: pieces that vanish
        // between count and commit are not found by it.
        if (count) counts.splice(counts.indexOf(count), 1);
        await ask(at, 'PUT', `/stock-take-sessions/${id}/counts`, { counts: { [productId]: shelf.there } });
        counts.push({ at, id, shelf, stolen: shelf.stolen, countedAt: Date.now() });
        break;
      }
      case 3:
        if (!count) break;
        await ask(at, 'POST', `/stock-take-sessions/${count.id}/commit`);
        counts.splice(counts.indexOf(count), 1);
        // The latest count decides, not the latest commit. If a phone counts after 2 thefts and
        // the office later after 5, and the office commits first, the phone's commit leaves
        // `stolenWhenCounted` at 5.
        if (count.countedAt > shelf.countedAt) {
          Object.assign(shelf, { stolenWhenCounted: count.stolen, countedAt: count.countedAt });
        }
        if (shelf.stolen) informed.add(at);
        break;
      case 4:
        if (!gone || isWrittenOff || informed.has(at)) break;
        await ask(at, 'POST', '/stock-adjustments', { productId, branchId: 2, deltaQty: -gone, reason: 'damage' });
        isWrittenOff = true;
        informed.add(at);
        // The value is set and not added, because a count elsewhere may already have found the
        // same pieces. They must leave the stock once, whichever record comes first.
        shelves.find(({ stolen }) => stolen)!.stolenWhenCounted = gone;
        break;
      case 5: {
        const transfer = inTransit.find((transfer) => transfer.at === at);
        if (transfer) {
          // Draws from nothing up to the whole transfer. Rounding removes the noise of dividing
          // fractions such as 1.05 / 0.35. Pieces that don't arrive are added to no shelf, so they
          // leave the expected total as well.
          const qtyReceived = any(Math.round(transfer.pieces / amount) + 1) * amount;
          await ask(at, 'POST', `/stock-transfers/${transfer.id}/receive`, { items: [{ productId, qtyReceived }] });
          inTransit.splice(inTransit.indexOf(transfer), 1);
          shelves[1]!.there += qtyReceived;
        } else {
          const [from, to] = shelves as [Shelf, Shelf];
          const items = [{ productId, qtyRequested: pieces }];
          const route = { fromBranchId: from.branchId, toBranchId: to.branchId, logisticsName: 'Jun' };
          const { id } = await ask(at, 'POST', '/stock-transfers', { ...route, items });
          for (const next of ['approve', 'send']) await ask(at, 'POST', `/stock-transfers/${id}/${next}`);
          inTransit.push({ at, id, pieces });
          from.there -= pieces;
        }
        break;
      }
      default:
        await sell(at, productId, branchId, pieces);
        shelf.there -= pieces;
    }
  }
  // Each phone connects twice: on its first turn, the first phone can't yet receive what the
  // second one is still holding back.
  for (const phone of [...phones, ...phones]) await phone.goOnline(true);
  const known = shelves.map(({ there, stolen, stolenWhenCounted }) => there + stolen - stolenWhenCounted);
  // Goods in transit belong to no branch but still count in the total. With 100 pieces, 2 stolen
  // before a count and 3 after it, `there` is 95 and the known stock is 95 + 5 - 2 = 98.
  const expected = [sum([...known, ...inTransit.map(({ pieces }) => pieces)], Number), ...known];
  const places = [shop.database, ...phones.map(({ database }) => database)];
  const found = await Promise.all(places.map((database) => stockIn(database, productId)));
  // The run is part of both sides, so that a failure shows which round to replay.
  expect({ run, found }).toEqual({ run, found: places.map(() => expected.map(withoutRoundingNoise)) });
}

/** The product's stock in the account, in the main branch, and in the second one. */
async function stockIn(database: Database, productId: number): Promise<number[]> {
  // `UNION ALL` keeps equal numbers apart, where `UNION` would merge them. The inner selects yield
  // a null row if a branch has no stock record, and `Number` turns that into 0, so the list keeps
  // its three places.
  const rows = await database.all(
    `SELECT stock FROM products WHERE id = ?1
     UNION ALL SELECT (SELECT stock FROM product_branch_stock WHERE product_id = ?1 AND branch_id = 2)
     UNION ALL SELECT (SELECT stock FROM product_branch_stock WHERE product_id = ?1 AND branch_id = 1)`,
    [productId],
  );
  return rows.map(([stock]) => Number(stock));
}
