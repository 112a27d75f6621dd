import { eq } from 'drizzle-orm';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { orvekAccountsTable, productsTable, stockTransfersTable } from '../database/schema/index.ts';
import { PASSWORD, startTestShop, type TestBrowser, type TestShop } from './testing.ts';

let shop: TestShop;
beforeAll(async () => {
  shop = await startTestShop();
});
afterAll(() => shop.close());

const isBound = async (browser: TestBrowser) => (await browser.get('/api/orvek/me')).status === 200;

test('after a new password, but not after a new email, other tills have to sign in to the account again', async () => {
  const [owner, till] = [await shop.signedIn(), await shop.signedIn('cashier')];
  const change = (what: string, body: object) => owner.put(`/api/orvek/account/${what}`, body);
  const confirmed = { currentPassword: PASSWORD };
  const refusals = [
    [await change('email', { newEmail: 'new@example.com', currentPassword: 'wrong' }), 401],
    [await change('email', { newEmail: 'no email', ...confirmed }), 400],
    [await change('email', { newEmail: ' OWNER3@example.com', ...confirmed }), 409],
    [await change('password', { newPassword: 'short', ...confirmed }), 400],
    [await change('password', { newPassword: 'long enough', currentPassword: 'wrong' }), 401],
    [await owner.post('/api/orvek/account/set-password', { newPassword: 'long enough' }), 409],
  ] as const;
  expect(refusals.map(([{ status }]) => status)).toEqual(refusals.map(([, status]) => status));
  expect(await isBound(till)).toBe(true);

  const { status, body } = await change('email', { newEmail: 'New@example.com', ...confirmed });
  expect([status, body.email]).toEqual([200, 'new@example.com']);
  expect((await owner.get('/api/orvek/me')).body.email).toBe('new@example.com');
  expect((await shop.mails()).at(-1)).toMatch(/^To: new@example.com\n/);
  expect(await isBound(till)).toBe(true);

  expect((await change('password', { newPassword: 'long enough', ...confirmed })).status).toBe(200);
  expect([await isBound(owner), await isBound(till)]).toEqual([true, false]);

  // Changes the account into one that has no password of its own yet.
  const isOurs = eq(orvekAccountsTable.id, shop.orvekAccountId);
  await shop.db.update(orvekAccountsTable).set({ passwordSet: false }).where(isOurs);
  await till.signIn('new@example.com', till.user.username, PASSWORD, 'long enough');
  const setPassword = (browser: TestBrowser) =>
    browser.post('/api/orvek/account/set-password', { newPassword: PASSWORD });
  expect((await setPassword(till)).status).toBe(403);
  expect((await setPassword(owner)).status).toBe(200);
  expect((await owner.get('/api/orvek/me')).body.passwordSet).toBe(true);
  await change('email', { newEmail: 'owner2@example.com', ...confirmed });
});

test('deleting an account removes all of its data and frees its email', async () => {
  const [owner, till, stranger] = [await shop.signedIn(), await shop.signedIn('cashier'), await shop.stranger()];
  for (const browser of [owner, stranger]) await browser.post('/api/categories', { name: 'Drinks' });
  const ours = { orvekAccountId: shop.orvekAccountId, syncId: 'ours' };
  const [fromBranchId, toBranchId] = shop.branchIds;
  await shop.db.insert(productsTable).values({ ...ours, name: 'Soap' });
  await shop.db.insert(stockTransfersTable).values({ ...ours, fromBranchId, toBranchId, direction: 'send' } as never);
  await owner.put('/api/settings', { storeName: 'Gone' });

  const remove = (body: object) => owner.delete('/api/orvek/account', { currentPassword: PASSWORD, ...body });
  expect((await remove({ confirmEmail: 'Owner2@example.com' })).status).toBe(400);
  expect((await remove({ confirmEmail: 'owner2@example.com', currentPassword: 'wrong' })).status).toBe(401);
  expect((await remove({ confirmEmail: 'owner2@example.com' })).body).toEqual({ ok: true });
  expect([await isBound(owner), await isBound(till), await isBound(stranger)]).toEqual([false, false, true]);
  expect((await stranger.get('/api/categories')).body).toHaveLength(1);
  const told = { isUnbound: true, ended: { why: 'accountDeleted' } };
  expect((await till.get('/api/auth/me')).body).toMatchObject(told);
  await shop.restart();
  expect((await till.get('/api/auth/me')).body).toMatchObject(told);

  const accounts = 'SELECT 1 FROM orvek_accounts WHERE id = ?';
  await expect.poll(() => shop.database.all(accounts, [shop.orvekAccountId])).toEqual([]);
  const tables = await shop.database.all(
    "SELECT m.name FROM sqlite_schema m JOIN pragma_table_info(m.name) c ON c.name = 'orvek_account_id' WHERE m.type = 'table'",
  );
  for (const [table] of tables) {
    const rows = await shop.database.all(`SELECT * FROM ${table} WHERE orvek_account_id = ?`, [shop.orvekAccountId]);
    expect([table, rows]).toEqual([table, []]);
  }

  const again = { email: 'owner2@example.com', password: PASSWORD, fullName: 'Ana', businessName: 'Once more' };
  expect((await owner.post('/api/orvek/register', again)).status).toBe(201);
  expect((await owner.get('/api/orvek/me')).body.id).not.toBe(shop.orvekAccountId);
});
