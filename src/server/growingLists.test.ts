import { afterAll, beforeAll, expect, test } from 'vitest';
import { startTestShop, type TestBrowser, type TestShop } from './testing.ts';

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
])('%s does not read all of %s', async (path, table, index) => {
  const { database } = shop;
  const { all } = database;
  const asked: [string, readonly unknown[]][] = [];
  database.all = (sql, params = []) => {
    if (sql.includes(`from "${table}"`)) asked.push([sql, params]);
    return all(sql, params);
  };
  expect(await admin.get(path)).toMatchObject({ status: 200 });
  database.all = all;
  expect(asked).not.toEqual([]);
  for (const [sql, params] of asked) {
    const plan = (await all(`EXPLAIN QUERY PLAN ${sql}`, params)).map(([, , , step]) => step).join();
    expect(plan).toContain(`SEARCH ${table} USING INDEX ${table}_${index}_idx `);
    expect(plan).not.toContain('ORDER BY');
  }
});
