import { expect, test } from 'vitest';
import { startTestShop } from './testing.ts';

test('what transfers had lost before the update leaves the stock once, and a dearer delivery can be paid', async () => {
  const shop = await startTestShop();
  const admin = await shop.signedIn();
  const [fromBranchId, toBranchId] = shop.branchIds;
  const { id: productId } = (await admin.post('/api/products', { name: 'Rice', stock: 50 })).body;
  const items = [{ productId, qtyRequested: 20 }];
  const transfer = { fromBranchId, toBranchId, items, logisticsName: 'Jun' };
  const path = `/api/stock-transfers/${(await admin.post('/api/stock-transfers', transfer)).body.id}`;
  for (const step of ['approve', 'send']) await admin.post(`${path}/${step}`);
  await admin.post(`${path}/receive`, { items: [{ productId, qtyReceived: 15 }] });
  const line = { productId, productName: 'Rice', quantity: 10, unitCost: 100, orderMode: 'retail' };
  const order = `/api/purchase-orders/${(await admin.post('/api/purchase-orders', { supplier: 'Mill', items: [line] })).body.id}`;
  const receivedItems = [{ ...line, receivedQty: 10, unitCost: 110 }];
  await admin.post(`${order}/receive`, { receivedItems, markComplete: false });
  // As the version before has left it.
  await shop.database.exec(
    "UPDATE products SET stock = '60'; UPDATE purchase_orders SET total_cost = '1000'; DELETE FROM sync_applied_ops",
  );
  for (let start = 0; start < 2; start++) {
    await shop.restart();
    expect((await admin.get(`/api/products/${productId}`)).body.stock).toBe(55);
  }
  await admin.post('/api/fund/entries', { type: 'in', category: 'other', amount: 1100 });
  const paid = await admin.post(`${order}/payments`, { amount: 1100, method: 'fund' });
  expect(paid.body.purchaseOrder).toMatchObject({ totalCost: 1100, paymentStatus: 'paid' });
  await shop.close();
});
