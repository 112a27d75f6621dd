/*
 * Lets the office and two phones change the same records apart from each other, and checks that
 * all devices end up with the same rows and that no correction, debt or list entry gets lost. One
 * shop and two phones, each with an open register, serve all tests. `part` brings everybody to the
 * same state and disconnects the phones, the test then makes its conflicting changes, and `agreed`
 * connects the phones again and compares the databases. The phones are shared, so one that is left
 * connected by a test stays so until `part` runs again.
 */
import { getTableName } from 'drizzle-orm';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { type BusinessTable, insertRow, updateRow } from '../api/frame/changes.ts';
import {
  customersTable,
  payrollPaymentsTable,
  positionsTable,
  userBranchScopesTable,
  userScheduleOverridesTable,
  userSchedulesTable,
} from '../database/schema/index.ts';
import { PASSWORD, startTestShop, type TestBrowser, type TestShop } from '../server/testing.ts';
import { startTestPhone } from './testing.ts';

let shop: TestShop;
let office: TestBrowser;
let phones: Awaited<ReturnType<typeof startTestPhone>>[];

beforeAll(async () => {
  // Replaces the warnings on the console with nothing for the whole run.
  vi.spyOn(console, 'warn').mockReturnValue();
  shop = await startTestShop();
  office = await shop.signedIn();
  // The office and each phone open a register under their own device id, so that sales and
  // payments have a drawer to go to.
  await office.post('/api/cash-funds/open', { openAmount: 1000, deviceId: office.deviceId });
  phones = [await startTestPhone(shop.url), await startTestPhone(shop.url)];
  for (const phone of phones) {
    await phone.ask('POST', '/auth/login', { username: 'admin', password: PASSWORD });
    await phone.ask('POST', '/cash-funds/open', { openAmount: 1000, deviceId: phone.id });
  }
});
afterAll(() => shop.close());

/** Syncs all phones, then disconnects them. */
async function part(): Promise<void> {
  // The first phone syncs before the second has sent its changes, so only the second round brings
  // them to it. Disconnecting starts after both rounds, when nobody lacks anything.
  for (const phone of [...phones, ...phones]) await phone.goOnline(true);
  for (const phone of phones) await phone.goOnline(false);
}

/** Syncs all phones, and returns the rows that all devices then have. */
async function agreed(text: string, params: unknown[] = []) {
  for (const phone of [...phones, ...phones]) expect(await phone.goOnline(true)).toEqual({ ok: true });
  const [atOffice, ...others] = await Promise.all([shop, ...phones].map(({ database }) => database.all(text, params)));
  for (const other of others) expect(other).toEqual(atOffice);
  // An empty outbox shows that the phones have delivered all their changes. Equal rows alone would
  // not show a change that the shop refused and that still waits there.
  for (const { database } of phones) {
    expect(await database.all('SELECT table_name, last_error FROM sync_outbox')).toEqual([]);
  }
  return atOffice!;
}

const period = { periodStartBucket: '2026-01-01', periodEndBucket: '2026-01-15' };

// Each case gives a table, the values that both sides insert, and what the phone corrects
// afterwards. The correction differs from the inserted values, so the final check cannot be met by
// the row as it was first made.
test.each<[string, BusinessTable, object, object]>([
  ['weekly hours', userSchedulesTable, { userId: 2, slot: 1, morningClockIn: '08:00' }, { morningClockIn: '09:00' }],
  ['the hours of a day', userScheduleOverridesTable, { userId: 2, date: '2026-01-02' }, { morningClockIn: '10:00' }],
  ['a position', positionsTable, { name: 'Stocker' }, { accessLevel: 'manager' }],
  ['a paid wage', payrollPaymentsTable, { userId: 2, userName: 'Ana', paid: true, ...period }, { paid: false }],
  [
    'the branch of a manager',
    userBranchScopesTable,
    { userId: 2, branchId: 1 },
    { branchId: 2, branchSyncId: 'branch-2' },
  ],
])('a phone can correct a record that the office has made too: %s', async (_, table, values, correction) => {
  await part();
  // The office's record gets a random sync id, and the phone, which is disconnected, makes its own
  // record from the same values without knowing of it.
  await shop.db.insert(table).values({ orvekAccountId: 2, syncId: crypto.randomUUID(), ...values });
  const [phone] = phones;
  await phone!.write((work) => insertRow(work, table, values as never));
  // This sync makes the two records meet. The correction comes after it, and again without a
  // connection, so it has to find its way to the record that both sides now share.
  await phone!.goOnline(true);
  await phone!.goOnline(false);
  const name = getTableName(table);
  // The id is looked up only after the sync, because the phone's record may by then go by the id
  // that the shop uses. The newest row is the one from this case.
  const [[id] = []] = await phone!.database.all(`SELECT id FROM ${name} ORDER BY rowid DESC LIMIT 1`);
  await phone!.write((work) => updateRow(work, table, Number(id), correction));
  await agreed(`SELECT * FROM ${name}`);
  // Looks for the id from the phone in the shop's table, so the correction must have reached that
  // very record and not a copy beside it.
  expect(await shop.db.select().from(table)).toContainEqual(expect.objectContaining({ id, ...correction }));
});

