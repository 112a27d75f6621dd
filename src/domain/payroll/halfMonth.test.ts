/*
 * Checks half-month pay against amounts worked out by hand, first in a table of people and then in
 * tests about pay that was already marked as paid. `pay` turns records into a payroll item, while
 * `paid` gives the same records a mark that keeps their terms and, once the work is over, the
 * outcome. The later tests change the rate, the hours or the pay schedule after the mark, so the
 * amount in the result tells whether the mark or the current records were used. Shared records are
 * spread into new objects, so one test doesn't alter the input of another.
 */
import { expect, test } from 'vitest';
import { parseInstant } from '../dates.ts';
import { computeKeptPay } from './keptPay.ts';
import { computePayPeriod } from './payPeriods.ts';
import type { PaidMark, PaidPerson, PayRules } from './payRecords.ts';
import type { PayrollItem } from './payroll.ts';
import { payslipOf } from './payslip.ts';
import { clocked, hours, paid, pay, RULES, recordsOf, weekly } from './people.fixtures.ts';

// The pay for the first half of June 2026, calculated by hand. The period has eleven days from Monday to Friday.

const WORKDAYS = [1, 2, 3, 4, 5, 8, 9, 10, 11, 12, 15];
/** Makes the same time records for each of these days. */
const each = (days: readonly number[], ...times: string[]) =>
  clocked(...days.flatMap((day) => times.map((time) => `${day} ${time}`)));
/**
 * The holiday goes by the branch of the time record, not by that of the person. Ana belongs to
 * branch 2, but her scans at branch 1 bring her 600 more on the 12th.
 */
const atBranch = (branchId: number, times: ReturnType<typeof clocked>) => times.map((time) => ({ ...time, branchId }));

const officeHours = { weekly: [weekly('1,2,3,4,5', '08:00-17:00')] };
/**
 * `resolveHoliday` compares the branch, so people who belong to branch 2 and have no scans
 * elsewhere get plain pay on the 12th. With `none`, the whole date must match, including the year.
 */
const rules: Partial<PayRules> = {
  holidays: [{ date: '2026-06-12', name: 'Town fiesta', branchId: 1, multiplier: '2', recurrence: 'none' }],
};
/**
 * Eleven days at 500 make 5500. The tests below raise the rate to 700, which would make 7700, so a
 * result shows at once which rate was used.
 */
const fe = { ...officeHours, person: { branchId: 2, payRate: '500' }, clocked: each(WORKDAYS, '08:00-17:00') };

/**
 * The first entry becomes the title of the test, and the last one is the expected salary. Ana gets
 * 6600 + 600 - 50 = 7150, and Ben loses one of 10.8625 days, 1012.66. A late start counts
 * differently with and without a schedule: Ivy gets six of eleven workdays, but Max gets the eight
 * calendar days from the 8th to the 15th out of fifteen. Gio's rate of 600 for eight hours gives
 * 75 an hour, and his two approved hours are taken out of his sixteen, not added to them.
 */
