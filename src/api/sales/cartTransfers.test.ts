/*
 * Follows one cart from the front till to the back till through the HTTP routes: sending,
 * retrying, listing, accepting and a refused cancellation. Each step builds on the state that the
 * one before has left.
 */
import { expect, test } from 'vitest';
import { startTestShop } from '../../server/testing.ts';

test('only the till to which a cart was sent can accept it, and only once', async () => {
  const shop = await startTestShop();
  try {
    const [front, back] = [await shop.signedIn(), await shop.signedIn('cashier')];
    const cart = {
      syncId: 'cart-1',
      sourceDeviceId: front.deviceId,
      sourceDeviceName: ' Front counter ',
      targetDeviceId: back.deviceId,
      items: [{ productId: 7, name: 'Rice', price: 54, qty: 2.5, allowFraction: true, vatClass: 'exempt', other: 'x' }],
      discountPct: 5,
    };
    // The name comes back without the spaces around it.
    const { status, body } = await front.post('/api/cart-transfer', cart);
    expect([status, body.sourceDeviceName, body.status, body.discountPct]).toEqual([
      201,
      'Front counter',
      'pending',
      5,
    ]);
    // `priceType` and `packsPerUnit` were not sent, so these are defaults. The unknown key `other`
    // is dropped.
    expect(body.items).toMatchObject([{ qty: 2.5, priceType: 'piece', packsPerUnit: 1, vatClass: 'exempt' }]);
    expect(body.items[0]).not.toHaveProperty('other');
    // A retry after a lost answer returns the same cart.
    expect((await front.post('/api/cart-transfer', cart)).body.id).toBe(body.id);

    const waitingFor = async (deviceId: string) =>
      (await back.get(`/api/cart-transfer?deviceId=${deviceId}`)).body.length;
    expect([await waitingFor(front.deviceId), await waitingFor(back.deviceId), await waitingFor('office')]).toEqual([
      1, 1, 0,
    ]);
    const accept = `/api/cart-transfer/${body.id}/accept`;
    // The sending till is refused because the cart names another target. A user of another account
    // doesn't even learn that the cart exists.
    expect(await front.put(accept)).toMatchObject({ status: 403 });
    expect(await (await shop.stranger()).put(accept)).toMatchObject({ status: 404 });
    // Both requests start together, and either may win, so the statuses are sorted.
    const taken = await Promise.all([back.put(accept), back.put(accept)]);
    expect(taken.map(({ status }) => status).sort()).toEqual([200, 409]);
    expect(await waitingFor(back.deviceId)).toBe(0);
    expect(await back.delete(`/api/cart-transfer/${body.id}`)).toMatchObject({ status: 403 });
  } finally {
    await shop.close();
  }
});
