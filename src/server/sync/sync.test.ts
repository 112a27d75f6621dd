/*
 * Plays phones against a running test shop: entries are pushed and records pulled over HTTP, and
 * the outcome is read back from the shop's database or through the office's own routes. A phone
 * first pairs with the account's password, which gives it the token and device number that its
 * later requests rely on. Where realistic entries matter, a test device runs the real routes and
 * its outbox is pushed; elsewhere the entries are written by hand. One shop and one office session
 * serve the whole run and nothing is reset between tests, so rows pile up and the order of tests
 * matters. Later tests therefore use sync ids of their own, filters or `arrayContaining`, while
 * some early ones compare whole tables.
 */
import { eq, inArray, isNull } from 'drizzle-orm';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import type { OutboxEntry } from '../../api/frame/changes.ts';
import { startTestDevice, type TestDevice } from '../../api/testing.ts';
import { queries } from '../../database/drizzle.ts';
import {
  attendanceRecordsTable,
  branchesTable,
  cashFundsTable,
  categoriesTable,
  closingReportsTable,
  customerLedgerTable,
  customersTable,
  loyaltyLedgerTable,
  orderItemsTable,
  ordersTable,
  orvekAccountsTable,
  posSettingsTable,
  productBranchStockTable,
  productsTable,
  remittanceReferenceIndexTable,
  stockTakeSessionsTable,
  usersTable,
  zReadingsTable,
} from '../../database/schema/index.ts';
import { type Answer, PASSWORD, startTestShop, type TestBrowser, type TestShop } from '../testing.ts';
import { forgetOldChanges } from './changeTracking.ts';

/**
 * In milliseconds, so it can be added to `Date.now()` directly. Some tests divide it by 24 to get
 * an hour.
 */
const DAY = 86_400_000;

/**
 * Set in `beforeAll`, so it is undefined while the file loads. Anything that reads it, such as the
 * field initialiser in `Phone`, has to run inside a test or a hook.
 */
let shop: TestShop;
let admin: TestBrowser;
beforeAll(async () => {
  shop = await startTestShop();
  admin = await shop.signedIn();
});
afterAll(() => shop.close());

/** Sends requests as a phone does. The changes in them come from the routes, which run on a test device. */
class Phone {
  /**
   * Each phone has its own browser. Pairing sends the same body and credentials for each phone, so
   * this is what lets the server give the same number to a phone that pairs again and another
   * number to a new one.
   */
  readonly browser = shop.browser();
  number = 0;
  token = '';

  /**
   * The credentials go in a Basic header, with the token in place of the password. The default for
   * `secret` is read at each call, so a request after `pair` uses the newest token. An empty
   * object still counts as a body and makes a POST; leaving the body out makes a GET.
   */
  ask(path: string, body?: object, secret = this.token, email = 'owner2@example.com'): Promise<Answer> {
    const authorization = `Basic ${Buffer.from(`${email}:${secret}`).toString('base64')}`;
    return this.browser.ask(body ? 'POST' : 'GET', `/api/sync/${path}`, body, { authorization });
  }

  /**
   * Sends the password instead of the token and keeps what the server hands out. Pairing again
   * replaces the token, and the server then refuses the earlier one. The status is not checked
   * here, so a test that cares about it looks at the returned answer.
   */
  async pair(): Promise<Answer> {
    const answer = await this.ask('pull', { tier: 'identity' }, PASSWORD);
    this.token = answer.body.syncToken;
    this.number = answer.body.deviceNumber;
    return answer;
  }

  /**
   * Expects success, so a test of a refused pull has to call `ask` instead.
   */
  async pull(body: object = {}) {
    const answer = await this.ask('pull', body);
    expect(answer.status).toBe(200);
    return answer.body;
  }

  /**
   * Gives one string per entry, in the order sent: the error if there is one, otherwise the
   * status. For example, `{ status: 'applied', error: null }` becomes 'applied'. The request
   * itself must succeed even if entries in it are refused.
   */
  async push(...entries: Partial<OutboxEntry>[]) {
    // The entry is spread last, so a test can override the defaults, for instance to send an entry
    // of account 3.
    const sent = entries.map((entry) => ({ orvekAccountId: 2, payload: {}, ...entry }));
    const answer = await this.ask('push', { entries: sent });
    expect(answer.status).toBe(200);
    return answer.body.results.map(({ status, error }: { status: string; error: string | null }) => error ?? status);
  }
}

async function pairedPhone(): Promise<Phone> {
  const phone = new Phone();
  await phone.pair();
  return phone;
}

