import { expect, test } from 'vitest';
import { parseInstant } from '../dates.ts';
import type { PaySchedule } from '../store/staff.ts';
import { computePayPeriod } from './payPeriods.ts';
import type { PaidPerson, PayRules } from './payRecords.ts';
import { payslipOf } from './payslip.ts';
import { clocked, hours, kinsenas, paid, pay, weekly } from './people.fixtures.ts';

test('lateness and undertime are deducted, and a missed afternoon is half a day', () => {
  const ben = pay({
    person: { payRate: '640' },
    weekly: [weekly('1,2,3,4', '08:00-12:00', '13:00-17:00'), weekly('5', '22:00-06:00')],
    clocked: clocked(
      // 20 minutes late, 15 beyond the grace: 45 deducted. The record of one minute at noon is ignored.
      '1 08:20-12:00',
      '1 12:00-12:01',
      '1 13:00-17:00',
      // Gone 65 minutes early, 60 beyond the grace: 180 deducted.
      '2 08:00-12:00',
      '2 13:00-15:55',
      // Only the morning: half a day.
      '3 07:50-12:00',
      '4 08:00-12:00',
      '4 13:00-17:00',
      // Four minutes late are forgiven, and he leaves an hour early: 55 × 3 = 165 deducted.
      '5 22:04-05:00',
    ),
  });
  expect(ben).toMatchObject({
    periodStartBucket: '2026-06-01',
    periodEndBucket: '2026-06-15',
    daysInPeriod: 5,
    halfDayCount: 1,
    lateMinutesInPeriod: 24,
    lateDeductionMinutes: 45,
    undertimeMinutesInPeriod: 125,
    undertimeDeductionMinutes: 345,
    // The 8th to the 12th, and the 15th.
    absentInPeriod: 6,
    absentDeductionAmount: 0,
    // Four days and a half. An hour is 640 / 8 = 80.
    grossSalary: 2880,
    lateDeductionAmount: 60,
    undertimeDeductionAmount: 460,
    salary: 2360,
  });
  expect(ben.dailyBreakdown.map(({ date, status }) => `${Number(date.slice(8))} ${status}`).join()).toBe(
    '1 present,1 present,2 present,2 present,3 present,4 present,4 present,5 present,6 day_off,7 day_off,8 absent,9 absent,10 absent,11 absent,12 absent,13 day_off,14 day_off,15 absent',
  );
  expect(ben.dailyBreakdown.at(-11)).toMatchObject({
    scheduledIn: '22:00',
    scheduledOut: '06:00',
    lateMinutes: 4,
    undertimeMinutes: 60,
  });
});

const WHOLE_DAY = ['08:00-17:00'] as const;
const IN_PARTS = ['08:00-12:00', '13:00-17:00'] as const;

test.each<[string, Partial<PaidPerson>, readonly [string, string?], string[], number]>([
  ['goes home at noon', {}, WHOLE_DAY, ['5 08:00-12:00'], 0],
  ['comes late and goes early', {}, WHOLE_DAY, ['5 10:00-15:00'], 0],
  ['goes home at noon on a day longer than usual', {}, ['08:00-20:00'], ['5 08:00-12:00'], 0],
  ['has a monthly rate', { payType: 'monthly', payRate: '11000' }, WHOLE_DAY, ['5 08:00-12:00'], 0],
  ['is paid by the hour', { payType: 'hourly', payRate: '80' }, WHOLE_DAY, ['5 08:00-12:00'], 0],
  [
    'is paid by the hour, and leaves soon after lunch',
    { payType: 'hourly', payRate: '80' },
    IN_PARTS,
    ['5 08:00-12:00', '5 13:00-13:30'],
    320,
  ],
])('going home early costs at most what that day brings: a person who %s', (_, person, friday, times, brought) => {
  const hired = { person, weekly: [weekly('1,2,3,4', ...WHOLE_DAY), weekly('5', ...friday)] };
  const before = ['1', '2', '3', '4'].map((day) => `${day} 08:00-17:00`);
  const [came, stayedAway] = [[...before, ...times], before].map((each) =>
    pay({ ...hired, clocked: clocked(...each) }),
  );
  expect(came!.salary - stayedAway!.salary).toBeCloseTo(brought, 2);
});

