import { afterAll, beforeAll, expect, test } from 'vitest';
import { deviceBranchAssignmentsTable } from '../../database/schema/index.ts';
import { startTestShop, type TestBrowser, type TestShop } from '../../server/testing.ts';

let shop: TestShop;
let admin: TestBrowser;
beforeAll(async () => {
  shop = await startTestShop();
  admin = await shop.signedIn();
});
afterAll(() => shop.close());

const newProduct = async (form: object) => (await admin.post('/api/products', { name: 'Rice', ...form })).body;

test('20 adjustments at the same time are all applied, at the branch too', async () => {
  const { id } = await newProduct({ stock: 100 });
  const answers = await Promise.all(
    Array.from({ length: 20 }, (_, n) =>
      admin.post('/api/stock-adjustments', { productId: id, deltaQty: n % 2 ? 1 : -3, reason: 'correction' }),
    ),
  );
  expect(answers.map(({ status }) => status)).toEqual(Array(20).fill(201));
  expect((await admin.get(`/api/products/${id}`)).body.stock).toBe(80);
  expect((await admin.get(`/api/products/${id}/branch-stock`)).body).toMatchObject({
    total: 80,
    branches: [{ stock: 80 }],
  });
});

test('two edits of one product at the same time are both kept', async () => {
  const { id } = await newProduct({ stock: 10, pricePiece: 50 });
  const manager = await shop.signedIn('manager');
  await Promise.all([
    admin.put(`/api/products/${id}`, { pricePiece: 55, stock: 7 }),
    manager.put(`/api/products/${id}`, { name: 'Brown rice', stock: 12 }),
  ]);
  const { body } = await admin.get(`/api/products/${id}`);
  expect(body).toMatchObject({ name: 'Brown rice', pricePiece: 55 });
  expect([7, 12]).toContain(body.stock);
  expect((await admin.get(`/api/products/${id}/branch-stock`)).body.total).toBe(body.stock);
});

test('a typed stock does not undo what others sell in the meantime', async () => {
  const { id: productId } = await newProduct({ stock: 10 });
  const [main, annex] = shop.branchIds;
  const adjust = (branchId: number, deltaQty: number) =>
    admin.post('/api/stock-adjustments', { productId, branchId, deltaQty, reason: 'correction' });
  await adjust(annex, 30);
  await adjust(main, -3);
  await admin.put(`/api/products/${productId}`, { stock: 28, shownStock: 30, branchId: annex });
  const { branches } = (await admin.get(`/api/products/${productId}/branch-stock`)).body;
  expect(branches.map(({ stock }: { stock: number }) => stock)).toEqual([7, 28]);
});

test('another business neither sees nor changes what is ours', async () => {
  const stranger = await shop.stranger();
  const { id } = await newProduct({ stock: 10 });
  const category = (await admin.post('/api/categories', { name: 'Food' })).body.id;
  const supplier = (await admin.post('/api/suppliers', { companyName: 'Bakery' })).body.id;

  expect((await stranger.get('/api/products')).body).toEqual([]);
  expect((await stranger.get(`/api/products/${id}/branch-stock`)).body.branches).toEqual([]);
  const refused = await Promise.all([
    stranger.get(`/api/products/${id}`),
    stranger.put(`/api/products/${id}`, { name: 'Theirs' }),
    stranger.post('/api/stock-adjustments', { productId: id, deltaQty: -1, reason: 'theft' }),
    stranger.put(`/api/categories/${category}`, { name: 'Theirs' }),
    stranger.put(`/api/suppliers/${supplier}`, { companyName: 'Theirs' }),
    stranger.post('/api/products', { name: 'Theirs', categoryId: category }),
    stranger.post('/api/products', { name: 'Theirs', supplierId: supplier }),
    stranger.post('/api/products', { name: 'Theirs', branchId: shop.branchIds[0] }),
  ]);
  expect(refused.map(({ status }) => status)).toEqual([404, 404, 404, 404, 404, 400, 400, 400]);
  for (const path of [`products/${id}`, `categories/${category}`, `suppliers/${supplier}`]) {
    expect((await stranger.delete(`/api/${path}`)).status).toBe(204);
  }
  expect((await admin.get(`/api/products/${id}`)).body).toMatchObject({ name: 'Rice', stock: 10 });
  expect((await admin.get('/api/categories')).body).toContainEqual({ id: category, name: 'Food' });
  expect((await admin.get('/api/suppliers')).body).toHaveLength(1);
});

test('a cashier reads the catalogue and changes nothing in it', async () => {
  const cashier = await shop.signedIn('cashier');
  expect((await cashier.get('/api/products')).status).toBe(200);
  for (const path of ['products', 'categories', 'suppliers', 'stock-adjustments']) {
    expect(await cashier.post(`/api/${path}`, { name: 'Mine' })).toMatchObject({
      status: 403,
      body: { error: 'This action requires one of: manager, admin.' },
    });
  }
});

