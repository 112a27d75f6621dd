/*
 * Turns worked time, approved hours and pay terms into the earnings of one period, and supplies
 * the sums that a payslip's salary is built from. A wage is worked out first, and overtime,
 * holiday premiums, missed time and gross pay all follow from it. The resulting amounts stay
 * unrounded, so that rounding happens once, after the totals are added up. Adjustments play no
 * part here.
 */
import { sum, withoutRoundingNoise } from '../numbers.ts';
import type { PayType } from '../store/staff.ts';
import { type ApprovedHours, entriesBetween, type PayRecords, type PayRules, type WorkedPeriod } from './payRecords.ts';
import type { PayrollItem } from './payroll.ts';
import {
  grossSalary,
  holidayPremiums,
  missedTimeOf,
  monthlyRatePerDay,
  overtimeOf,
  type Wage,
  wageOf,
} from './wages.ts';
import type { WorkedTime } from './workedTime.ts';

/**
 * Drives both the `EarnedPay` type and the copying in `earnedPayOf`, so a field missing here is
 * lost from both. `as const` keeps the names as literals, which `Pick` needs.
 */
const EARNED = [
  'payType',
  'payRate',
  'hoursInPeriod',
  'daysInPeriod',
  'isFlexibleHours',
  'flexCreditedHoursInPeriod',
  'lateMinutesInPeriod',
  'lateDeductionMinutes',
  'lateDeductionAmount',
  'undertimeMinutesInPeriod',
  'undertimeDeductionMinutes',
  'undertimeDeductionAmount',
  'halfDayCount',
  'absentInPeriod',
  'absentDeductionAmount',
  'halfDayDeductionAmount',
  'paidLeaveCount',
  'unpaidLeaveCount',
  'grossSalary',
  'partOfPeriod',
  'otHoursInPeriod',
  'otPay',
  'otHoursInGross',
  'offsetHoursInPeriod',
  'offsetPay',
  'holidayPay',
  'holidayBreakdown',
] as const;

/** What somebody earned by their hours, before adjustments are added or deducted. Money is not rounded. */
export type EarnedPay = Pick<PayrollItem, (typeof EARNED)[number]>;

/** Takes the `EarnedPay` fields from a payslip, where money is rounded. */
export const earnedPayOf = (payslip: PayrollItem) =>
  Object.fromEntries(EARNED.map((field) => [field, payslip[field]])) as EarnedPay;

export function computeEarnedPay(
  worked: WorkedTime,
  records: PayRecords,
  payType: PayType,
  period: WorkedPeriod,
  rules: PayRules,
): EarnedPay {
  const { person } = records;
  const wage = wageOf(records, payType);
  // For days other than a pay period, a monthly rate pays each day of work, as a daily rate does. The payslip still
  // shows the monthly rate.
  const isPaidByDay = wage.type === 'monthly' && period.isRange;
  // Only the type and rate change; the hourly rate is carried over. If the monthly rate comes to
  // 1,000 per day, this wage is daily at 1,000. Overtime and gross salary use it, while holiday
  // premiums and missed time keep the original wage.
  const wageForWork: Wage = isPaidByDay ? { ...wage, type: 'daily', rate: monthlyRatePerDay(wage) } : wage;
  const approved = approvedHoursIn(records, period, 'overtime');
  const overtime = overtimeOf(approved, worked, wageForWork, person, rules);
  const offsetHours = sum(approvedHoursIn(records, period, 'offset'), ({ hours }) => hours);
  const holidays = holidayPremiums(worked, wage, person, rules);
  const { late, undertime } = missedTimeOf(worked, wage, records);
  // Decides whether absences, unpaid leave and half days get an amount. For others the counts are
  // still reported, but the amounts are 0. At 1,000 per day, two absences, one unpaid leave day
  // and one half day give 3,000 and 500.
  const isMissed = wage.type === 'monthly' && !person.isFlexibleHours;
  // Late and undertime amounts use the deducted minutes before noise is removed: 45 minutes at 80
  // per hour give 60.
  return {
    payType: wage.type,
    payRate: wage.rate,
    hoursInPeriod: sum(worked.days, ({ minutes }) => minutes) / 60,
    daysInPeriod: worked.days.length,
    isFlexibleHours: person.isFlexibleHours,
    ...(person.isFlexibleHours && {
      flexCreditedHoursInPeriod: sum(worked.days, ({ creditedMinutes }) => creditedMinutes) / 60,
    }),
    lateMinutesInPeriod: late.minutes,
    lateDeductionMinutes: withoutRoundingNoise(late.deducted),
    lateDeductionAmount: (late.deducted / 60) * wage.hourly,
    undertimeMinutesInPeriod: undertime.minutes,
    undertimeDeductionMinutes: withoutRoundingNoise(undertime.deducted),
    undertimeDeductionAmount: (undertime.deducted / 60) * wage.hourly,
    halfDayCount: worked.halfDays,
    absentInPeriod: worked.absences,
    absentDeductionAmount: isMissed ? (worked.absences + worked.unpaidLeave) * monthlyRatePerDay(wage) : 0,
    halfDayDeductionAmount: isMissed ? 0.5 * worked.halfDays * monthlyRatePerDay(wage) : 0,
    paidLeaveCount: worked.paidLeave,
    unpaidLeaveCount: worked.unpaidLeave,
    grossSalary: grossSalary(worked, wageForWork, person),
    ...(isMissed && !period.isRange && worked.part && { partOfPeriod: worked.part }),
    otHoursInPeriod: overtime.hours,
    otPay: overtime.pay,
    otHoursInGross: overtime.hoursInGross,
    offsetHoursInPeriod: offsetHours,
    offsetPay: offsetHours * wage.hourly,
    holidayPay: sum(holidays, ({ amount }) => amount),
    holidayBreakdown: holidays,
  };
}

/**
 * Overtime and offset hours share one list, so callers must name the type they want, or offset
 * hours would be counted as overtime.
 */
export const approvedHoursIn = ({ approved }: PayRecords, period: WorkedPeriod, wanted: ApprovedHours['type']) =>
  entriesBetween(approved, period).filter(({ type }) => type === wanted);

/**
 * The gross salary with overtime, offset hours and holiday premiums, before the deductions for lateness and undertime.
 */
export const grossWithExtras = ({ grossSalary, otPay, offsetPay, holidayPay }: EarnedPay): number =>
  grossSalary + otPay + offsetPay + holidayPay;

/**
 * Leaves out the absence and half-day amounts, which `computePay` does not subtract separately
 * either.
 */
export const timeDeductions = ({ lateDeductionAmount, undertimeDeductionAmount }: EarnedPay): number =>
  lateDeductionAmount + undertimeDeductionAmount;
