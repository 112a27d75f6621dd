import { eq } from 'drizzle-orm';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { orvekAccountsTable, usersTable } from '../database/schema/index.ts';
import { PASSWORD, startTestShop, type TestShop } from './testing.ts';

let shop: TestShop;
beforeAll(async () => {
  shop = await startTestShop();
});
afterAll(() => shop.close());

const ana = { email: 'Ana@Example.com', password: 'first-secret', fullName: 'Ana Reyes', businessName: 'Ana Store' };

/** The newest mail to an address whose text matches. */
async function mailed(to: string, wanted: RegExp): Promise<string> {
  const mails = (await shop.mails()).filter((mail) => mail.startsWith(`To: ${to}\n`) && wanted.test(mail));
  return wanted.exec(mails.at(-1) ?? '')?.[1] ?? '';
}

test('a newcomer opens a business, signs in, and gets a new password by mail', async () => {
  const browser = shop.browser();
  expect((await browser.get('/api/orvek/me')).status).toBe(401);
  const { status, body } = await browser.post('/api/orvek/register', ana);
  expect(status).toBe(201);
  expect((await browser.get('/api/orvek/me')).body).toMatchObject({
    email: 'ana@example.com',
    businessName: 'Ana Store',
    passwordSet: true,
    hasSeenWelcome: false,
    deploymentRegion: 'intl',
  });
  // The first staff login was lost when the page was reloaded. Signing in to the account gives another.
  const again = await browser.post('/api/orvek/login', { email: ana.email, password: ana.password });
  expect(again.body.posAdminPassword).not.toBe(body.posAdminPassword);
  const staff = { username: again.body.posAdminUsername, password: again.body.posAdminPassword };
  expect((await browser.post('/api/auth/login', staff)).body).toMatchObject({ fullName: 'Ana Reyes', role: 'admin' });

  expect((await browser.get('/api/settings')).body.storeName).toBe('Ana Store');

  await shop.restart();
  expect((await browser.get('/api/auth/me')).body.username).toBe(staff.username);
  await browser.post('/api/orvek/account/mark-welcome-seen');
  expect((await browser.get('/api/orvek/me')).body.hasSeenWelcome).toBe(true);
  await browser.post('/api/orvek/logout');
  expect((await browser.get('/api/auth/me')).status).toBe(401);

  const asked = await browser.post('/api/orvek/forgot-password', { email: 'ANA@example.com' });
  expect(asked.body).toEqual((await browser.post('/api/orvek/forgot-password', { email: 'no@example.com' })).body);
  const link = new URL(await mailed('ana@example.com', /^(http.*)$/m));
  expect(link.href).toContain(`${shop.url}/reset-password?token=`);
  const otherTill = await shop.browser().signIn(ana.email, staff.username, staff.password, ana.password);
  const reset = { token: link.searchParams.get('token'), newPassword: 'second-secret' };
  expect((await browser.post('/api/orvek/reset-password', { ...reset, newPassword: 'short' })).status).toBe(400);
  expect((await browser.post('/api/orvek/reset-password', reset)).status).toBe(200);
  expect((await browser.post('/api/orvek/reset-password', reset)).body.error).toMatch(/no longer valid/);

  expect((await otherTill.get('/api/orvek/me')).status).toBe(401);
  const signIn = (password: string) => browser.post('/api/orvek/login', { email: ana.email, password });
  expect((await signIn(ana.password)).status).toBe(401);
  expect((await signIn(reset.newPassword)).body).toEqual({ ok: true });
});

test('the owner can give the current Main Admin a new login', async () => {
  const till = await shop.signedIn('admin', { username: 'boss', isMainAdmin: true });
  await shop.db.update(usersTable).set({ active: false, role: 'cashier' }).where(eq(usersTable.id, till.user.id));
  const browser = shop.browser();
  const ask = (password: string) =>
    browser.post('/api/orvek/new-admin-login', { email: 'owner2@example.com', password });
  expect((await ask('wrong')).status).toBe(401);
  const { posAdminUsername: username, posAdminPassword: password } = (await ask(PASSWORD)).body;
  expect((await browser.post('/api/auth/login', { username, password })).body).toMatchObject({
    username: 'boss',
    role: 'admin',
  });
  expect((await till.get('/api/categories')).status).toBe(401);
});

