import { asc, eq, getTableColumns, getTableName } from 'drizzle-orm';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { deductProductStock } from '../api/catalog/branchStock.ts';
import { queries } from '../database/drizzle.ts';
import { ordersTable, stockAdjustmentsTable } from '../database/schema/index.ts';
import { ONBOARD_STEPS } from '../database/sync/steps.ts';
import { type Backup, PASSWORD, startTestShop, type TestBrowser, type TestShop } from '../server/testing.ts';
import { startTestPhone } from './testing.ts';

let shop: TestShop;
let office: TestBrowser;
let phones: Awaited<ReturnType<typeof startTestPhone>>[];

beforeAll(async () => {
  for (const way of ['warn', 'error'] as const) vi.spyOn(console, way).mockReturnValue();
  shop = await startTestShop();
  office = await shop.signedIn();
  await office.post('/api/cash-funds/open', { openAmount: 1000, deviceId: office.deviceId });
  phones = [await startTestPhone(shop.url), await startTestPhone(shop.url)];
  for (const phone of phones) {
    await phone.ask('POST', '/auth/login', { username: 'admin', password: PASSWORD });
    await phone.ask('POST', '/cash-funds/open', { openAmount: 1000, deviceId: phone.id });
  }
});
afterAll(() => shop.close());

/**
 * The synced records, by table. Stock adjustments are compared without their ids, because the differences of a phone's
 * count are booked by the phone and again by the server.
 */
async function recordsOf({ database }: Pick<TestShop, 'database'>): Promise<Record<string, unknown[]>> {
  const tables: Record<string, unknown[]> = {};
  for (const { table, needed } of ONBOARD_STEPS) {
    const { syncId } = getTableColumns(table);
    if (needed || !syncId) continue;
    const rows = await queries(database).select().from(table).orderBy(asc(syncId));
    const ours = rows.filter(({ orvekAccountId = 2 }) => orvekAccountId === 2);
    tables[getTableName(table)] = table === stockAdjustmentsTable ? ours.map(({ id, ...row }) => row) : ours;
  }
  return tables;
}

async function expectAgreement(run = 0): Promise<void> {
  for (const phone of [...phones, ...phones, ...phones]) await phone.goOnline(true);
  const atOffice = await recordsOf(shop);
  for (const phone of phones) {
    expect(await phone.database.all('SELECT table_name, op, last_error FROM sync_outbox')).toEqual([]);
    expect({ run, ...(await recordsOf(phone)) }).toEqual({ run, ...atOffice });
  }
}

test('a phone sends again what a restored server has lost, whoever made it', async () => {
  const copy = await shop.backUp();
  const { id } = (await office.post('/api/customers', { name: 'Rosa', phone: '0917' })).body;
  const { id: productId, syncId: productSyncId } = (await office.post('/api/products', { name: 'Rice', stock: 20 }))
    .body;
  const [phone] = phones;
  await phone!.goOnline(true);
  const items = [{ productSyncId, productName: 'Rice', unitPrice: 50, quantity: 2, subtotal: 100 }];
  const sale = { paymentMethod: 'credit', customerId: id, total: 100, items };
  await phone!.ask('POST', '/orders', sale);
  await phone!.goOnline(true);
  await phone!.goOnline(false);
  await copy.restore();
  // No other customer gets Rosa's id.
  expect((await office.post('/api/customers', { name: 'Tess', phone: '0918' })).body.id).toBeGreaterThan(id);
  await phone!.ask('POST', '/orders', sale);

  await expectAgreement();
  const debts = `SELECT c.name, total(amount), (SELECT count(*) FROM orders WHERE customer_id = c.id)
    FROM customers c LEFT JOIN customer_ledger l ON l.customer_id = c.id WHERE name IN ('Rosa', 'Tess') GROUP BY 1 ORDER BY 1`;
  expect(await shop.database.all(debts)).toEqual([
    ['Rosa', 200, 2],
    ['Tess', 0, 0],
  ]);
  expect(await shop.database.all('SELECT id, stock FROM products')).toEqual([[productId, '16']]);
});

