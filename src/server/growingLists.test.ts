import { afterAll, beforeAll, expect, test } from 'vitest';
import { type Answer, startTestShop, type TestBrowser, type TestShop } from './testing.ts';

let shop: TestShop;
let admin: TestBrowser;
beforeAll(async () => {
  shop = await startTestShop();
  admin = await shop.signedIn();
});
afterAll(() => shop.close());

/** Requests, and the index by which each finds its rows among those of all years. */
test.each([
  ['/api/notifications', 'purchase_orders', 'status'],
  ['/api/notifications', 'purchase_order_payments', 'status'],
  ['/api/notifications', 'attendance_requests', 'tenant_status'],
  // Each sale looks for its register.
  ['/api/cash-funds/current?deviceId=till', 'cash_funds', 'open'],
  ['/api/cash-funds/held-accounts', 'cash_funds', 'closed'],
  ['/api/cash-funds/ewallet-account-status?accountId=gcash', 'cash_funds', 'closed'],
  ['/api/attendance-requests?most=100', 'attendance_requests', 'created'],
  ['/api/attendance-requests?status=pending', 'attendance_requests', 'tenant_status'],
  ['/api/stock-adjustments', 'stock_adjustments', 'created'],
  ['/api/remittance?from=2026-01-01&to=2026-01-01', 'remittance_transactions', 'created'],
  ['/api/customers/ledger/all?from=2026-01-01', 'customer_ledger', 'created'],
  ['/api/orders/check-ewallet-ref?provider=GCash&ref=5021234567890', 'orders', 'ewallet_ref'],
  ['/api/remittance/check-ref?ref=5021234567890', 'remittance_reference_index', 'tenant_ref'],
])('%s does not read all of %s', (path, table, index) => expectIndex(() => admin.get(path), table, index));

test('a refund does not read the points of all sales', async () => {
  await admin.post('/api/cash-funds/open', { openAmount: 0, deviceId: admin.deviceId });
  const items = [{ productName: 'Rice', quantity: 1, unitPrice: 50, subtotal: 50 }];
  const { id } = (await admin.post('/api/orders', { total: 50, items })).body;
  await expectIndex(() => admin.post(`/api/orders/${id}/refund`, { full: true }), 'loyalty_ledger', 'order');
});

/** Expects that a request finds its rows of a table by an index. */
async function expectIndex(ask: () => Promise<Answer>, table: string, index: string) {
  const { database } = shop;
  const { all, withTransaction } = database;
  const asked: [string, readonly unknown[]][] = [];
  const noting = (read: typeof all): typeof all => {
    return (sql, params = []) => {
      if (sql.includes(`from "${table}"`)) asked.push([sql, params]);
      return read(sql, params);
    };
  };
  database.all = noting(all);
  database.withTransaction = (work) => withTransaction((tx) => work({ ...tx, all: noting(tx.all) }));
  expect(await ask()).toMatchObject({ status: 200 });
  Object.assign(database, { all, withTransaction });
  expect(asked).not.toEqual([]);
  for (const [sql, params] of asked) {
    const plan = (await all(`EXPLAIN QUERY PLAN ${sql}`, params)).map(([, , , step]) => step).join();
    expect(plan).toContain(`SEARCH ${table} USING INDEX ${table}_${index}_idx `);
    expect(plan).not.toContain('ORDER BY');
  }
}
