/*
 * Tests that what was paid for a period stays as it was, whatever happens to the records
 * afterwards. Most cases follow one path: `paid` or `computeKeptPay` makes a mark, the test
 * changes the mark or the records around it, and `pay` computes the salary again. The first test
 * does this with made-up people, and the others with small cases in which marks overlap, a last
 * day of work moves, or a mark lacks terms or rules. Unless a test sets a rate, a day is worth
 * 600, so the expected amounts can be read as numbers of days.
 */
import { expect, test } from 'vitest';
import { formatLocalDate } from '../dates.ts';
import { computeKeptPay, type KeptPay, newKeptPay } from './keptPay.ts';
import { computePayPeriod } from './payPeriods.ts';
import { isRestDue } from './payroll.ts';
import { paidAmountText } from './payrollTexts.ts';
import { clocked, type Given, hours, kinsenas, paid, pay, RULES, recordsOf, weekly } from './people.fixtures.ts';

/** Random numbers that are the same in each run. */
function dice(seed: number) {
  // The seed must not be 0 or a multiple of 2147483647, because the state would then stay 0 and
  // all rolls with it.
  let state = seed;
  return (sides: number) => {
    // The product stays far below 2 ** 53, so no digits are lost. The seed 7 gives 337897 first,
    // and `roll(600)` makes 97 of it.
    state = (state * 48271) % 2147483647;
    return state % sides;
  };
}

const HOURS = ['08:00-17:00', '22:00-06:00', '00:00-08:00', '14:00-22:00'];