test('a sale from a phone is stored once, however often the phone sends it', async () => {
  const phone = await pairedPhone();
  // Takes the number that the server gave the phone, so that what the device records can be pushed
  // as this phone's own work.
  const device = await startTestDevice({ deviceNumber: phone.number });
  // The sale names the customer by id and the product by sync id, so both databases need the same
  // two rows before it is made.
  const shared = async (database: TestDevice['database']) => {
    const db = queries(database);
    await db.insert(productsTable).values({ id: 50, syncId: 'rice', orvekAccountId: 2, name: 'Rice', stock: '100' });
    await db.insert(customersTable).values({ id: 50, syncId: 'ben', orvekAccountId: 2, name: 'Ben', phone: '1' });
  };
  await shared(device.database);
  await shared(shop.database);
  const settings = { loyaltyEnabled: 'true' };
  await admin.put('/api/settings', settings);
  await device.ask('PUT', '/settings', settings);
  // Empties the outbox of what the setup left in it, so the entries pushed below come from opening
  // the cash fund and from the sale.
  device.takeOutbox();
  // The ETag from before the push is sent back at the end of the test. A 200 there, not a 304,
  // shows that a pushed sale also makes the office's cached product list out of date.
  const { headers } = await admin.get('/api/products');

  await device.ask('POST', '/cash-funds/open', { openAmount: 100 });
  // 2.5 at 40 each makes 100. The stock should therefore fall from 100 to 97.5, and the customer
  // should end with 100 points.
  const items = [{ productSyncId: 'rice', productName: 'Rice', quantity: 2.5, unitPrice: 40, subtotal: 100 }];
  const sale = { total: 100, paymentMethod: 'credit', customerId: 50, items };
  expect(await device.ask('POST', '/orders', sale)).toMatchObject({ status: 201 });
  const entries = device.takeOutbox();
  expect(await phone.push(...entries)).toEqual(entries.map(() => 'applied'));
  // The second time an entry may be reported as skipped or as outdated, depending on its kind.
  // Both mean that it was not applied again.
  expect(await phone.push(...entries)).toEqual(entries.map(() => expect.stringMatching(/^skipped$|^STALE_OUTDATED/)));

  const here = queries(device.database);
  // Compares whole rows, ids and times included, so the server has to keep what the phone made and
  // not fill in values of its own. This works because no earlier test has written to these tables.
  for (const table of [ordersTable, cashFundsTable, customerLedgerTable, loyaltyLedgerTable]) {
    expect(await shop.db.select().from(table)).toEqual(await here.select().from(table));
  }
  const [order] = await shop.db.select().from(ordersTable);
  expect((await admin.get(`/api/orders/${order!.id}`)).body.items).toMatchObject([{ productId: 50, quantity: '2.5' }]);
  const stock = { product: productsTable.stock, branch: productBranchStockTable.stock };
  // Only builds the query. Drizzle runs it when it is awaited below.
  const stockOf = shop.db
    .select(stock)
    .from(productsTable)
    .innerJoin(productBranchStockTable, eq(productBranchStockTable.productId, productsTable.id));
  // The total of the product and the shelf of the branch are stored separately. Each must have
  // lost the 2.5 once, although the sale was pushed twice.
  expect(await stockOf).toEqual([{ product: '97.5', branch: '97.5' }]);
  expect(await shop.db.select({ points: customersTable.loyaltyPointsBalance }).from(customersTable)).toEqual([
    { points: 100 },
  ]);
  expect((await admin.get('/api/products', { 'if-none-match': headers.get('etag')! })).status).toBe(200);
});

test('a refused entry leaves nothing behind and does not stop the others', async () => {
  const phone = await pairedPhone();
  // Puts the id in a block of ten billion that goes with the device number: number 3 would give
  // 30000000001. Ids made this way under different numbers don't meet.
  const id = phone.number * 1e10 + 1;
  const order = { id, branchId: 2, refNumber: 'R', total: '5' };
  // Valid entries stand first and last, so the test shows both that an earlier success survives
  // the refusals and that the work goes on after them. Deleting an unknown supplier counts as
  // skipped, not as an error, because there is nothing left to do.
  const results = await phone.push(
    { tableName: 'categories', op: 'insert', syncId: 'a', payload: { id, name: 'Drinks' } },
    { tableName: 'categories', op: 'insert', syncId: 'b', payload: { name: 'Theirs' }, orvekAccountId: 3 },
    { tableName: 'orvek_accounts', op: 'update', syncId: 'c', payload: { id: 2, passwordHash: '' } },
    { tableName: 'orders', op: 'insert', syncId: 'd', payload: { order, items: [{ id, syncId: 'e', quantity: '1' }] } },
    {
      tableName: 'customer_ledger',
      op: 'insert',
      syncId: 'f',
      payload: { customerId: 999, type: 'charge', amount: '1' },
    },
    {
      tableName: 'pos_users',
      op: 'insert',
      syncId: 'g',
      payload: { username: 'ana', passwordHash: '-' },
    },
    { tableName: 'products', op: 'stock_delta', syncId: 'unknown', payload: { opId: 'x', delta: 1 } },
    { tableName: 'suppliers', op: 'delete', syncId: 'unknown' },
    { tableName: 'suppliers', op: 'insert', syncId: 'h', payload: { companyName: 'Last' } },
  );
  expect(results).toEqual([
    'applied',
    'This entry belongs to another account.',
    'Records of this table are not taken.',
    expect.stringContaining('order_items.product_name'),
    'customerId names a row that is not here',
    expect.stringContaining('pos_users.full_name'),
    'The product or its branch is not known.',
    'skipped',
    'applied',
  ]);
  // The order itself was complete; its item lacked a product name. That no order is found shows
  // that the two are stored together or not at all.
  expect(await shop.db.select().from(ordersTable).where(eq(ordersTable.syncId, 'd'))).toEqual([]);
  // Compares the full list, so no earlier test may add a category to this account. It also shows
  // that the id chosen by the phone is kept.
  expect((await admin.get('/api/categories')).body).toEqual([{ id, name: 'Drinks' }]);
  expect((await admin.get('/api/suppliers')).body).toMatchObject([{ companyName: 'Last' }]);
});

