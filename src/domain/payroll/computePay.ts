import { formatLocalDate } from '../dates.ts';
import { hundredths, sum, withoutNoise } from '../numbers.ts';
import { between, employedDuring, isPaid, type PayRecords, type PayRules, type WantedPeriod } from './payRecords.ts';
import type { AdjustmentLine, PayrollItem, PeriodAdjustmentLine } from './payroll.ts';
import { dayOfMonth, grossSalary, holidayPremiums, overtimePay, wageOf } from './wages.ts';
import { dailyBreakdown, workedDuring } from './workedTime.ts';

/**
 * Nothing for who is not paid by a rate, or did not work here during the period. The daily breakdown is most of the work
 * and of the answer: sums do without.
 */
export function computePay(
  records: PayRecords,
  wanted: WantedPeriod,
  rules: PayRules,
  now: Date,
  withDays = true,
): PayrollItem | undefined {
  const { person } = records;
  const period = employedDuring(person, wanted);
  if (!period || !person.payType || !isPaid(person)) return undefined;
  const worked = workedDuring(records, period, rules, now);
  const wage = wageOf(records, person.payType);
  const approved = between(records.approved, period);
  const overtime = approved.filter(({ type }) => type === 'overtime');
  const offset = approved.filter(({ type }) => type === 'offset');
  const [otHours, offsetHours] = [sum(overtime, ({ hours }) => hours), sum(offset, ({ hours }) => hours)];

  const gross = grossSalary(worked, wage, person, wanted.isRange);
  const holidays = holidayPremiums(worked, wage, person, rules);
  const holidayPay = sum(holidays, ({ amount }) => amount);
  const otPay = overtimePay(overtime, wage, person, rules);
  const offsetPay = offsetHours * wage.hourly;
  const grossPlusExtras = gross + otPay + offsetPay + holidayPay;

  const adjustments = standingAdjustments(records, grossPlusExtras);
  const standing = totalsOf(adjustments, ({ computedAmount }) => computedAmount);
  const periodAdjustments = between(records.periodAdjustments, period).flatMap(periodAdjustment);
  const once = totalsOf(periodAdjustments, ({ amount }) => amount);
  const lateDeduction = (worked.late.deducted / 60) * wage.hourly;
  const undertimeDeduction = (worked.undertime.deducted / 60) * wage.hourly;
  const deductions = lateDeduction + undertimeDeduction + standing.deductions + once.deductions;
  const salary = grossPlusExtras + standing.additions + once.additions - deductions;
  const payment = records.payments.find(
    ({ periodStartBucket, periodEndBucket }) => periodStartBucket === period.from && periodEndBucket === period.to,
  );
  const isMissed = wage.type === 'monthly' && !person.isFlexibleHours;

  return {
    userId: person.id,
    userName: person.fullName || person.username,
    branchId: person.branchId,
    payType: wage.type,
    payRate: wage.rate,
    paySchedule: person.paySchedule ?? 'monthly_last',
    periodStart: period.start.toISOString(),
    periodEnd: period.end.toISOString(),
    payDate: period.payDate.toISOString(),
    periodStartBucket: period.from,
    periodEndBucket: period.to,
    payDateBucket: formatLocalDate(period.payDate),
    hoursInPeriod: hundredths(sum(worked.days, ({ minutes }) => minutes) / 60),
    daysInPeriod: worked.days.length,
    isFlexibleHours: person.isFlexibleHours,
    ...(person.isFlexibleHours && { flexCreditedHoursInPeriod: hundredths(worked.creditedMinutes / 60) }),
    lateMinutesInPeriod: worked.late.minutes,
    lateDeductionMinutes: withoutNoise(worked.late.deducted),
    lateDeductionAmount: hundredths(lateDeduction),
    undertimeMinutesInPeriod: worked.undertime.minutes,
    undertimeDeductionMinutes: withoutNoise(worked.undertime.deducted),
    undertimeDeductionAmount: hundredths(undertimeDeduction),
    halfDayCount: worked.halfDays,
    absentInPeriod: worked.absences,
    absentDeductionAmount: isMissed ? hundredths((worked.absences + worked.unpaidLeave) * dayOfMonth(wage)) : 0,
    halfDayDeductionAmount: isMissed ? hundredths(0.5 * worked.halfDays * dayOfMonth(wage)) : 0,
    paidLeaveCount: worked.paidLeave,
    unpaidLeaveCount: worked.unpaidLeave,
    employmentStatus: person.employmentStatus,
    terminatedAt: person.terminatedAt && formatLocalDate(person.terminatedAt),
    grossSalary: hundredths(gross),
    otHoursInPeriod: hundredths(otHours),
    otPay: hundredths(otPay),
    offsetHoursInPeriod: hundredths(offsetHours),
    offsetPay: hundredths(offsetPay),
    holidayPay: hundredths(holidayPay),
    holidayBreakdown: holidays.map((line) => ({ ...line, amount: hundredths(line.amount) })),
    adjustments: adjustments.map((line) => ({ ...line, computedAmount: hundredths(line.computedAmount) })),
    adjustmentAdditionsTotal: hundredths(standing.additions),
    adjustmentDeductionsTotal: hundredths(standing.deductions),
    periodAdjustments,
    periodAdjustmentAdditionsTotal: hundredths(once.additions),
    periodAdjustmentDeductionsTotal: hundredths(once.deductions),
    dailyBreakdown: withDays ? dailyBreakdown(worked, overtime) : [],
    salary: hundredths(Math.max(0, salary)),
    paid: payment?.paid ?? false,
    paidAt: payment?.paidAt?.toISOString() ?? null,
    paidByName: payment?.paidByName ?? null,
  };
}

/** Percentages are all of the same sum: they never compound. */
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