// With one workday a week, half a month has 2.1725 workdays, so a day is worth 1000.
const MONTHLY = { payType: 'monthly', payRate: '2172.5' } as const;
const HOLIDAY = { date: '2026-06-05', name: 'Fiesta', branchId: null, multiplier: '2', recurrence: 'none' } as const;

test.each<[string, Partial<PaidPerson>, readonly [string, string?], string, Partial<PayRules>, number]>([
  ['is paid by the day', {}, WHOLE_DAY, '10:00-11:00', {}, 600],
  ['is paid by the day, with a lunch break', {}, IN_PARTS, '10:00-11:00', {}, 600],
  ['works all day', {}, IN_PARTS, '08:00-17:00', {}, 600],
  ['has a monthly rate', MONTHLY, IN_PARTS, '10:00-11:00', {}, 1000],
  ['is paid by the hour', { payType: 'hourly', payRate: '80' }, IN_PARTS, '10:00-11:00', {}, 80],
  // The holiday adds half a day's pay, as it does for others who come for an hour.
  ['comes on a holiday', {}, IN_PARTS, '10:00-11:00', { holidays: [HOLIDAY] }, 900],
])('helping on a day of paid leave costs nothing of its pay: a person who %s', (...given) => {
  const [, person, friday, came, rules, brought] = given;
  const leave = { day: '2026-06-05', isLeave: true, leaveKind: 'paid', ...hours('-') };
  const records = { person, weekly: [weekly('5', ...friday)], overrides: [leave] };
  const helped = pay({ ...records, clocked: clocked(`5 ${came}`) }, { rules });
  const absent = pay({ ...records, overrides: [{ ...leave, leaveKind: 'unpaid' }] }, { rules });
  expect(helped.salary - absent.salary).toBeCloseTo(brought, 2);
  const none = { halfDayCount: 0, lateMinutesInPeriod: 0, undertimeMinutesInPeriod: 0, paidLeaveCount: 0 };
  expect(helped).toMatchObject(none);
  expect(helped.dailyBreakdown[4]).toMatchObject({ status: 'present', halfDay: false });
});

test('every paid day is listed, even before the person was added or after today', () => {
  const fe = pay(
    {
      person: { createdAt: new Date('2026-06-04T09:00+08:00'), hireDate: '2026-06-04' },
      weekly: [weekly('1,2,3,4,5', '08:00-17:00')],
      clocked: clocked('2 08:00-17:00', '4 08:00-17:00', '8 08:00-17:00'),
    },
    { now: new Date('2026-06-05T18:00+08:00') },
  );
  expect(fe).toMatchObject({ daysInPeriod: 3, absentInPeriod: 0, grossSalary: 1800 });
  expect(fe.dailyBreakdown.map(({ date, status }) => `${Number(date.slice(8))} ${status}`)).toEqual([
    '2 present',
    '4 present',
    '5 in_progress',
    '8 present',
  ]);
});

test('a break of 15 minutes is worked time, unless it lies between two parts of the day', () => {
  const parts = ['08:00-12:00', '13:00-17:00'] as const;
  const lunch = clocked('1 08:00-12:45', '1 13:00-17:00');
  const whole = { halfDayCount: 0, undertimeMinutesInPeriod: 0, salary: 600 };
  expect(pay({ weekly: [weekly('1', ...parts)], clocked: lunch })).toMatchObject({ ...whole, hoursInPeriod: 8.75 });
  const ofDay = { day: '2026-06-01', isLeave: false, leaveKind: null, ...hours('08:00-17:00') };
  expect(pay({ overrides: [ofDay], clocked: lunch })).toMatchObject({ ...whole, hoursInPeriod: 9 });
});

test('deducted minutes add up without rounding noise', () => {
  const records = { weekly: [weekly('1,2', '08:00-12:00')], clocked: clocked('1 08:01-12:00', '2 08:02-12:00') };
  const rules = { lateMultiplier: 1.1, graceMinutes: 0 };
  expect(pay(records, { rules }).lateDeductionMinutes).toBe(3.3);
});