test('if an insert was refused, updates are refused until it arrives, and a deletion cancels it', async () => {
  const phone = await pairedPhone();
  const of = (tableName: string, syncId: string) => ({ tableName, syncId });
  const [sale, soap, gone] = [of('orders', 'sale'), of('products', 'soap'), of('suppliers', 'gone')];
  const order = { branchId: 2, refNumber: 'S', total: '5', updatedAt: Date.now() };
  const items = [{ syncId: 'line', productName: 'Soap', quantity: '1', unitPrice: '5', subtotal: '5' }];
  // The soap update is dated a second ahead because this list is built before the inserts. Without
  // that, the insert could carry the later time and the new name would count as outdated.
  const later = [
    { ...sale, op: 'update' as const, payload: { order: { ...order, voidReason: 'Typed twice' } } },
    { ...soap, op: 'update' as const, payload: { name: 'Soap 90 g', updatedAt: Date.now() + 1000 } },
    { ...gone, op: 'delete' as const },
  ];
  const notYet = 'The record that this changes has not arrived yet.';
  // Pushing these first puts the server where it would be had it refused the inserts. The updates
  // must fail so that the phone can send them again, while the deletion is accepted and
  // remembered, although there is no such row yet.
  expect(await phone.push(...later)).toEqual([notYet, notYet, 'skipped']);
  const inserts = [
    { ...sale, op: 'insert' as const, payload: { order, items } },
    { ...soap, op: 'insert' as const, payload: { name: 'Soap', stock: '7', updatedAt: Date.now() } },
    { ...gone, op: 'insert' as const, payload: { companyName: 'Gone' } },
  ];
  const taken = ['applied', 'applied', expect.stringMatching(/^STALE_TOMBSTONED/), 'applied', 'applied'];
  // The first two changes are sent again behind their inserts and now succeed. The deletion is not
  // repeated: the one from the first push is enough to turn away the insert of the supplier.
  expect(await phone.push(...inserts, ...later.slice(0, 2))).toEqual(taken);
  expect(await shop.db.select().from(orderItemsTable).where(eq(orderItemsTable.syncId, 'line'))).toHaveLength(1);
  const products = await shop.db.select().from(productsTable).where(eq(productsTable.syncId, 'soap'));
  // The update brought no stock, so the 7 from the insert must still be there beside the new name.
  expect(products).toMatchObject([{ name: 'Soap 90 g', stock: '7' }]);
});

test('an old password from a phone does not replace a newer one', async () => {
  const phone = await pairedPhone();
  // Username and full name go along each time, because an insert of a user without a full name is
  // refused. What varies is the field that carries the hash.
  const change = (op: 'insert' | 'update', password: object) =>
    phone.push({
      tableName: 'pos_users',
      op,
      syncId: 'cleo',
      payload: { username: 'cleo', fullName: 'C', ...password },
    });
  await change('insert', { passwordHash: 'first' });
  await change('update', { passwordHash: 'second' });
  // Sent last, yet it must not win: the hash comes as `firstPasswordHash`, and by then another
  // `passwordHash` has been set.
  await change('update', { firstPasswordHash: 'first' });
  const staff = await shop.db.select().from(usersTable).where(eq(usersTable.syncId, 'cleo'));
  expect(staff).toMatchObject([{ username: 'cleo', passwordHash: 'second' }]);
});

test('each debt finds its customer, even if a phone that lost its data gives the same ids again', async () => {
  const phone = await pairedPhone();
  const id = phone.number * 1e10 + 7;
  const debtors = ['first', 'second', 'third'];
  // Each round reuses one id for both the customer and the debt, as a phone does that has begun
  // counting afresh. Only the sync ids tell the rounds apart. The customer goes before the debt,
  // so that the debt's `customerId` can be matched to the customer who came with that id most
  // recently.
  for (const name of debtors) {
    const charge = { customerId: id, type: 'charge', amount: '5' };
    await phone.push(
      { tableName: 'customers', op: 'insert', syncId: name, payload: { id, name, phone: '1' } },
      { tableName: 'customer_ledger', op: 'insert', syncId: `of ${name}`, payload: { id, ...charge } },
    );
  }
  const debts = await shop.db
    .select({ id: customersTable.id, name: customersTable.name, debt: customerLedgerTable.syncId })
    .from(customersTable)
    .innerJoin(customerLedgerTable, eq(customerLedgerTable.customerId, customersTable.id))
    .where(inArray(customersTable.syncId, debtors))
    .orderBy(customersTable.name);
  // The three names are also in alphabetical order, so the sorted rows line up with `debtors`.
  expect(debts.map(({ name, debt }) => [name, debt])).toEqual(debtors.map((name) => [name, `of ${name}`]));
  // The customer who came first keeps the id from the phone. The later ones need other ids, and
  // their debts have to follow them there.
  expect(debts[0]!.id).toBe(id);
});

test('a customer whom the office has deleted stays deleted if a phone sends an old debt and its payment again', async () => {
  const phone = await pairedPhone();
  const { id, syncId } = (await admin.post('/api/customers', { name: 'Tess', phone: '0918' })).body;
  const entry = { customerId: id, customerSyncId: syncId, amount: '5' };
  // The debt carries a full copy of the customer, from which a deleted customer could be made
  // again. The payment below has just the id and sync id, so both forms are covered.
  const debt = { ...entry, type: 'charge', customer: { id, syncId, name: 'Tess', phone: '0918' } };
  const entries = [
    { tableName: 'customer_ledger', op: 'insert' as const, syncId: 'bought', payload: debt },
    { tableName: 'customer_ledger', op: 'insert' as const, syncId: 'paid', payload: { ...entry, type: 'payment' } },
  ];
  expect(await phone.push(...entries)).toEqual(['applied', 'applied']);
  expect((await admin.delete(`/api/customers/${id}`)).status).toBe(204);
  // The entries are sent one at a time, with a look at the customer after each, so a failure shows
  // which of them brought the customer back.
  for (const sent of entries) {
    expect(await phone.push(sent)).toEqual([expect.stringMatching(/^STALE_TOMBSTONED/)]);
    expect((await admin.get(`/api/customers/${id}`)).status).toBe(404);
  }
});

