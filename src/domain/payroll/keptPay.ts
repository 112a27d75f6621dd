import type { WeeklyHours } from '../attendance/workingHours.ts';
import { addDays, earliest, formatLocalDate, instantOn, latest } from '../dates.ts';
import { roundToHundredths, sum, withoutRoundingNoise } from '../numbers.ts';
import { type Days, datesInRange } from '../period.ts';
import { isWorkOver } from './clockedDays.ts';
import { computeEarnedPay, type EarnedPay, earnedPayOf, grossWithExtras, timeDeductions } from './earnedPay.ts';
import { computePayPeriod, periodEnd } from './payPeriods.ts';
import {
  daysOf,
  employedDuring,
  hasPayRate,
  type PaidMark,
  type PaidPerson,
  type PayRecords,
  type PayRules,
  type WorkedPeriod,
} from './payRecords.ts';
import { isPaidByHour, type PayrollItem } from './payroll.ts';
import { forgottenClockOuts, type WorkedTime, workedDuring } from './workedTime.ts';

/**
 * What somebody was paid for a period, stored with its paid mark. Later changes of rates, hours or time records don't
 * affect it.
 */
export interface KeptPay {
  terms: PayTerms;
  /**
   * The standing adjustments at the time of the mark. With an `outcome`, the list is empty if they don't apply to the
   * period (`hasStandingAdjustments`). Marks from older versions lack the list. Then the current adjustments apply.
   */
  adjustments?: PayRecords['adjustments'];
  /**
   * The amount on the screen when the period was marked as paid. People who are at work on payday earn more after that.
   */
  handedOut?: number;
  /**
   * What was earned. It is stored once the period is over and no clock-out is missing, because on payday people are
   * still at work. Null if there was no work to pay, as for a 13th month's pay after somebody has left, or if the
   * marked days are not one of the person's pay periods.
   */
  outcome?: {
    earned: EarnedPay;
    /** The part of the pay for each day. Reports need it if their days differ from the pay period. */
    days: Readonly<Record<string, number>>;
  } | null;
}

/** Whether a value that a device has sent is a valid `KeptPay`. */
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

/**
 * The rate, the pay schedule and the hours on which somebody was paid, as they were at the time of the mark. A raise on
 * the evening of payday applies from the next period.
 */
interface PayTerms {
  person: Pick<PaidPerson, (typeof TERMS)[number]>;
  weekly: readonly WeeklyHours[];
  /** Absent in marks from older versions, which had other rules (`hasOldRules` in `PayRecords`). */
  rules?: 2;
}

