import { afterAll, beforeAll, expect, test } from 'vitest';
import { networkOf } from './requests.ts';
import { PASSWORD, startTestShop, type TestBrowser, type TestShop } from './testing.ts';

let shop: TestShop;
let admin: TestBrowser;
beforeAll(async () => {
  shop = await startTestShop();
  admin = await shop.signedIn();
});
afterAll(() => shop.close());

test.each([
  ['https://evil.example', 403],
  ['null', 403],
  ['own', 201],
])('a write from a page of %s is answered with %i', async (origin, status) => {
  const headers = { origin: origin === 'own' ? shop.url : origin };
  expect((await admin.ask('POST', '/api/categories', { name: 'Drinks' }, headers)).status).toBe(status);
});

test('behind a trusted proxy a request belongs to the address that people use', async () => {
  const origin = 'https://shop.example';
  const forwarded = { 'x-forwarded-host': 'shop.example', 'x-forwarded-proto': 'https' };
  const signIn = () =>
    shop
      .browser()
      .ask('POST', '/api/orvek/login', { email: 'owner2@example.com', password: PASSWORD }, { origin, ...forwarded });
  expect((await signIn()).status).toBe(403);
  await shop.restart({ trustProxy: true });
  expect((await signIn()).headers.get('set-cookie')).toMatch(/; Secure$/);
});

test('twenty wrong passwords lock out one person at one till, until that person gets a new password', async () => {
  const cashier = await shop.signedIn('cashier', { username: 'till' });
  const otherTill = await shop.signedIn('cashier', { username: 'till2' });
  const signIn = (username: string, password: string) => cashier.post('/api/auth/login', { username, password });
  const { username } = cashier.user;
  expect((await signIn(username, PASSWORD)).status).toBe(200);
  for (let tries = 0; tries < 20; tries++) expect((await signIn(username, 'wrong')).status).toBe(401);
  expect(await signIn(username, PASSWORD)).toMatchObject({ status: 429, body: { error: expect.any(String) } });
  expect((await signIn('till2', PASSWORD)).status).toBe(200);
  expect((await otherTill.post('/api/auth/login', { username, password: PASSWORD })).status).toBe(200);
  await admin.put(`/api/users/${cashier.user.id}`, { password: 'anew' });
  expect((await signIn(username, 'anew')).status).toBe(200);
});

test('wrong passwords are also limited for the name that somebody had before', async () => {
  const till = await shop.signedIn('cashier', { username: 'eva2' });
  const signIn = (password: string) => till.post('/api/auth/login', { username: 'eva', password });
  expect((await signIn(PASSWORD)).body.error).toContain('"eva2"');
  for (let tries = 0; tries < 20; tries++) expect((await signIn('wrong')).status).toBe(401);
  expect((await signIn(PASSWORD)).status).toBe(429);
});

test('a request that cannot be read is refused, and the next one is answered', async () => {
  expect(await admin.get('/api/products/%E0%A4%A')).toMatchObject({ status: 400, body: { error: expect.any(String) } });
  expect((await admin.post('/api/categories', '{"name":')).status).toBe(400);
  const headers = { cookie: admin.cookie };
  const sized = (megabytes: number) =>
    fetch(`${shop.url}/api/categories`, { method: 'POST', headers, body: Buffer.alloc(megabytes * 1024 * 1024) });
  expect((await sized(31)).status).toBe(400);
  const tooLarge = await sized(33);
  expect([tooLarge.status, await tooLarge.json()]).toEqual([413, { error: expect.any(String) }]);
  expect((await admin.get('/api/auth/me')).status).toBe(200);
});

test.each([
  ['a count of 50,000 products', `{"counts":{${'"1":{"a":1,"b":1,"c":1,"d":1},'.repeat(49_999)}"2":{}}}`, 400],
  ['500,001 numbers', `{"a":[${'0,'.repeat(500_000)}0]}`, 413],
  ['500,001 brackets', `{"a":${'['.repeat(500_000)}`, 413],
  ['500,001 objects', `{"a":[${'{}'.repeat(499_999)}]}`, 413],
])('%s is only parsed if that is quick', async (_, body, status) => {
  expect((await admin.post('/api/categories', body)).status).toBe(status);
});

test('only members of a shop can send large requests', async () => {
  const sent = (path: string, kilobytes: number, headers = {}) =>
    fetch(shop.url + path, { method: 'POST', headers, body: Buffer.alloc(kilobytes * 1024) });
  expect((await sent('/api/orvek/login', 90)).status).toBe(400);
  expect((await sent('/api/orvek/login', 110)).status).toBe(401);
  expect((await sent('/api/reports', 3000)).status).toBe(400);
  expect((await sent('/api/reports', 5000)).status).toBe(413);
  const phone = { 'x-orvek-device-id': 'phone', authorization: `Basic ${btoa(`owner2@example.com:${PASSWORD}`)}` };
  const paired = await shop.browser().ask('POST', '/api/sync/pull', { tier: 'identity' }, phone);
  const authorization = `Basic ${btoa(`owner2@example.com:${paired.body.syncToken}`)}`;
  expect((await sent('/api/sync/push', 5000, { authorization })).status).toBe(400);
});

test.each([
  ['::ffff:192.168.1.5', '192.168.1.5'],
  ['2001:DB8:0:1::7', '2001:db8:0:1'],
  ['2001:db8::1', '2001:db8:0:0'],
  ['2001:0db8:0000:0001:a:b:c:d', '2001:db8:0:1'],
])('failures from %s are counted for %s', (address, place) => {
  expect(networkOf(address)).toBe(place);
});

test('five hundred requests at once are answered', async () => {
  const answers = await Promise.all(Array.from({ length: 500 }, () => admin.get('/api/categories')));
  expect(new Set(answers.map(({ status }) => status))).toEqual(new Set([200]));
});
