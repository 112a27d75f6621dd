/*
 * Tests the standing pay adjustments through their routes: the limit per person, retries, refused
 * input and partial changes. Each test gets a new device, and `add` posts a valid tax deduction
 * with single fields replaced.
 */
import { beforeEach, expect, test } from 'vitest';
import { startTestDevice, type TestDevice } from '../testing.ts';

let shop: TestDevice;
beforeEach(async () => {
  shop = await startTestDevice();
});

const TAX = { userId: 2, name: 'Income Tax', kind: 'deduction', amountType: 'percentage', amount: 12.5 };
const add = (form: object = {}) => shop.ask('POST', '/user-pay-adjustments', { ...TAX, ...form });

test('a person can have ten adjustments at most, paused ones included', async () => {
  // Odd numbers are added as paused, so five of the ten are inactive and the refusal below shows
  // that they count too.
  for (let count = 0; count < 10; count++) await add({ name: `${count}`, active: count % 2 === 0 });
  expect(await add()).toEqual({ status: 409, body: { error: 'Maximum 10 adjustments per staff' } });
  const { body } = await shop.ask('GET', '/user-pay-adjustments?userId=2');
  // No `sortOrder` was sent, so each one got the number of adjustments stored before it.
  expect(body.map(({ sortOrder }: { sortOrder: number }) => sortOrder)).toEqual([0, 1, 2, 3, 4, 5, 6, 7, 8, 9]);
  expect(body[1]).toMatchObject({ name: '1', amount: '12.5000', active: false });
  // Deleting one leaves nine, so the next one fits again.
  expect((await shop.ask('DELETE', `/user-pay-adjustments/${body[0].id}`)).body).toEqual({ ok: true });
  expect((await add()).status).toBe(201);
});

test('a retry adds no second adjustment, and saves a corrected amount', async () => {
  // The second 'tax' is a retry and 'other' is a new adjustment, which makes two rows from three
  // requests.
  for (const syncId of ['tax', 'tax', 'other']) await add({ syncId });
  // The corrected row keeps its place at 0 although two rows are stored by now.
  expect((await add({ syncId: 'tax', amount: 10 })).body).toMatchObject({ amount: '10.0000', sortOrder: 0 });
  expect((await shop.ask('GET', '/user-pay-adjustments?userId=2')).body).toHaveLength(2);
});

const number = 'amount must be a non-negative number';
const percent = 'percentage amount must be 0..100';
// Each case spoils one field of the valid form. An empty amount is refused rather than read as 0,
// and 1,000,000.01 is just above the highest fixed amount.
test.each([
  [{ userId: undefined }, 'userId must be a number'],
  [{ userId: 3 }, 'User not found in this account'],
  [{ name: ' ' }, 'name is required'],
  [{ kind: 'gift' }, "kind must be 'deduction' or 'addition'"],
  [{ amountType: 'share' }, "amountType must be 'percentage' or 'fixed'"],
  [{ amount: -1 }, number],
  [{ amount: '' }, number],
  [{ amountType: 'fixed', amount: 1_000_000.01 }, number],
  [{ amount: 100.01 }, percent],
])('an adjustment with %j is refused', async (form, error) => {
  expect(await add(form)).toEqual({ status: 400, body: { error } });
});

test('an amount above 100 cannot become a percentage', async () => {
  // Text after the number is ignored, so "500abc" is stored as 500, and a name of 70 characters is
  // cut to 60.
  const { body } = await add({ amountType: 'fixed', amount: '500abc', name: 'x'.repeat(70) });
  expect(body).toMatchObject({ amount: '500.0000', name: 'x'.repeat(60) });
  const change = (form: object, id = body.id) => shop.ask('PUT', `/user-pay-adjustments/${id}`, form);
  // Only the type is sent, so the refusal has to come from combining it with the stored 500.
  expect(await change({ amountType: 'percentage' })).toEqual({ status: 400, body: { error: percent } });
  // A change of one field leaves the others as they were.
  expect((await change({ kind: 'addition' })).body).toMatchObject({ amountType: 'fixed', amount: '500.0000' });
  // Exactly 100 is still allowed. Sending the type and the amount together passes, because the new
  // amount is the one checked.
  expect((await change({ amountType: 'percentage', amount: 100 })).body).toMatchObject({ amount: '100.0000' });
  // An id that is no number is a bad request, while a number without a row is not found.
  expect(await change({}, 'x')).toEqual({ status: 400, body: { error: 'bad id' } });
  expect(await change({}, 99)).toEqual({ status: 404, body: { error: 'not found' } });
});
