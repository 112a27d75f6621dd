import { eq } from 'drizzle-orm';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { attendanceRecordsTable, cashFundsTable, productsTable, usersTable } from '../database/schema/index.ts';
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

const push = (tableName: string, payload: object, op = 'insert', syncId = tableName) =>
  ask('push', { entries: [{ tableName, op, syncId, orvekAccountId: 2, payload }] });

test('values that no request could store are replaced when a phone sends them', async () => {
  const page = `data:text/html;base64,${btoa('<script>alert(1)</script>')}`;
  const barcodes = [4800011, '4800022', null];
  const retailBarcodes = ['4800033', '1'.repeat(20_000)];
  const soap = { name: 'Soap', barcodes, retailBarcodes, wholesaleBarcodes: 7, suppliers: { a: 1 }, imageUrl: page };
  await push('products', soap);
  expect(await shop.db.select().from(productsTable)).toMatchObject([
    {
      name: 'Soap',
      barcodes: ['4800022'],
      retailBarcodes: ['4800033'],
      wholesaleBarcodes: [],
      suppliers: [],
      imageUrl: null,
    },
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

test('all screens still open after a broken phone has sent invalid records', async () => {
  const admin = await shop.signedIn();
  await admin.get('/api/settings');
  const bill = { name: 'Rent', category: 'Rent', amount: '5', dayOfMonth: 1, lastGeneratedPeriod: '-5-01' };
  await push('recurring_bills', { ...bill, createdAt: -8e15 });
  const settings = {
    ewalletAccounts: [null],
    expenseCategories: [null],
    birValidUntil: 9e15,
    knownDevices: [{ id: 7, name: 'Till' }],
    configUpdatedAt: Date.now(),
  };
  await push('pos_settings', settings, 'update');
  const report = { cashFundId: 1, branchId: 2, userId: 2, userName: 'Ana', date: '2026-12-23' };
  await push('closing_reports', { ...report, snapshot: 'short', htmlReport: '' });
  await push('stock_take_sessions', { branchId: 2, name: '-', startedBy: 2, startedByName: 'Ana', counts: '5' });
  const { id: productId } = (await admin.post('/api/products', { name: 'Rice' })).body;
  await push('promotions', { productId, kind: 'gift', discountValue: '5' });
  for (const [end, kept] of [
    ['2026-12-31', {}],
    ['2026-12-15', { terms: { person: {}, weekly: [] }, adjustments: [null] }],
  ] as const) {
    const period = { periodStartBucket: '2026-12-01', periodEndBucket: end };
    await push('payroll_payments', { userId: 2, userName: 'Ana', ...period, paid: true, kept }, 'insert', end);
  }
  const hired = { createdAt: new Date('2025-01-01'), payType: 'monthly', payRate: '9000' } as const;
  await shop.db.update(usersTable).set(hired).where(eq(usersTable.id, 2));
  const screens = [
    'recurring-bills',
    'settings',
    'closing-reports',
    'stock-take-sessions',
    'promotions',
    'dashboard',
    'notifications',
    'attendance/payroll?from=2026-12-01&to=2026-12-31',
    'attendance/payroll?from=2026-12-01&to=2026-12-15',
  ];
  const answers = await Promise.all(screens.map((screen) => admin.get(`/api/${screen}`)));
  expect(answers.map(({ status }) => status)).toEqual(screens.map(() => 200));
  expect(answers[0]!.body).toMatchObject([{ name: 'Rent' }]);
  expect(answers[1]!.body).toMatchObject({ ewalletAccounts: [], birValidUntil: null });
  expect(answers[1]!.body.knownDevices).toMatchObject([{ id: admin.deviceId }]);
  expect(answers[2]!.body).toMatchObject([{ snapshot: {} }]);
  expect(answers[4]!.body).toMatchObject([{ kind: 'single' }]);
});

test('texts that are too long are cut when a phone sends them, except reports', async () => {
  const long = 'x'.repeat(30_000);
  await push('customers', { name: 'Rosa', phone: '-', notes: long });
  const report = { cashFundId: 1, branchId: 2, userId: 2, userName: 'Ana', date: '2026-12-23', snapshot: {} };
  await push('closing_reports', { ...report, htmlReport: long }, 'insert', 'long');
  const lengths = `SELECT length(notes), (SELECT length(html_report) FROM closing_reports WHERE sync_id = 'long')
    FROM customers WHERE name = 'Rosa'`;
  expect(await shop.database.all(lengths)).toEqual([[20_000, 30_000]]);
});

test('tills can sell after a restart, even if a count has an invalid time', async () => {
  const till = await shop.signedIn();
  await till.post('/api/cash-funds/open', { openAmount: 0, branchId: 2, deviceId: till.deviceId });
  const { id: productId } = (await till.post('/api/products', { name: 'Salt', stock: 9, branchId: 2 })).body;
  const line = { productId, productName: 'Salt', unitPrice: 1, quantity: 1, subtotal: 1 };
  const sellAfterNewStart = async () => {
    await shop.restart();
    return (await till.post('/api/orders', { items: [line], total: 1 })).status;
  };
  const counted = { qty: 9, countedAt: 'noon' };
  const session = { branchId: 2, name: 'Noon', startedBy: 2, startedByName: 'Ana' };
  const counts = { [productId]: counted, 7: { qty: 9, countedAt: Number.MAX_SAFE_INTEGER } };
  await push('stock_take_sessions', { ...session, counts }, 'insert', 'noon');
  const stored = () => shop.database.all("SELECT counts FROM stock_take_sessions WHERE name = 'Noon'");
  expect(await stored()).toEqual([['{}']]);
  expect(await sellAfterNewStart()).toBe(201);

  await shop.database.run("UPDATE stock_take_sessions SET counts = ? WHERE name = 'Noon'", [
    JSON.stringify({ [productId]: counted }),
  ]);
  expect(await sellAfterNewStart()).toBe(201);
});

test('a record with a conflict that cannot be settled is refused, and the next one is taken', async () => {
  const shift = { userId: 2, userName: 'Ana', dayBucket: '2026-12-23' };
  await shop.db
    .insert(attendanceRecordsTable)
    .values({ ...shift, syncId: 'open', orvekAccountId: 2, clockIn: new Date() });
  await shop.signedIn('cashier', { username: 'ana' });
  const { body } = await push('attendance_records', shift);
  expect(body.results).toMatchObject([{ status: 'refused' }]);
  const pay = { payType: 'monthly', payRate: '9000', paySchedule: 'monthly_99999999999999999' };
  await push('pos_users', { username: 'ana\0', fullName: 'Ben', passwordHash: '-', ...pay });
  expect(await shop.db.select().from(usersTable).where(eq(usersTable.fullName, 'Ben'))).toMatchObject([
    { username: 'ana2' },
  ]);
  const admin = await shop.signedIn();
  const screens = ['attendance/summary', 'thirteenth-month?year=2026'];
  for (const screen of screens) expect((await admin.get(`/api/${screen}`)).status).toBe(200);
});

test.each([
  [
    'a cost that must be a typing error',
    { order: { refNumber: 'R', total: '5' }, items: [{ productName: 'Ice', costPrice: 1e12 }] },
  ],
  ['a tax that must be a typing error', { order: { refNumber: 'R', total: '5', taxAmount: '1e12' }, items: [] }],
])('%s is refused', async (_, payload) => {
  const { body } = await push('orders', payload);
  expect(body.results).toMatchObject([{ status: 'refused', error: expect.stringContaining('too large') }]);
});

test.each([
  ['nested without end', `{"entries":${'['.repeat(30_000)}${']'.repeat(30_000)}}`],
  ['with a name of 31 MB', `{"entries":[],"name":"${'a'.repeat(31_000_000)}"}`],
])('a request %s is refused', async (_, body) => {
  expect((await ask('push', body)).status).toBe(400);
});

test('a number that would lose digits is refused', async () => {
  const { status } = await push('orders', { order: { refNumber: 'R', total: '5', customerId: 2 ** 60 }, items: [] });
  expect(status).toBe(400);
});

test('a web page that is stored in place of a photo is not served', async () => {
  const admin = await shop.signedIn();
  const imageUrl = `data:text/html;base64,${btoa('<script>alert(1)</script>')}`;
  await shop.db.insert(productsTable).values({ id: 9, syncId: 'old', orvekAccountId: 2, name: 'Old', imageUrl });
  expect((await admin.get('/api/products/9/photo')).status).toBe(404);
});
