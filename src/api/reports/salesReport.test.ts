/*
 * Checks the sales report through its HTTP route, against a table built in JavaScript from the
 * single sales. The tests share one shop, and the second reads the sales that the first has left
 * there, so their order matters.
 */
import { afterAll, beforeAll, expect, test } from 'vitest';
import { buildReportTable, REPORT_DATASETS, type ReportSale } from '../../domain/reports/reportTable.ts';
import type { Order } from '../../domain/sales/orders.ts';
import { startTestShop, type TestShop } from '../../server/testing.ts';

let shop: TestShop;
beforeAll(async () => {
  shop = await startTestShop();
});
afterAll(() => shop.close());

test('each group of the sales report has the same sums as the sales themselves', async () => {
  const [owner, ana] = [await shop.signedIn(), await shop.signedIn('cashier')];
  const sell = async (seller: typeof ana, createdAt: string, sale: object) => {
    const items = [{ productName: 'Rice', quantity: 1, unitPrice: 100, subtotal: 100 }];
    const { deviceId } = seller;
    const { id } = (await seller.post('/api/orders', { deviceId, total: 100, subtotal: 100, items, ...sale })).body;
    // The time is set in the database after the sale is posted, in milliseconds, so that each sale
    // falls on a chosen day and hour.
    await shop.database.run('UPDATE orders SET created_at = ? WHERE id = ?', [Date.parse(createdAt), id]);
    return id;
  };
  for (const { post, deviceId } of [owner, ana]) await post('/api/cash-funds/open', { openAmount: 500, deviceId });
  // Lies one second before the period, while the sale on 6 December lies in its last second, so
  // both ends are tested.
  await sell(ana, '2026-11-30T23:59:59+08:00', { note: 'the day before' });
  await sell(ana, '2026-12-01T08:10:00+08:00', { cashReceived: 100, discountTotal: 2.5 });
  await sell(ana, '2026-12-01T08:40:00+08:00', { paymentMethod: 'ewallet', ewalletProvider: 'Lawin', ewalletRef: '6' });
  await sell(owner, '2026-12-02T08:05:00+08:00', {
    paymentMethod: 'split',
    splitCashAmount: 40,
    splitEwalletAmount: 60,
    ewalletRef: '7',
  });
  const refunded = await sell(owner, '2026-12-06T23:59:59+08:00', {});
  const voided = await sell(owner, '2026-12-03T10:00:00+08:00', {});
  // The amounts are written as text, so the sums are only right if the report casts them to
  // numbers.
  await shop.database.run("UPDATE orders SET total = '0.1', refunded_total = '0.1' WHERE id = ?", [refunded]);
  await shop.database.run('UPDATE orders SET voided_at = 1 WHERE id = ?', [voided]);

  const days = 'from=2026-12-01&to=2026-12-06';
  const read = (query = '', by = owner) =>
    by.get(`/api/dashboard/sales-report?${days}${query}`).then(({ body }) => body);
  const orders: Order[] = (await owner.get(`/api/orders?${days}`)).body;
  // Each sale counts as one order, as in a group of one. Four are left: the voided one is dropped,
  // and the one of 30 November is not in the period.
  const sales = orders.flatMap((order): ReportSale[] => (order.voidedAt ? [] : [{ ...order, orders: 1 }]));
  // Goes through JSON as the answer did, which removes keys that are undefined.
  const plain = (table: object) => JSON.parse(JSON.stringify(table));
  expect(sales).toHaveLength(4);
  for (const group of ['none', ...REPORT_DATASETS.sales.groups.map(({ value }) => value)]) {
    expect(await read(`&group=${group}`), group).toEqual(plain(buildReportTable('sales', group, sales)));
  }

  // `most` shortens only the rows. The count and the footer still cover all four sales.
  const { rows, count, footer } = await read('&most=1');
  expect([rows.length, rows[0][0], count]).toEqual([1, sales[0]!.refNumber, 4]);
  // 100 + 100 + 100 + 0.1 is 300.1. Less the refund of 0.1, this leaves 300.
  expect(footer.slice(-4)).toEqual([300.1, 0.1, 300, '']);
  const empty = await owner.get('/api/dashboard/sales-report?from=2026-12-07&to=2026-12-07');
  expect([empty.status, empty.body.rows, empty.body.count]).toEqual([200, [], 0]);
  // Cashiers get only their own sales, whoever they ask for.
  for (const query of ['', `&cashierId=${owner.user.id}`]) {
    // Ana has two sales of 100 in the period. Her discount of 2.5 doesn't change this, because the
    // total was sent as 100.
    expect((await read(query, ana)).footer.slice(-4)).toEqual([200, 0, 200, '']);
  }
});

test('the hours of a report are those of the shop, even if its owner is abroad', async () => {
  const owner = await shop.signedIn();
  const { body } = await owner.ask('GET', '/api/dashboard/sales-report?group=hour', undefined, {
    'x-orvek-tz': 'Asia/Kolkata',
  });
  // In India, 08:10 in the shop is 05:40, so using the header's time zone would give other hours.
  // The voided sale at 10:00 adds no row.
  expect(body.rows.map(([hour]: [string]) => hour)).toEqual(['08:00', '23:00']);
});
