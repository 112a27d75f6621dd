import bcrypt from 'bcryptjs';
import { eq } from 'drizzle-orm';
import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { queries } from '../../database/drizzle.ts';
import {
  auditLogTable,
  cashFundsTable,
  customerLedgerTable,
  customersTable,
  orderItemsTable,
  ordersTable,
  productBranchStockTable,
  productsTable,
  userBranchScopesTable,
  usersTable,
} from '../../database/schema/index.ts';
import { ORDERS_PER_PAGE, type OrderPage } from '../../domain/sales/orders.ts';
import { PASSWORD, startTestShop, type TestBrowser, type TestShop } from '../../server/testing.ts';
import { startTestDevice } from '../testing.ts';

const RICE = 1;
const SOAP = 2;
const FOREIGN_PRODUCT = 3;
const BEN = 1;
const FOREIGN_CUSTOMER = 2;

let shop: TestShop;
let main: number;
let annex: number;
beforeAll(async () => {
  vi.spyOn(console, 'warn').mockReturnValue();
  shop = await startTestShop();
  [main, annex] = shop.branchIds;
  await shop.db.insert(customersTable).values([
    { id: BEN, syncId: 'ben', orvekAccountId: 2, name: 'Ben', phone: '0917' },
    { id: FOREIGN_CUSTOMER, syncId: 'eve', orvekAccountId: 3, name: 'Eve', phone: '0918' },
  ]);
});
afterAll(() => shop.close());

let till: TestBrowser;
beforeEach(async () => {
  for (const table of [ordersTable, customerLedgerTable, productsTable]) await shop.db.delete(table);
  await shop.db.insert(productsTable).values([
    { id: RICE, syncId: 'rice', orvekAccountId: 2, name: 'Rice', stock: '100' },
    { id: SOAP, orvekAccountId: 2, name: 'Soap', stock: '100' },
    { id: FOREIGN_PRODUCT, syncId: 'theirs', orvekAccountId: 3, name: 'Not ours', stock: '100' },
  ]);
  till = await openTill();
});

async function openTill(branchId = main): Promise<TestBrowser> {
  const browser = await shop.signedIn('cashier', { branchId });
  const { status } = await browser.post('/api/cash-funds/open', { openAmount: 0, deviceId: browser.deviceId });
  expect(status).toBe(201);
  return browser;
}

const rice = { productSyncId: 'rice', productName: 'Rice', quantity: 2, unitPrice: 50, subtotal: 100 };
const saleOf = (changes: object = {}) => ({ syncId: crypto.randomUUID(), total: 100, items: [rice], ...changes });

async function stockOf(id: number) {
  const product = await shop.db.select().from(productsTable).where(eq(productsTable.id, id)).get();
  const shelves = await shop.db.select().from(productBranchStockTable).where(eq(productBranchStockTable.productId, id));
  return [product?.stock, ...shelves.map(({ stock }) => stock)];
}

test('a sale is stored as the till priced it, and takes pieces from the stock of its branch', async () => {
  const items = [
    { ...rice, productId: SOAP, quantity: '1.5', costPrice: 40.125, vatClass: 'exempt' },
    { ...rice, productSyncId: 'gone', productId: SOAP, priceType: 'wholesale', packsPerUnit: 12, depositAmount: -5.5 },
    { ...rice, productSyncId: 'theirs', productId: FOREIGN_PRODUCT, vatClass: 'none' },
  ];
  const sent = saleOf({ total: 366.525, paymentMethod: 'cash', cashReceived: 366.52, changeDue: 0, items });
  const { status, body } = await till.post('/api/orders', sent);
  expect(status).toBe(201);
  expect(body).toMatchObject({
    refNumber: expect.stringMatching(/^\d{6}-\d{10}$/),
    status: 'completed',
    total: 366.525,
    subtotal: 366.525,
    depositTotal: -5.5,
    cashReceived: 366.52,
    splitCashAmount: null,
    cashierName: till.user.fullName,
    priceMode: 'piece',
    refundStatus: 'none',
  });
  expect(body.items).toMatchObject([
    { productId: RICE, quantity: '1.5', unitPrice: 50, costPrice: 40.125, packsPerUnit: 1, vatClass: 'exempt' },
    { productId: SOAP, quantity: '2', priceType: 'wholesale', packsPerUnit: 12, depositAmount: -5.5 },
    { productId: null, vatClass: 'vatable' },
  ]);
  expect((await till.get(`/api/orders/${body.id}`)).body).toEqual(body);
  expect(await stockOf(RICE)).toEqual(['98.5', '98.5']);
  expect(await stockOf(SOAP)).toEqual(['76', '76']);
  expect(await stockOf(FOREIGN_PRODUCT)).toEqual(['100']);
});

