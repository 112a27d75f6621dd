import { expect, test } from 'vitest';
import { formatLocalDate } from '../dates.ts';
import { isPartlyPaid } from './payroll.ts';
import { clocked, type Given, hours, paid, pay } from './people.fixtures.ts';

/** Random numbers that are the same in each run. */
function dice(seed: number) {
  let state = seed;
  return (sides: number) => {
    state = (state * 48271) % 2147483647;
    return state % sides;
  };
}

const HOURS = ['08:00-17:00', '22:00-06:00', '00:00-08:00', '14:00-22:00'];

/** Makes up a person with random pay terms and hours, who came and went at random times in the first half of June. */
function anybody(roll: (sides: number) => number): Given {
  const clocked = [];
  let time = Date.parse('2026-06-01T00:00+08:00') + roll(600) * 60_000;
  while (time < Date.parse('2026-06-15T00:00+08:00')) {
    const clockOut = time + (5 + roll(600)) * 60_000;
    clocked.push({
      day: formatLocalDate(new Date(time)),
      clockIn: time,
      clockOut,
      durationMinutes: null,
      branchId: roll(3) || null,
    });
    time = clockOut + (25 + roll(900)) * 60_000;
  }
  return {
    person: {
      payType: (['hourly', 'daily', 'monthly'] as const)[roll(3)]!,
      payRate: String(100 + roll(900)),
      isFlexibleHours: roll(6) === 0,
      flexStandardHoursPerDay: 8,
      flexStandardDaysPerMonth: 22,
    },
    weekly: roll(5) === 0 ? [] : [{ daysOfWeek: '1,2,3,4,5', ...hours(HOURS[roll(4)]!) }],
    clocked,
    approved: [{ day: `2026-06-1${roll(5)}`, type: 'overtime', hours: 1 + roll(3), multiplier: null }],
  };
}

const between = (from: string, to: string) => {
  const end = new Date(`2026-06-${to}T23:59:59+08:00`);
  return { start: new Date(`2026-06-${from}T00:00+08:00`), end, payDate: end, isRange: true };
};

test('later changes of rates, hours and time records never change kept pay, nor reports about a part of its period', () => {
  const roll = dice(7);
  for (let round = 0; round < 300; round++) {
    const before = anybody(roll);
    const { salary } = pay(before);
    const changed = { ...paid(before), ...anybody(roll) };
    expect(pay(changed).salary).toBe(salary);
    const parts = [between('01', '08'), between('09', '15')].map((period) => pay(changed, { period }).salary);
    expect(parts[0]! + parts[1]!).toBeCloseTo(salary, 1);
  }
});

test('a period that was paid on payday stays paid if the last day of work is entered on the same evening', () => {
  const payday = new Date('2026-06-15T18:00+08:00');
  const worked = clocked('1 08:00-17:00', '2 08:00-17:00');
  const person = { employmentStatus: 'terminated', terminatedAt: new Date('2026-06-12T00:00+08:00') } as const;
  const marked = { ...paid({ clocked: worked }, payday), person };
  const stillPaid = { paid: true, salary: 1200, periodEndBucket: '2026-06-15' };
  expect(pay(marked, { now: payday })).toMatchObject(stillPaid);

  const kept = paid({ clocked: worked, person }, undefined, payday);
  expect(pay({ ...kept, clocked: [...worked, ...clocked('3 08:00-17:00')] })).toMatchObject(stillPaid);
});

test('somebody who leaves after being paid in advance can get the rest before payday', () => {
  const marked = paid({ clocked: clocked('1 08:00-17:00') }, new Date('2026-06-01T18:00+08:00'));
  const [payment] = marked.payments!;
  const payments = [{ ...payment!, kept: { ...payment!.kept!, handedOut: 600 } }];
  const person = { employmentStatus: 'terminated', terminatedAt: new Date('2026-06-03T00:00+08:00') } as const;
  const left = { payments, clocked: clocked('1 08:00-17:00', '2 08:00-17:00', '3 08:00-17:00') };
  const now = new Date('2026-06-05T09:00+08:00');
  expect(isPartlyPaid(pay({ ...left, person }, { now }), now)).toBe(true);
  // The mark may be for the days up to the last one, if that day was entered before.
  const upToLastDay = payments.map((mark) => ({ ...mark, periodEndBucket: '2026-06-03' }));
  expect(isPartlyPaid(pay({ ...left, person, payments: upToLastDay }, { now }), now)).toBe(true);
  expect(isPartlyPaid(pay(left, { now }), now)).toBe(false);
});

test('a last period that was marked twice, also up to the last day, counts once in reports', () => {
  const worked = clocked('1 08:00-17:00', '2 08:00-17:00', '3 08:00-17:00');
  const left = { employmentStatus: 'terminated', terminatedAt: new Date('2026-06-03T00:00+08:00') } as const;
  const [whole] = paid({ clocked: worked }).payments!;
  const [again] = paid({ clocked: worked, person: left }).payments!;
  const payments = [whole!, { ...again!, periodEndBucket: '2026-06-03' }];
  // The rate has been raised since.
  const records = { clocked: worked, person: { ...left, payRate: '800' } };
  const end = new Date('2026-06-30T23:59:59+08:00');
  const period = { start: new Date('2026-05-16T00:00+08:00'), end, payDate: end, isRange: true };
  for (const marks of [payments.slice(0, 1), payments, payments.toReversed()]) {
    expect(pay({ ...records, payments: marks }, { period }).salary).toBe(1800);
  }
});
