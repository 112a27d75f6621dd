/*
 * Checks how much of the previous pay period is still owed to a person. Each case combines the
 * person's records, perhaps with a paid mark that keeps what was handed out, with the paid marks
 * of a whole staff. Those decide whether a missing mark means that somebody was forgotten or that
 * marks are not used. The last test carries the result on into the text that people read.
 */
import { expect, test } from 'vitest';
import { termsOf } from './keptPay.ts';
import { unpaidText } from './payrollTexts.ts';
import { clocked, type Given, kinsenas, paid, RULES, recordsOf } from './people.fixtures.ts';
import { computeUnpaidPay } from './unpaid.ts';

/**
 * The first day after the period of June 1–15, which is therefore the previous one.
 */
const NOW = new Date('2026-06-16T09:00+08:00');
/**
 * These two days earn 1200, the sum from which the expected amounts below follow.
 */
const worked = { clocked: clocked('1 08:00-17:00', '2 08:00-17:00') };
/**
 * Marks the worked days as paid. The changes are applied after paid() has run, so the mark keeps
 * the pay from before them, as if they were made later. Without an amount, handedOut is undefined,
 * which stands for an unknown payment.
 */
const marked = (handedOut?: number, changed: Given = {}): Given => {
  const records = { ...paid(worked), ...changed };
  const payments = records.payments!.map((payment) => ({ ...payment, kept: { ...payment.kept!, handedOut } }));
  return { ...records, payments };
};
const loan = {
  id: 1,
  name: 'Loan',
  kind: 'deduction',
  amountType: 'fixed',
  amount: '200',
  active: true,
} as const;
const allowance = { ...loan, name: 'Rice', kind: 'addition' } as const;
/**
 * This mark keeps only the terms and the amount, so a later allowance cannot be told from pay that
 * was owed: 1400 - 1200 leaves 200 unpaid.
 */
const older = { terms: termsOf(recordsOf(worked)), handedOut: 1200 };
const markedByOlder = marked(1200, { adjustments: [allowance] });
// Changing the payment in place affects no other case, because marked() makes new payment objects
// on each call.
markedByOlder.payments![0]!.kept = older;
/**
 * This paid period overlaps June 1–15 without matching it, and still keeps the person from being
 * reported as unpaid.
 */
const month = { ...marked().payments![0]!, periodStartBucket: '2026-05-16', periodEndBucket: '2026-06-10' };
const bonus = { id: 1, day: '2026-06-15', name: 'Bonus', kind: 'addition', amount: '50', note: null } as const;

/** A paid mark: the person, and the first and last day of the period in June. 0 is May 31. */
type Mark = [userId: number, from: number, to: number];
const june = (date: number) => (date > 0 ? `2026-06-${String(date).padStart(2, '0')}` : '2026-05-31');
const ana = 1;
const helper = 2;

// Undefined means that there is nothing to report. After 600 was handed out, 1200 - 600 = 600 is
// left, and a later loan does not lower it. A raise adds nothing to a period that was paid in
// full, but a bonus dated within it adds its 50. A person without a mark is owed 1200 only if the
// marks suggest that they were passed over.
test.each<[string, Given, Mark[], number | undefined]>([
  ['was paid before the last duty', marked(600), [[helper, 1, 15]], 600],
  ['got all', marked(1200), [[helper, 1, 15]], undefined],
  ['got more than they earned', marked(1300), [[helper, 1, 15]], undefined],
  ['has a raise since', marked(1200, { person: { payRate: '900' } }), [[helper, 1, 15]], undefined],
  ['has a bonus since', marked(1200, { periodAdjustments: [bonus] }), [[helper, 1, 15]], 50],
  ['has an allowance since', marked(1200, { adjustments: [allowance] }), [[helper, 1, 15]], undefined],
  ['was paid before the last duty, and has a loan since', marked(600, { adjustments: [loan] }), [[helper, 1, 15]], 600],
  ['has an allowance since, and a mark from an older version', markedByOlder, [[helper, 1, 15]], 200],
  ['was paid an unknown amount', marked(), [[helper, 1, 15]], undefined],
  ['was never marked', worked, [[helper, 1, 15]], 1200],
  [
    'is the only one with this pay schedule, and was forgotten',
    worked,
    [
      [ana, 0, 0],
      [helper, 8, 14],
    ],
    1200,
  ],
  [
    'is never marked, as only the helper is',
    worked,
    [
      [helper, 0, 0],
      [helper, 8, 14],
    ],
    undefined,
  ],
  ['was marked before, and then nobody was', worked, [[ana, 0, 0]], undefined],
  ['was never marked, as nobody was', worked, [[helper, 1, 30]], undefined],
  ['was paid by another schedule', { ...worked, payments: [month] }, [[helper, 1, 15]], undefined],
  ['joined after that period', { ...worked, person: { createdAt: NOW } }, [[helper, 1, 15]], undefined],
])('the unpaid rest of the previous period is right for a person who %s', (_, given, marks, amount) => {
  const marked = marks.map(([userId, from, to]) => ({ userId, from: june(from), to: june(to) }));
  const unpaid = computeUnpaidPay(recordsOf(given), kinsenas, RULES, NOW, marked);
  expect(unpaid?.amount).toBe(amount);
});

test('the text about unpaid hours says if a clock-out seems to be missing', () => {
  const person = { payType: 'hourly', payRate: '100' } as const;
  // The clock-out at 07:00 is on the next morning, two hours before NOW, so the record spans 23
  // hours and earns 2,300 at 100 an hour. The helper's mark is needed for the missing one to count
  // as unpaid.
  const unpaid = computeUnpaidPay(recordsOf({ person, clocked: clocked('15 08:00-07:00') }), kinsenas, RULES, NOW, [
    { userId: helper, from: june(1), to: june(15) },
  ]);
  expect(unpaidText({ unpaidBefore: unpaid })).toBe('₱2,300.00 unpaid from Jun 1–15: no clock-out?');
});