test('absences and unpaid leave reduce a monthly rate, and paid leave does not', () => {
  const leave = (date: number, leaveKind: string, times = hours('-')) => ({
    day: `2026-06-${String(date).padStart(2, '0')}`,
    isLeave: true,
    leaveKind,
    ...times,
  });
  const records = {
    person: { payType: 'monthly', payRate: '22000', scheduledClockIn: '08:00', scheduledClockOut: '17:00' } as const,
    // Paid leave on the 1st, unpaid on the 2nd. On the 3rd she came after all. The 4th is paid leave with hours of its
    // own.
    overrides: [leave(1, 'paid'), leave(2, 'unpaid'), leave(3, 'paid'), leave(4, 'paid', hours('08:00-10:00'))],
    clocked: clocked('3 08:00-17:00', '5 08:00-17:00', '6 08:00-17:00'),
  };
  // She missed the 2nd, and nine days from the 7th to the 15th. Her usual hours include weekends.
  const whole = { paidLeaveCount: 2, unpaidLeaveCount: 1, absentInPeriod: 9, absentDeductionAmount: 20000 };
  expect(pay(records)).toMatchObject({ ...whole, grossSalary: 2000, salary: 2000 });
  // If the period is only a range of days, five days are paid: three worked and two of paid leave.
  expect(pay(records, { period: { ...kinsenas, isRange: true } })).toMatchObject({ ...whole, grossSalary: 10000 });
  expect(pay({ ...records, person: { ...records.person, employmentStatus: 'paid_leave' } })).toMatchObject({
    paidLeaveCount: 11,
    absentInPeriod: 0,
    grossSalary: 20000,
  });
});

test.each<[PaySchedule, number]>([
  ['daily', 1],
  ['weekly_5', 5],
  ['monthly_10_20_last', 21.725 / 3],
  ['kinsenas', 21.725 / 2],
  ['monthly_25', 21.725],
])('with the pay schedule %s, a monthly rate pays %f workdays', (paySchedule, workdays) => {
  const records = {
    person: { payType: 'monthly', payRate: '9000', paySchedule } as const,
    weekly: [weekly('1,2,3,4,5', '08:00-17:00')],
    // One whole day, on a holiday, and a half one.
    clocked: clocked('10 08:00-17:00', '11 08:00-12:00'),
    approved: [{ day: '2026-06-10', type: 'overtime', hours: 9, multiplier: 1 }] as const,
  };
  const rules = {
    undertimeMultiplier: 0,
    holidays: [{ date: '2026-06-10', name: 'Fiesta', branchId: null, multiplier: '2', recurrence: 'none' }],
  } as const;
  const item = pay(records, { rules, period: computePayPeriod(paySchedule, parseInstant('2026-06-10T12:00')) });
  const missed = item.absentInPeriod + 0.5 * item.halfDayCount;
  expect(item.holidayPay).toBeCloseTo(9000 / workdays, 2);
  expect(item.otPay).toBeCloseTo((2 * 9000) / workdays, 2);
  expect(item.grossSalary).toBeCloseTo(9000 - (missed * 9000) / workdays, 2);
});

test('with flexible hours, a monthly rate is the pay for a month, however often it is paid', () => {
  const person = { payType: 'monthly', payRate: '17600', isFlexibleHours: true, paySchedule: 'kinsenas' } as const;
  const standard = { flexStandardHoursPerDay: 8, flexStandardDaysPerMonth: 22 };
  expect(pay({ person: { ...person, ...standard }, clocked: clocked('1 08:00-16:00') }).salary).toBe(800);
});