test('the latest edit wins, whatever arrives first', async () => {
  const phone = await pairedPhone();
  const [{ body: salt }, { body: milk }] = [
    await admin.post('/api/products', { name: 'Salt', stock: 10 }),
    await admin.post('/api/products', { name: 'Milk', stock: 10 }),
  ];
  // Each edit also carries a stock of 99, which must not be taken over: stock changes through
  // movements, not edits. The time is an ISO text here and a number in other tests, and the server
  // has to read both.
  const price = (pricePiece: string, at: number) => ({
    tableName: 'products',
    op: 'update' as const,
    syncId: salt.syncId,
    payload: { pricePiece, stock: '99', updatedAt: new Date(Date.now() + at).toISOString() },
  });
  // A stock change in between is not an edit.
  await admin.post('/api/stock-adjustments', { productId: salt.id, deltaQty: -1, reason: 'damage' });
  // The newer edit is sent first. The one dated a second earlier arrives after it and must not put
  // the price back to 4.
  expect(await phone.push(price('5.00', -1000), price('4.00', -2000))).toEqual([
    'applied',
    expect.stringMatching(/^STALE_OUTDATED/),
  ]);
  await admin.delete(`/api/products/${milk.id}`);
  const gone = { syncId: milk.syncId, tableName: 'products' };
  // A deleted product has to turn away stock movements as well as edits, or the movement could
  // bring it back.
  expect(
    await phone.push(
      { ...gone, op: 'update', payload: { name: 'Milk' } },
      { ...gone, op: 'stock_delta', payload: { opId: 'milk', delta: -1 } },
    ),
  ).toEqual([expect.stringMatching(/^STALE_TOMBSTONED/), expect.stringMatching(/^STALE_TOMBSTONED/)]);
  const products = (await admin.get('/api/products')).body;
  // Earlier tests left products too, hence the filter. Salt has the price of the newer edit and 10
  // - 1 = 9 in stock, and Milk is absent.
  expect(products.filter(({ name }: { name: string }) => /Salt|Milk/.test(name))).toMatchObject([
    { name: 'Salt', pricePiece: 5, stock: 9 },
  ]);
});

test('the latest edit of each setting wins, and the lists of devices are merged', async () => {
  const phone = await pairedPhone();
  const at = (seconds: number) => new Date(Date.now() + seconds * 1000).toISOString();
  // The sync id is one that the phone made up, yet the account must still have a single settings
  // row at the end. The server therefore can't rely on this id to find the row.
  const change = (changes: object, configUpdatedAt: string) => ({
    tableName: 'pos_settings',
    op: 'update' as const,
    syncId: 'made-on-the-phone',
    payload: { __posSettingsKind: 'config', ...changes, configUpdatedAt, updatedAt: configUpdatedAt },
  });
  const device = (id: string, name: string) => ({ id, name });
  await admin.put('/api/settings', { storeName: 'Sari-sari', knownDevices: [device('till-1', 'Counter')] });
  // The change dated at time zero is skipped, and the one from a minute ago loses to what the
  // office has just saved. The last is dated 30 seconds before the one ahead of it and is still
  // applied, because that one touched other settings: times are compared per setting. In `changes`
  // the key names the edited setting; its null is not the new value, as the result is '123'.
  const results = await phone.push(
    change({ storeName: 'LUMBRA POS', vatRate: '12' }, new Date(0).toISOString()),
    change({ storeName: 'Older' }, at(-60)),
    change({ knownDevices: [device('till-1', 'Device TILL-1'), device('phone-2', 'Device PHONE-2')] }, at(60)),
    change({ storeTin: '123', changes: { storeTin: null } }, at(30)),
  );
  expect(results).toEqual(['skipped', expect.stringMatching(/^STALE_OUTDATED/), 'applied', 'applied']);
  const settings = await shop.db.select().from(posSettingsTable).where(eq(posSettingsTable.orvekAccountId, 2));
  expect(settings).toMatchObject([{ storeName: 'Sari-sari', storeTin: '123' }]);
  // Both lists name till-1. The name given in the office stays, and the phone's list adds only the
  // device that was missing.
  expect(settings[0]!.knownDevices).toEqual(
    expect.arrayContaining([device('till-1', 'Counter'), device('phone-2', 'Device PHONE-2')]),
  );
});

test('no sale of a branch is lost when a phone merges the branch into another', async () => {
  const phone = await pairedPhone();
  const device = await startTestDevice({ deviceNumber: phone.number });
  // The second branch is the target of the merge. The first is the main one, where the late sale
  // is expected.
  const [, annex] = shop.branchIds;
  const { id } = (await device.ask('POST', '/branches', { name: 'Kiosk' })).body;
  await phone.push(...device.takeOutbox());
  const sale = { orvekAccountId: 2, branchId: id, refNumber: '1', total: '1' };
  // Written straight into the shop's database, so the device knows nothing of this sale when it
  // merges. Moving it is up to the server.
  await shop.db.insert(ordersTable).values({ ...sale, syncId: 'early' });
  await device.ask('POST', '/branches/merge', { keepId: annex, mergeIds: [id] });
  await phone.push(...device.takeOutbox());
  // By now the branch is gone, and the entry names it by id alone. The sale goes to the main
  // branch, not to the one that took over, but it is kept.
  await phone.push({ tableName: 'orders', op: 'insert', syncId: 'late', payload: { order: sale } });

  const branchOf = async (syncId: string) =>
    (await shop.db.select().from(ordersTable).where(eq(ordersTable.syncId, syncId)))[0]?.branchId;
  expect([await branchOf('early'), await branchOf('late')]).toEqual([annex, shop.branchIds[0]]);
  expect(await shop.db.select().from(branchesTable).where(eq(branchesTable.id, id))).toEqual([]);
});