test('the old password gives no new login if the owner changes it at that moment', async () => {
  const till = await shop.signedIn('admin');
  const account = eq(orvekAccountsTable.id, shop.orvekAccountId);
  const { passwordHash } = (await shop.db.select().from(orvekAccountsTable).where(account).get())!;
  const staff = () => shop.database.all('SELECT id, password_hash FROM pos_users');
  const before = await staff();
  await shop.database.exec(`CREATE TRIGGER new_password AFTER UPDATE OF last_login_at ON orvek_accounts
    BEGIN UPDATE orvek_accounts SET password_hash = 'new' WHERE id = NEW.id; END`);
  const browser = shop.browser();
  const owner = { email: 'owner2@example.com', password: PASSWORD };
  const { status } = await browser.post('/api/orvek/new-admin-login', owner);
  await shop.database.exec('DROP TRIGGER new_password');
  await shop.db.update(orvekAccountsTable).set({ passwordHash }).where(account);
  expect([status, (await browser.get('/api/orvek/me')).status]).toEqual([401, 401]);
  expect(await staff()).toEqual(before);
  expect((await till.get('/api/categories')).status).toBe(200);
});

test('nobody opens accounts by the dozen', async () => {
  const register = () => shop.browser().post('/api/orvek/register', {});
  const answers = await Promise.all(Array.from({ length: 30 }, register));
  expect(answers.map(({ status }) => status)).toContain(429);
  await shop.restart();
});

test.each([
  [{ businessName: ' ' }, 400, 'All fields are required.'],
  [{ password: 'short' }, 400, 'Password must be at least 6 characters.'],
  [{ email: 'ben@example.com,eve@example.com' }, 400, 'Enter a valid email address.'],
  [{ email: 'OWNER2@example.com' }, 409, 'There is already an account with this email. Sign in instead.'],
])('a registration with %o is refused', async (change, status, error) => {
  const answer = await shop.browser().post('/api/orvek/register', { ...ana, email: 'ben@example.com', ...change });
  expect(answer).toMatchObject({ status, body: { error } });
});

test('a verification code is void after five wrong tries, but the next one is not', async () => {
  const browser = await shop.signedIn();
  const verify = (code: string) => browser.post('/api/orvek/verify-email', { code });
  const codeFor = (email: string) => mailed(email, /code is (\d{6})/);
  const changeEmail = (newEmail: string) =>
    browser.put('/api/orvek/account/email', { newEmail, currentPassword: PASSWORD });
  const guessWrong = async (code: string) => {
    const wrong = code === '000000' ? '000001' : '000000';
    for (let tries = 0; tries < 5; tries++) expect((await verify(wrong)).status).toBe(400);
    expect((await verify(code)).body.error).toMatch(/no longer valid/);
  };

  await browser.post('/api/orvek/resend-verification');
  await guessWrong(await codeFor('owner2@example.com'));
  await changeEmail('moved@example.com');
  expect((await verify(` ${await codeFor('moved@example.com')} `)).status).toBe(200);

  await changeEmail('owner2@example.com');
  await guessWrong(await codeFor('owner2@example.com'));
  await browser.post('/api/orvek/resend-verification');
  expect((await verify(await codeFor('owner2@example.com'))).status).toBe(200);
  const account = await shop.db.select().from(orvekAccountsTable).where(eq(orvekAccountsTable.id, 2)).get();
  expect(account?.emailVerified).toBe(true);
});

test('with one device for each account, another one takes over only when told to', async () => {
  await shop.restart({ oneDevicePerAccount: true });
  const [till, tablet] = [shop.browser(), shop.browser()];
  const owner = { email: 'owner2@example.com', password: PASSWORD };
  expect((await till.post('/api/orvek/login', owner)).status).toBe(200);
  expect((await tablet.post('/api/orvek/login', owner)).body).toMatchObject({ error: 'DEVICE_LOCKED' });
  expect((await tablet.post('/api/orvek/force-device', owner)).status).toBe(200);
  expect((await till.get('/api/orvek/me')).status).toBe(401);

  await tablet.post('/api/orvek/logout');
  expect((await till.post('/api/orvek/login', owner)).status).toBe(200);
});

test("account 1 is the operator's, made from the settings", async () => {
  const operator = { email: 'operator@example.com', password: 'operator-secret' };
  await shop.restart({ operator });
  const browser = shop.browser();
  await browser.post('/api/orvek/login', operator);
  expect((await browser.get('/api/orvek/me')).body.id).toBe(1);
  const staff = { username: 'admin', password: operator.password };
  expect((await browser.post('/api/auth/login', staff)).status).toBe(200);
});