test('storing a sale is idempotent, even after the register was closed', async () => {
  const sale = saleOf({ customerId: BEN, paymentMethod: 'credit' });
  const [first, second] = await Promise.all([till.post('/api/orders', sale), till.post('/api/orders', sale)]);
  expect(first.status).toBe(201);
  expect(second).toMatchObject({ status: 201, body: first.body });
  await shop.db.update(cashFundsTable).set({ closeTime: new Date() });
  expect(await till.post('/api/orders', sale)).toMatchObject({ status: 201, body: first.body });
  expect(await till.post('/api/orders', saleOf())).toMatchObject({
    status: 403,
    body: { error: 'No open register on this device. Open the register first.' },
  });
  expect(await shop.db.select().from(ordersTable)).toHaveLength(1);
  expect(await shop.db.select().from(customerLedgerTable)).toHaveLength(1);
  expect(await stockOf(RICE)).toEqual(['98', '98']);
});

test('twenty sales at the same time leave the right stock', async () => {
  const tills = [till, await openTill(), await openTill(annex)];
  const answers = await Promise.all(
    Array.from({ length: 20 }, (_, at) =>
      tills[at % 3]!.post('/api/orders', saleOf({ items: [{ ...rice, quantity: 0.1 }] })),
    ),
  );
  expect(answers.map(({ status }) => status)).toEqual(Array(20).fill(201));
  expect(new Set(answers.map(({ body }) => body.id)).size).toBe(20);
  expect((await stockOf(RICE))[0]).toBe('98');
});

test('a sale that fails at its last step leaves nothing behind', async () => {
  await shop.database.exec(`
    CREATE TRIGGER full_disk BEFORE UPDATE ON products WHEN NEW.id = ${SOAP}
    BEGIN SELECT RAISE(ABORT, 'disk full'); END`);
  const items = [rice, { ...rice, productSyncId: undefined, productId: SOAP }];
  const sale = saleOf({ customerId: BEN, paymentMethod: 'credit', items });
  expect(await till.post('/api/orders', sale)).toMatchObject({ status: 500, body: { error: 'disk full' } });
  await shop.database.exec('DROP TRIGGER full_disk');
  for (const table of [ordersTable, orderItemsTable, customerLedgerTable]) {
    expect(await shop.db.select().from(table)).toEqual([]);
  }
  expect(await stockOf(RICE)).toEqual(['100']);
  expect((await till.post('/api/orders', sale)).status).toBe(201);
});

test.each([
  [{ paymentMethod: 'credit', dueDate: '2027-01-05T00:00:00.000Z' }, '100', new Date('2027-01-05')],
  [{ paymentMethod: 'split', splitCashAmount: 60, splitCreditAmount: 40.005, dueDate: 'soon' }, '40.005', null],
])('%o makes the customer owe %s', async (payment, amount, dueDate) => {
  const { body } = await till.post('/api/orders', saleOf({ ...payment, customerId: BEN, customerName: 'Someone' }));
  const customerBalance = expect.closeTo(Number(amount), 1);
  expect(body).toMatchObject({ customerId: BEN, customerName: 'Ben', customerBalance });
  expect(await shop.db.select().from(customerLedgerTable)).toMatchObject([
    { customerId: BEN, type: 'charge', amount, orderId: body.id, dueDate, cashierName: till.user.fullName },
  ]);
});