test('a sale from a closed branch is taken off the main one once, even if a phone sends it again after a count', async () => {
  const phone = await pairedPhone();
  const { id: kiosk } = (await admin.post('/api/branches', { name: 'Kiosk' })).body;
  const branchSyncId = 'closed';
  // Gives the branch a known sync id, by which the shelf movement below can name it once the
  // branch is deleted.
  await shop.db.update(branchesTable).set({ syncId: branchSyncId }).where(eq(branchesTable.id, kiosk));
  const [branchId] = shop.branchIds;
  const { id, syncId } = (await admin.post('/api/products', { name: 'Ice', stock: 100, branchId })).body;
  // The time is taken before the count, so the sale is older than the count when it arrives. It
  // must still be taken off, because the count covered the main branch and the goods were sold at
  // the other.
  const sold = { delta: -2, reason: 'sale', at: Date.now() };
  // One sale makes two movements, one for the product's total and one for the shelf. Each has its
  // own `opId`, by which a repeat can be recognised without mistaking one for the other.
  const ofShelf = { ...sold, opId: 'ice at the kiosk', productSyncId: syncId, branchSyncId };
  const sale = [
    { tableName: 'products', op: 'stock_delta' as const, syncId, payload: { ...sold, opId: 'ice' } },
    { tableName: 'product_branch_stock', op: 'stock_delta' as const, syncId: 'shelf', payload: ofShelf },
  ];
  const count = `/api/stock-take-sessions/${(await admin.post('/api/stock-take-sessions', { name: '-', branchId })).body.id}`;
  await admin.put(`${count}/counts`, { counts: { [id]: 100 } });
  await admin.post(`${count}/commit`);
  expect((await admin.delete(`/api/branches/${kiosk}`)).status).toBe(204);
  // The first round takes 2 off the 100 that were counted, both in total and on the main shelf.
  // The second sends the same movements and must leave both at 98.
  for (const status of ['applied', 'skipped']) {
    expect(await phone.push(...sale)).toEqual([status, status]);
    const { body } = await admin.get(`/api/products/${id}/branch-stock`);
    expect([body.branches[0].stock, (await admin.get(`/api/products/${id}`)).body.stock]).toEqual([98, 98]);
  }
});

test.each(['new', 'restored'])('%s records of a closed branch move to the main one', async (kind) => {
  const phone = await pairedPhone();
  const [main, toBranchId] = shop.branchIds;
  const product = (await admin.post('/api/products', { name: 'Ice', stock: 9 })).body;
  // `wasThere` is the only field that differs between the two runs. No branch has the id 77 or the
  // sync id 'gone', so the server has to find another place for both records.
  const named = { productId: product.id, productSyncId: product.syncId, wasThere: kind === 'restored' };
  const loss = { ...named, deltaQty: -1, reason: 'damage', branchId: 77, branchSyncId: 'gone' };
  const transfer = { ...named, fromBranchId: 77, fromBranchSyncId: 'gone', toBranchId, toBranchSyncId: 'branch-1' };
  const results = await phone.push(
    { tableName: 'stock_adjustments', op: 'insert', syncId: kind, payload: loss },
    { tableName: 'stock_transfers', op: 'insert', syncId: kind, payload: transfer },
  );
  expect(results).toEqual(['applied', 'applied']);
  // `?1` stands twice for one bound value. UNION ALL is needed because both selects should give
  // the same branch, and a plain UNION would fold the two rows into one.
  const places = `SELECT branch_id FROM stock_adjustments WHERE sync_id = ?1
    UNION ALL SELECT from_branch_id FROM stock_transfers WHERE sync_id = ?1`;
  expect(await shop.database.all(places, [kind])).toEqual([[main], [main]]);
});

test('after a restored backup goods can be sent again, even if an older phone reports that they had left', async () => {
  const phone = await pairedPhone();
  const [fromBranchId, toBranchId] = shop.branchIds;
  const product = { name: 'Sardines', stock: 50, branchId: fromBranchId };
  const { id: productId, syncId: productSyncId } = (await admin.post('/api/products', product)).body;
  const form = { fromBranchId, toBranchId, items: [{ productId, qtyRequested: 20 }], logisticsName: 'Jun' };
  const path = `/api/stock-transfers/${(await admin.post('/api/stock-transfers', form)).body.id}`;
  await admin.post(`${path}/approve`);
  // Earlier tests left transfers too, so this relies on the one just made having the highest id.
  // The empty default keeps the destructuring from failing if there is no row.
  const [[id, name] = []] = await shop.database.all('SELECT id, sync_id FROM stock_transfers ORDER BY id DESC');

  // Builds the movement's sync id from that of the transfer, so the report is tied to this very
  // transfer, which the server has approved but not yet sent.
  const syncId = `${name} transfer_out 0`;
  const movement = { productId, productSyncId, branchId: fromBranchId, transferId: id, reason: 'transfer_out' };
  const payload = { ...movement, deltaQty: -20, wasThere: true, heardUntil: Date.now() };
  expect(await phone.push({ tableName: 'stock_adjustments', op: 'insert', syncId, payload })).toEqual(['skipped']);

  // Sending must still work and take the 20 off once: 50 - 20 = 30. Had the phone's report been
  // counted as well, 10 would be left.
  expect((await admin.post(`${path}/send`)).status).toBe(200);
  const { body } = await admin.get(`/api/products/${productId}/branch-stock`);
  expect(body.branches).toMatchObject([{ stock: 30 }]);
});

