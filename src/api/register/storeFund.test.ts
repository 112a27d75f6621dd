/*
 * Runs the store fund's routes and autoPostFund against one test device. The steps share one fund,
 * so each expected balance builds on the entries before it.
 */
import { expect, test } from 'vitest';
import { startTestDevice } from '../testing.ts';
import { autoPostFund } from './storeFund.ts';

test('the balance is the sum of the entries that are not deleted', async () => {
  const { ask, write } = await startTestDevice();
  const post = (entry: object) => ask('POST', '/fund/entries', { type: 'in', category: 'other', amount: 1, ...entry });
  expect((await ask('GET', '/fund/balance')).body).toEqual({ balance: 0 });
  // Amounts may be numbers or texts. The sum must come out as 0.3, without the rounding error of
  // floating point.
  for (const amount of [0.1, '0.2']) await post({ amount, date: '2026-01-02', description: ' Top up ' });
  const posting = {
    type: 'out',
    category: 'pay_in',
    sourceType: 'register',
    sourceRef: 'one',
    description: 'x',
  } as const;
  // The second 250 has the same sourceRef and the 0 is not positive, so one entry is posted: 0.3 -
  // 250 = -249.7.
  for (const amount of [250, 250, 0]) await write((work) => autoPostFund(work, { ...posting, amount }));
  expect((await ask('GET', '/fund/balance')).body).toEqual({ balance: -249.7 });

  const { body } = await ask('GET', '/fund/entries?type=out');
  expect(body.entries).toMatchObject([{ amount: '250.00', category: 'pay_in' }]);
  expect((await ask('GET', '/fund/entries?to=2026-01-31')).body.entries).toMatchObject([
    { description: 'Top up', date: '2026-01-02' },
    { date: '2026-01-02' },
  ]);
  const [{ id }] = body.entries;
  expect((await ask('DELETE', `/fund/entries/${id}`)).body).toEqual({ ok: true });
  expect((await ask('DELETE', `/fund/entries/${id}`)).status).toBe(404);
  // The deleted entry still holds its sourceRef, so nothing is posted again and the balance stays
  // at 0.3.
  await write((work) => autoPostFund(work, { ...posting, amount: 250 }));
  expect((await ask('GET', '/fund/balance')).body).toEqual({ balance: 0.3 });

  // A retry is applied once.
  for (const _ of [1, 2]) await post({ syncId: 'top-up', amount: 5 });
  expect((await ask('GET', '/fund/balance')).body).toEqual({ balance: 5.3 });

  // Each case spoils one field of an otherwise valid entry.
  for (const [wrong, error] of [
    [{ type: 'IN' }, "type must be 'in' or 'out'"],
    [{ category: 'pay-in' }, 'invalid category'],
    [{ amount: -1 }, 'amount must be positive'],
  ] as const) {
    expect(await post(wrong)).toEqual({ status: 400, body: { error } });
  }
});
