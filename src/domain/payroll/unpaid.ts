import { hundredths } from '../numbers.ts';
import type { Days } from '../period.ts';
import { computePay } from './computePay.ts';
import type { PayPeriod } from './payPeriods.ts';
import { daysOf, type PayRecords, type PayRules } from './payRecords.ts';
import type { UnpaidPay } from './payroll.ts';

/**
 * What somebody has still to get for the period before that of today. `marked` are the periods for which anybody was marked
 * as paid: a shop that has just begun to do so has paid for the days before all the same.
 */
export function unpaidBefore(
  records: PayRecords,
  period: PayPeriod,
  rules: PayRules,
  now: Date,
  marked: readonly Days[],
): UnpaidPay | undefined {
  const { from, to } = daysOf(period);
  const pay = computePay(records, period, rules, now, false);
  if (!pay) return undefined;
  const { periodStartBucket, periodEndBucket, salary, paid, handedOut = salary } = pay;
  const isPaidOtherwise = records.payments.some(
    (payment) =>
      payment.paid && payment.periodStartBucket <= periodEndBucket && payment.periodEndBucket >= periodStartBucket,
  );
  if (!paid && (isPaidOtherwise || !marked.some((days) => days.from >= from && days.to <= to))) return undefined;
  const amount = hundredths(paid ? salary - handedOut : salary);
  return amount > 0 ? { periodStartBucket, periodEndBucket, amount } : undefined;
}