test('a restored product has the stock that was left after sales and a count, even after a second restore', async () => {
  for (const first of phones) {
    const copy = await shop.backUp();
    const [maker, other] = phones as [(typeof phones)[0], (typeof phones)[0]];
    const { id: productId, syncId } = await maker.ask('POST', '/products', { name: 'New', stock: 20, branchId: 2 });
    const items = [{ productSyncId: syncId, productName: 'New', unitPrice: 5, quantity: 1, subtotal: 5 }];
    for (const phone of [maker, other, other, maker]) {
      await phone.goOnline(true);
      await phone.ask('POST', '/orders', { total: 5, items });
    }
    await expectAgreement();
    const { id } = await maker.ask('POST', '/stock-take-sessions', { name: '-', branchId: 2 });
    await maker.ask('PUT', `/stock-take-sessions/${id}/counts`, { counts: { [productId]: 15 } });
    await maker.ask('POST', `/stock-take-sessions/${id}/commit`);
    for (const phone of phones) await phone.goOnline(false);
    await copy.restore();
    await first.goOnline(true);
    await copy.restore();
    await expectAgreement();
    const held = `SELECT p.stock, s.stock FROM products p JOIN product_branch_stock s ON s.product_id = p.id WHERE p.id = ?`;
    expect(await shop.database.all(held, [productId])).toEqual([['15', '15']]);
    await office.delete(`/api/products/${productId}`);
  }
});

test('a restored purchase keeps what a cashier paid for it at the register, besides its later payments', async () => {
  const [phone] = phones as [(typeof phones)[0]];
  const copy = await shop.backUp();
  const draft = { amount: 300, supplier: 'Mill' };
  const { id: corrected } = await phone.ask('POST', '/purchase-orders/draft', { ...draft, deviceId: phone.id });
  const { id: paidOnce } = (await office.post('/api/purchase-orders/draft', draft)).body;
  const { id: paidAgain } = (await office.post('/api/purchase-orders/draft', draft)).body;
  const items = [{ productName: 'Rice', quantity: 10, unitCost: 50 }];
  await office.put(`/api/purchase-orders/${paidAgain}`, { items, status: 'ordered' });
  const payment = { amount: 50, method: 'cash' };
  await office.post(`/api/purchase-orders/${paidAgain}/payments`, payment);
  await phone.goOnline(true);
  await phone.goOnline(false);
  const fund = await phone.ask('GET', `/cash-funds/current?deviceId=${phone.id}`);
  const entry = `/cash-funds/${fund.id}/adjustments/${encodeURIComponent(fund.adjustments.at(-1).time)}`;
  await phone.ask('PUT', entry, { amount: 250 });
  await phone.ask('POST', `/purchase-orders/${paidAgain}/payments`, payment);
  await copy.restore();
  await expectAgreement();
  const amounts = await shop.database.all('SELECT id, amount_paid FROM purchase_orders');
  expect(Object.fromEntries(amounts)).toEqual({ [corrected]: '250', [paidOnce]: '300', [paidAgain]: '400' });
});

test('a till repeats no invoice number of a sale that a phone sends again', async () => {
  const [{ id }] = (await office.get(`/api/devices?deviceId=${office.deviceId}`)).body;
  const machine = { birMin: 'MIN-1', birPtuNumber: 'PTU-1', birSerial: 'SN-1' };
  expect((await office.put(`/api/devices/${id}/bir`, machine)).status).toBe(200);
  const items = [{ productName: 'Soap', unitPrice: 5, quantity: 1, subtotal: 5 }];
  const sell = async () => {
    const sale = (await office.post('/api/orders', { total: 5, items })).body;
    return (await office.post(`/api/orders/${sale.id}/invoice`, { receiptTemplate: 'bir_vat' })).body.siNumber;
  };
  expect(await sell()).toBe(1);
  const copy = await shop.backUp();
  expect([await sell(), await sell()]).toEqual([2, 3]);
  await phones[0]!.goOnline(true);
  await copy.restore();
  await expectAgreement();
  expect(await sell()).toBe(4);
});