test('a device locked to one branch adjusts no other, except for an administrator', async () => {
  const { id } = await newProduct({ stock: 10 });
  const [main, annex] = shop.branchIds;
  const manager = await shop.signedIn('manager');
  for (const { deviceId } of [manager, admin]) {
    await shop.db.insert(deviceBranchAssignmentsTable).values({ orvekAccountId: 2, deviceId, branchId: annex });
  }
  const adjustment = { productId: id, deltaQty: -1, reason: 'damage', branchId: main };
  expect(await manager.post('/api/stock-adjustments', adjustment)).toMatchObject({
    status: 403,
    body: { error: 'This device is locked to Annex and cannot process transactions for another branch.' },
  });
  expect((await admin.post('/api/stock-adjustments', adjustment)).status).toBe(201);
  expect((await admin.get(`/api/products/${id}`)).body.stock).toBe(9);
});

test('a request without a branch changes the stock where the device is, else where the person works, else at the main branch', async () => {
  const [main, annex] = shop.branchIds;
  const { id: depot } = (await admin.post('/api/branches', { name: 'Depot', isWarehouse: true })).body;
  const adjustment = { productId: (await newProduct({ stock: 10 })).id, deltaQty: -1, reason: 'damage' };
  const adjustedAt = async (browser: TestBrowser, standsIn?: number) => {
    const headers: Record<string, string> = standsIn ? { 'x-orvek-branch-id': String(standsIn) } : {};
    return (await browser.ask('POST', '/api/stock-adjustments', adjustment, headers)).body.branchId;
  };
  const manager = await shop.signedIn('manager');
  expect(await adjustedAt(manager)).toBe(main);
  expect(await adjustedAt(manager, 3)).toBe(main);
  const ofAnnex = await shop.signedIn('manager', { branchId: annex });
  expect(await adjustedAt(ofAnnex)).toBe(annex);
  expect(await adjustedAt(ofAnnex, depot)).toBe(depot);
  await manager.post('/api/cash-funds/open', { openAmount: 0, branchId: annex, deviceId: manager.deviceId });
  expect(await adjustedAt(manager, depot)).toBe(annex);
  const lock = { orvekAccountId: 2, deviceId: manager.deviceId, branchId: depot };
  await shop.db.insert(deviceBranchAssignmentsTable).values(lock);
  expect(await adjustedAt(manager)).toBe(depot);
});

test('an unchanged catalogue is not sent again', async () => {
  const { id } = await newProduct({ stock: 10 });
  const category = (await admin.post('/api/categories', { name: 'Snacks' })).body.id;
  const changes = [
    () => admin.put(`/api/products/${id}`, { categoryId: category }),
    () => admin.post('/api/stock-adjustments', { productId: id, deltaQty: -1, reason: 'damage' }),
    () => admin.put(`/api/categories/${category}`, { name: 'Sweets' }),
    () => admin.delete(`/api/products/${id}`),
  ];
  for (const change of changes) {
    const tag = (await admin.get('/api/products')).headers.get('etag') ?? '';
    expect(await admin.get('/api/products', { 'if-none-match': tag })).toMatchObject({ status: 304, body: '' });
    await change();
    expect((await admin.get('/api/products', { 'if-none-match': tag })).status).toBe(200);
  }
});

test('a list with links sends each photo once', async () => {
  const photo = (text: string) => `data:image/png;base64,${btoa(text.repeat(10))}`;
  const { id, imageUrl } = await newProduct({ imageUrl: photo('first') });
  expect(imageUrl).toBe(photo('first'));
  const link = async () => {
    const { body } = await admin.get('/api/products?photos=links');
    return body.find((product: { id: number }) => product.id === id).imageUrl;
  };
  const first = await link();
  expect(await admin.get(first)).toMatchObject({ status: 200, body: 'first'.repeat(10) });
  expect((await admin.get(first)).headers.get('content-type')).toBe('image/png');
  expect((await (await shop.stranger()).get(first)).status).toBe(404);

  expect((await admin.put(`/api/products/${id}`, { imageUrl: first })).body.imageUrl).toBe(photo('first'));
  await admin.put(`/api/products/${id}`, { imageUrl: photo('other') });
  expect(await link()).not.toBe(first);
  // Small photos that look alike can have the same length, and differ only near their end.
  const links = new Set();
  for (const [colour, price] of ['A1', 'B1', 'B2']) {
    const imageUrl = `data:image/jpeg;base64,${'A'.repeat(1009)}${colour}${'A'.repeat(200)}${price}AAA`;
    await admin.put(`/api/products/${id}`, { imageUrl });
    links.add(await link());
  }
  expect(links.size).toBe(3);
});