test('flexible hours are paid by full hours, without absences and holiday pay', () => {
  const person = {
    payType: 'daily',
    isFlexibleHours: true,
    flexStandardHoursPerDay: 8,
    flexMinHoursPerVisit: 4,
    scheduledClockIn: '08:00',
    scheduledClockOut: '17:00',
  } as const;
  const times = clocked('1 08:10-17:20', '2 10:00-12:00');
  const rules = {
    holidays: [{ date: '2026-06-01', name: 'Fiesta', branchId: null, multiplier: '2', recurrence: 'none' }],
  } as const;
  // The first visit pays 8 hours, from 09:00 to 17:00. The second pays the minimum of 4. An hour is 600 / 8 = 75.
  // Holidays and absences don't matter.
  expect(pay({ person, clocked: times }, { rules })).toMatchObject({
    hoursInPeriod: 11.17,
    flexCreditedHoursInPeriod: 12,
    lateMinutesInPeriod: 0,
    halfDayCount: 0,
    absentInPeriod: 0,
    holidayPay: 0,
    grossSalary: 900,
    salary: 900,
  });
  expect(pay({ person: { ...person, flexRoundingMinutes: 30 }, clocked: times })).toMatchObject({
    flexCreditedHoursInPeriod: 12.5,
  });
});

test('percentage adjustments apply to the gross pay including overtime, offset hours and holiday pay', () => {
  const loan = {
    id: 1,
    name: 'Loan',
    kind: 'deduction',
    amountType: 'fixed',
    amount: '500.0000',
    active: true,
  } as const;
  const once = { id: 7, day: '2026-06-15', name: 'Bale', kind: 'deduction', amount: '250.00', note: null } as const;
  const records: Parameters<typeof pay>[0] = {
    person: { scheduledClockIn: '08:00', scheduledClockOut: '16:00' },
    clocked: clocked('11 08:00-16:00', '12 08:00-18:00'),
    approved: [
      { day: '2026-06-11', type: 'offset', hours: 1, multiplier: null },
      ...[0.6, 0.7, 0.7].map((hours) => ({ day: '2026-06-12', type: 'overtime' as const, hours, multiplier: null })),
    ],
    adjustments: [
      { ...loan, id: 2, name: 'Tax', amountType: 'percentage', amount: '10' },
      loan,
      { ...loan, active: false },
      { ...loan, id: 3, name: 'Rice', kind: 'addition', amount: '100' },
    ],
    periodAdjustments: [once, { ...once, day: '2026-06-16' }],
  };
  const rules: Partial<PayRules> = {
    holidays: [
      { date: '2026-01-11', name: 'Market day', branchId: null, multiplier: '1.5', recurrence: 'monthly' },
      { date: '2026-06-12', name: 'Town fiesta', branchId: 1, multiplier: '1.3', recurrence: 'none' },
      { date: '2020-06-12', name: 'Independence Day', branchId: null, multiplier: '2.000', recurrence: 'yearly' },
      { date: '2026-06-12', name: 'Elsewhere', branchId: 2, multiplier: '3', recurrence: 'none' },
    ],
  };
  const ella = pay(records, { rules });
  expect(ella).toMatchObject({
    grossSalary: 1200,
    holidayBreakdown: [
      { date: '2026-06-11', name: 'Market day', multiplier: 1.5, amount: 300 },
      { date: '2026-06-12', name: 'Independence Day', multiplier: 2, amount: 600 },
    ],
    // 2 hours × 75 × 1.3 × 2, and one hour × 75.
    otPay: 390,
    offsetPay: 75,
    // A tenth of 1200 + 900 + 390 + 75.
    adjustments: [{ name: 'Tax', computedAmount: 256.5 }, { name: 'Loan', computedAmount: 500 }, { name: 'Rice' }],
    adjustmentAdditionsTotal: 100,
    adjustmentDeductionsTotal: 756.5,
    periodAdjustments: [{ effectiveDate: '2026-06-15', amount: 250 }],
    salary: 1658.5,
  });
  expect(ella.dailyBreakdown.filter(({ otHours }) => otHours)).toMatchObject([{ date: '2026-06-12', otHours: 2 }]);
  const poor = pay({ ...records, adjustments: [{ ...loan, amount: '9000' }] }, { rules });
  expect(poor).toMatchObject({ salary: 0, grossSalary: 1200, adjustmentDeductionsTotal: 9000 });
});

