import { addDays, formatLocalDate } from '../dates.ts';
import { roundToHundredths, sum } from '../numbers.ts';
import { approvedHoursIn, type EarnedPay, grossWithExtras, timeDeductions } from './earnedPay.ts';
import { earnedWithPaidDays, handedOutBefore, hasStandingAdjustments, withKeptTerms } from './keptPay.ts';
import {
  daysOf,
  employedDuring,
  entriesBetween,
  hasPayRate,
  type PayRecords,
  type PayRules,
  type WantedPeriod,
  type WorkedPeriod,
} from './payRecords.ts';
import { type AdjustmentLine, isPaidByHour, type PayrollItem, type PeriodAdjustmentLine } from './payroll.ts';
import { dailyBreakdown, forgottenClockOuts, workedDuring } from './workedTime.ts';

/**
 * Computes the pay of one person for a period. Returns undefined for people without a pay rate, and for most who were
 * added after the period or had left before it. Callers that need only the sums pass `withDays = false`, because the
 * daily breakdown takes time and makes the response longer.
 */
export function computePay(
  records: PayRecords,
  wanted: WantedPeriod,
  rules: PayRules,
  now: Date,
  withDays = true,
): PayrollItem | undefined {
  const { person } = records;
  if (!hasPayRate(person)) return undefined;
  const { from, to } = daysOf(wanted);
  // Includes adjustments after the person's last day here, because no later payslip would have them.
  const adjustments = entriesBetween(records.periodAdjustments, { from, to }).flatMap(periodAdjustment);
  const period = employedDuring(person, wanted);
  if (period) return payFor(records, period, adjustments, rules, now, withDays);
  // Somebody who has left may still get an addition, such as the 13th month's pay.
  const isOwed = person.employmentStatus === 'terminated' && adjustments.some(({ kind }) => kind === 'addition');
  if (!isOwed) return undefined;
  const idle = { ...wanted, from, to, expectedFrom: addDays(to, 1), isRange: true };
  return payFor({ ...records, clocked: [], approved: [] }, idle, adjustments, rules, now, withDays);
}

function payFor(
  current: PayRecords,
  period: WorkedPeriod,
  periodAdjustments: PeriodAdjustmentLine[],
  rules: PayRules,
  now: Date,
  withDays: boolean,
): PayrollItem {
  const payment = paymentFor(current, period);
  const records = withKeptTerms(current, payment?.kept);
  const { person } = records;
  const kept = payment?.kept?.outcome?.earned;
  const worked = withDays || !kept ? workedDuring(records, period, rules, now) : undefined;
  const earned = kept ?? earnedWithPaidDays(worked!, records, period, rules, now);

  const grossPlusExtras = grossWithExtras(earned);
  const adjustments =
    kept || hasStandingAdjustments(worked!, period) ? standingAdjustments(records, grossPlusExtras) : [];
  const standing = totalsOf(adjustments, ({ computedAmount }) => computedAmount);
  const once = totalsOf(periodAdjustments, ({ amount }) => amount);
  const deductions = timeDeductions(earned) + standing.deductions + once.deductions;
  const salary = grossPlusExtras + standing.additions + once.additions - deductions;
  const payDateBucket = formatLocalDate(period.payDate);
  // The part of the deductions that the pay could not cover. It is never more than the adjustments, because nobody owes
  // money for missed days, even if they cost more than a month's pay. Without any pay, as on a day off, standing
  // adjustments are not owed either.
  const toDeduct = once.deductions + (grossPlusExtras > 0 ? standing.deductions : 0);
  const notDeducted = Math.min(-salary, toDeduct);

  return {
    userId: person.id,
    userName: person.fullName || person.username,
    branchId: person.branchId,
    paySchedule: current.person.paySchedule ?? 'monthly_last',
    periodStart: period.start.toISOString(),
    periodEnd: period.end.toISOString(),
    payDate: period.payDate.toISOString(),
    periodStartBucket: period.from,
    periodEndBucket: payment?.periodEndBucket ?? period.to,
    payDateBucket,
    employmentStatus: person.employmentStatus,
    terminatedAt: person.terminatedAt && formatLocalDate(person.terminatedAt),
    ...inCentavos(earned),
    forgottenClockOuts: !kept && isPaidByHour(earned) ? forgottenClockOuts(worked!, current, now).length : 0,
    adjustments: adjustments.map((line) => ({ ...line, computedAmount: roundToHundredths(line.computedAmount) })),
    adjustmentAdditionsTotal: roundToHundredths(standing.additions),
    adjustmentDeductionsTotal: roundToHundredths(standing.deductions),
    periodAdjustments,
    periodAdjustmentAdditionsTotal: roundToHundredths(once.additions),
    periodAdjustmentDeductionsTotal: roundToHundredths(once.deductions),
    dailyBreakdown: withDays ? dailyBreakdown(worked!, approvedHoursIn(records, period, 'overtime')) : [],
    salary: roundToHundredths(Math.max(0, salary)),
    notDeducted: formatLocalDate(now) >= payDateBucket ? roundToHundredths(Math.max(0, notDeducted)) : 0,
    paid: payment?.paid ?? false,
    isOpen: payment?.paid === true && payment.kept?.outcome === undefined,
    paidAt: payment?.paidAt?.toISOString() ?? null,
    paidByName: payment?.paidByName ?? null,
    handedOut: payment || period.isRange ? payment?.kept?.handedOut : handedOutBefore(records, period),
  };
}

