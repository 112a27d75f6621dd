import { strFromU8, unzipSync } from 'fflate';
import { afterAll, beforeAll, expect, test } from 'vitest';
import {
  birTerminalsTable,
  cashFundsTable,
  customerLedgerTable,
  ordersTable,
  posSettingsTable,
} from '../database/schema/index.ts';
import { PASSWORD, startTestShop, type TestShop } from './testing.ts';

let shop: TestShop;
beforeAll(async () => {
  shop = await startTestShop();
});
afterAll(() => shop.close());

test('an administrator gets all of the shop as tables, without secrets, formulas or another shop’s rows', async () => {
  const [owner, stranger] = [await shop.signedIn(), await shop.stranger()];
  const [, branchId] = shop.branchIds;
  await owner.post('/api/categories', { name: '=1+1' });
  await stranger.post('/api/categories', { name: 'Theirs' });
  const referredByCustomerId = (await stranger.post('/api/customers', { name: 'Their customer', phone: '1' })).body.id;
  const ours = { name: 'Our customer', phone: '2', referredByCustomerId };
  const { id: customerId } = (await owner.post('/api/customers', ours)).body;
  await owner.post('/api/users', {
    username: 'ben',
    fullName: 'Ben Peña',
    password: PASSWORD,
    role: 'cashier',
    branchId,
  });

  const validUntil = { orvekAccountId: 2, syncId: 'till', birValidUntil: Date.parse('2031-12-23') };
  await shop.db.insert(birTerminalsTable).values({ ...validUntil, deviceId: 'till' });
  await shop.db.insert(posSettingsTable).values(validUntil);

  const row = { orvekAccountId: 2, branchId: branchId!, syncId: 'row' };
  const openTime = new Date('2026-12-23T07:30+08:00');
  await shop.db.insert(cashFundsTable).values({ ...row, userId: 1, userName: 'Ben', date: '2026-12-22', openTime });
  const sale = { refNumber: 'V-1', total: '95.10000000000001', ewalletAccountSyncId: 'counter-phone' };
  await shop.db.insert(ordersTable).values({ ...row, ...sale, voidedAt: openTime });
  // Other requests wait while the export looks for numbers in a text, so many digits must not take minutes.
  const charge = { type: 'charge', amount: '250.5', note: '1'.repeat(400_000) } as const;
  await shop.db.insert(customerLedgerTable).values({ ...row, ...charge, customerId });

  const signal = AbortSignal.timeout(20_000);
  const response = await fetch(`${shop.url}/api/export/all`, { headers: { cookie: owner.cookie }, signal });
  expect(response.headers.get('content-type')).toBe('application/zip');
  expect(response.headers.get('content-disposition')).toMatch(/filename="orvek-export-\d{4}-\d\d-\d\d\.zip"/);
  const files = Object.entries(unzipSync(new Uint8Array(await response.arrayBuffer())));
  // The byte order mark, by which spreadsheets recognize the letters.
  for (const [, bytes] of files) expect([...bytes.subarray(0, 3)]).toEqual([0xef, 0xbb, 0xbf]);
  const texts = new Map(files.map(([name, bytes]) => [name, strFromU8(bytes)]));
  expect(texts.get('categories.csv')).toMatch(
    /^Id,Name,Created at.*\r\n\d+,'=1\+1(,\d{4}-\d\d-\d\d \d\d:\d\d:\d\d){2}\r\n$/,
  );
  expect(texts.get('users.csv')).toMatch(/Branch id,Branch name,/);
  expect(texts.get('users.csv')).toMatch(/Ben Peña/);
  for (const name of ['bir-terminals.csv', 'settings.csv']) expect(texts.get(name)).toContain(',2031-12-23,');
  expect(texts.get('cash-funds.csv')).toMatch(/,2026-12-23,.*,2026-12-23 07:30:00,/);
  expect(texts.get('orders.csv')).toMatch(/,V-1,voided,95\.1,.*,counter-phone,/);
  expect(texts.get('customers.csv')).toMatch(/,Balance\r\n.*,Our customer,.*,250\.50\r\n$/);
  expect([...texts.values()].join()).not.toMatch(/\$2[aby]\$|hash|token|their/i);

  const cashier = await shop.signedIn('cashier');
  expect((await cashier.get('/api/export/all')).status).toBe(403);
});