test('a phone signs in with the password once, then with its own token until it is removed', async () => {
  const phone = new Phone();
  const refused = await phone.ask('pull', { tier: 'identity' }, 'wrong');
  // A `www-authenticate` header would make a browser open its own password dialog, so the refusal
  // has to come without one.
  expect([refused.status, refused.headers.get('www-authenticate')]).toEqual([401, null]);
  // These fields are filled first, so that the nulls in the answer prove that they are held back
  // and were not merely empty. The password hash, in contrast, is sent; bcrypt hashes begin with
  // `$2`.
  const secrets = ['passwordResetToken', 'activeDeviceToken', 'syncTokenHash', 'emailVerificationCodeHash'];
  await shop.db.update(orvekAccountsTable).set(Object.fromEntries(secrets.map((field) => [field, 'secret'])));
  // Earlier tests have left products in this account, so the empty list shows that the identity
  // tier leaves them out.
  const paired = await phone.pair();
  expect(paired.body).toMatchObject({
    orvekAccount: {
      id: 2,
      passwordHash: expect.stringMatching(/^\$2/),
      ...Object.fromEntries(secrets.map((field) => [field, null])),
    },
    users: expect.arrayContaining([expect.objectContaining({ id: 2, syncId: expect.any(String) })]),
    products: [],
  });
  const { token, number } = phone;
  expect(await phone.pull()).toMatchObject({ deviceNumber: number });
  expect((await phone.pair()).body.deviceNumber).toBe(number);
  // After the second pairing the first token no longer works. Nor does the password, although it
  // is correct: it is accepted for the identity tier, not for an ordinary pull.
  for (const secret of [token, PASSWORD, '']) {
    expect(await phone.ask('pull', {}, secret)).toMatchObject({ status: 401, body: { error: expect.any(String) } });
  }
  expect((await new Phone().pair()).body.deviceNumber).not.toBe(number);

  expect((await (await shop.signedIn()).delete(`/api/devices/${number}`)).status).toBe(200);
  // A removed phone gets 403 for a pull but 401 for a push. Pairing again with the password lets
  // it back in.
  expect(await phone.ask('pull', {})).toMatchObject({ status: 403, body: { error: expect.any(String) } });
  expect((await phone.ask('push', { entries: [] })).status).toBe(401);
  await phone.pair();
  expect((await phone.ask('push', { entries: [] })).status).toBe(200);
});

test('a first pull brings the last weeks, and whatever is still open', async () => {
  // 100 days lies well outside the window of 60 days that the phone asks for below. The newer
  // order is 45 days old: inside that window, but outside the 30 days of the second phone.
  const old = new Date(Date.now() - 100 * DAY);
  const row = { orvekAccountId: 2, branchId: 2, userId: 2, userName: 'Ana' };
  // A variance can be one number or an amount for each kind of money. The report with 5 in cash
  // and -5 in the e-wallet must stay out, so one negative part alone does not make a report short.
  const varying = (variance: unknown): object => ({ variance });
  const report = { ...row, cashFundId: 1, date: '2026-01-01', closedAt: old, htmlReport: '' };
  await shop.db.insert(ordersTable).values([
    { ...row, syncId: 'old-order', refNumber: '1', total: '1', createdAt: old },
    { ...row, syncId: 'new-order', refNumber: '2', total: '1', createdAt: new Date(Date.now() - 45 * DAY) },
  ]);
  await shop.db.insert(closingReportsTable).values([
    { ...report, syncId: 'settled', snapshot: varying(0) },
    { ...report, syncId: 'short', snapshot: varying(-5) },
    { ...report, syncId: 'over', snapshot: varying({ cash: 5, ewallet: -5 }) },
    { ...report, syncId: 'short-at-take-over', snapshot: varying({ cash: -5, ewallet: 0 }) },
  ]);
  await shop.db.insert(attendanceRecordsTable).values([
    { ...row, syncId: 'left', clockIn: old, clockOut: old, dayBucket: '2026-01-01' },
    { ...row, syncId: 'on-duty', clockIn: old, dayBucket: '2026-01-01' },
  ]);
  await shop.db.insert(cashFundsTable).values({ ...row, syncId: 'old-fund', date: '2026-01-01', createdAt: old });
  // All three readings are too old for the window, yet the account's reading with the highest
  // number must come. The one with number 3 belongs to another account and must not take its
  // place.
  const reading = { ...row, cashFundId: 1, closedAt: old, htmlReport: '' };
  await shop.db.insert(zReadingsTable).values([
    { ...reading, syncId: 'z-1', zNumber: 1 },
    { ...reading, syncId: 'z-2', zNumber: 2 },
    { ...reading, syncId: 'theirs', zNumber: 3, orvekAccountId: 3 },
  ]);
  // The first stock take was changed today. The adjustments of its commit are too old to be sent.
  await shop.db.insert(stockTakeSessionsTable).values([
    { ...row, syncId: 'old-count', name: '-', status: 'committed', committedAt: old },
    { ...row, syncId: 'new-count', name: '-', status: 'committed', committedAt: new Date() },
    { ...row, syncId: 'open-count', name: '-', updatedAt: old },
  ]);

  const phone = await pairedPhone();
  const first = await phone.pull({ windowDays: 60 });
  const namesIn = (list: { syncId: string }[]) => list.map(({ syncId }) => syncId);
  expect(first.windowed).toBe(true);
  expect(namesIn(first.orders)).toContain('new-order');
  expect(namesIn(first.orders)).not.toContain('old-order');
  expect(namesIn(first.closingReports)).toEqual(['short', 'short-at-take-over']);
  expect(namesIn(first.attendanceRecords)).toEqual(['on-duty']);
  expect(namesIn(first.zReadings)).toEqual(['z-2']);
  expect(namesIn(first.stockTakeSessions)).toEqual(expect.arrayContaining(['new-count', 'open-count']));
  expect(namesIn(first.stockTakeSessions)).not.toContain('old-count');
  expect(namesIn(first.cashFunds)).toContain('old-fund');
  expect(first.products.every(({ orvekAccountId }: { orvekAccountId: number }) => orvekAccountId === 2)).toBe(true);

  // A second phone with a shorter history must not shorten the history of the first.
  await (await pairedPhone()).pull({ windowDays: 30 });

  // A refund doesn't bring an old sale. But the phone gets old records that were open and have now ended.
  await shop.db.update(ordersTable).set({ refundStatus: 'full' });
  // Paying the shortage closes this report, so it is no longer sent for being open. The phone
  // still has to hear of it, or it would go on showing the shortage.
  await shop.db
    .update(closingReportsTable)
    .set({ shortPaidAt: new Date() })
    .where(eq(closingReportsTable.syncId, 'short'));
  await shop.db
    .update(attendanceRecordsTable)
    .set({ clockOut: new Date() })
    .where(isNull(attendanceRecordsTable.clockOut));
  const next = await phone.pull({ since: first.pulledAt });
  expect(namesIn(next.orders)).toContain('new-order');
  expect(namesIn(next.orders)).not.toContain('old-order');
  // The first report comes because it was open and has now ended, the second because it is still
  // open. The same holds for the attendance record, which has just been closed.
  expect([namesIn(next.closingReports), namesIn(next.attendanceRecords)]).toEqual([
    ['short', 'short-at-take-over'],
    ['on-duty'],
  ]);
});

