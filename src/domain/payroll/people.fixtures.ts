/*
 * Lets tests describe a payroll in a few short texts and get real results for it. `clocked`,
 * `hours` and `weekly` turn the texts into records, `recordsOf` fills in whatever a test leaves
 * out, and `pay` runs the computation on the result. `paid` adds a payment to such records, which
 * can then go through `pay` again.
 */
import type { ClockedTime } from '../attendance/clockedTime.ts';
import type { WeeklyHours } from '../attendance/workingHours.ts';
import { instantOn } from '../dates.ts';
import { computePay } from './computePay.ts';
import { computeKeptPay, newKeptPay } from './keptPay.ts';
import { computePayPeriod } from './payPeriods.ts';
import type { PaidPerson, PayRecords, PayRules, WantedPeriod } from './payRecords.ts';
import type { PayrollItem } from './payroll.ts';

// The tests compute the pay for the first half of June 2026. It begins on a Monday, and is over at `NOW`.
const NOW = new Date('2026-06-20T12:00+08:00');
export const kinsenas = computePayPeriod('kinsenas', new Date('2026-06-15T09:00+08:00'));

/**
 * Paid by the day and without flexible hours, so a test of any other kind of pay must override
 * these fields through `person`.
 */
const ANA: PaidPerson = {
  id: 1,
  fullName: 'Ana Reyes',
  username: 'ana',
  branchId: 1,
  payType: 'daily',
  payRate: '600.00',
  paySchedule: 'kinsenas',
  employmentStatus: 'active',
  terminatedAt: null,
  createdAt: new Date('2025-01-01T00:00+08:00'),
  hireDate: null,
  scheduledClockIn: null,
  scheduledClockOut: null,
  afternoonClockIn: null,
  afternoonClockOut: null,
  isFlexibleHours: false,
  flexStandardHoursPerDay: null,
  flexStandardDaysPerMonth: null,
  flexMinHoursPerVisit: 0,
  flexRoundingMinutes: 60,
};
/**
 * With these rules, 20 late minutes lose the 5 of grace and count three times: 45 minutes are
 * deducted.
 */
export const RULES: PayRules = {
  lateMultiplier: 3,
  undertimeMultiplier: 3,
  overtimeMultiplier: 1.3,
  graceMinutes: 5,
  holidays: [],
};

/**
 * Makes time records. "1 08:00-17:00" is on June 1, "1 22:00-06:00" ends on June 2, and "1 08:00-" has no clock-out
 * yet.
 */
export const clocked = (...times: string[]): ClockedTime[] =>
  times.map((time) => {
    // The start needs exactly five characters, as in "08:00". A text that doesn't match throws
    // here.
    const [, date, from, until] = /^(\d+) (.{5})-(.*)$/.exec(time)!;
    const at = (time: string, later = 0) =>
      instantOn(`2026-06-${String(Number(date) + later).padStart(2, '0')}`, time).getTime();
    // Times with leading zeros compare correctly as text, so an end before the start means the
    // next day. That day isn't carried into July: a night shift must begin by June 29.
    const clockOut = until ? at(until, until < from! ? 1 : 0) : null;
    const day = `2026-06-${date!.padStart(2, '0')}`;
    return { day, clockIn: at(from!), clockOut, durationMinutes: null, branchId: null };
  });

export const hours = (morning: string, afternoon = '-') => {
  // A lone "-" splits into two empty texts, which become null. So `hours('-')` is a day without
  // any working hours.
  const [[morningClockIn, morningClockOut], [afternoonClockIn, afternoonClockOut]] = [morning, afternoon].map((part) =>
    part.split('-').map((time) => time || null),
  ) as [[string, string], [string, string]];
  return { morningClockIn, morningClockOut, afternoonClockIn, afternoonClockOut };
};
export const weekly = (daysOfWeek: string, ...parts: [string, string?]): WeeklyHours => ({
  daysOfWeek,
  ...hours(...parts),
});

export type Given = Partial<Omit<PayRecords, 'person'>> & { person?: Partial<PaidPerson> };

export function recordsOf({ person, ...records }: Given): PayRecords {
  // Lists that a test passes replace these empty ones, whereas `person` is merged field by field
  // with `ANA`.
  const none = {
    clocked: [],
    overrides: [],
    weekly: [],
    approved: [],
    adjustments: [],
    periodAdjustments: [],
    payments: [],
  };
  return { ...none, ...records, person: { ...ANA, ...person } };
}

export function pay(
  records: Given,
  { rules, period = kinsenas, now = NOW }: { rules?: Partial<PayRules>; period?: WantedPeriod; now?: Date } = {},
): PayrollItem {
  // Only for people who get pay in the period: `computePay` may return nothing, and the `!` hides
  // that from the types.
  return computePay(recordsOf(records), period, { ...RULES, ...rules }, now)!;
}

/** The records after the first half of June was marked as paid. */
export function paid(records: Given, now = NOW, paidAt = now): Given {
  const current = recordsOf(records);
  const atOnce = newKeptPay(current);
  const payment = { periodStartBucket: '2026-06-01', periodEndBucket: '2026-06-15', paidAt, kept: atOnce };
  // The computation receives the payment with the pay as kept at first, which also stays in place
  // if there is no newer result.
  const kept = computeKeptPay(current, payment, RULES, now) ?? atOnce;
  // Any payments in `records` are replaced. A test can change the other records afterwards, and
  // the kept pay stays as it was.
  return { ...records, payments: [{ ...payment, paid: true, paidByName: 'Rosa', kept }] };
}
