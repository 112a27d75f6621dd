import type { Days } from '../period.ts';
import { computePay } from './computePay.ts';
import type { PayPeriod } from './payPeriods.ts';
import { daysOf, type PayRecords, type PayRules } from './payRecords.ts';
import { earnedSincePaid, type UnpaidPay } from './payroll.ts';

/** The days for which somebody is marked as paid. */
export interface MarkedDays extends Days {
  userId: number;
}

/**
 * What is still unpaid for somebody's previous pay period. `marked` are the paid marks of everybody, also from before
 * that period.
 */
export function computeUnpaidPay(
  records: PayRecords,
  period: PayPeriod,
  rules: PayRules,
  now: Date,
  marked: readonly MarkedDays[],
): UnpaidPay | undefined {
  const pay = computePay(records, period, rules, now, false);
  if (!pay) return undefined;
  const { periodStartBucket, periodEndBucket, salary, paid, forgottenClockOuts } = pay;
  const isPaidOtherwise = records.payments.some(
    (payment) =>
      payment.paid && payment.periodStartBucket <= periodEndBucket && payment.periodEndBucket >= periodStartBucket,
  );
  if (!paid && (isPaidOtherwise || !isMarkMissing(records.person.id, daysOf(period), marked))) return undefined;
  const amount = paid ? earnedSincePaid(pay) : salary;
  return amount > 0 ? { periodStartBucket, periodEndBucket, amount, forgottenClockOuts } : undefined;
}

/**
 * Whether a missing paid mark means that somebody was not paid. Some shops don't mark every pay, so others must have a
 * mark within this period. If this person has no earlier mark in `marked`, the others must be marked for exactly the
 * same days.
 */
function isMarkMissing(userId: number, { from, to }: Days, marked: readonly MarkedDays[]): boolean {
  const then = marked.filter((days) => days.from >= from && days.to <= to);
  const isUsual = marked.some((days) => days.userId === userId && days.to < from);
  return isUsual ? then.length > 0 : then.some((days) => days.from === from && days.to === to);
}
