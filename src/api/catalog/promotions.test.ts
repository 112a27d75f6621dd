import { beforeEach, expect, test } from 'vitest';
import { startTestDevice, type TestDevice } from '../testing.ts';

let device: TestDevice;
let [rice, soap]: { id: number; syncId: string }[] = [];

beforeEach(async () => {
  device = await startTestDevice();
  const products = [];
  for (const name of ['Rice', 'Soap']) {
    await device.ask('POST', '/products', { name });
    products.push(device.takeOutbox()[0]!.payload as typeof soap);
  }
  [rice, soap] = products;
});

const create = (form: object) => device.ask('POST', '/promotions', { productId: rice!.id, discountValue: 5, ...form });

test.each([
  [{ kind: 'else' }, { kind: 'single', bundleProductSyncIds: null, pointsMultiplier: 1, minQty: 2 }],
  [
    { kind: 'single', bundleName: 'Pack', pointsMultiplier: 3 },
    { bundleName: null, pointsMultiplier: 1 },
  ],
  [
    { kind: 'multiplier', pointsMultiplier: -3, loyaltyTierRequirement: 'bronze' },
    { pointsMultiplier: 0, loyaltyTierRequirement: null },
  ],
  [
    { kind: 'bundle', bundleName: ' Pack ', loyaltyTierRequirement: 'gold' },
    { bundleName: 'Pack', loyaltyTierRequirement: 'gold' },
  ],
])('%j is stored as %j', async (form, kept) => {
  expect((await create(form)).body).toMatchObject(kept);
});

test('other devices find the products of a bundle by their sync ids', async () => {
  const { body } = await create({ kind: 'bundle', bundleProductIds: [soap!.id, 0, 999, rice!.id] });
  expect(body).toMatchObject({
    productName: 'Rice',
    bundleProductSyncIds: [soap!.syncId, rice!.syncId],
    bundleProducts: [
      { productId: soap!.id, name: 'Soap' },
      { productId: rice!.id, name: 'Rice' },
    ],
  });
  expect(device.takeOutbox()).toMatchObject([{ op: 'insert', payload: { productSyncId: rice!.syncId } }]);

  await device.ask('DELETE', `/products/${soap!.id}`);
  const { body: listed } = await device.ask('GET', '/promotions');
  expect(listed).toMatchObject([{ bundleProductSyncIds: { length: 2 }, bundleProducts: [{ name: 'Rice' }] }]);
});

test('an edit without a kind makes a promotion a single rule, and keeps all other fields that it leaves out', async () => {
  const { body } = await create({ kind: 'bundle', bundleProductIds: [soap!.id], minQty: 6 });
  const changed = await device.ask('PUT', `/promotions/${body.id}`, { active: false });
  expect(changed.body).toMatchObject({ kind: 'single', bundleProductSyncIds: null, minQty: 6, active: false });
  expect((await device.ask('PUT', '/promotions/999', {})).status).toBe(404);
});

test('a retry adds no second promotion', async () => {
  await create({ syncId: 'pack', discountValue: 5 });
  await create({ syncId: 'pack', discountValue: 10 });
  expect((await device.ask('GET', '/promotions')).body).toMatchObject([{ discountValue: 10 }]);
});

test.each([{ discountValue: undefined }, { discountValue: 'ten' }, { productId: 999 }, { discountType: 'half' }])(
  'a promotion with %j is refused',
  async (form) => {
    expect((await create(form)).status).toBe(400);
  },
);
