import type { Days } from '../period.ts';
import { computePay } from './computePay.ts';
import type { PayPeriod } from './payPeriods.ts';
import { daysOf, type PayRecords, type PayRules } from './payRecords.ts';
import { earnedSincePaid, type UnpaidPay } from './payroll.ts';

/** For which days somebody was marked as paid. */
export interface MarkedDays extends Days {
  userId: number;
}

/** What somebody has still to get for the period before that of today. `marked` are also the marks of the month before it. */
export function unpaidBefore(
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
 * Whether the shop would have marked somebody for these days. One that has just begun with it has paid for them all the same,
 * and one that marks only its daily helper pays the others, too.
 */
function isMarkMissing(userId: number, { from, to }: Days, marked: readonly MarkedDays[]): boolean {
  const then = marked.filter((days) => days.from >= from && days.to <= to);
  const isUsual = marked.some((days) => days.userId === userId && days.to < from);
  return isUsual ? then.length > 0 : then.some((days) => days.from === from && days.to === to);
}