// Only the first case can be answered from the change log. A time in the future or from before the
// log can't be trusted to mark what the phone has, so the pull must then bring everything.
test.each([
  ['an hour ago', -1 / 24],
  ['in the future', 1],
  ['before the change log begins', -200],
])('a pull since %s brings what was changed since, and who was dismissed', async (_, days) => {
  const phone = await pairedPhone();
  const staff = { orvekAccountId: 2, fullName: 'Cy', passwordHash: '-' };
  // The sync id and username contain the number of days, because the three cases write to the same
  // database.
  const [cy] = await shop.db
    .insert(usersTable)
    .values({ ...staff, syncId: `cy${days}`, username: `cy${days}` })
    .returning();
  await admin.delete(`/api/users/${cy!.id}`);
  await admin.post('/api/categories', { name: `Since ${days}` });
  // Dates the changes of branches two hours back. A pull since an hour ago should then leave
  // branches out, while the other two cases still bring them. This is how the last expectation
  // tells a partial answer from a full one.
  await shop.database.run("UPDATE row_changes SET at = at - 7200000 WHERE table_name = 'branches'");

  // This phone has not asked for a window, so the sale must reach it although it is 300 days old.
  const createdAt = new Date(Date.now() - 300 * DAY);
  const refunded = { syncId: `refunded${days}`, orvekAccountId: 2, branchId: 2, refNumber: '1', total: '1', createdAt };
  await shop.db.insert(ordersTable).values(refunded);

  const { users, categories, branches, orders } = await phone.pull({
    since: new Date(Date.now() + days * DAY).toISOString(),
  });
  // `toContainEqual` compares the whole object, so a dismissed user comes as just these three
  // fields, without the name or the password hash.
  expect(users).toContainEqual({ id: cy!.id, active: false, employmentStatus: 'terminated' });
  expect(categories).toContainEqual(expect.objectContaining({ name: `Since ${days}` }));
  expect(orders).toContainEqual(expect.objectContaining({ syncId: refunded.syncId }));
  expect(branches.length > 0).toBe(days !== -1 / 24);
});

test('phones hear of a dismissal even if another business has deleted the same sync id before', async () => {
  const { database, db } = shop;
  // The table of an earlier version, whose key did not have the account.
  await database.exec(`DROP TABLE deleted_rows;
    CREATE TABLE deleted_rows (table_name text, sync_id text, orvek_account_id integer NOT NULL,
      row_id integer NOT NULL, at integer NOT NULL, PRIMARY KEY (table_name, sync_id)) WITHOUT ROWID;
    INSERT INTO deleted_rows VALUES ('pos_users', 'cy', 3, 0, 1), ('pos_users', 'di', 2, 999, ${Date.now()})`);
  // Has the same sync id as the row that account 3 left in the old table. With the old key there
  // would be no room for a second deletion under it.
  const staff = { orvekAccountId: 2, syncId: 'cy', username: 'cy', fullName: 'Cy', passwordHash: '-' };
  const [cy] = await db.insert(usersTable).values(staff).returning();
  // Has to come between making the old table and the deletion, so that the shop starts up with the
  // old table and can adapt it. The row for id 999 must survive this.
  await shop.restart();
  const phone = await pairedPhone();
  await admin.delete(`/api/users/${cy!.id}`);
  // `since` is taken after the deletion, and the dismissals are expected all the same.
  const { users } = await phone.pull({ since: new Date() });
  expect(users).toEqual(
    expect.arrayContaining([cy!.id, 999].map((id) => expect.objectContaining({ id, active: false }))),
  );
});

