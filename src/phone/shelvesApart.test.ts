/*
 * Lets two phones and the office sell and count the same goods while the phones go online and
 * offline, and checks that the databases end up with the same stock. The tests share one shop, its
 * phones and their stored data, so each works with products of its own. The time moves only when a
 * test sets it, because the order of sales and counts decides the result. `playRound` keeps its
 * own record of the shelves and compares it with what `stockIn` reads.
 */
import { afterAll, afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import type { Database } from '../database/database.ts';
import { PASSWORD, startTestShop, type TestBrowser, type TestShop } from '../server/testing.ts';
import { startTestPhone } from './testing.ts';

let shop: TestShop;
let office: TestBrowser;
let phones: Awaited<ReturnType<typeof startTestPhone>>[];

beforeAll(async () => {
  vi.spyOn(console, 'warn').mockReturnValue();
  shop = await startTestShop();
  office = await shop.signedIn();
  // The clock of the second one is wrong.
  phones = [await startTestPhone(shop.url), await startTestPhone(shop.url, { clockIsBehind: 300_000 })];
  for (const phone of phones) await phone.ask('POST', '/auth/login', { username: 'admin', password: PASSWORD });
});
afterAll(() => shop.close());
// The shop's clock never goes back, so each test begins where the last one has ended.
let latest = 0;
// Only `Date` is faked, because the requests between phones and shop need timers that run.
beforeEach(() => void vi.useFakeTimers({ toFake: ['Date'], now: Math.max(Date.now(), latest) }));
afterEach(() => {
  latest = Date.now();
  vi.useRealTimers();
});

/** What really lies on a shelf. */
interface Shelf {
  branchId: number;
  productId: number;
  there: number;
  /** Pieces that nobody has noted, all together and up to the last count that was committed. */
  stolen: number;
  stolenWhenCounted: number;
  countedAt: number;
}

test('two phones and the office sell and count the same shelves apart, and in the end all hold what is there', async () => {
  for (let run = 1; run <= 8; run++) await playRound(run);
});

test('a phone knows what the office has sold since it counted, and shows no difference', async () => {
  const { id: productId } = (await office.post('/api/products', { name: 'Salt', stock: 20, branchId: 2 })).body;
  const [phone] = phones;
  // The fake clock stands still. Without these steps a sale and a count would have the same time,
  // and nobody could tell which came first.
  const later = () => vi.setSystemTime(Date.now() + 10);
  const sell = async (deltaQty: number) => {
    later();
    await office.post('/api/stock-adjustments', { productId, branchId: 2, deltaQty, reason: 'damage' });
    later();
  };
  await phone!.goOnline(true);
  const { id } = await phone!.ask('POST', '/stock-take-sessions', { name: '-', branchId: 2 });
  await sell(-1);
  await phone!.ask('PUT', `/stock-take-sessions/${id}/counts`, { counts: { [productId]: 19 } });
  await sell(-5);
  await phone!.goOnline(true);
  const { products } = await phone!.ask('GET', `/stock-take-sessions/${id}`);
  // The expected stock is that of the moment of the count: the 14 that are left and the 5 sold
  // since make 19, which is what was counted. So the commit has nothing to adjust.
  expect(products.find((product: { id: number }) => product.id === productId).stock).toBe('19');
  expect((await phone!.ask('POST', `/stock-take-sessions/${id}/commit`)).adjustments).toEqual([]);
});

test('goods that a phone sold and counted are in order, though its older page names no times', async () => {
  const { id: productId } = (await office.post('/api/products', { name: 'Oil', stock: 20, branchId: 2 })).body;
  const [phone] = phones;
  await phone!.goOnline(true);
  await phone!.goOnline(false);
  const { id } = await phone!.ask('POST', '/stock-take-sessions', { name: '-', branchId: 2 });
  const sell = async (deltaQty: number) => {
    vi.setSystemTime(Date.now() + 1000);
    await phone!.ask('POST', '/stock-adjustments', { productId, branchId: 2, deltaQty, reason: 'damage' });
    vi.setSystemTime(Date.now() + 1000);
  };
  await sell(-5);
  await phone!.ask('PUT', `/stock-take-sessions/${id}/counts`, { counts: { [productId]: 14 } });
  await sell(-3);
  await phone!.ask('POST', `/stock-take-sessions/${id}/commit`);
  await phone!.database.run("UPDATE sync_outbox SET payload = json_remove(payload, '$.at') WHERE op = 'stock_delta'");
  for (let round = 0; round < 2; round++) await phone!.goOnline(true);
  // 20 less 5 are 15, one piece is missing at the count of 14, and 3 are sold after it, so 11
  // remain. If the last sale were taken for an earlier one, 14 would remain.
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
  // The server knows the first session, but not this one, which begins while the phone is offline.
  // The branch is closed before either is counted.
  const { id: second } = await phone!.ask('POST', '/stock-take-sessions', { name: '-', branchId: kiosk });
  await office.delete(`/api/branches/${kiosk}`);
  for (const session of [id, second]) {
    await phone!.ask('PUT', `/stock-take-sessions/${session}/counts`, { counts: { [productId]: 4 } });
    await phone!.ask('POST', `/stock-take-sessions/${session}/commit`);
    vi.setSystemTime(Date.now() + 10);
  }
  for (let round = 0; round < 2; round++) await phone!.goOnline(true);
  for (const { database } of [shop, phone!]) {
    // Neither count of 4 pieces has an effect. The session that the server didn't know is gone
    // from the phone too.
    expect(await stockIn(database, productId)).toEqual([9, 9, 0]);
    expect(await database.all('SELECT id, status FROM stock_take_sessions WHERE branch_id = ?', [kiosk])).toEqual([
      [id, 'cancelled'],
    ]);
    expect(await database.all('SELECT delta_qty FROM stock_adjustments WHERE product_id = ?', [productId])).toEqual([]);
  }
});

/** The same each time for the same `run`. */
async function playRound(run: number): Promise<void> {
  let seed = run;
  // The product stays below 2 ** 53, so it is exact, and the seed can't become 0, because the
  // modulus is prime. In run 1 the first seed is 48271, so `any(3)` gives 1, which is the first
  // phone.
  const any = (count: number) => {
    seed = (seed * 48271) % 2147483647;
    return seed % count;
  };
  const ask = async (at: number, method: string, path: string, body?: object) => {
    // 0 is the office, 1 and 2 are the phones.
    if (at > 0) return phones[at - 1]!.ask(method, path, body);
    const answer = await office.ask(method, `/api${path}`, body);
    if (answer.status >= 300) throw new Error(`${method} ${path}: ${answer.body.error}`);
    return answer.body;
  };
  const { id: productId } = await ask(0, 'POST', '/products', { name: `Rice ${run}`, stock: 100, branchId: 2 });
  // `stockIn` lists the main branch first, and the comparison at the end relies on
  // `shop.branchIds` having the same order.
  const shelves: Shelf[] = shop.branchIds.map((branchId) => {
    return { branchId, productId, there: branchId === 2 ? 100 : 0, stolen: 0, stolenWhenCounted: 0, countedAt: 0 };
  });
  for (const phone of phones) {
    await phone.goOnline(true);
    await phone.goOnline(false);
  }
  // Counts that are not committed yet, at most one for each place and shelf.
  const counts: { at: number; id: number; shelf: Shelf; stolen: number; countedAt: number }[] = [];

  for (let step = 1; step <= 30; step++) {
    vi.setSystemTime(Date.now() + 10);
    const at = any(3);
    const shelf = shelves[any(2)]!;
    const { branchId } = shelf;
    const pieces = 1 + any(5);
    const count = counts.find((count) => count.at === at && count.shelf === shelf);
    switch (any(6)) {
      case 0:
        shelf.there -= pieces;
        shelf.stolen += pieces;
        break;
      case 1:
        if (at > 0) await phones[at - 1]!.goOnline(true);
        if (at > 0) await phones[at - 1]!.goOnline(false);
        break;
      case 2: {
        // Counting again goes on with the open session, and the new count replaces the old one.
        const { id } = count ?? (await ask(at, 'POST', '/stock-take-sessions', { name: '-', branchId }));
        if (count) counts.splice(counts.indexOf(count), 1);
        await ask(at, 'PUT', `/stock-take-sessions/${id}/counts`, { counts: { [productId]: shelf.there } });
        counts.push({ at, id, shelf, stolen: shelf.stolen, countedAt: Date.now() });
        break;
      }
      case 3:
        if (!count) break;
        await ask(at, 'POST', `/stock-take-sessions/${count.id}/commit`);
        counts.splice(counts.indexOf(count), 1);
        // Counts may be committed in another order than they were made. The latest count decides,
        // so an older one committed after it changes nothing.
        if (count.countedAt > shelf.countedAt) {
          Object.assign(shelf, { stolenWhenCounted: count.stolen, countedAt: count.countedAt });
        }
        break;
      default:
        await ask(at, 'POST', '/stock-adjustments', { productId, branchId, deltaQty: -pieces, reason: 'damage' });
        shelf.there -= pieces;
    }
  }
  // Twice in turn, because the first phone can hear of the second one's last changes only after
  // that one has sent them.
  for (const phone of [...phones, ...phones]) await phone.goOnline(true);
  // Thefts after the last count are still on the books. If 3 of 100 pieces are stolen, 97 are
  // counted and 2 more are stolen, 95 are there, and 95 + 5 - 3 = 97 are expected.
  const known = shelves.map(({ there, stolen, stolenWhenCounted }) => there + stolen - stolenWhenCounted);
  const expected = [known[0]! + known[1]!, ...known];
  const places = [shop.database, ...phones.map(({ database }) => database)];
  const found = await Promise.all(places.map((database) => stockIn(database, productId)));
  expect({ run, found }).toEqual({ run, found: places.map(() => expected) });
}

/** Of the account, of the main branch and of the second one. */
async function stockIn(database: Database, productId: number): Promise<number[]> {
  const rows = await database.all(
    `SELECT stock FROM products WHERE id = ?1
     UNION ALL SELECT (SELECT stock FROM product_branch_stock WHERE product_id = ?1 AND branch_id = 2)
     UNION ALL SELECT (SELECT stock FROM product_branch_stock WHERE product_id = ?1 AND branch_id = 1)`,
    [productId],
  );
  // A branch without a stock record still gives a row, with NULL, which becomes 0 here. So each
  // branch keeps its place in the list.
  return rows.map(([stock]) => Number(stock));
}
