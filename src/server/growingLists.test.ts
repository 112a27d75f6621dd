import { expect, test } from 'vitest';
import { startTestShop } from './testing.ts';

test('what is asked for again and again reads by an index, not all that the years have brought', async () => {
  const shop = await startTestShop();
  const admin = await shop.signedIn();
  const { database } = shop;
  const read = database.all;
  const asked: [string, readonly unknown[]][] = [];
  const wholeReads: string[] = [];
  database.all = (sql, params = []) => {
    asked.push([sql, params]);
    return read(sql, params);
  };
  for (const [path, table] of [
    ['/api/notifications', 'purchase_orders'],
    ['/api/cash-funds/ewallet-account-status?accountId=gcash', 'cash_funds'],
    ['/api/cash-funds/held-accounts', 'cash_funds'],
    ['/api/attendance-requests?most=100', 'attendance_requests'],
    ['/api/attendance-requests?status=pending', 'attendance_requests'],
    ['/api/stock-adjustments', 'stock_adjustments'],
    ['/api/remittance?from=2026-01-01&to=2026-01-01', 'remittance_transactions'],
    ['/api/customers/ledger/all?from=2026-01-01', 'customer_ledger'],
  ] as const) {
    asked.length = 0;
    expect(await admin.get(path)).toMatchObject({ status: 200 });
    const statements = asked.filter(([sql]) => sql.includes(`from "${table}"`));
    expect(statements).not.toEqual([]);
    for (const [sql, params] of statements) {
      const plan = (await read(`EXPLAIN QUERY PLAN ${sql}`, params)).map(([, , , step]) => String(step));
      const isNarrow = plan.some((step) => step.startsWith(`SEARCH ${table} `) && step.includes('=? AND '));
      const isFirstPart = / limit \?/.test(sql) && !plan.some((step) => step.includes('ORDER BY'));
      if (!isNarrow && !isFirstPart) wholeReads.push(`${path}: ${plan.join(', ')}`);
    }
  }
  await shop.close();
  expect(wholeReads).toEqual([]);
});
