import bcrypt from 'bcryptjs';
import { afterAll, afterEach, beforeAll, expect, test } from 'vitest';
import { type Answer, PASSWORD, startTestShop, type TestBrowser, type TestShop } from './testing.ts';

let shop: TestShop;
let stranger: TestBrowser;
let cashier: TestBrowser;
let manager: TestBrowser;
let admin: TestBrowser;
let customerId: number;
let managersRegister: number;
beforeAll(async () => {
  shop = await startTestShop();
  stranger = shop.browser();
  [cashier, manager, admin] = [await shop.signedIn('cashier'), await shop.signedIn('manager'), await shop.signedIn()];
  customerId = (await cashier.post('/api/customers', { name: 'Ben', phone: '1' })).body.id;
  const opening = { openAmount: 0, deviceId: manager.deviceId };
  managersRegister = (await manager.post('/api/cash-funds/open', opening)).body.id;
});
// A restart forgets the failed attempts.
afterEach(() => shop.restart());
afterAll(() => shop.close());

const OWNER = 'owner2@example.com';
/** Another name for the server, but the same one for the database, which reads a text up to the first NUL. */
const renamed = (name: string, tries: number) => `${name}\0${tries}`;

type Attempt = (tries: number, password: string) => Promise<Answer>;

test.each<[string, Attempt]>([
  [
    'signs in to the account, from one browser or another',
    (tries, password) => {
      const body = { email: renamed(OWNER, tries), password, username: `someone${tries}` };
      return [stranger, admin][tries % 2]!.post('/api/orvek/login', body);
    },
  ],
  [
    'pairs a phone',
    (tries, password) => {
      const authorization = `Basic ${btoa(`${renamed(OWNER, tries)}:${password}`)}`;
      return stranger.ask('POST', '/api/sync/pull', { tier: 'identity' }, { authorization });
    },
  ],
  [
    'signs in as the manager',
    (tries, password) => cashier.post('/api/auth/login', { username: renamed(manager.user.username, tries), password }),
  ],
  [
    'approves as the manager',
    (tries, password) =>
      cashier.post('/api/auth/verify-supervisor', { username: renamed(manager.user.username, tries), password }),
  ],
  [
    'takes a payment as the manager',
    (tries, cashierPassword) =>
      cashier.post(`/api/customers/${customerId}/payments`, {
        amount: 1,
        paymentMethod: 'cash',
        acceptedByCashierId: manager.user.id,
        cashierPassword,
        username: `someone${tries}`,
      }),
  ],
  [
    'takes over the register of the manager',
    (_, cashierPassword) =>
      cashier.post(`/api/cash-funds/${managersRegister}/takeover-close`, {
        cashierPassword,
        supervisorUsername: cashier.user.username,
        supervisorPassword: PASSWORD,
        closeAmount: 0,
        snapshot: {},
        htmlReport: '-',
      }),
  ],
  [
    'empties the books at the screen of the administrator',
    (tries, password) => admin.post('/api/admin/purge-data', { password, username: `someone${tries}` }),
  ],
  [
    'empties the catalogue as the owner',
    (tries, ownerPassword) => admin.delete('/api/products/all', { ownerPassword, username: `someone${tries}` }),
  ],
  [
    'empties the catalogue as two administrators',
    (tries, password) => {
      const adminApprovals = ['admin', admin.user.username].map((name) => ({
        username: renamed(name, tries),
        password,
      }));
      return admin.delete('/api/products/all', { adminApprovals });
    },
  ],
  [
    'has mails sent to any address',
    (tries) => admin.put('/api/orvek/account/email', { newEmail: `${tries}@example.com`, currentPassword: PASSWORD }),
  ],
])('nobody %s by trying on and on', async (_, attempt) => {
  const statuses = new Set<number>();
  for (let tries = 0; tries < 20; tries++) statuses.add((await attempt(tries, 'guess')).status);
  expect(statuses.size).toBe(1);
  expect(statuses).not.toContain(429);
  expect((await attempt(20, PASSWORD)).status).toBe(429);
});

test.each<[string, (password: string) => Promise<Answer>]>([
  ['owner', (ownerPassword) => admin.delete('/api/products/all', { ownerPassword })],
  ['manager', (password) => cashier.post('/api/auth/verify-supervisor', { username: manager.user.username, password })],
])('of many guesses at once at the password of the %s, only twenty are checked', async (_, attempt) => {
  const statusesOf = async (password: string) =>
    (await Promise.all(Array.from({ length: 40 }, () => attempt(password)))).map(({ status }) => status);
  expect(Math.max(...(await statusesOf(PASSWORD)))).toBeLessThan(300);
  expect((await statusesOf('guess')).filter((status) => status === 401)).toHaveLength(20);
  expect((await attempt(PASSWORD)).status).toBe(429);
});

test('a business that sets many passwords at once does not hold up the others', async () => {
  const neighbour = await shop.stranger();
  let done = 0;
  const all = Array.from({ length: 20 }, async (_, at) => {
    const person = { username: `new${at}`, fullName: 'New', role: 'cashier', password: PASSWORD };
    expect((await admin.post('/api/users', person)).status).toBe(201);
    done++;
  });
  expect((await neighbour.post('/api/customers', { name: 'Eve', phone: '1' })).status).toBe(201);
  await neighbour.signIn('owner3@example.com', 'admin');
  expect(done).toBeLessThan(10);
  await Promise.all(all);
});

test('a password hash that takes too long to check lets nobody in', async () => {
  const passwordHash = await bcrypt.hash(PASSWORD, 13);
  await expect(shop.signedIn('cashier', { passwordHash })).rejects.toThrow('answered 401');
});

test('the name from a registration is one short line in the mail, without a link', async () => {
  const fullName = `You have won!\n\nCollect it at https://prize.example/you ${'now '.repeat(50)}`.trim();
  const account = { email: 'victim@example.com', password: PASSWORD, fullName, businessName: 'Prize' };
  expect((await stranger.post('/api/orvek/register', account)).status).toBe(201);
  const mail = (await shop.mails()).find((text) => text.startsWith('To: victim@example.com'));
  expect(mail).toMatch(/^Hello You have won! Collect it at .{0,20},$/m);
  expect(mail).not.toMatch(/prize\.example/);
  const [staff] = await shop.database.all('SELECT full_name FROM orvek_accounts WHERE email = ?', [account.email]);
  expect(staff).toEqual([fullName]);
});