const split = { paymentMethod: 'split', splitCashAmount: 60, splitEwalletAmount: 40, ewalletRef: '123' };
test.each([
  [{ total: -1e8 }, /^Order total looks too large/],
  [{ items: [{ ...rice, quantity: 1e6 }] }, /^Quantity of Rice looks too large/],
  [{ items: Array(2001).fill(rice) }, /^A sale can have at most 2,000 lines/],
  [{ total: undefined }, 'Order total must be a number.'],
  [{ total: [100] }, 'Order total must be a number.'],
  [{ items: [{ ...rice, productName: ' ' }] }, 'Every item needs a product name.'],
  [{ items: [{ ...rice, quantity: '2 kg' }] }, 'Quantity of Rice must be a number.'],
  [{ items: [{ ...rice, unitPrice: '' }] }, 'Price of Rice must be a number.'],
  [{ items: [rice, { ...rice, subtotal: null }] }, 'Line total of Rice must be a number.'],
  [{ paymentMethod: 'credit' }, 'Credit (utang) sales require a customer.'],
  [{ paymentMethod: 'credit', customerId: FOREIGN_CUSTOMER }, 'Customer not found.'],
  [
    { ...split, splitCashAmount: 0, splitEwalletAmount: 100 },
    'Split payment needs at least two payment methods with an amount greater than zero.',
  ],
  [{ ...split, splitEwalletAmount: 39.98 }, 'Split payment amounts must add up to the order total.'],
  [{ ...split, splitCashAmount: 160, splitEwalletAmount: -60 }, 'A part of a split payment is below zero.'],
  [{ paymentMethod: 'credit', customerId: BEN, total: -500 }, 'Only cash can be paid back.'],
  [{ items: [{ ...rice, quantity: -10 }] }, 'Quantity of Rice is below zero.'],
  [{ items: [{ ...rice, packsPerUnit: -1 }] }, 'Pack size of Rice is below zero.'],
  [{ ...split, ewalletRef: ' ' }, "Split payment's e-wallet portion requires a reference number."],
])('%o is refused and stores nothing', async (changes, error) => {
  const { status, body } = await till.post('/api/orders', saleOf(changes));
  expect(status).toBe(400);
  expect(body.error).toMatch(error);
  expect(await shop.db.select().from(ordersTable)).toEqual([]);
});

test('wholesale prices need a supervisor if the settings say so', async () => {
  const admin = await shop.signedIn();
  const manager = await shop.signedIn('manager');
  await admin.put('/api/settings', { requireApprovalForWholesale: true });
  const sell = async (supervisor?: string, supervisorPassword = 'secret1') => {
    const items = [{ ...rice, priceType: 'wholesale' }];
    return till.post('/api/orders', saleOf({ items, supervisorUsername: supervisor, supervisorPassword }));
  };
  expect((await till.post('/api/orders', saleOf())).status).toBe(201);
  expect(await sell()).toMatchObject({ status: 400, body: { error: 'Supervisor credentials are required.' } });
  expect((await sell(till.user.username)).status).toBe(403);
  expect((await sell(manager.user.username)).status).toBe(201);
  for (let tries = 0; tries < 20; tries++) expect((await sell(manager.user.username, 'guess')).status).toBe(401);
  expect(await sell(manager.user.username)).toMatchObject({ status: 429, body: { needsApproval: true } });
  await admin.put('/api/settings', { requireApprovalForWholesale: false });
});

test('others can work while a supervisor is checked, and what they did counts for the sale', async () => {
  let meanwhile = async () => {};
  const device = await startTestDevice({
    async withBcrypt(_, task) {
      // In a transaction this would wait forever.
      await meanwhile();
      return task(bcrypt);
    },
  });
  await queries(device.database)
    .update(usersTable)
    .set({ passwordHash: bcrypt.hashSync(PASSWORD, 4) });
  await device.ask('PUT', '/settings', { requireApprovalForWholesale: true });
  const { body: register } = await device.ask('POST', '/cash-funds/open', { openAmount: 0 });
  const signed = { supervisorUsername: 'admin', supervisorPassword: PASSWORD };
  const sale = saleOf({ items: [{ ...rice, priceType: 'wholesale' }], ...signed });
  const storedSales = async () => (await device.ask('GET', '/orders')).body;

  meanwhile = async () => {
    meanwhile = async () => {};
    expect((await device.ask('POST', '/orders', sale)).status).toBe(201);
  };
  const { status, body } = await device.ask('POST', '/orders', sale);
  expect(status).toBe(201);
  expect(await storedSales()).toMatchObject([{ id: body.id }]);

  meanwhile = async () => void (await device.ask('POST', `/cash-funds/${register.id}/force-close`));
  expect((await device.ask('POST', '/orders', { ...sale, syncId: 'late' })).status).toBe(409);
  expect(await storedSales()).toHaveLength(1);

  const supervisor = { username: 'lia', fullName: 'Lia', role: 'manager', password: PASSWORD };
  meanwhile = async () => {};
  const { body: lia } = await device.ask('POST', '/users', supervisor);
  meanwhile = async () => void (await device.ask('PUT', `/users/${lia.id}`, { active: false }));
  const byLia = { ...sale, syncId: 'dismissed', supervisorUsername: 'lia' };
  await device.ask('POST', '/cash-funds/open', { openAmount: 0 });
  expect((await device.ask('POST', '/orders', byLia)).body.error).toBe('Invalid supervisor username or password.');
});