test('a phone that was added after the backup fetches no old history when it is signed in again', async () => {
  const old = {
    orvekAccountId: 2,
    syncId: 'old',
    branchId: 2,
    refNumber: 'OLD',
    total: '5',
    createdAt: new Date('2020-01-02'),
  };
  await shop.db.insert(ordersTable).values(old);
  const copy = await shop.backUp();
  const phone = await startTestPhone(shop.url);
  await phone.ask('POST', '/auth/login', { username: 'admin', password: PASSWORD });
  await phone.ask('POST', '/customers', { name: 'Late', phone: '-' });
  const arrived = async () => (await shop.database.all("SELECT name FROM customers WHERE name = 'Late'")).length;
  await phone.goOnline(true);
  expect(await arrived()).toBe(1);
  await copy.restore();
  expect([await phone.goOnline(true), await arrived()]).toEqual([{ ok: false }, 0]);
  await phone.ask('POST', '/orvek/login', { email: 'owner2@example.com', password: PASSWORD });
  await expect.poll(arrived).toBe(1);
  await phone.goOnline(true);
  expect(await phone.database.all("SELECT id FROM orders WHERE ref_number = 'OLD'")).toEqual([]);
  await shop.db.delete(ordersTable).where(eq(ordersTable.syncId, 'old'));
  await expectAgreement();
});

test.each([
  ['received', ['approve', 'send'], ['receive'], 17],
  ['sent', ['approve'], ['send'], -3],
  ['proposed and sent', [], ['approve', 'send'], -3],
])(
  'goods of a transfer that was %s after the backup move once, even if the phone that moved them connects later',
  async (_, before, since, there) => {
    const [mover, seller] = phones as [(typeof phones)[0], (typeof phones)[0]];
    const [fromBranchId, toBranchId] = shop.branchIds;
    for (const isDoneAgain of [false, true]) {
      const { id: productId } = (await office.post('/api/products', { name: 'Oil', stock: 50, branchId: 2 })).body;
      const form = { fromBranchId, toBranchId, items: [{ productId, qtyRequested: 20 }], logisticsName: 'Jun' };
      for (const phone of phones) await phone.goOnline(true);
      let copy = await shop.backUp();
      const path = `/stock-transfers/${(await mover.ask('POST', '/stock-transfers', form)).id}`;
      for (const step of before) await mover.ask('POST', `${path}/${step}`);
      await mover.goOnline(true);
      if (before.length > 0) copy = await shop.backUp();
      for (const step of since) await mover.ask('POST', `${path}/${step}`);
      for (const phone of phones) await phone.goOnline(true);
      await seller.write((work) =>
        deductProductStock(work, { productId, branchId: toBranchId, quantity: 3, reason: 'sale' }),
      );
      for (const phone of phones) await phone.goOnline(false);
      await copy.restore();

      await seller.goOnline(true);
      // The office may repeat the steps, because the phone that took them may never connect again.
      if (isDoneAgain && before.length > 0) {
        for (const step of since) expect((await office.post(`/api${path}/${step}`)).status).toBe(200);
      }
      await expectAgreement();
      const shelves = 'SELECT stock FROM product_branch_stock WHERE product_id = ? ORDER BY branch_id DESC';
      expect(await shop.database.all(shelves, [productId])).toEqual([['30'], [`${there}`]]);
    }
  },
);

test.each(['office', 'phone'])(
  'goods that the office sent and the %s received after the backup move again when a phone restores the transfer',
  async (receiver) => {
    const [phone, other] = phones as [(typeof phones)[0], (typeof phones)[0]];
    const { id: productId } = (await office.post('/api/products', { name: 'Salt', stock: 50, branchId: 2 })).body;
    const form = { fromBranchId: 2, toBranchId: 1, items: [{ productId, qtyRequested: 20 }], logisticsName: 'Jun' };
    const isOffice = receiver === 'office';
    let copy = await shop.backUp();
    const path = `/stock-transfers/${(await office.post('/api/stock-transfers', form)).body.id}`;
    // If the backup already has the transfer, only a phone that has changed it sends it again.
    if (!isOffice) copy = await shop.backUp();
    for (const step of ['approve', 'send']) await office.post(`/api${path}/${step}`);
    await phone.goOnline(true);
    const receipt = { items: [{ productId, qtyReceived: 15 }] };
    await (isOffice ? office.post(`/api${path}/receive`, receipt) : phone.ask('POST', `${path}/receive`, receipt));
    for (const each of phones) await each.goOnline(true);
    await copy.restore();

    await (isOffice ? other : phone).goOnline(true);
    const held = `SELECT p.stock, s.stock FROM products p JOIN product_branch_stock s ON s.product_id = p.id
      WHERE p.id = ? ORDER BY s.branch_id DESC`;
    const moved = [
      ['45', '30'],
      ['45', '15'],
    ];
    expect(await shop.database.all(held, [productId])).toEqual(moved);
    await expectAgreement();
    expect(await shop.database.all(held, [productId])).toEqual(moved);
  },
);