test("a change made while the server's clock was behind reaches phones once the clock is right", async () => {
  const phone = await pairedPhone();
  const HOUR = DAY / 24;
  // Moving the log two hours ahead has the same effect as setting the clock two hours back: the
  // next change is made at a time before those already noted.
  await shop.database.run('UPDATE row_changes SET at = at + ?', [2 * HOUR]);
  await admin.post('/api/categories', { name: 'After the power cut' });
  // Fakes `Date` alone, so that the timers which requests may depend on keep running. The pull
  // asks for changes since two hours after the category was made, so going by the plain clock time
  // of the change would miss it.
  vi.useFakeTimers({ toFake: ['Date'], now: Date.now() + 3 * HOUR });
  const { categories } = await phone.pull({ since: new Date(Date.now() - HOUR) }).finally(() => vi.useRealTimers());
  expect(categories).toContainEqual(expect.objectContaining({ name: 'After the power cut' }));
});

test("while the server's clock is behind its change log, phones get each change once", async () => {
  const phone = await pairedPhone();
  await shop.database.run('UPDATE row_changes SET at = at + 60000');
  // The first pull gives the starting point. From then on each pull hands back the `notedAt` of
  // the one before, since times can't tell the changes apart while the log is a minute ahead.
  let { notedAt } = await phone.pull();
  const names = [];
  // The last round adds nothing and must bring nothing, which shows that the changes of earlier
  // rounds are not sent again.
  for (const name of ['Candles', 'Soap', undefined]) {
    if (name) await admin.post('/api/categories', { name });
    const pulled = await phone.pull({ sinceNote: notedAt });
    names.push(pulled.categories.map((category: { name: string }) => category.name));
    notedAt = pulled.notedAt;
  }
  expect(names).toEqual([['Candles'], ['Soap'], []]);
});

test("after the server's clock was half a year ahead, phones still get every change once", async () => {
  const phone = await pairedPhone();
  const names = async (since: number) => {
    const { categories } = await phone.pull({ since: new Date(since) });
    return categories.map(({ name }: { name: string }) => name);
  };
  const HOUR = DAY / 24;
  // Everything is counted from here: 'Before' at one hour, 'Meanwhile' at 180 days, then the clock
  // is put right and 'After' is made at two hours. The log thus holds entries that are out of
  // order by the clock.
  const known = Date.now();
  vi.useFakeTimers({ toFake: ['Date'], now: known + HOUR });
  await admin.post('/api/categories', { name: 'Before' });
  vi.setSystemTime(known + 180 * DAY);
  // Tidying runs while the clock is wrong, when even the newest changes look half a year old, and
  // once more after it is right. Neither run may cost the phones a change.
  await forgetOldChanges(shop.database);
  // Inserted directly, because after so long nobody is signed in any more.
  await shop.db.insert(categoriesTable).values({ orvekAccountId: 2, syncId: 'meanwhile', name: 'Meanwhile' });
  vi.setSystemTime(known + 2 * HOUR);
  await forgetOldChanges(shop.database);
  await admin.post('/api/categories', { name: 'After' });
  // One phone last pulled before the jump, the other during it and so holds a time far in the
  // future. Both must get all three names.
  for (const since of [known, known + 180 * DAY]) {
    expect(await names(since)).toEqual(expect.arrayContaining(['Before', 'Meanwhile', 'After']));
  }
  vi.setSystemTime(known + 4 * HOUR);
  // At four hours, a pull since three hours must be empty, as the last change was made at two. The
  // jump must not leave the phones fetching everything again each time.
  expect(await names(known + 3 * HOUR)).toEqual([]);
  vi.useRealTimers();
});

test('a phone can ask for records that it does not have', async () => {
  const phone = await pairedPhone();
  // The second number goes to account 3 below, so a page that runs over it has to leave it out.
  const numbers = [1, 2, 3].map((id) => ({ id, syncId: `n${id}`, referenceNumber: `${id}`, txnNumber: '1' }));
  await shop.db
    .insert(remittanceReferenceIndexTable)
    .values(numbers.map((row) => ({ ...row, orvekAccountId: row.id === 2 ? 3 : 2, createdAt: new Date() })));
  // `afterId` is the last id that the phone has. One row per page gives id 1 and more to come; the
  // next request, after 1, gives id 3 and is done.
  const { body: page } = await phone.ask('remittance-reference-backfill?afterId=0&limit=1');
  expect(page).toMatchObject({ rows: [{ id: 1, referenceNumber: '1' }], done: false });
  const { body: last } = await phone.ask('remittance-reference-backfill?afterId=1&limit=5');
  expect(last).toMatchObject({ rows: [{ id: 3 }], done: true });

  for (const branchId of [77, 78, 79]) {
    const order = { syncId: `at${branchId}`, orvekAccountId: 2, branchId, refNumber: `${branchId}`, total: '1' };
    await shop.db.insert(ordersTable).values(order);
  }
  const { body: orders } = await phone.ask('orders?branchIds=77,79');
  // Sorted because the order of the answer doesn't matter here. The order at branch 78 must be
  // missing.
  expect(orders.map(({ refNumber }: { refNumber: string }) => refNumber).sort()).toEqual(['77', '79']);
  expect((await phone.ask('orders', undefined, 'wrong')).status).toBe(401);
});
