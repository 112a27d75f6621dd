import type { WeeklyHours } from '../attendance/workingHours.ts';
import { earliest, latest } from '../dates.ts';
import { sum, withoutNoise } from '../numbers.ts';
import { type Days, datesInRange } from '../period.ts';
import { isWorkOver } from './clockedDays.ts';
import { deductedForTime, type EarnedPay, earnedOn, earnedWith, grossWithExtras } from './earnedPay.ts';
import { computePayPeriod } from './payPeriods.ts';
import {
  employedDuring,
  isPaid,
  type PaidPerson,
  type Payment,
  type PayRecords,
  type PayRules,
  type WorkedPeriod,
} from './payRecords.ts';
import { isPaidByHour, type PayrollItem } from './payroll.ts';
import { forgottenClockOuts, workedDuring } from './workedTime.ts';

/** What somebody was paid for a period, whatever becomes of their rate, their hours or their time records. */
export interface KeptPay {
  terms: PayTerms;
  /** What is added to and taken from each pay, as it was at the tick. Older marks lack it: there those of today count. */
  adjustments?: PayRecords['adjustments'];
  /** What the screen said when it was marked as paid: whoever is at work on payday earns more after it. */
  handedOut?: number;
  /**
   * Known once the period is over and no clock-out is missing: on payday people are still at work. Null where there was no work to pay, as for a 13th
   * month after somebody has left.
   */
  outcome?: {
    earned: EarnedPay;
    /** What each of its days has of it, for reports of other days than those of the pay period. */
    days: Readonly<Record<string, number>>;
  } | null;
}

/** Whether what a device has sent tells a payroll what was paid. */
export function isKeptPay(value: unknown): value is KeptPay {
  const { terms, adjustments = [], handedOut, outcome } = Object(value);
  const { person, weekly } = Object(terms);
  if (handedOut !== undefined && !Number.isFinite(handedOut)) return false;
  if (!(person instanceof Object) || !Array.isArray(weekly)) return false;
  if (!weekly.every((hours) => typeof Object(hours).daysOfWeek === 'string')) return false;
  if (!Array.isArray(adjustments) || !adjustments.every(isAdjustment)) return false;
  if (!outcome) return true;
  const { earned, days } = outcome;
  const amounts = Array.isArray(earned?.holidayBreakdown) ? [netOf(earned), ...Object.values(Object(days))] : [];
  return amounts.length > 0 && amounts.every(Number.isFinite);
}

function isAdjustment(value: unknown): boolean {
  const { name, amount } = Object(value);
  return typeof name === 'string' && Number.isFinite(Number(amount));
}

/** On what somebody was paid, as it was on payday: a raise of that evening counts from the next period on. */
interface PayTerms {
  person: Pick<PaidPerson, (typeof TERMS)[number]>;
  weekly: readonly WeeklyHours[];
}

const TERMS = [
  'payType',
  'payRate',
  'scheduledClockIn',
  'scheduledClockOut',
  'afternoonClockIn',
  'afternoonClockOut',
  'isFlexibleHours',
  'flexStandardHoursPerDay',
  'flexStandardDaysPerMonth',
  'flexMinHoursPerVisit',
  'flexRoundingMinutes',
] as const;

export function termsOf({ person, weekly }: PayRecords): PayTerms {
  const terms = Object.fromEntries(TERMS.map((field) => [field, person[field]])) as PayTerms['person'];
  const hours = weekly.map(
    ({ daysOfWeek, morningClockIn, morningClockOut, afternoonClockIn, afternoonClockOut }): WeeklyHours => ({
      daysOfWeek,
      morningClockIn,
      morningClockOut,
      afternoonClockIn,
      afternoonClockOut,
    }),
  );
  return { person: terms, weekly: hours };
}

const standingAdjustmentsOf = ({ adjustments }: PayRecords): PayRecords['adjustments'] =>
  adjustments.map(({ id, name, kind, amountType, amount, active }) => ({ id, name, kind, amountType, amount, active }));

/** So that no later change reaches it. */
export const keptAtTick = (records: PayRecords): KeptPay => ({
  terms: termsOf(records),
  adjustments: standingAdjustmentsOf(records),
});

