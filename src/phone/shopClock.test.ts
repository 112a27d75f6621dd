/*
 * Checks that a phone adopts the store server's steady clock, which stays a day ahead after a
 * jump, but compares its own clock with the one that people see.
 */
import { expect, test, vi } from 'vitest';
import { startTestShop } from '../server/testing.ts';
import { startTestPhone } from './testing.ts';

test("after the office's clock jumped ahead and back, phones use the steady clock, but compare their own with the right one", async () => {
  const shop = await startTestShop();
  const office = await shop.signedIn();
  const { id: productId } = (await office.post('/api/products', { name: 'Rice', stock: 20 })).body;
  const DAY = 86_400_000;
  vi.useFakeTimers({ toFake: ['Date'], now: Date.now() + DAY });
  await office.post('/api/stock-adjustments', { productId, deltaQty: -1, reason: 'damage' });
  vi.useRealTimers();
  const phone = await startTestPhone(shop.url, { clockIsBehind: 600_000 });
  expect(phone.clock.now() - Date.now()).toBeGreaterThan(DAY - 60_000);
  // With -4 digits, the result may be up to 5 seconds off.
  expect(phone.sync.pullState.clockBehind).toBeCloseTo(600_000, -4);
  await shop.close();
});