test.each([
  [0, 1],
  [1, 0],
])(
  'goods of a restored product that were transferred move once, in any order of phones: %i before %i',
  async (first, second) => {
    const [knowing, mover] = phones as [(typeof phones)[0], (typeof phones)[0]];
    const [fromBranchId, toBranchId] = shop.branchIds;
    const copy = await shop.backUp();
    const product = { name: 'Milk', stock: 50, branchId: fromBranchId };
    const ids = [
      (await office.post('/api/products', product)).body.id,
      (await office.post('/api/products', product)).body.id,
    ];
    for (const phone of phones) await phone.goOnline(true);
    const way = { fromBranchId, toBranchId, logisticsName: 'Jun' };
    const transferOf = (productId: number) => ({ ...way, items: [{ productId, qtyRequested: 20 }] });
    // The clock of this phone is ahead.
    vi.useFakeTimers({ toFake: ['Date'], now: Date.now() + 600_000 });
    const own = `/stock-transfers/${(await mover.ask('POST', '/stock-transfers', transferOf(ids[1]))).id}`;
    for (const step of ['approve', 'send', 'receive']) await mover.ask('POST', `${own}/${step}`);
    vi.useRealTimers();
    await mover.goOnline(true);
    const path = `/api/stock-transfers/${(await office.post('/api/stock-transfers', transferOf(ids[0]))).body.id}`;
    for (const step of ['approve', 'send', 'receive']) await office.post(`${path}/${step}`);
    await knowing.goOnline(true);
    await copy.restore();

    for (const at of [first, second]) await phones[at]!.goOnline(true);
    const shelves = `SELECT stock FROM product_branch_stock WHERE product_id IN (${ids}) ORDER BY product_id, branch_id DESC`;
    await expectAgreement();
    expect(await shop.database.all(shelves)).toEqual([['30'], ['20'], ['30'], ['20']]);
  },
);

test('phones and office agree on all tables after random work with a restored backup in the middle', async () => {
  for (let run = 1; run <= 4; run++) await play(run);
});

