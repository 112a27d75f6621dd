import { eq } from 'drizzle-orm';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { sessionTable, usersTable } from '../database/schema/index.ts';
import { PASSWORD, startTestShop, type TestShop } from './testing.ts';

let shop: TestShop;
beforeAll(async () => {
  shop = await startTestShop();
});
afterAll(() => shop.close());

test('two browsers work for two businesses at once', async () => {
  const [ours, theirs] = await Promise.all([shop.signedIn(), shop.stranger()]);
  await ours.post('/api/categories', { name: 'Drinks' });
  expect((await theirs.get('/api/categories')).body).toEqual([]);
  await theirs.post('/api/auth/logout');
  expect((await theirs.get('/api/auth/me')).status).toBe(401);
  expect((await theirs.get('/api/orvek/me')).body.id).toBe(3);
  expect((await ours.get('/api/categories')).body).toMatchObject([{ name: 'Drinks' }]);
});

test('each sign-in gives the browser a new secret, of which only the hash is stored', async () => {
  const browser = await shop.signedIn('cashier');
  const copied = shop.browser();
  copied.cookie = browser.cookie;
  expect((await copied.get('/api/auth/me')).status).toBe(200);

  const { username } = browser.user;
  const { headers } = await browser.post('/api/auth/login', { username, password: PASSWORD });
  expect(headers.get('set-cookie')).toMatch(/^orvek_session=[\w-]{43}; .*HttpOnly; SameSite=Lax$/);
  expect((await browser.get('/api/auth/me')).status).toBe(200);
  expect((await copied.get('/api/auth/me')).status).toBe(401);

  const stored = await shop.db.select().from(sessionTable);
  expect(stored.map(({ sess }) => sess)).toContainEqual({
    orvekAccountId: 2,
    deviceId: browser.deviceId,
    userId: browser.user.id,
    userRole: 'cashier',
    userName: browser.user.fullName,
  });
  expect(JSON.stringify(stored)).not.toContain(browser.cookie.split('=')[1]);
});

test('if the answer to a sign-in was lost, the browser stays bound for a day, or until the new secret is used', async () => {
  const till = await shop.signedIn('cashier');
  const credentials = { username: till.user.username, password: PASSWORD };
  const secrets = [till.cookie];
  const signIn = async (cookie: string) => {
    till.cookie = cookie;
    expect((await till.post('/api/auth/login', credentials)).status).toBe(200);
    secrets.push(till.cookie);
  };
  const isUnbound = async (cookie: string) => {
    till.cookie = cookie;
    return (await till.get('/api/auth/me')).body.isUnbound;
  };
  await signIn(secrets[0]!);
  expect(await isUnbound(secrets[0]!)).toBe(false);
  await shop.restart();
  await signIn(secrets[0]!);
  await shop.restart();
  expect(await isUnbound(secrets[2]!)).toBe(undefined);
  expect(await isUnbound(secrets[0]!)).toBe(true);

  await signIn(secrets[2]!);
  expect(await isUnbound(secrets[2]!)).toBe(false);
  vi.useFakeTimers({ toFake: ['Date'], now: Date.now() + 23 * 3_600_000 });
  expect(await isUnbound(secrets[2]!)).toBe(false);
  vi.setSystemTime(Date.now() + 3_600_000);
  expect(await isUnbound(secrets[2]!)).toBe(true);
  vi.useRealTimers();
});

test('nobody is signed in after a browser is bound to another business', async () => {
  const browser = await shop.signedIn();
  await browser.post('/api/orvek/login', { email: 'owner3@example.com', password: PASSWORD });
  expect((await browser.get('/api/categories')).status).toBe(401);
});

test('a new password ends all sign-ins with the old one but that of the person who sets it', async () => {
  const admin = await shop.signedIn();
  const { id, username } = admin.user;
  const other = await shop.browser().signIn('owner2@example.com', username);
  expect((await admin.put(`/api/users/${id}`, { password: 'brand new' })).status).toBe(200);
  expect((await other.get('/api/auth/me')).status).toBe(401);
  expect((await other.get('/api/orvek/me')).status).toBe(200);
  expect((await admin.get('/api/auth/me')).status).toBe(200);
});

test('a demoted or dismissed member of staff loses the rights at once', async () => {
  const browser = await shop.signedIn('manager');
  const isThem = eq(usersTable.id, browser.user.id);
  await shop.db.update(usersTable).set({ role: 'cashier' }).where(isThem);
  expect((await browser.post('/api/categories', { name: 'Snacks' })).status).toBe(403);
  await shop.db.update(usersTable).set({ active: false }).where(isThem);
  expect(await browser.get('/api/categories')).toMatchObject({ status: 401, body: { error: 'Not authenticated' } });
  await shop.db.update(usersTable).set({ active: true }).where(isThem);
  expect((await browser.get('/api/categories')).status).toBe(401);
});
