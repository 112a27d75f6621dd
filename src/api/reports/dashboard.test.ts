import { afterAll, beforeAll, expect, test } from 'vitest';
import { Z_NUMBER_TO_COME, type ZReadingRequest } from '../../domain/register/zReading.ts';
import { PASSWORD, startTestShop, type TestBrowser, type TestShop } from '../../server/testing.ts';

let shop: TestShop;
let manager: TestBrowser;
beforeAll(async () => {
  shop = await startTestShop();
  manager = await shop.signedIn('manager');
});
afterAll(() => shop.close());

test('a reading states all that was ever sold, and two at once have two numbers on their papers', async () => {
  const context = () => manager.get('/api/dashboard/zreport-context').then(({ body }) => body);
  expect(await context()).toEqual({ grandTotal: 0, lifetimeOrderCount: 0, lifetimeRefunds: 0, zCounter: 1 });

  const { deviceId } = manager;
  const register = await manager.post('/api/cash-funds/open', { openAmount: 100, deviceId });
  const sell = (total: number) =>
    manager.post('/api/orders', {
      deviceId,
      items: [{ productName: 'Rice', quantity: 1, unitPrice: total, subtotal: total }],
      subtotal: total,
      total,
      cashReceived: total,
    });
  const [first, voided] = [await sell(50.25), await sell(70)];
  const signed = { supervisorUsername: (await shop.signedIn()).user.username, supervisorPassword: PASSWORD };
  await manager.post(`/api/orders/${first.body.id}/refund`, { full: true, refundMethod: 'cash', ...signed });
  await manager.post(`/api/orders/${voided.body.id}/void`, { reason: 'Wrong', ...signed });
  expect(await context()).toMatchObject({ grandTotal: 50.25, lifetimeOrderCount: 1, lifetimeRefunds: 50.25 });

  const reading = { cashFundId: register.body.id, htmlReport: `<p>${Z_NUMBER_TO_COME}</p>` } satisfies ZReadingRequest;
  const stored = await Promise.all([1, 2].map(() => manager.post('/api/z-readings', reading)));
  expect(stored.map(({ body }) => body.htmlReport).sort()).toEqual(['<p>Z-000001</p>', '<p>Z-000002</p>']);
  expect(await context()).toMatchObject({ zCounter: 3 });
});