/**
 * Finds the paid mark of this period. If somebody's last day is entered after the mark, or corrected to an earlier one,
 * the mark still applies. Otherwise the period would seem unpaid.
 */
function paymentFor({ payments }: PayRecords, { from, to, payDate }: WorkedPeriod) {
  const last = formatLocalDate(payDate);
  return payments
    .filter(({ paid, periodStartBucket }) => paid && periodStartBucket === from)
    .filter(({ periodEndBucket }) => periodEndBucket >= to && periodEndBucket <= last)
    .sort((one, other) => (one.periodEndBucket < other.periodEndBucket ? -1 : 1))[0];
}

function inCentavos(earned: EarnedPay): EarnedPay {
  const rounded: EarnedPay = { ...earned };
  for (const field of ROUNDED) {
    const exact = earned[field];
    if (exact !== undefined) rounded[field] = roundToHundredths(exact);
  }
  rounded.holidayBreakdown = earned.holidayBreakdown.map((line) => ({
    ...line,
    amount: roundToHundredths(line.amount),
  }));
  return rounded;
}

/** The fields that are rounded to two decimals: money and hours. Minutes and days are not rounded. */
const ROUNDED = [
  'hoursInPeriod',
  'flexCreditedHoursInPeriod',
  'lateDeductionAmount',
  'undertimeDeductionAmount',
  'absentDeductionAmount',
  'halfDayDeductionAmount',
  'grossSalary',
  'otHoursInPeriod',
  'otPay',
  'otHoursInGross',
  'offsetHoursInPeriod',
  'offsetPay',
  'holidayPay',
] as const;

/** Computes the standing adjustments. All percentages apply to the same gross pay, so they never compound. */
function standingAdjustments({ adjustments }: PayRecords, grossPlusExtras: number): AdjustmentLine[] {
  return adjustments.flatMap(({ id, name, kind, amountType, amount: stored, active }) => {
    const amount = Number(stored);
    const computedAmount = amountType === 'percentage' ? (grossPlusExtras * amount) / 100 : amount;
    return active && amount > 0 ? [{ id, name, kind, amountType, amount, computedAmount }] : [];
  });
}

function periodAdjustment(adjustment: PayRecords['periodAdjustments'][number]): PeriodAdjustmentLine[] {
  const { id, day: effectiveDate, name, kind, note } = adjustment;
  const amount = Number(adjustment.amount);
  return amount > 0 ? [{ id, effectiveDate, name, kind, amount, note }] : [];
}

function totalsOf<T extends { kind: string }>(lines: readonly T[], amountOf: (line: T) => number) {
  const additions = lines.filter(({ kind }) => kind === 'addition');
  const deductions = lines.filter(({ kind }) => kind !== 'addition');
  return { additions: sum(additions, amountOf), deductions: sum(deductions, amountOf) };
}