/** Does random work. `run` is the seed. Refused requests change nothing. */
async function play(run: number): Promise<void> {
  let seed = run;
  const any = (count: number) => {
    seed = (seed * 48271) % 2147483647;
    return seed % count;
  };
  let copy: Backup | undefined;
  for (let step = 1; step <= 40; step++) {
    if (step === 12) copy = await shop.backUp();
    if (step === 26) await copy?.restore();
    const at = any(3);
    const phone = phones[at - 1];
    const ask = async (method: string, path: string, body: object = {}) => {
      const request = { method, url: `/api${path}`, body: JSON.stringify(body) };
      const headers = new Headers({ 'x-orvek-device-id': phone?.id ?? '' });
      return phone
        ? (await phone.answer({ ...request, headers })).json().catch(() => undefined)
        : (await office.ask(method, request.url, method === 'GET' ? undefined : body)).body;
    };
    const one = async (path: string) => {
      const list = await ask('GET', path);
      return list[any(list.length || 1)] ?? { id: 0 };
    };
    const name = `${run}-${step}`;
    const exchange = async () => {
      await phone?.goOnline(true);
      await phone?.goOnline(false);
    };
    const sell = async () => {
      const [product, customer] = [await one('/products'), await one('/customers')];
      const quantity = 1 + any(3);
      const total = 5 * quantity;
      const items = [{ productSyncId: product.syncId, productName: 'Rice', unitPrice: 5, quantity, subtotal: total }];
      const sale = { total, items, deviceId: phone?.id ?? office.deviceId };
      await ask('POST', '/orders', any(2) ? sale : { ...sale, paymentMethod: 'credit', customerId: customer.id });
    };
    const moves = [
      exchange,
      exchange,
      exchange,
      sell,
      sell,
      sell,
      async () => {
        // The phone repeats its push, as after a lost answer.
        await phone?.database.run('CREATE TABLE sent AS SELECT * FROM sync_outbox');
        await exchange();
        await phone?.database.exec('INSERT OR IGNORE INTO sync_outbox SELECT * FROM sent; DROP TABLE sent');
      },
      () => ask('POST', '/customers', { name, phone: '-' }),
      async () => ask('DELETE', `/customers/${(await one('/customers')).id}`),
      async () => {
        const signed = { acceptedByCashierId: 2, cashierPassword: PASSWORD };
        const path = `/customers/${(await one('/customers')).id}/payments`;
        await ask('POST', path, { amount: 3, paymentMethod: 'cash', ...signed });
      },
      () => ask('POST', '/products', { name, stock: 20, barcodes: [name], pricePiece: 5 }),
      async () => {
        const { id, barcodes = [] } = await one('/products');
        await ask('PUT', `/products/${id}`, { barcodes: [...barcodes, name], description: name });
      },
      async () => {
        const { expenseCategories } = await ask('GET', '/settings');
        await ask('PUT', '/settings', { expenseCategories: [...expenseCategories, name] });
      },
      async () => ask('POST', `/orders/${(await one('/orders')).id}/void`),
      async () => {
        const { id, items = [] } = await ask('GET', `/orders/${(await one('/orders')).id}`);
        const returned = items.map((item: { id: number }) => ({ orderItemId: item.id, qty: 1 }));
        await ask('POST', `/orders/${id}/refund`, { items: returned });
      },
      () => ask('POST', '/fund/entries', { type: 'in', category: 'replenishment', amount: 50 }),
      async () => {
        const line = { productId: (await one('/products')).id, productName: name, orderMode: 'retail' };
        await ask('POST', '/purchase-orders', { supplier: name, items: [{ ...line, quantity: 4, unitCost: 5 }] });
      },
      async () => {
        const payment = { amount: 1 + any(5), method: 'fund' };
        await ask('POST', `/purchase-orders/${(await one('/purchase-orders')).id}/payments`, payment);
      },
      async () => {
        const { id, items = [] } = await one('/purchase-orders');
        const receivedItems = items.map((line: object) => ({ ...line, receivedQty: 1 }));
        await ask('POST', `/purchase-orders/${id}/receive`, { receivedItems, markComplete: any(3) === 0 });
      },
      async () => {
        const [fromBranchId, toBranchId] = shop.branchIds;
        const items = [{ productId: (await one('/products')).id, qtyRequested: 2 }];
        await ask('POST', '/stock-transfers', { fromBranchId, toBranchId, items, logisticsName: 'Jun' });
      },
      async () => {
        const act = ['approve', 'send', 'receive', 'cancel'][any(4)];
        await ask('POST', `/stock-transfers/${(await one('/stock-transfers')).id}/${act}`);
      },
      async () => ask('POST', `/cash-funds/${(await one('/cash-funds')).id}/adjust`, { amount: 5, reason: name }),
      async () => {
        const { id } = await ask('POST', '/stock-take-sessions', { name, branchId: 2 });
        await ask('PUT', `/stock-take-sessions/${id}/counts`, { counts: { [(await one('/products')).id]: 10 } });
        await ask('POST', `/stock-take-sessions/${id}/commit`);
      },
    ];
    await moves[any(moves.length)]!();
  }
  await expectAgreement(run);
}

test('a phone that was added after the backup has to be signed in again, and then sends its records', async () => {
  const copy = await shop.backUp();
  const late = await startTestPhone(shop.url);
  await late.ask('POST', '/auth/login', { username: 'admin', password: PASSWORD });
  await late.ask('POST', '/customers', { name: 'Late', phone: '-' });
  await late.goOnline(true);
  await copy.restore();
  await late.goOnline(true);
  expect(late.session.orvekAccountId).toBeUndefined();

  await late.ask('POST', '/orvek/login', { email: 'owner2@example.com', password: PASSWORD });
  const names = () => shop.database.all("SELECT name FROM customers WHERE name = 'Late'");
  await expect.poll(names).toEqual([['Late']]);
});
