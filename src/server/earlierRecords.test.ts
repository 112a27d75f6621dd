import { expect, test } from 'vitest';
import { startTestShop } from './testing.ts';

test('an update corrects the stock of lost goods and the totals of received orders once', async () => {
  const shop = await startTestShop();
  const admin = await shop.signedIn();
  const [fromBranchId, toBranchId] = shop.branchIds;
  const { id: productId } = (await admin.post('/api/products', { name: 'Rice', stock: 50 })).body;
  const items = [{ productId, qtyRequested: 20 }];
  const transfer = { fromBranchId, toBranchId, items, logisticsName: 'Jun' };
  const path = `/api/stock-transfers/${(await admin.post('/api/stock-transfers', transfer)).body.id}`;
  for (const step of ['approve', 'send']) await admin.post(`${path}/${step}`);
  await admin.post(`${path}/receive`, { items: [{ productId, qtyReceived: 15 }] });
  const line = { productId, productName: 'Rice', quantity: 10, orderMode: 'retail' };
  const orders: [path: string, owed: number][] = [];
  // The goods of the first order cost more than ordered. For the second order somebody typed 100 at the receipt, and
  // corrected the order itself when the bill said 130.
  for (const [ordered, came, owed] of [
    [100, 110, 1100],
    [130, 100, 1300],
  ] as const) {
    const items = [{ ...line, unitCost: ordered }];
    const { id } = (await admin.post('/api/purchase-orders', { supplier: 'Mill', items })).body;
    const receivedItems = [{ ...line, receivedQty: 10, unitCost: came }];
    await admin.post(`/api/purchase-orders/${id}/receive`, { receivedItems, markComplete: false });
    orders.push([`/api/purchase-orders/${id}`, owed]);
  }
  // Puts the records into the state in which the previous version left them.
  await shop.database.exec(
    `UPDATE products SET stock = '70'; DELETE FROM sync_applied_ops;
     UPDATE purchase_orders SET total_cost = 10 * (items ->> '$[0].unitCost')`,
  );
  for (let start = 0; start < 2; start++) {
    await shop.restart();
    expect((await admin.get(`/api/products/${productId}`)).body.stock).toBe(65);
  }
  await admin.post('/api/fund/entries', { type: 'in', category: 'other', amount: 2400 });
  for (const [path, amount] of orders) {
    const paid = await admin.post(`${path}/payments`, { amount, method: 'fund' });
    expect(paid.body.purchaseOrder).toMatchObject({ totalCost: amount, paymentStatus: 'paid' });
  }
  await shop.close();
});
