import { beforeEach, expect, test } from 'vitest';
import { startTestDevice, type TestDevice } from '../testing.ts';

let shop: TestDevice;
beforeEach(async () => {
  shop = await startTestDevice();
});

const PENALTY = { userId: 2, effectiveDate: '2026-05-31', name: 'Penalty', kind: 'deduction', amount: 12.5 };
const add = (form: object = {}) => shop.ask('POST', '/pay-period-adjustments', { ...PENALTY, ...form });

test('cash that is paid in advance leaves the store fund, once', async () => {
  for (const [name, kind, amount] of [
    ['Bale', 'deduction', 500],
    ['Cash bonus', 'addition', 90],
    ['Penalty', 'deduction', 80],
    ['CASH ADVANCE FOR MAY', 'deduction', 0],
  ]) {
    expect((await add({ name, kind, amount })).status).toBe(201);
  }
  const lost = { syncId: 'sent twice', name: 'May advance', amount: 70, note: 'Rice' };
  const [first, again] = [await add(lost), await add(lost)];
  expect(again).toEqual(first);
  const { entries } = (await shop.ask('GET', '/fund/entries')).body;
  const posted = { type: 'out', category: 'cash_advance', date: '2026-05-31', sourceType: 'pay_adjustment' };
  expect(entries).toMatchObject([
    { ...posted, description: 'May advance — Ana Reyes (Rice)', amount: '70.00' },
    { ...posted, description: 'Bale — Ana Reyes', amount: '500.00' },
  ]);
  await shop.ask('DELETE', `/pay-period-adjustments/${first.body.id}`);
  expect((await shop.ask('GET', '/fund/entries')).body.entries).toHaveLength(2);
});

test('a list has only the requested days, the latest first', async () => {
  for (const effectiveDate of ['2026-05-01', '2026-05-31', '2026-06-01']) await add({ effectiveDate });
  const daysFor = async (query: string) =>
    (await shop.ask('GET', `/pay-period-adjustments?${query}`)).body.map((row: typeof PENALTY) => row.effectiveDate);
  expect(await daysFor('from=2026-05-01&to=2026-05-31&userId=2')).toEqual(['2026-05-31', '2026-05-01']);
  expect(await daysFor('from=May 1')).toHaveLength(3);
  expect(await daysFor('userId=7')).toEqual([]);
});

test.each([
  [{ userId: 'x' }, 'userId must be a number'],
  [{ userId: 3 }, 'User not found in this account'],
  [{ effectiveDate: '2026-5-1' }, 'effectiveDate must be YYYY-MM-DD'],
  [{ name: ' ' }, 'name is required'],
  [{ kind: 'gift' }, "kind must be 'deduction' or 'addition'"],
  [{ amount: 10_000_000.01 }, 'amount must be a non-negative number'],
])('an adjustment with %j is refused', async (form, error) => {
  expect(await add(form)).toEqual({ status: 400, body: { error } });
});

test('an edit changes only the fields that it sends', async () => {
  const { id } = (await add({ note: 'Late' })).body;
  const change = (form: object, path: unknown = id) => shop.ask('PUT', `/pay-period-adjustments/${path}`, form);
  expect((await change({ amount: '20 pesos', note: null })).body).toMatchObject({
    name: 'Penalty',
    amount: '20.00',
    note: null,
  });
  expect(await change({ effectiveDate: null })).toMatchObject({ status: 400 });
  expect(await change({}, 'x')).toEqual({ status: 400, body: { error: 'bad id' } });
  expect(await change({}, 99)).toEqual({ status: 404, body: { error: 'not found' } });
});