test('people are paid only for the days on which they were employed', () => {
  const person = { scheduledClockIn: '08:00', scheduledClockOut: '17:00' };
  const left = { ...person, employmentStatus: 'terminated' } as const;
  const daysOf = (person: Partial<PaidPerson>, now?: Date) => {
    const found = pay({ person }, { now });
    return found && [found.periodEndBucket, found.payDateBucket, found.absentInPeriod, found.dailyBreakdown.length];
  };
  expect(daysOf({ ...left, terminatedAt: new Date('2026-06-10T08:00+08:00') })).toEqual([
    '2026-06-10',
    '2026-06-15',
    10,
    10,
  ]);
  expect(daysOf({ ...left, terminatedAt: new Date('2026-05-31T08:00+08:00') })).toBeUndefined();
  expect(daysOf(left)).toBeUndefined();
  expect(daysOf({ ...person, createdAt: new Date('2026-06-14T23:00+08:00') })).toEqual([
    '2026-06-15',
    '2026-06-15',
    2,
    2,
  ]);
  expect(daysOf({ ...person, createdAt: new Date('2026-06-16T00:00+08:00') })).toBeUndefined();
  // Today is not an absence yet.
  expect(daysOf(person, new Date('2026-06-03T09:00+08:00'))).toEqual(['2026-06-15', '2026-06-15', 2, 3]);
  expect(daysOf(person, new Date('2026-05-03T09:00+08:00'))).toEqual(['2026-06-15', '2026-06-15', 0, 0]);
  expect(daysOf({ payRate: '0' })).toBeUndefined();
  // The person was employed on eight of eleven workdays, and missed the first two. A half-month has 10.8625 workdays.
  const monthly = {
    ...left,
    payType: 'monthly',
    payRate: '11000',
    terminatedAt: new Date('2026-06-10T08:00+08:00'),
  } as const;
  const times = clocked(...[3, 4, 5, 8, 9, 10].map((day) => `${day} 08:00-17:00`));
  const last = pay({ person: monthly, weekly: [weekly('1,2,3,4,5', '08:00-17:00')], clocked: times });
  expect(last).toMatchObject({ salary: 5974.68, absentDeductionAmount: 2025.32 });
  expect(payslipOf(last)).toMatchObject({ grossPay: 8000, totalDeductions: 2025.32 });
});

const GUARD = { scheduledClockIn: '07:00', scheduledClockOut: '07:00' };
const GUARD_IN_PARTS = {
  scheduledClockIn: '07:00',
  scheduledClockOut: '19:00',
  afternoonClockIn: '19:00',
  afternoonClockOut: '07:00',
};
const NIGHT = { scheduledClockIn: '19:00', scheduledClockOut: '07:00' };
const TWO_PARTS = {
  scheduledClockIn: '08:00',
  scheduledClockOut: '12:00',
  afternoonClockIn: '13:00',
  afternoonClockOut: '17:00',
};

test.each<[string, Partial<PaidPerson>, string, string, number]>([
  ['left in the evening', {}, '10 08:00-', '20T12:00', 16],
  ['left days before the last day that was entered', {}, '3 08:00-', '20T12:00', 16],
  ['is still there on the last day', {}, '10 08:00-', '10T17:00', 9],
  [
    'gave notice for later, and went home',
    { terminatedAt: new Date('2026-06-30T08:00+08:00') },
    '10 08:00-',
    '12T12:00',
    16,
  ],
  ['left after a night', {}, '10 22:00-', '20T12:00', 12],
  ['had a duty of 24 hours', GUARD, '10 07:00-', '20T12:00', 24],
  ['had a duty of 24 hours on the last day of the period', GUARD, '15 07:00-', '20T12:00', 24],
  ['is in the night of a 24-hour duty', GUARD, '10 07:00-', '11T03:00', 20],
  ['began a night of twelve hours early', NIGHT, '10 18:30-', '20T12:00', 12.5],
  ['scanned once for morning and afternoon', TWO_PARTS, '10 08:00-', '20T12:00', 16],
  ['is at work', { employmentStatus: 'active' }, '10 08:00-', '11T08:00', 24],
])('a person who %s and never clocked out is paid until they must have gone', (_, given, time, now, hoursInPeriod) => {
  const person = {
    employmentStatus: 'terminated',
    payType: 'hourly',
    payRate: '100',
    ...given,
    terminatedAt: given.terminatedAt ?? new Date('2026-06-15T08:00+08:00'),
  } as const;
  // The special hours of another day must not decide when somebody left.
  const overrides = [{ day: '2026-06-05', isLeave: false, leaveKind: null, ...hours('08:00-10:00') }];
  const item = pay({ person, clocked: clocked(time), overrides }, { now: parseInstant(`2026-06-${now}`) });
  expect(item).toMatchObject({ hoursInPeriod, salary: hoursInPeriod * 100, undertimeMinutesInPeriod: 0 });
});