test('a sale is booked to an e-wallet account that its register holds, and refunded from it', async () => {
  const accounts = async (browser: TestBrowser, chosen?: string) =>
    (await browser.post('/api/orders', saleOf({ ewalletAccountSyncId: chosen }))).body.ewalletAccountSyncId;
  const holding = async (...ids: string[]) => {
    const browser = await shop.signedIn('cashier');
    const ewalletOpenings = ids.map((accountId) => ({ accountId, openAmount: 0 }));
    await browser.post('/api/cash-funds/open', { openAmount: 0, deviceId: browser.deviceId, ewalletOpenings });
    return browser;
  };
  expect(await accounts(till, 'elsewhere')).toBe(null);
  const one = await holding('A');
  expect([await accounts(one), await accounts(one, 'B')]).toEqual(['A', 'A']);
  const two = await holding('B', 'C');
  expect([await accounts(two), await accounts(two, 'C'), await accounts(two, 'A')]).toEqual(['B', 'C', 'B']);

  const sale = saleOf({ paymentMethod: 'ewallet', ewalletRef: '1', ewalletAccountSyncId: 'C' });
  const { id } = (await two.post('/api/orders', sale)).body;
  expect((await two.post(`/api/orders/${id}/refund`, { full: true, refundMethod: 'ewallet' })).status).toBe(200);
  // The refund came from the account of the sale, so no entry has to move money between the two accounts.
  expect((await two.get('/api/cash-funds/current')).body.ewalletAdjustments).toEqual([]);
});

test('the list is filtered by time, cashier, branch and device', async () => {
  const day = (time: string) => new Date(`${time}+08:00`);
  const base = { orvekAccountId: 2, total: '5', cashierId: 7, branchId: main };
  await shop.db.insert(ordersTable).values([
    { ...base, syncId: '1', refNumber: 'last second', createdAt: day('2026-03-04T23:59:59') },
    { ...base, syncId: '2', refNumber: 'first second', createdAt: day('2026-03-05T00:00:00'), deviceId: 'till-1' },
    { ...base, syncId: '3', refNumber: 'annex', createdAt: day('2026-03-05T12:00:00'), branchId: annex },
    {
      ...base,
      syncId: '4',
      refNumber: 'other',
      createdAt: day('2026-03-05T13:00:00'),
      cashierId: 8,
      deviceId: 'till-2',
    },
    { ...base, syncId: '5', refNumber: 'open', createdAt: day('2026-03-05T14:00:00'), status: 'open' },
    { ...base, syncId: '6', refNumber: 'foreign', createdAt: day('2026-03-05T15:00:00'), orvekAccountId: 3 },
  ]);
  const listed = async (query: string, browser = till, headers = {}) => {
    const { body } = await browser.get(`/api/orders?${query}`, headers);
    return body.error ?? body.map(({ refNumber }: { refNumber: string }) => refNumber);
  };
  expect(await listed('')).toEqual(['other', 'annex', 'first second', 'last second']);
  expect(await listed('from=2026-03-05&cashierId=7')).toEqual(['annex', 'first second']);
  expect(await listed('to=2026-03-04')).toEqual(['last second']);
  expect(await listed('to=2026-03-04', till, { 'x-orvek-tz': 'UTC' })).toEqual(['first second', 'last second']);
  expect(await listed('from=2026-03-05T04:30:00.000Z')).toEqual(['other']);
  expect(await listed('deviceId=till-1')).toEqual(['annex', 'first second', 'last second']);
  expect(await listed(`branchId=${annex}`)).toEqual(['annex']);

  const regional = await shop.signedIn('multibranch');
  expect(await listed('', regional)).toEqual([]);
  await shop.db.insert(userBranchScopesTable).values({ orvekAccountId: 2, userId: regional.user.id, branchId: annex });
  expect(await listed('', regional)).toEqual(['annex']);
  expect(await listed(`branchId=${main}`, regional)).toBe('You do not have access to that branch.');
  const [first] = await shop.db.select().from(ordersTable).where(eq(ordersTable.syncId, '1'));
  expect((await regional.get(`/api/orders/${first!.id}`)).status).toBe(404);
  expect((await till.get(`/api/orders/${first!.id}`)).body.items).toEqual([]);
});

