import { afterAll, beforeAll, expect, test } from 'vitest';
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

test('behind a trusted proxy the address that people use counts', async () => {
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

test('after twenty wrong passwords for a name nobody else is locked out', async () => {
  const cashier = await shop.signedIn('cashier');
  const signIn = (username: string, password: string) => cashier.post('/api/auth/login', { username, password });
  const { username } = cashier.user;
  expect((await signIn(username, PASSWORD)).status).toBe(200);
  for (let tries = 0; tries < 20; tries++) expect((await signIn(username, 'wrong')).status).toBe(401);
  expect(await signIn(username, PASSWORD)).toMatchObject({ status: 429, body: { error: expect.any(String) } });
  expect((await signIn(admin.user.username, PASSWORD)).status).toBe(200);
});

test('the tries for an account count together, whatever else a request says and whoever asks', async () => {
  const browsers = [shop.browser(), admin];
  const signIn = (tries: number) => {
    const body = { email: 'owner3@example.com', password: 'wrong', username: `someone${tries}` };
    return browsers[tries % 2]!.post('/api/orvek/login', body);
  };
  for (let tries = 0; tries < 20; tries++) expect((await signIn(tries)).status).toBe(401);
  expect((await signIn(20)).status).toBe(429);
});

test('what cannot be read is refused, and the next request is answered', async () => {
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

test('five hundred requests at once are answered', async () => {
  const answers = await Promise.all(Array.from({ length: 500 }, () => admin.get('/api/categories')));
  expect(new Set(answers.map(({ status }) => status))).toEqual(new Set([200]));
});