const people: [who: string, records: Parameters<typeof pay>[0], salary: number][] = [
  [
    'Ana, 600 a day, scans for lunch, was 20 minutes late once, and has moved from the branch with the fiesta',
    {
      ...officeHours,
      person: { branchId: 2 },
      clocked: atBranch(1, [
        ...clocked('1 08:20-12:00', '1 13:00-17:00'),
        ...each(WORKDAYS.slice(1), '08:00-12:00', '13:00-17:00'),
      ]),
    },
    // 15 minutes beyond the grace are deducted three times, from a day of nine hours.
    11 * 600 + 600 - (45 / 540) * 600,
  ],
  [
    'Ben, 11,000 per half-month, missed a day',
    {
      ...officeHours,
      person: { branchId: 2, payType: 'monthly', payRate: '11000' },
      clocked: each(WORKDAYS.slice(1), '08:00-17:00'),
    },
    9987.34, // A half-month has 5 × 4.345 / 2 days.
  ],
  [
    'Carla, 80 an hour, stayed two hours longer on the 3rd, and had one more approved on the 4th without a scan',
    {
      ...officeHours,
      person: { branchId: 2, payType: 'hourly', payRate: '80' },
      clocked: [
        ...each([1, 2], '08:00-12:00', '13:00-17:00'),
        ...clocked('3 08:00-12:00', '3 13:00-19:00'),
        ...each(WORKDAYS.slice(3), '08:00-12:00', '13:00-17:00'),
      ],
      approved: [
        { day: '2026-06-03', type: 'overtime', hours: 2, multiplier: null },
        { day: '2026-06-04', type: 'overtime', hours: 1, multiplier: null },
      ],
    },
    11 * 8 * 80 + 3 * 80 * 1.3,
  ],
  [
    'Dan, 800 a night from Sunday to Thursday, with a break after midnight; the night of May 31 was paid before',
    {
      person: { payRate: '800' },
      weekly: [weekly('0,1,2,3,4', '22:00-06:00')],
      clocked: clocked(
        '1 02:30-06:00',
        ...[1, 2, 3, 4, 7, 8, 9, 10, 11, 14, 15].flatMap((day) => [`${day} 22:00-02:00`, `${day + 1} 02:30-06:00`]),
      ).sort((one, other) => one.clockIn - other.clockIn),
    },
    11 * 800,
  ],
  [
    'Ella left on the 10th, and gets her 13th month on the 15th',
    {
      ...officeHours,
      person: { branchId: 2, employmentStatus: 'terminated', terminatedAt: new Date('2026-06-10T08:00+08:00') },
      clocked: each(WORKDAYS.slice(0, 8), '08:00-17:00'),
      periodAdjustments: [
        { id: 1, day: '2026-06-15', name: '13th Month Pay 2026', kind: 'addition', amount: '1200.00', note: null },
      ],
    },
    8 * 600 + 1200,
  ],
  [
    'Fe was paid 500 a day, and got a raise and other hours later',
    { ...paid(fe), person: { branchId: 2, payRate: '700' }, weekly: [weekly('1,2,3', '06:00-15:00')] },
    11 * 500,
  ],
  [
    'Gio comes when he likes for 75 an hour; two of the eight on the 2nd are approved as overtime',
    {
      person: { payRate: '600', isFlexibleHours: true, flexStandardHoursPerDay: 8 },
      clocked: clocked('1 08:10-17:20', '2 10:00-18:00'),
      approved: [{ day: '2026-06-02', type: 'overtime', hours: 2, multiplier: null }],
    },
    14 * 75 + 2 * 75 * 1.3,
  ],
  [
    'Hana, 600 a day, has overtime approved for the whole of her Sunday off',
    {
      ...officeHours,
      clocked: clocked('7 08:00-17:00'),
      approved: [{ day: '2026-06-07', type: 'overtime', hours: 9, multiplier: 1.5 }],
    },
    600 * 1.5,
  ],
  [
    'Ivy, 11,000 per half-month, was added in May and hired for the 10th, but came from the 8th on',
    {
      ...officeHours,
      person: { branchId: 2, payType: 'monthly', payRate: '11000', hireDate: '2026-06-10' },
      clocked: each(WORKDAYS.slice(5), '08:00-17:00'),
    },
    6000, // Six of eleven days.
  ],
  [
    'Jun, 600 a day, was on paid leave for two days before he came; his hire date has the wrong year',
    {
      ...officeHours,
      person: { branchId: 2, hireDate: '2027-01-05' },
      overrides: ['2026-06-01', '2026-06-02'].map((day) => ({ day, isLeave: true, leaveKind: 'paid', ...hours('-') })),
      clocked: each(WORKDAYS.slice(2), '08:00-17:00'),
    },
    11 * 600,
  ],
  [
    'Kay was added in May but begins on the 17th, with an allowance of 500 per half-month',
    {
      ...officeHours,
      person: { payType: 'monthly', payRate: '11000', hireDate: '2026-06-17' },
      adjustments: [{ id: 1, name: 'Rice', kind: 'addition', amountType: 'fixed', amount: '500', active: true }],
    },
    0,
  ],
  [
    'Leo, 600 a day, begins on the 17th too, and was marked as paid with the others',
    paid({
      person: { hireDate: '2026-06-17' },
      adjustments: [{ id: 1, name: 'Rice', kind: 'addition', amountType: 'fixed', amount: '500', active: true }],
    }),
    0,
  ],
  [
    'Max, 11,000 per half-month, began on the 8th; he has no schedule, only hours for one day',
    {
      person: { branchId: 2, payType: 'monthly', payRate: '11000', hireDate: '2026-06-08' },
      overrides: [{ day: '2026-06-09', isLeave: false, leaveKind: null, ...hours('08:00-17:00') }],
      clocked: each(WORKDAYS.slice(5), '08:00-17:00'),
    },
    (11000 * 8) / 15,
  ],
  [
    'Lia left in May with a loan of 200, and was paid her 13th month on the 15th',
    paid({
      person: { employmentStatus: 'terminated', terminatedAt: new Date('2026-05-20T08:00+08:00') },
      adjustments: [{ id: 1, name: 'Loan', kind: 'deduction', amountType: 'fixed', amount: '200', active: true }],
      periodAdjustments: [
        { id: 1, day: '2026-06-15', name: '13th Month Pay 2026', kind: 'addition', amount: '1200.00', note: null },
      ],
    }),
    1200,
  ],
];

