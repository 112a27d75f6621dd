import { expect, test } from 'vitest';
import { startTestDevice } from '../testing.ts';

test.each([
  ['12', 12],
  [7.9, 7],
  [0, null],
  [-2, null],
  ['', null],
  [undefined, null],
])('a lead time of %j is stored as %j', async (leadTimeDays, kept) => {
  const { ask } = await startTestDevice();
  const { body } = await ask('POST', '/suppliers', { companyName: 'Brewery', contactPerson: '', leadTimeDays });
  expect(body).toMatchObject({ companyName: 'Brewery', contactPerson: null, leadTimeDays: kept });
});

test.each([
  ['categories', { name: 'Drink' }, { name: 'Drinks' }],
  ['suppliers', { companyName: 'Brewery', leadTimeDays: 3 }, { companyName: 'Brewery', leadTimeDays: 5 }],
])('a retry adds nothing to the %s, but corrects the row of the first try', async (list, first, corrected) => {
  const { ask } = await startTestDevice();
  for (const form of [first, corrected]) await ask('POST', `/${list}`, { ...form, syncId: 'new' });
  const { body } = await ask('GET', `/${list}`);
  expect(body).toEqual([expect.objectContaining(corrected)]);
});

test('retries correct a supplier until somebody else has changed it', async () => {
  const { ask } = await startTestDevice();
  const send = (leadTimeDays: number) =>
    ask('POST', '/suppliers', { companyName: 'Brewery', leadTimeDays, syncId: 'new' });
  for (const days of [3, 4, 5]) expect((await send(days)).body.leadTimeDays).toBe(days);
  const { body } = await send(5);
  const edited = await ask('PUT', `/suppliers/${body.id}`, { contactPerson: 'Ben' });
  expect((await send(5)).body).toEqual(edited.body);
});

test('an edit keeps the lead time and replaces both contacts', async () => {
  const { ask } = await startTestDevice();
  const { body } = await ask('POST', '/suppliers', { companyName: 'Brewery', contactPerson: 'Ben', leadTimeDays: 3 });
  const edited = await ask('PUT', `/suppliers/${body.id}`, { companyName: 'Bakery' });
  expect(edited.body).toEqual({ ...body, companyName: 'Bakery', contactPerson: null });
});

test('categories and suppliers need a name, and products stay when their category is deleted', async () => {
  const { ask, announced } = await startTestDevice();
  expect(await ask('POST', '/categories', { name: '' })).toEqual({ status: 400, body: { error: 'name required' } });
  expect(await ask('POST', '/suppliers', {})).toEqual({ status: 400, body: { error: 'companyName required' } });
  expect(await ask('PUT', '/categories/999', { name: 'Food' })).toEqual({ status: 404, body: { error: 'Not found' } });

  for (const name of ['apples', 'Zucchini']) await ask('POST', '/categories', { name });
  const { body: categories } = await ask('GET', '/categories');
  expect(categories.map(({ name }: { name: string }) => name)).toEqual(['Zucchini', 'apples']);

  const product = await ask('POST', '/products', { name: 'Green one', categoryId: categories[0].id });
  announced.length = 0;
  expect(await ask('DELETE', `/categories/${categories[0].id}`)).toMatchObject({ status: 204 });
  expect(announced).toEqual(['sync:categories', 'sync:products']);
  expect((await ask('GET', `/products/${product.body.id}`)).body).toMatchObject({
    categoryId: null,
    categoryName: null,
  });
});
