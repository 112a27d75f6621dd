import { afterEach, expect, test, vi } from 'vitest';
import { startTestShop } from './testing.ts';

afterEach(() => void vi.useRealTimers());

test('what is sold after a power cut was sold after the count before it, whatever the clock says', async () => {
  const shop = await startTestShop();
  const admin = await shop.signedIn();
  const { id: productId } = (await admin.post('/api/products', { name: 'Rice', stock: 20 })).body;
  const session = `/api/stock-take-sessions/${(await admin.post('/api/stock-take-sessions', { name: '-' })).body.id}`;
  await admin.put(`${session}/counts`, { counts: { [productId]: 20 } });
  await shop.restart();
  vi.useFakeTimers({ toFake: ['Date'], now: Date.now() - 3_600_000 });
  await admin.post('/api/stock-adjustments', { productId, deltaQty: -4, reason: 'damage' });
  expect((await admin.post(`${session}/commit`)).body.adjustments).toEqual([]);
  vi.useRealTimers();
  await shop.close();
});
