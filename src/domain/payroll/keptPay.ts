import { sum, withoutNoise } from '../numbers.ts';
import { datesInRange } from '../period.ts';
import { deductedForTime, type EarnedPay, earnedWith, grossWithExtras } from './earnedPay.ts';
import { computePayPeriod } from './payPeriods.ts';
import {
  earliest,
  employedDuring,
  isPaid,
  latest,
  type PayRecords,
  type PayRules,
  type WorkedPeriod,
} from './payRecords.ts';
import { isWorkOver, workedDuring } from './workedTime.ts';

/** What somebody was paid for a period, whatever becomes of their rate, their hours or their time records. */
export interface KeptPay {
  earned: EarnedPay;
  /** What each of its days has of it, for reports of other days than those of the pay period. */
  days: Readonly<Record<string, number>>;
}

/** Nothing as long as somebody is at work, or if these days are no pay period of the person. */
export function payToKeep(
  records: PayRecords,
  paid: { periodStartBucket: string; periodEndBucket: string },
  rules: PayRules,
  now: Date,
): KeptPay | undefined {
  const { person } = records;
  const wanted = computePayPeriod(person.paySchedule, new Date(`${paid.periodStartBucket}T00:00`));
  const period = isPaid(person) && employedDuring(person, wanted);
  if (!period || period.from !== paid.periodStartBucket || period.to !== paid.periodEndBucket) return undefined;
  if (!isWorkOver(records, period, now)) return undefined;
  const earned = earnedDuring(records, period, rules, now);
  const days = datesInRange(period.from, period.to);
  const brought = days.map((day) => broughtBy(records, { ...period, from: day, to: day }, rules, now));
  // A monthly rate is paid whole, whatever its days would bring one by one.
  const [total, ofDays] = [Math.max(0, netOf(earned)), sum(brought, (amount) => amount)];
  const shareOf = (amount: number) => (ofDays > 0 ? (total * amount) / ofDays : total / days.length);
  return { earned, days: Object.fromEntries(days.map((day, at) => [day, withoutNoise(shareOf(brought[at]!))])) };
}

/** How much more was paid for the days of a period than they would bring now. */
export function paidDifference(records: PayRecords, period: WorkedPeriod, rules: PayRules, now: Date): number {
  return sum(records.payments, ({ kept, periodStartBucket, periodEndBucket }) => {
    const [from, to] = [latest(periodStartBucket, period.from), earliest(periodEndBucket, period.to)];
    if (!kept || from > to) return 0;
    const paid = sum(datesInRange(from, to), (day) => kept.days[day] ?? 0);
    return withoutNoise(paid - broughtBy(records, { ...period, from, to }, rules, now));
  });
}

const broughtBy = (records: PayRecords, days: WorkedPeriod, rules: PayRules, now: Date) =>
  netOf(earnedDuring(records, { ...days, isRange: true }, rules, now));

const netOf = (earned: EarnedPay) => grossWithExtras(earned) - deductedForTime(earned);

const earnedDuring = (records: PayRecords, period: WorkedPeriod, rules: PayRules, now: Date) =>
  earnedWith(workedDuring(records, period, rules, now), records, records.person.payType!, period, rules);