test.each(people)('the salary is as worked out by hand: %s', (_, records, salary) => {
  // Two digits allow a difference of less than 0.005. Max needs that, because his formula gives
  // 5866.666… and not whole cents.
  expect(pay(records, { rules }).salary).toBeCloseTo(salary, 2);
});

/**
 * The new person replaces the old one, but `payments` stays, and with it the mark that has kept
 * the rate of 500.
 */
const raised = { ...paid(fe), person: { branchId: 2, payRate: '700' } };
/**
 * Makes a report on freely chosen days. `isRange` sets it apart from a pay period, so the kept pay
 * is taken day by day. The end is the last second of the day, so that the last day still belongs
 * to the report.
 */
const salaryOf = (from: string, to: string, records: Parameters<typeof pay>[0] = raised) => {
  const end = new Date(`${to}T23:59:59+08:00`);
  return pay(records, { period: { start: new Date(`${from}T00:00+08:00`), end, payDate: end, isRange: true } }).salary;
};

test('a report about other days than a pay period uses what was paid for them, even after a raise', () => {
  // `earnedWithPaidDays` computes the days at the current rate and then adds the difference to
  // what was paid: 7700 + (5500 - 7700) = 5500. The days from the 16th on have no time records and
  // add nothing.
  expect(salaryOf('2026-06-01', '2026-06-30')).toBe(5500);
  // From the 12th on: two days.
  expect(salaryOf('2026-06-12', '2026-06-30')).toBe(1000);
  // The mark is cut to the days of the report. Only the 15th is left, with its share of 5500 / 11
  // = 500.
  expect(salaryOf('2026-06-15', '2026-06-30')).toBe(500);
  // Without the mark, the new rate applies to the same eleven days. This shows that the amounts
  // above come from the mark.
  expect(pay({ ...raised, payments: [] }).salary).toBe(7700);
});

test('a report about the days before somebody began has no allowance for them', () => {
  const rice = { id: 1, name: 'Rice', kind: 'addition', amountType: 'fixed', amount: '500', active: true } as const;
  // There are no time records, so whatever appears in the salary comes from the allowance.
  const kay = { ...officeHours, person: { hireDate: '2026-06-10' }, adjustments: [rice] };
  // `hasStandingAdjustments` compares the first day of work with the end of the report. A report
  // up to the 9th ends too early, while one up to the 10th has the whole 500, although it includes
  // just one day of employment.
  expect([salaryOf('2026-06-01', '2026-06-09', kay), salaryOf('2026-06-01', '2026-06-10', kay)]).toEqual([0, 500]);
});

test('paid leave that begins later does not change what was paid', () => {
  // Spreading `raised.person` keeps the rate of 700, so a day of leave is worth 700 and can be
  // told from a paid day at 500.
  const onLeave = { ...raised, person: { ...raised.person, employmentStatus: 'paid_leave' } as const };
  // The Friday before, May 29, is a day of paid leave at the new rate.
  expect(salaryOf('2026-05-29', '2026-06-15', onLeave)).toBe(700 + 5500);
});

test('after a change of the pay schedule, each day is in the pay only once', () => {
  const ben = { ...officeHours, person: { payType: 'monthly', payRate: '11000' } as const };
  // The 16th and the 17th lie after the half-month that is marked as paid, so the mark has no
  // amount for them.
  const since = paid({ ...ben, clocked: each([...WORKDAYS, 16, 17], '08:00-17:00') });
  // The two schedules cut the paid days in different ways: the month contains the whole
  // half-month, and the week only a part of it.
  const payslips = (['monthly_last', 'weekly_5'] as const).map((schedule) => {
    const item = pay(since, { period: computePayPeriod(schedule, new Date('2026-06-10')) });
    const { grossPay, totalDeductions } = payslipOf(item);
    // The payslip splits the pay into gross pay and deductions. The correction for days that were
    // paid before must be in there too, or the payslip would not add up to the salary.
    expect(grossPay - totalDeductions).toBeCloseTo(item.salary, 2);
    return item.salary;
  });
  // The month pays the half-month that was already paid, and two more days at 11,000 / 10.8625 each. The week from the
  // 6th to the 12th has five of the eleven paid days.
  expect(payslips).toEqual([13025.32, 5000]);
});