/**
 * Sells one piece at the full total, so the amount that the customer owes afterwards equals
 * `total`.
 */
const credit = (customerId: number, total: number, deviceId: string) => {
  const items = [{ productName: 'Soap', unitPrice: total, quantity: 1, subtotal: total }];
  return { paymentMethod: 'credit', customerId, total, items, deviceId };
};

/**
 * Payments count as negative and all other entries as positive. SQLite's total() gives 0 for a
 * customer without entries, where sum() would give null.
 */
const OWED = `SELECT c.id, name, phone, (SELECT total(iif(type = 'payment', -amount, amount)) FROM customer_ledger l WHERE l.customer_id = c.id)
  FROM customers c WHERE name = ?`;

test('a customer whom a phone deletes while she buys on credit elsewhere stays, with what she owes', async () => {
  const { id } = (await office.post('/api/customers', { name: 'Rosa', phone: '0917' })).body;
  const signed = { acceptedByCashierId: office.user.id, cashierPassword: PASSWORD, deviceId: office.deviceId };
  // She buys for 20 and pays 20, once in cash and once by e-wallet. She then owes nothing, but
  // both kinds of money have a payment of hers in the register, which must outlast the deletion.
  for (const paymentMethod of ['cash', 'ewallet']) {
    await office.post('/api/orders', credit(id, 20, office.deviceId));
    await office.post(`/api/customers/${id}/payments`, { ...signed, amount: 20, paymentMethod });
  }
  const expectedMoney = async () => {
    const { expectedCash, expectedEwallet } = (await office.get('/api/dashboard?recentOrders=false')).body;
    return [expectedCash, expectedEwallet];
  };
  const before = await expectedMoney();
  await part();
  // The phone has just synced and sees no debt, so it accepts the deletion. `answer` is used
  // instead of `ask` because the status is checked, and it takes the full path with /api.
  const answer = await phones[0]!.answer({
    method: 'DELETE',
    url: `/api/customers/${id}`,
    headers: new Headers(),
    body: null,
  });
  expect(answer.status).toBe(204);
  expect((await office.post('/api/orders', credit(id, 500, office.deviceId))).status).toBe(201);
  // The earlier purchases and payments cancel out, so 40 - 40 + 500 leaves the 500 of the new
  // order. Her name and phone number are back as well.
  expect(await agreed(OWED, ['Rosa'])).toEqual([[id, 'Rosa', '0917', 500]]);
  // What she has paid is in the drawer once.
  expect(await expectedMoney()).toEqual(before);
  await agreed('SELECT adjustments, ewallet_adjustments FROM cash_funds');
});

test('a customer whom the office deletes while she buys on credit at a phone is there again, with what she owes', async () => {
  const { id } = (await office.post('/api/customers', { name: 'Tess', phone: '0918' })).body;
  await part();
  await phones[0]!.ask('POST', '/orders', credit(id, 300, phones[0]!.id));
  expect((await office.delete(`/api/customers/${id}`)).status).toBe(204);
  // Phone 1 connects while the sale still waits on phone 0, so it sees the deletion first. This
  // makes sure that the customer also returns to a device that had already dropped her.
  await phones[1]!.goOnline(true);
  expect(await phones[1]!.write(({ db }) => db.select().from(customersTable))).not.toContainEqual(
    expect.objectContaining({ id }),
  );
  expect(await agreed(OWED, ['Tess'])).toEqual([[id, 'Tess', '0918', 300]]);
});

test('barcodes and e-wallet accounts that phones and the office add separately are all kept', async () => {
  const { id } = (await office.post('/api/products', { name: 'Milk', barcodes: ['100'] })).body;
  const account = (label: string) => ({ id: label, label, provider: 'GCash' });
  await office.put('/api/settings', { ewalletAccounts: [account('first')] });
  await part();
  // Both phones keep the entry that they started with and add one of their own: barcodes 200 and
  // 201, and the accounts 'phone 0' and 'phone 1'.
  for (const [at, phone] of phones.entries()) {
    await phone.ask('PUT', `/products/${id}`, { barcodes: ['100', `20${at}`] });
    await phone.ask('PUT', '/settings', { ewalletAccounts: [account('first'), account(`phone ${at}`)] });
  }
  // The office replaces the barcodes, so it adds 300 and also removes 100.
  await office.put(`/api/products/${id}`, { barcodes: ['300'] });
  await office.put('/api/settings', { ewalletAccounts: [account('first'), account('office')] });
  const LISTS = `SELECT barcodes, (SELECT json_group_array(value ->> 'id') FROM json_each(ewallet_accounts))
    FROM products, pos_settings WHERE products.id = ? AND pos_settings.orvek_account_id = 2`;
  const [[barcodes, accounts] = []] = await agreed(LISTS, [id]);
  // The phones did send 100 along, but they had not added it, so the removal by the office holds.
  // The additions of all three sides are kept. Sorting makes the check independent of the order in
  // which they were merged.
  expect(JSON.parse(String(barcodes)).sort()).toEqual(['200', '201', '300']);
  expect(JSON.parse(String(accounts)).sort()).toEqual(['first', 'office', 'phone 0', 'phone 1']);
});