test.each<[string, Partial<PaidPerson>, string, number]>([
  ['scanned the next morning', {}, '3 13:00-07:00', 1],
  ['has not scanned since', {}, '3 13:00-', 1],
  [
    'no longer works here and never clocked out',
    { employmentStatus: 'terminated', terminatedAt: new Date('2026-06-15') },
    '3 13:00-',
    1,
  ],
  ['has flexible hours', { payType: 'daily', isFlexibleHours: true, flexStandardHoursPerDay: 8 }, '3 13:00-07:00', 1],
  ['is paid by the day', { payType: 'daily' }, '3 13:00-07:00', 0],
  ['stayed until after midnight', {}, '3 08:00-00:45', 0],
  ['waited for the next guard', GUARD, '3 07:25-07:20', 0],
  ['has a 24-hour duty in two parts', GUARD_IN_PARTS, '3 07:05-07:00', 0],
  ['worked a night of twelve hours', NIGHT, '3 18:30-07:10', 0],
])(
  'a clock-out seems forgotten if the time record is too long, until that record is paid: a person who %s',
  (_, given, time, missing) => {
    const person = { payType: 'hourly', payRate: '80', ...given } as const;
    const records = { person, clocked: clocked(time) };
    expect(pay(records)).toMatchObject({ forgottenClockOuts: missing });
    const isOver = records.clocked[0]!.clockOut !== null || given.employmentStatus === 'terminated';
    expect(pay(paid(records))).toMatchObject({ forgottenClockOuts: isOver ? 0 : missing });
  },
);

test.each([
  ['comes early', ['3 06:50-12:00', '3 13:00-07:00']],
  ['is back from a break before the duty ends', ['3 07:00-05:30', '4 06:00-07:10']],
])('a guard on a 24-hour duty who %s is paid for exactly one day', (_, times) => {
  const person = { ...GUARD, payType: 'daily', payRate: '1000' } as const;
  expect(pay({ person, clocked: clocked(...times) })).toMatchObject({ salary: 1000 });
});

test('from payday on, the payroll says how much of the deductions the pay could not cover', () => {
  const advance = { id: 1, day: '2026-06-05', name: 'Bale', kind: 'deduction', amount: '3000', note: null } as const;
  const given = { clocked: clocked('1 08:00-17:00', '2 08:00-17:00'), periodAdjustments: [advance] };
  const notDeducted = (records: Parameters<typeof pay>[0], now?: string) =>
    pay(records, { now: now ? parseInstant(`2026-06-${now}`) : undefined }).notDeducted;
  expect([notDeducted(given, '14T12:00'), notDeducted(given, '15T08:00')]).toEqual([0, 1800]);
  const loan = { ...advance, amountType: 'fixed', active: true } as const;
  expect([
    notDeducted({ ...given, periodAdjustments: [], adjustments: [loan] }),
    notDeducted({ adjustments: [loan] }),
  ]).toEqual([1800, 0]);
  expect(payslipOf(pay(given)).notDeducted).toBe('Deductions were higher than the pay: ₱1,800.00 not deducted.');
  // Somebody who misses a month with more workdays than usual loses more than their rate, but owes nothing for it.
  const away = { payType: 'monthly', payRate: '11000', paySchedule: 'monthly_last' } as const;
  const absent = {
    person: { ...away, employmentStatus: 'unpaid_leave' },
    weekly: [weekly('1', '08:00-17:00')],
  } as const;
  const june = computePayPeriod('monthly_last', new Date('2026-06-15T00:00+08:00'));
  const item = pay(
    { ...absent, periodAdjustments: [advance] },
    { period: june, now: new Date('2026-07-02T00:00+08:00') },
  );
  expect(item).toMatchObject({ salary: 0, notDeducted: 3000 });
});