/** Makes up a person with random pay terms and hours, who came and went at random times in the first half of June. */
function anybody(roll: (sides: number) => number): Given {
  // Hides the imported `clocked` within this function.
  const clocked = [];
  // The first visit begins at 09:59 at the latest. With the seed 7, the first person comes at
  // 01:37.
  let time = Date.parse('2026-06-01T00:00+08:00') + roll(600) * 60_000;
  while (time < Date.parse('2026-06-15T00:00+08:00')) {
    // A visit takes from 5 to 604 minutes. It may run past midnight, and the last one may even end
    // on the morning of the 15th.
    const clockOut = time + (5 + roll(600)) * 60_000;
    // The visit belongs to the day of its clock-in. A roll of 0 leaves it without a branch.
    clocked.push({
      day: formatLocalDate(new Date(time)),
      clockIn: time,
      clockOut,
      durationMinutes: null,
      branchId: roll(3) || null,
    });
    // The next visit begins at least 25 minutes later, so the records are in order and don't
    // overlap.
    time = clockOut + (25 + roll(900)) * 60_000;
  }
  // The fields roll in the order in which they are written. Moving one, or adding a roll, changes
  // the people of all later rounds.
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

/**
 * Both days need two digits, as in '08', because they become part of an ISO date.
 */
const between = (from: string, to: string) => {
  const end = new Date(`2026-06-${to}T23:59:59+08:00`);
  return { start: new Date(`2026-06-${from}T00:00+08:00`), end, payDate: end, isRange: true };
};

test('later changes of rates, hours and time records never change kept pay, nor reports about a part of its period', () => {
  const roll = dice(7);
  for (let round = 0; round < 300; round++) {
    const before = anybody(roll);
    const { salary } = pay(before);
    // The second person brings a new rate, new hours, time records and overtime, but no
    // `payments`. So the mark of the first person is all that is left of them.
    const changed = { ...paid(before), ...anybody(roll) };
    expect(pay(changed).salary).toBe(salary);
    // The two reports cover each day of the period once. Their salaries are rounded separately, so
    // the sum may differ slightly from the whole.
    const parts = [between('01', '08'), between('09', '15')].map((period) => pay(changed, { period }).salary);
    expect(parts[0]! + parts[1]!).toBeCloseTo(salary, 1);
  }
});

test('a period that was paid on payday stays paid if the last day of work is entered on the same evening', () => {
  const payday = new Date('2026-06-15T18:00+08:00');
  const worked = clocked('1 08:00-17:00', '2 08:00-17:00');
  const person = { employmentStatus: 'terminated', terminatedAt: new Date('2026-06-12T00:00+08:00') } as const;
  // The mark is made while the person is still employed, and the last day is entered afterwards.
  // The period now ends on the 12th for them, but the mark still runs to the 15th and must be
  // found.
  const marked = { ...paid({ clocked: worked }, payday), person };
  const stillPaid = { paid: true, salary: 1200, periodEndBucket: '2026-06-15' };
  expect(pay(marked, { now: payday })).toMatchObject(stillPaid);

  // Here the last day was known before the mark. The 3rd is added later and would bring 1800, but
  // the kept outcome stays at two days.
  const kept = paid({ clocked: worked, person }, undefined, payday);
  expect(pay({ ...kept, clocked: [...worked, ...clocked('3 08:00-17:00')] })).toMatchObject(stillPaid);
});

test('somebody who leaves after being paid in advance can get the rest before payday', () => {
  const marked = paid({ clocked: clocked('1 08:00-17:00') }, new Date('2026-06-01T18:00+08:00'));
  const [payment] = marked.payments!;
  // 600 was handed out for the one day worked so far. Three days make 1800, so 1200 is still due.
  const payments = [{ ...payment!, kept: { ...payment!.kept!, handedOut: 600 } }];
  const person = { employmentStatus: 'terminated', terminatedAt: new Date('2026-06-03T00:00+08:00') } as const;
  const left = { payments, clocked: clocked('1 08:00-17:00', '2 08:00-17:00', '3 08:00-17:00') };
  const now = new Date('2026-06-05T09:00+08:00');
  expect(isRestDue(pay({ ...left, person }, { now }), now)).toBe(true);
  // The mark may be for the days up to the last one, if that day was entered before.
  const upToLastDay = payments.map((mark) => ({ ...mark, periodEndBucket: '2026-06-03' }));
  expect(isRestDue(pay({ ...left, person, payments: upToLastDay }, { now }), now)).toBe(true);
  // Without a last day, the same records have to wait for payday.
  expect(isRestDue(pay(left, { now }), now)).toBe(false);
});

test('a last period that was marked twice, also up to the last day, counts once in reports', () => {
  const worked = clocked('1 08:00-17:00', '2 08:00-17:00', '3 08:00-17:00');
  const left = { employmentStatus: 'terminated', terminatedAt: new Date('2026-06-03T00:00+08:00') } as const;
  const [whole] = paid({ clocked: worked }).payments!;
  const [again] = paid({ clocked: worked, person: left }).payments!;
  // The second mark covers days that the first one includes. `onEachDayOnce` puts the longer mark
  // first, continues on the 16th, and so drops the one that ends on the 3rd.
  const payments = [whole!, { ...again!, periodEndBucket: '2026-06-03' }];
  // The rate has been raised since.
  const records = { clocked: worked, person: { ...left, payRate: '800' } };
  const end = new Date('2026-06-30T23:59:59+08:00');
  const period = { start: new Date('2026-05-16T00:00+08:00'), end, payDate: end, isRange: true };
  // The result must not depend on the order in which the marks are stored. At the new rate, three
  // days would be 2400.
  for (const marks of [payments.slice(0, 1), payments, payments.toReversed()]) {
    expect(pay({ ...records, payments: marks }, { period }).salary).toBe(1800);
  }
});

/**
 * Takes a single digit, because the date is put together with a 0 before it.
 */
const leftOn = (date: number) => ({
  employmentStatus: 'terminated' as const,
  terminatedAt: new Date(`2026-06-0${date}T08:00+08:00`),
});

// The number is the last day as it was when the money was handed out, and the person is what the
// records say afterwards. From the 2nd to the 3rd, a day of 600 is still open. From the 3rd to the
// 2nd, nothing is taken back.
test.each<[string, number, Given['person'], object]>([
  ['is corrected to a later day', 2, leftOn(3), { paid: false, salary: 1800, handedOut: 1200 }],
  ['is corrected to an earlier day', 3, leftOn(2), { paid: true, salary: 1800, handedOut: 1800 }],
  ['is removed', 2, {}, { paid: false, salary: 1800, handedOut: 1200 }],
])('what was handed out up to the last day of work still counts if that day %s', (_, date, person, expected) => {
  const worked = clocked('1 08:00-17:00', '2 08:00-17:00', '3 08:00-17:00');
  const before = { clocked: worked, person: leftOn(date) };
  const [whole] = paid(before).payments!;
  const kept = { ...whole!.kept!, handedOut: pay(before).salary };
  const upToLastDay = { ...whole!, periodEndBucket: `2026-06-0${date}`, kept };
  expect(pay({ clocked: worked, person, payments: [upToLastDay] })).toMatchObject(expected);
  // The last day may also change before the pay is kept.
  const open = { ...upToLastDay, kept: { ...kept, outcome: undefined } };
  // `computeKeptPay` ends the period on the last day or at the end of the mark, whichever comes
  // first. That is the 2nd in each of the three cases, which makes 1200.
  const records = recordsOf({ clocked: worked, person, payments: [open] });
  const stored = computeKeptPay(records, open, RULES, new Date('2026-06-16T09:00+08:00'));
  expect(stored?.outcome?.earned.grossSalary).toBe(1200);
});

// They came on ten days. By the current rules, going home at noon costs one day: 10862.50 - 2 ×
// 1000 = 8862.50, and 10 × 600 - 600 = 5400. By the old ones it is 10862.50 - 2.5 × 500 = 9612.50,
// and 6000 - 900 = 5100.
test.each<[Given['person'], old: number, now: number]>([
  // In the older version, a day was worth ₱500, and going home at noon cost a day and a half.
  [{ payType: 'monthly', payRate: '10862.50' }, 9612.5, 8862.5],
  [{ payType: 'daily', payRate: '600' }, 5100, 5400],
])('what an older version marked as paid stays, although the rules have changed since: %j', (person, old, now) => {
  // They missed the 1st, and went home at noon on the 2nd.
  const came = ['2 08:00-12:00', ...[3, 4, 5, 8, 9, 10, 11, 12, 15].map((day) => `${day} 08:00-17:00`)];
  const records = { person, weekly: [weekly('1,2,3,4,5', '08:00-17:00')], clocked: clocked(...came) };
  const [mark] = paid(records).payments!;
  const salaryWith = (kept: KeptPay | null) => pay({ ...records, payments: [{ ...mark!, kept }] }).salary;
  const kept = newKeptPay(recordsOf(records));
  expect(salaryWith(kept)).toBe(now);

  // Terms without `rules` make `withKeptTerms` choose the old rules.
  const { rules: _, ...terms } = kept.terms;
  const ofOldVersion = { ...kept, terms };
  const afterwards = new Date('2026-06-16T09:00+08:00');
  // `termsOf` leaves `rules` out again for such records, so storing the outcome doesn't move the
  // mark to the current rules.
  const stored = computeKeptPay(recordsOf(records), { ...mark!, kept: ofOldVersion }, RULES, afterwards)!;
  expect([null, ofOldVersion, stored].map(salaryWith)).toEqual([old, old, old]);
});

test('somebody with a monthly rate who stays after all gets the rest of the whole rate', () => {
  const worked = clocked(...Array.from({ length: 15 }, (_, at) => `${at + 1} 08:00-17:00`));
  const rate = { payType: 'monthly', payRate: '15000' } as const;
  const [mark] = paid({ clocked: worked, person: { ...rate, ...leftOn(5) } }).payments!;
  // Five of fifteen days make 5000. The mark ends on the last day that was entered then.
  const payments = [{ ...mark!, periodEndBucket: '2026-06-05', kept: { ...mark!.kept!, handedOut: 5000 } }];
  // `earnedWithPaidDays` passes over a mark of the same period for a monthly rate. Otherwise the
  // days would be paid one by one instead of the whole rate.
  expect(pay({ clocked: worked, person: rate, payments })).toMatchObject({ salary: 15000, handedOut: 5000 });

  // Once the whole period is marked as paid too, reports on more days have what was paid for it.
  const records = recordsOf({ clocked: worked, person: rate, payments });
  const whole = { ...mark!, kept: newKeptPay(records) };
  const kept = computeKeptPay(records, whole, RULES, new Date('2026-06-16T09:00+08:00'))!;
  const marked = { ...records, payments: [...payments, { ...whole, kept }] };
  const sinceMay = { ...kinsenas, start: new Date('2026-05-31T00:00+08:00'), isRange: true };
  expect(pay(marked, { period: sinceMay })).toMatchObject({ salary: 15000, handedOut: undefined });
});

test('a removed mark does not hide the mark of the whole period', () => {
  const records = { ...paid({ clocked: clocked('1 08:00-17:00') }), person: leftOn(3) };
  // The removed mark comes first and ends exactly on the last day of work, so a search that
  // stopped there would find the period unpaid.
  const removed = { ...records.payments![0]!, periodEndBucket: '2026-06-03', paid: false, paidAt: null, kept: null };
  expect(pay({ ...records, payments: [removed, ...records.payments!] }).paid).toBe(true);
});

test('a half-month that was paid before a new pay schedule is not paid again with its month', () => {
  const half = paid({ clocked: clocked('1 08:00-17:00', '2 08:00-17:00', '16 08:00-17:00') });
  const [first] = half.payments!;
  const payments = [{ ...first!, kept: { ...first!.kept!, handedOut: 1200 } }];
  // With the new schedule came a raise.
  const monthly = { ...half, payments, person: { paySchedule: 'monthly_last', payRate: '700' } } as const;
  const now = new Date('2026-07-01T12:00+08:00');
  const period = computePayPeriod('monthly_last', new Date('2026-06-20'));
  const june = pay(monthly, { period, now });
  // The first two days bring the 1200 that was paid for them, and the 16th brings 700 at the new
  // rate.
  expect(june).toMatchObject({ paid: false, salary: 1900, handedOut: 1200 });
  expect(paidAmountText(june)).toBe('paid ₱1,200.00');

  // Once the month is marked as paid, its pay stays.
  const kept = { ...newKeptPay(recordsOf(monthly)), handedOut: june.salary };
  const mark = { ...first!, periodEndBucket: '2026-06-30', paidAt: now, kept };
  // The new mark is among the payments but has no outcome yet, so it doesn't count as pay for its
  // own days. The half-month does.
  const stored = computeKeptPay(recordsOf({ ...monthly, payments: [...payments, mark] }), mark, RULES, now)!;
  const marked = { ...monthly, payments: [...payments, { ...mark, kept: stored }] };
  expect(pay(marked, { period, now })).toMatchObject({ paid: true, salary: 1900, handedOut: 1900 });
  // Both marks begin on June 1. The one for the month is longer and already includes the 1200,
  // which must not be added again.
  const since = { ...period, start: new Date('2026-05-31T00:00+08:00'), isRange: true };
  expect(pay(marked, { period: since, now }).salary).toBe(1900);
});
