import { afterAll, beforeAll, expect, test } from 'vitest';
import { startTestShop, type TestShop } from './testing.ts';

let shop: TestShop;
beforeAll(async () => {
  shop = await startTestShop();
});
afterAll(() => shop.close());

test('a retry by the same user with the same request id is applied once', async () => {
  const owner = await shop.signedIn();
  await owner.post('/api/cash-funds/open', { openAmount: 100, deviceId: owner.deviceId });
  const items = [{ productName: 'Rice', quantity: 1, unitPrice: 50, subtotal: 50 }];
  const { id } = (await owner.post('/api/orders', { items, total: 50, cashReceived: 50 })).body;
  const voidIt = (name: string, who = owner) =>
    who.ask('POST', `/api/orders/${id}/void`, {}, { 'x-orvek-request-id': name });
  const [first, again] = await Promise.all([voidIt('a'), voidIt('a')]);
  expect(first).toMatchObject({ status: 200, body: { id, voidedByName: owner.user.fullName } });
  expect(again.body).toEqual(first.body);
  expect((await voidIt('b')).status).toBe(409);
  const other = await shop.signedIn();
  await other.post('/api/cash-funds/open', { openAmount: 100, deviceId: other.deviceId });
  expect((await voidIt('a', other)).status).toBe(409);
});
