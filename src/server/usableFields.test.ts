import { afterAll, beforeAll, expect, test } from 'vitest';
import { cashFundsTable, productsTable } from '../database/schema/index.ts';
import { PASSWORD, startTestShop, type TestBrowser, type TestShop } from './testing.ts';

let shop: TestShop;
let phone: TestBrowser;
let token: string;
beforeAll(async () => {
  shop = await startTestShop();
  phone = shop.browser();
  token = (await ask('pull', { tier: 'identity' }, PASSWORD)).body.syncToken;
});
afterAll(() => shop.close());

function ask(path: string, body: unknown, secret = token) {
  const authorization = `Basic ${btoa(`owner2@example.com:${secret}`)}`;
  return phone.ask('POST', `/api/sync/${path}`, body, { authorization });
}

const push = (tableName: string, payload: object) =>
  ask('push', { entries: [{ tableName, op: 'insert', syncId: tableName, orvekAccountId: 2, payload }] });

test('what no request could store does not arrive from a phone either', async () => {
  const page = `data:text/html;base64,${btoa('<script>alert(1)</script>')}`;
  await push('products', { name: 'Soap', barcodes: [4800011, '4800022', null], wholesaleBarcodes: 7, imageUrl: page });
  expect(await shop.db.select().from(productsTable)).toMatchObject([
    { name: 'Soap', barcodes: ['4800022'], wholesaleBarcodes: [], imageUrl: null },
  ]);

  const opening = { accountId: 'a', openAmount: 1, openedAt: null };
  await push('cash_funds', {
    userId: 2,
    userName: 'Ana',
    branchId: 2,
    date: '2026-12-23',
    ewalletOpenings: [null, opening],
  });
  expect(await shop.db.select().from(cashFundsTable)).toMatchObject([{ ewalletOpenings: [opening] }]);
});

test('a number that would lose digits is refused', async () => {
  const { status } = await push('orders', { order: { refNumber: 'R', total: '5', customerId: 2 ** 60 }, items: [] });
  expect(status).toBe(400);
});

test('a page that is stored in place of a photo is not given out', async () => {
  const admin = await shop.signedIn();
  const imageUrl = `data:text/html;base64,${btoa('<script>alert(1)</script>')}`;
  await shop.db.insert(productsTable).values({ id: 9, syncId: 'old', orvekAccountId: 2, name: 'Old', imageUrl });
  expect((await admin.get('/api/products/9/photo')).status).toBe(404);
});