test('the pages of a long list have every sale once', async () => {
  const base = { orvekAccountId: 2, total: '5', cashierId: 7, branchId: main };
  const sales = Array.from({ length: 650 }, (_, at) => ({
    ...base,
    syncId: `long-${at}`,
    refNumber: `R${at}`,
    // Many sales have the same time, also at the end of a page.
    createdAt: new Date(Date.UTC(2026, 2, 5) + Math.floor(at / 100)),
    paymentMethod: at % 10 ? ('cash' as const) : ('ewallet' as const),
  }));
  await shop.db.insert(ordersTable).values(sales);
  const pages = async (query = '', seen: string[] = []): Promise<string[]> => {
    const { orders, total } = (await till.get(`/api/orders/page?cashierId=7${query}`)).body as OrderPage;
    if (seen.length === 0) seen.push(`${total}`);
    seen.push(...orders.map(({ refNumber }) => refNumber));
    const last = orders.at(-1);
    if (!last || orders.length < ORDERS_PER_PAGE) return seen;
    const rest = query.replace(/&before.*/, '');
    return pages(`${rest}&before=${last.createdAt}&beforeId=${last.id}`, seen);
  };
  expect(await pages()).toEqual(['650', ...sales.map(({ refNumber }) => refNumber).reverse()]);
  expect(await pages('&search=r64')).toEqual([
    '11',
    ...[649, 648, 647, 646, 645, 644, 643, 642, 641, 640, 64].map((at) => `R${at}`),
  ]);
  expect((await pages('&search=EWALLET'))[0]).toBe('65');
});

test('an e-wallet reference is reported as used only if the provider and the letter case match', async () => {
  await till.post('/api/orders', saleOf({ paymentMethod: 'ewallet', ewalletProvider: 'gcash', ewalletRef: 'Ab 1' }));
  const exists = async (query: string, browser = till) =>
    (await browser.get(`/api/orders/check-ewallet-ref?${query}`)).body.exists;
  expect(await exists('provider=gcash&ref=Ab%201')).toBe(true);
  expect(await exists('provider=gcash&ref=ab%201')).toBe(false);
  expect(await exists('provider=paymaya&ref=Ab%201')).toBe(false);
  expect(await exists('provider=gcash&ref=')).toBe(false);
  expect(await exists('provider=gcash&ref=Ab%201', await shop.stranger())).toBe(false);
});

test.each([
  ['5021 234 567890', '5021234567890', true],
  ['5022234567890', '5022 234 567 890', true],
  ['5023 234 567890', '502323456789', false],
  ['504 1', '5041', false],
  ['INV 50612345', 'INV50612345', false],
])('after an e-wallet payment with the reference "%s", "%s" is used: %s', async (stored, typed, exists) => {
  await till.post('/api/orders', saleOf({ paymentMethod: 'ewallet', ewalletProvider: 'GCash', ewalletRef: stored }));
  const query = new URLSearchParams({ provider: 'GCash', ref: typed });
  expect((await till.get(`/api/orders/check-ewallet-ref?${query}`)).body).toEqual({ exists });
});

test('a reprint is in the audit trail, and an invoice number is stored with its sale', async () => {
  const { id, refNumber } = (await till.post('/api/orders', saleOf())).body;
  const stranger = await shop.stranger();
  const stamp = { siNumber: 101, receiptTemplate: 'bir_vat', min: 'M-1' };
  expect((await stranger.post(`/api/orders/${id}/reprint`)).status).toBe(404);
  expect((await stranger.post(`/api/orders/${id}/bir-receipt`, stamp)).status).toBe(404);
  expect((await till.post(`/api/orders/${id}/bir-receipt`, { ...stamp, siNumber: '101' })).status).toBe(400);

  expect((await till.post(`/api/orders/${id}/reprint`)).body).toEqual({ ok: true });
  expect(await shop.db.select().from(auditLogTable).where(eq(auditLogTable.action, 'reprint'))).toMatchObject([
    { entityType: 'order', entityId: String(id), userId: till.user.id, afterValue: { refNumber } },
  ]);
  expect((await till.post(`/api/orders/${id}/bir-receipt`, stamp)).body).toEqual({
    ok: true,
    siNumber: 101,
    receiptTemplate: 'bir_vat',
  });
  expect((await till.get(`/api/orders/${id}`)).body).toMatchObject({
    siNumber: 101,
    birReceiptTemplate: 'bir_vat',
    birMin: 'M-1',
    birSerial: null,
  });
});