test('a raise on the evening of payday does not change the pay of that day', () => {
  // The mark is made at 18:00 on payday, and the raise comes after it. The terms in the mark hold
  // the rate of 500, and `withKeptTerms` puts them over those of the current person.
  const onPayday = paid(fe, new Date('2026-06-15T18:00+08:00'));
  expect(pay({ ...onPayday, person: { branchId: 2, payRate: '700' } }).salary).toBe(5500);
});

test('pay is kept even if the pay schedule has changed since the mark', () => {
  const [payment] = paid(fe, new Date('2026-06-15T18:00+08:00')).payments!;
  // By the new schedule, the period around June 1 would end on June 5. The mark runs to the 15th,
  // so `computeKeptPay` would store a null outcome if it used this schedule instead of the one in
  // the mark.
  const paidWeekly = recordsOf({ ...fe, person: { ...fe.person, paySchedule: 'weekly_5' } });
  // The payslip counts only if the mark has kept nothing. An outcome that is missing and one that
  // is null both give undefined here, so neither can pass for 5500.
  const keptGross = (mark: PaidMark, payslip?: PayrollItem) =>
    computeKeptPay(paidWeekly, mark, RULES, new Date('2026-06-16T12:00+08:00'), payslip)?.outcome?.earned.grossSalary;
  expect(keptGross(payment!)).toBe(5500);
  // A mark from an older version has no terms, but its payslip may be locked.
  expect(keptGross({ ...payment!, kept: null }, pay(fe))).toBe(5500);
});

test('pay is kept once the last night of the period has ended', () => {
  // June 15 is a Monday, so the last shift of the period ends at 06:00 on the 16th, after the
  // period's last date.
  const night = { person: { payRate: '800' }, weekly: [weekly('1', '22:00-06:00')] };
  // The first argument is the moment at which the pay would be stored, and the others are the time
  // records.
  const keptAt = (time: string, ...times: string[]) =>
    !!paid({ ...night, clocked: clocked(...times) }, parseInstant(time)).payments?.[0]?.kept?.outcome;
  expect(keptAt('2026-06-16T05:00', '15 22:00-02:00')).toBe(false);
  // The shift is over by now, but the clock-out is missing, so the hours are not final yet.
  expect(keptAt('2026-06-16T07:00', '15 22:00-')).toBe(false);
  expect(keptAt('2026-06-16T07:00', '15 22:00-06:10')).toBe(true);
});

/**
 * The test below also compares with this very object to choose its time, so a copy with the same
 * fields would not do.
 */
const left = { employmentStatus: 'terminated', terminatedAt: new Date('2026-06-15T08:00+08:00') } as const;
// What counts is whether the wrong clock-out lies before the moment of payment. A scan at 07:00 on
// the 16th is later than a payment at 16:00 on the 15th, so the correction to nine hours applies.
// After a payment at 07:30, the 23 hours stay.
test.each<[string, Partial<PaidPerson>, string, string, number]>([
  ['forgot to clock out after being paid, and scanned the next morning', {}, '15 08:00-07:00', '15T16:00', 9],
  ['left that day without clocking out, after a short break', left, '15 08:00-12:00, 15 12:03-', '15T16:00', 9],
  ['was paid for the whole night, as the screen said', {}, '15 08:00-07:00', '16T07:30', 23],
])(
  'a forgotten clock-out can be corrected until its hours are paid: a person who %s',
  (_, given, time, paidAt, hours) => {
    const person = { payType: 'hourly', payRate: '100', ...given } as const;
    // Somebody who has left is looked at ten minutes after midnight, the others at 08:00, after
    // the scan at 07:00.
    const now = new Date(left === given ? '2026-06-16T00:10+08:00' : '2026-06-16T08:00+08:00');
    const forgotten = paid({ person, clocked: clocked(...time.split(', ')) }, now, parseInstant(`2026-06-${paidAt}`));
    // The correction replaces the time records but not the mark. `hours` is the number from the
    // table here, not the imported function.
    expect(pay({ ...forgotten, clocked: clocked('15 08:00-17:00') }).salary).toBe(hours * 100);
  },
);