const TERMS = [
  'payType',
  'payRate',
  'paySchedule',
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

export function termsOf({ person, weekly, hasOldRules }: PayRecords): PayTerms {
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
  return { person: terms, weekly: hours, ...(!hasOldRules && { rules: 2 }) };
}

const standingAdjustmentsOf = ({ adjustments }: PayRecords): PayRecords['adjustments'] =>
  adjustments.map(({ id, name, kind, amountType, amount, active }) => ({ id, name, kind, amountType, amount, active }));

/** What is stored at once when a period is marked as paid, so that later changes don't affect it. */
export const newKeptPay = (records: PayRecords): KeptPay => ({
  terms: termsOf(records),
  adjustments: standingAdjustmentsOf(records),
});

/**
 * The records with what a paid mark has kept. Without a mark, `kept` is undefined. It is null if the mark comes from an
 * old version that kept nothing.
 */
export function withKeptTerms(records: PayRecords, kept: KeptPay | null | undefined): PayRecords {
  if (kept === undefined) return records;
  if (kept === null) return { ...records, hasOldRules: true };
  const { terms, adjustments = records.adjustments } = kept;
  const person = { ...records.person, ...terms.person };
  return { ...records, adjustments, weekly: terms.weekly, person, hasOldRules: terms.rules === undefined };
}

/**
 * Computes what is stored about a paid period once its pay is final. Returns undefined while the person may still be at
 * work in that period, or has a forgotten clock-out that can still be corrected. If the mark has no terms, because an
 * older version made it, a locked payslip says what was paid.
 */
export function computeKeptPay(
  current: PayRecords,
  paid: Pick<PaidMark, 'periodStartBucket' | 'periodEndBucket' | 'paidAt' | 'kept'>,
  rules: PayRules,
  now: Date,
  payslip?: PayrollItem,
): KeptPay | undefined {
  const locked = paid.kept ? undefined : payslip;
  const records = locked ? withTermsOf(locked, current) : withKeptTerms(current, paid.kept);
  const { person } = records;
  const wanted = computePayPeriod(person.paySchedule, instantOn(paid.periodStartBucket));
  const employed = employedDuring(person, wanted);
  // The person's last day may have been entered, corrected or removed after the mark.
  const period = employed && { ...employed, to: earliest(employed.to, paid.periodEndBucket) };
  const isTheirs = period?.from === paid.periodStartBucket && paid.periodEndBucket <= daysOf(wanted).to;
  const noted = { ...paid.kept, ...newKeptPay(records) };
  if (!isTheirs || !hasPayRate(person)) return { ...noted, outcome: null };
  if (!isWorkOver(records, period, now)) return undefined;
  const worked = workedDuring(records, period, rules, now);
  const forgotten = paid.kept && isPaidByHour(person) ? forgottenClockOuts(worked, current, now) : [];
  // Time that ended before the mark was usually in the amount on the screen, and so it was paid, even if a clock-out
  // was forgotten.
  if (forgotten.some(({ clockOut }) => clockOut! > Number(paid.paidAt))) return undefined;
  const earned = locked ? earnedPayOf(locked) : earnedWithPaidDays(worked, records, period, rules, now);
  const days = datesInRange(period.from, period.to);
  const brought = days.map((day) => {
    const ofDay = { ...period, from: day, to: day, isRange: true };
    const workedThen = workedDuring(records, ofDay, rules, now);
    return Math.max(0, netOf(earnedWithPaidDays(workedThen, records, ofDay, rules, now)));
  });
  // If the days are computed one by one, they may add up to another sum than a monthly rate. So each day gets its share
  // of the total.
  const [total, ofDays] = [Math.max(0, netOf(earned)), sum(brought, (amount) => amount)];
  const shareOf = (amount: number) => (ofDays > 0 ? (total * amount) / ofDays : total / days.length);
  const ofEachDay = Object.fromEntries(days.map((day, at) => [day, withoutRoundingNoise(shareOf(brought[at]!))]));
  const adjustments = hasStandingAdjustments(worked, period) ? noted.adjustments : [];
  return { ...noted, adjustments, outcome: { earned, days: ofEachDay } };
}

/**
 * Whether standing adjustments, such as an allowance, apply to a period. They don't if the person begins after it or
 * left before it.
 */
export const hasStandingAdjustments = ({ part }: WorkedTime, { expectedFrom, to }: WorkedPeriod): boolean =>
  expectedFrom <= to && part?.workdays !== 0;

const withTermsOf = ({ payType, payRate, paySchedule }: PayrollItem, records: PayRecords): PayRecords => ({
  ...records,
  person: { ...records.person, payType, payRate: String(payRate), paySchedule },
});

/**
 * Computes what somebody earned in a period. Days with kept pay from other pay periods bring what was paid for them.
 */
export function earnedWithPaidDays(
  worked: WorkedTime,
  records: PayRecords,
  period: WorkedPeriod,
  rules: PayRules,
  now: Date,
): EarnedPay {
  const payType = records.person.payType!;
  const last = formatLocalDate(period.payDate);
  // If only somebody's last day was corrected, a monthly rate is computed again for the whole period.
  const isSamePeriod = ({ kept, periodStartBucket: from }: PaidMark) =>
    payType === 'monthly' &&
    !period.isRange &&
    from === period.from &&
    periodEnd(kept!.terms.person.paySchedule, from) === last;
  const paid = onEachDayOnce(
    records.payments.filter((payment) => payment.kept?.outcome && !isSamePeriod(payment)),
    period,
  );
  // If some days were paid before, a monthly rate pays the days of work and paid leave, not the whole period.
  const isRange = period.isRange || paid.length > 0;
  const earned = computeEarnedPay(worked, records, payType, { ...period, isRange }, rules);
  // How much more was paid for these days than the current records would give for them.
  const difference = sum(paid, ({ payment, from, to }) => {
    const amount = sum(datesInRange(from, to), (day) => payment.kept!.outcome!.days[day] ?? 0);
    return withoutRoundingNoise(amount - broughtBy(records, { ...period, from, to }, rules, now));
  });
  return { ...earned, grossSalary: earned.grossSalary + difference };
}

/**
 * How much was handed out for days of this period when other periods were marked as paid; undefined if none is known.
 * There are such marks after a change of the pay schedule, or of somebody's last day.
 */
export function handedOutBefore({ payments }: PayRecords, period: Days): number | undefined {
  const paid = onEachDayOnce(
    payments.filter(({ kept }) => kept?.handedOut !== undefined),
    period,
  );
  if (paid.length === 0) return undefined;
  const amounts = paid.map(({ payment: { kept, periodStartBucket, periodEndBucket }, from, to }) => {
    const earned = (first: string, last: string) =>
      sum(datesInRange(first, last), (day) => kept!.outcome?.days[day] ?? 0);
    const all = earned(periodStartBucket, periodEndBucket);
    const count = (first: string, last: string) => datesInRange(first, last).length;
    const share = all > 0 ? earned(from, to) / all : count(from, to) / count(periodStartBucket, periodEndBucket);
    return kept!.handedOut! * share;
  });
  return roundToHundredths(sum(amounts, (amount) => amount));
}

interface PaidDays extends Days {
  payment: PaidMark;
}

/**
 * The days of a period for which these payments were made. Two paid periods can overlap after a new pay schedule or a
 * new last day, or if a phone marks somebody's last period again. Then each day appears once.
 */
function onEachDayOnce(payments: readonly PaidMark[], period: Days): PaidDays[] {
  let next = period.from;
  // If two begin on the same day, the longer one comes first, because its amount includes the days of the other.
  const inOrder = payments.toSorted(
    (a, b) =>
      a.periodStartBucket.localeCompare(b.periodStartBucket) || b.periodEndBucket.localeCompare(a.periodEndBucket),
  );
  return inOrder.flatMap((payment) => {
    const [from, to] = [latest(payment.periodStartBucket, next), earliest(payment.periodEndBucket, period.to)];
    if (from > to) return [];
    next = addDays(to, 1);
    return { payment, from, to };
  });
}

const broughtBy = (records: PayRecords, days: WorkedPeriod, rules: PayRules, now: Date) =>
  netOf(earnedDuring(records, { ...days, isRange: true }, rules, now));

const netOf = (earned: EarnedPay) => grossWithExtras(earned) - timeDeductions(earned);

const earnedDuring = (records: PayRecords, period: WorkedPeriod, rules: PayRules, now: Date) =>
  computeEarnedPay(workedDuring(records, period, rules, now), records, records.person.payType!, period, rules);
