/*
 * Tests the holiday routes on one device that the tests share. One test takes a holiday through
 * creation, change, listing and deletion, and the table below it sends forms with a single wrong
 * field.
 */
import { beforeAll, expect, test } from 'vitest';
import { startTestDevice, type TestDevice } from '../testing.ts';

let shop: TestDevice;
beforeAll(async () => {
  shop = await startTestDevice();
});

const CHRISTMAS = { date: '2026-12-25', name: 'Christmas Day', multiplier: 2 };

test('the holiday of a branch can be changed to one of all branches', async () => {
  // The multiplier goes in as the number 2 and comes back as the text "2.000". The description is
  // cut from 600 to 500 characters instead of being refused.
  const { status, body } = await shop.ask('POST', '/holidays', {
    ...CHRISTMAS,
    branchId: 1,
    description: 'x'.repeat(600),
  });
  expect([status, body]).toMatchObject([
    201,
    { multiplier: '2.000', recurrence: 'none', isActive: true, branchId: 1, branchSyncId: 'branch-1' },
  ]);
  expect(body.description).toHaveLength(500);
  // Date and name are left out and must stay. A null branch must clear the sync id of the branch
  // as well.
  const changes = { branchId: null, description: null, multiplier: '1.3', recurrence: 'yearly' };
  expect((await shop.ask('PUT', `/holidays/${body.id}`, changes)).body).toMatchObject({
    ...CHRISTMAS,
    ...changes,
    multiplier: '1.300',
    branchSyncId: null,
  });
  expect((await shop.ask('GET', '/holidays')).body).toHaveLength(1);
  expect((await shop.ask('DELETE', `/holidays/${body.id}`)).body).toEqual({ deleted: true });
});

// The multiplier 0.0001 is positive, but becomes 0.000 when rounded to three decimals.
test.each([
  [{ date: '12/25/2026' }, 'date must be YYYY-MM-DD'],
  [{ name: ' ' }, 'name is required'],
  [{ multiplier: undefined }, 'multiplier must be a positive number'],
  [{ multiplier: 0.0001 }, 'multiplier must be a positive number'],
  [{ recurrence: 'weekly' }, 'recurrence must be one of: none, yearly, monthly'],
  [{ branchId: 'x' }, 'Invalid branchId'],
  [{ branchId: 3 }, 'That branch does not exist.'],
])('a holiday with %j is refused', async (form, error) => {
  expect(await shop.ask('POST', '/holidays', { ...CHRISTMAS, ...form })).toEqual({ status: 400, body: { error } });
});
