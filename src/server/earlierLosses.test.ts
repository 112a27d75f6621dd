import { expect, test } from 'vitest';
import { startTestShop } from './testing.ts';

test('what transfers had lost before the update leaves the stock once', async () => {
  const shop = await startTestShop();
  const admin = await shop.signedIn();
  const [fromBranchId, toBranchId] = shop.branchIds;
  const { id: productId } = (await admin.post('/api/products', { name: 'Rice', stock: 50 })).body;
  const items = [{ productId, qtyRequested: 20 }];
  const transfer = { fromBranchId, toBranchId, items, logisticsName: 'Jun' };
  const path = `/api/stock-transfers/${(await admin.post('/api/stock-transfers', transfer)).body.id}`;
  for (const step of ['approve', 'send']) await admin.post(`${path}/${step}`);
  await admin.post(`${path}/receive`, { items: [{ productId, qtyReceived: 15 }] });
  // As the version before has left it.
  await shop.database.exec(
    "UPDATE products SET stock = '50'; DELETE FROM sync_applied_ops WHERE op_id LIKE '%loss%' OR op_id LIKE '%lost%'",
  );
  for (let start = 0; start < 2; start++) {
    await shop.restart();
    expect((await admin.get(`/api/products/${productId}`)).body.stock).toBe(45);
  }
  await shop.close();
});