export function onPaidTerms(records: PayRecords, kept: KeptPay | null | undefined): PayRecords {
  if (!kept) return records;
  const { terms, adjustments = records.adjustments } = kept;
  return { ...records, adjustments, weekly: terms.weekly, person: { ...records.person, ...terms.person } };
}

/**
 * Nothing as long as the person is at work, or has a forgotten clock-out that is still to be put right. Where no terms were
 * noted on payday, a locked payslip tells what was paid.
 */
export function keptPay(
  current: PayRecords,
  paid: Pick<Payment, 'periodStartBucket' | 'periodEndBucket' | 'paidAt' | 'kept'>,
  rules: PayRules,
  now: Date,
  payslip?: PayrollItem,
): KeptPay | undefined {
  const locked = paid.kept ? undefined : payslip;
  const records = locked ? atRateOf(locked, current) : onPaidTerms(current, paid.kept);
  const { person } = records;
  const wanted = computePayPeriod(person.paySchedule, new Date(`${paid.periodStartBucket}T00:00`));
  const period = employedDuring(person, wanted);
  const isTheirs = period?.from === paid.periodStartBucket && period.to === paid.periodEndBucket;
  const noted = { ...paid.kept, ...keptAtTick(records) };
  if (!isTheirs || !isPaid(person)) return { ...noted, outcome: null };
  if (!isWorkOver(records, period, now)) return undefined;
  const worked = workedDuring(records, period, rules, now);
  const forgotten = paid.kept && isPaidByHour(person) ? forgottenClockOuts(worked, current, now) : [];
  // What the screen said at the tick was handed out, forgotten or not.
  if (forgotten.some(({ clockOut }) => clockOut! > Number(paid.paidAt))) return undefined;
  const earned = locked ? earnedOn(locked) : earnedWith(worked, records, person.payType!, period, rules);
  const days = datesInRange(period.from, period.to);
  const brought = days.map((day) => Math.max(0, broughtBy(records, { ...period, from: day, to: day }, rules, now)));
  // A monthly rate is paid whole, whatever its days would bring one by one.
  const [total, ofDays] = [Math.max(0, netOf(earned)), sum(brought, (amount) => amount)];
  const shareOf = (amount: number) => (ofDays > 0 ? (total * amount) / ofDays : total / days.length);
  const ofEachDay = Object.fromEntries(days.map((day, at) => [day, withoutNoise(shareOf(brought[at]!))]));
  return { ...noted, outcome: { earned, days: ofEachDay } };
}

const atRateOf = ({ payType, payRate }: PayrollItem, records: PayRecords): PayRecords => ({
  ...records,
  person: { ...records.person, payType, payRate: String(payRate) },
});

interface PaidDays extends Days {
  amount: number;
}

/** The days of a period that were paid within others, and what was paid for them. */
export function paidWithin({ payments }: PayRecords, period: WorkedPeriod): PaidDays[] {
  return payments.flatMap(({ kept, periodStartBucket, periodEndBucket }) => {
    const [from, to] = [latest(periodStartBucket, period.from), earliest(periodEndBucket, period.to)];
    const days = kept?.outcome?.days;
    return days && from <= to ? { from, to, amount: sum(datesInRange(from, to), (day) => days[day] ?? 0) } : [];
  });
}

/** How much more was paid for days than they would bring now. */
export function paidDifference(
  records: PayRecords,
  period: WorkedPeriod,
  paid: readonly PaidDays[],
  rules: PayRules,
  now: Date,
): number {
  return sum(paid, ({ from, to, amount }) =>
    withoutNoise(amount - broughtBy(records, { ...period, from, to }, rules, now)),
  );
}

const broughtBy = (records: PayRecords, days: WorkedPeriod, rules: PayRules, now: Date) =>
  netOf(earnedDuring(records, { ...days, isRange: true }, rules, now));

const netOf = (earned: EarnedPay) => grossWithExtras(earned) - deductedForTime(earned);

const earnedDuring = (records: PayRecords, period: WorkedPeriod, rules: PayRules, now: Date) =>
  earnedWith(workedDuring(records, period, rules, now), records, records.person.payType!, period, rules);
