import { addDays, formatLocalDate, latest } from '../dates.ts';
import { roundToHundredths } from '../numbers.ts';
import type { EmploymentStatus, PaySchedule, PayType, StaffUser } from '../store/staff.ts';
import type { UserPayAdjustment } from './payAdjustments.ts';
import type { PayPeriodAdjustment } from './payPeriodAdjustments.ts';
import { periodBefore } from './payPeriods.ts';
import type { PaidPerson } from './payRecords.ts';

/** What people get for their pay periods or for a range of days, the next to be paid first. */
export interface PayrollReport<Item = PayrollItem> {
  /** The items are for the pay periods around this instant, unless a range of days was requested. */
  asOf: string;
  items: Item[];
}

/** A payroll item for lists. It lacks the daily breakdown, which is only needed for printing and for the CSV file. */
export type ListedPayrollItem = Omit<PayrollItem, 'dailyBreakdown'>;

/**
 * The pay of one person for one period, and how it was computed. Money and hours are rounded to two decimals, so the
 * parts may differ from the total by a few centavos.
 */
export interface PayrollItem {
  userId: number;
  userName: string;
  branchId: number | null;
  payType: PayType;
  payRate: number;
  paySchedule: PaySchedule;
  periodStart: string;
  /** If somebody left within the period, their last day. */
  periodEnd: string;
  payDate: string;
  /**
   * `periodStart`, `periodEnd` and `payDate` as days of the shop's calendar. If the period is marked as paid,
   * `periodEndBucket` is the last day of that mark.
   */
  periodStartBucket: string;
  periodEndBucket: string;
  payDateBucket: string;
  hoursInPeriod: number;
  daysInPeriod: number;
  isFlexibleHours: boolean;
  /** The hours that people with flexible hours are paid for; absent for others. */
  flexCreditedHoursInPeriod?: number;
  lateMinutesInPeriod: number;
  lateDeductionMinutes: number;
  lateDeductionAmount: number;
  undertimeMinutesInPeriod: number;
  undertimeDeductionMinutes: number;
  undertimeDeductionAmount: number;
  halfDayCount: number;
  absentInPeriod: number;
  /** Only for a monthly rate. The gross salary is already reduced by it. */
  absentDeductionAmount: number;
  /** Only for a monthly rate: what half days cost. The gross salary is already reduced by it. */
  halfDayDeductionAmount: number;
  /** How many clock-outs seem to be missing. Only for people who are paid by the hour; 0 once the pay is kept. */
  forgottenClockOuts: number;
  paidLeaveCount: number;
  unpaidLeaveCount: number;
  employmentStatus: EmploymentStatus;
  terminatedAt: string | null;
  grossSalary: number;
  /** Only for a monthly rate, if the person wasn't employed all the time. */
  partOfPeriod?: PartOfPeriod;
  otHoursInPeriod: number;
  otPay: number;
  /** How many of the overtime hours the gross salary already pays. For these, `otPay` has only the premium. */
  otHoursInGross?: number;
  offsetHoursInPeriod: number;
  offsetPay: number;
  holidayPay: number;
  holidayBreakdown: HolidayPayLine[];
  adjustments: AdjustmentLine[];
  adjustmentAdditionsTotal: number;
  adjustmentDeductionsTotal: number;
  periodAdjustments: PeriodAdjustmentLine[];
  periodAdjustmentAdditionsTotal: number;
  periodAdjustmentDeductionsTotal: number;
  dailyBreakdown: DailyBreakdownEntry[];
  /** What the person takes home. */
  salary: number;
  /** From payday on: the part of the deductions, such as an advance, that the pay could not cover. 0 before. */
  notDeducted: number;
  paid: boolean;
  /**
   * Whether the period is marked as paid, but its pay is not kept yet. Then hours that are entered for its days still
   * change the pay. Older servers don't send this field.
   */
  isOpen?: boolean;
  paidAt: string | null;
  paidByName: string | null;
  /**
   * What the person got when the period was marked as paid; absent if that is unknown. For a pay period that is not
   * marked as paid, what they got for any of its days when another period was.
   */
  handedOut?: number;
  /** What is still unpaid for the period before. Only sent with the current period. */
  unpaidBefore?: UnpaidPay;
}

/**
 * What is still unpaid for the previous period: it was earned after the pay was handed out, or the period is not marked
 * as paid.
 */
export interface UnpaidPay
  extends Pick<PayrollItem, 'periodStartBucket' | 'periodEndBucket'>,
    Partial<Pick<PayrollItem, 'forgottenClockOuts'>> {
  amount: number;
}

/** What was earned after a pay was marked as paid; 0 if it is unknown how much was handed out. */
export const earnedSincePaid = ({ salary, handedOut = salary }: Pick<PayrollItem, 'salary' | 'handedOut'>): number =>
  roundToHundredths(Math.max(0, salary - handedOut));

/**
 * Whether the person should now get what they have earned since this period was marked as paid. This is so in the next
 * period, or at once if the person has left, because no later payroll would show it.
 */
export function isRestDue(item: ListedPayrollItem, now = new Date()): boolean {
  if (!item.paid || earnedSincePaid(item) <= 0) return false;
  const today = formatLocalDate(now);
  const hasLeft = item.employmentStatus === 'terminated' && (item.terminatedAt ?? '') < today;
  return (
    (hasLeft && today <= item.payDateBucket) ||
    item.periodStartBucket === formatLocalDate(periodBefore(item.paySchedule, now).start)
  );
}

/**
 * The day to show when somebody goes back from the payroll of `day`, which has these `items`. It is the day before the
 * latest of their periods begins, because an earlier day may skip a period. `from` is the first day if nobody is in
 * `items`.
 *
 * If somebody who is no longer in `items` left after that, it is their last day.
 */
export function previousPayrollDay(
  day: string,
  { from, items, staff }: { from: string; items: readonly ListedPayrollItem[]; staff: readonly StaffUser[] },
): string {
  const before = addDays(latest(from, ...items.map(({ periodStartBucket }) => periodStartBucket)), -1);
  const paid = staff.filter(({ id, payRate }) => Number(payRate) > 0 && !items.some(({ userId }) => userId === id));
  const left = paid.flatMap(({ terminatedAt }) => (terminatedAt ? formatLocalDate(terminatedAt) : []));
  return latest(before, ...left.filter((last) => last < day));
}

/** Whether a person is paid by the hours that they clock. */
export const isPaidByHour = ({ payType, isFlexibleHours }: Pick<PaidPerson, 'payType' | 'isFlexibleHours'>): boolean =>
  payType === 'hourly' || isFlexibleHours;

/** On how many of a period's workdays somebody was employed. */
export interface PartOfPeriod {
  workdays: number;
  of: number;
}

/** What working on a holiday brought on top of the usual pay. */
export interface HolidayPayLine {
  date: string;
  name: string;
  multiplier: number;
  amount: number;
}

/** A standing adjustment on a payslip, with its amount in money. */
export interface AdjustmentLine extends Pick<UserPayAdjustment, 'id' | 'name' | 'kind' | 'amountType'> {
  /** Money or per cent. */
  amount: number;
  computedAmount: number;
}

export interface PeriodAdjustmentLine
  extends Pick<PayPeriodAdjustment, 'id' | 'effectiveDate' | 'name' | 'kind' | 'note'> {
  amount: number;
}

export type DayStatus = 'present' | 'in_progress' | 'paid_leave' | 'unpaid_leave' | 'absent' | 'day_off';

export const DAY_STATUS_LABELS: Record<DayStatus, string> = {
  present: 'Present',
  in_progress: 'In Progress',
  paid_leave: 'Paid Leave',
  unpaid_leave: 'Unpaid Leave',
  absent: 'Absent',
  day_off: 'Day Off',
};

/** A day without work, or one time record of a day with work. */
export interface DailyBreakdownEntry {
  date: string;
  /** 0 is Sunday. */
  dayOfWeek: number;
  status: DayStatus;
  /** The approved overtime hours of the day. Only the first entry of a day has them. */
  otHours?: number;
  // The fields below are only there if the person was present.
  clockIn?: string;
  /** Null while on duty. */
  clockOut?: string | null;
  durationMinutes?: number;
  /** "08:00"; null outside the schedule. */
  scheduledIn?: string | null;
  scheduledOut?: string | null;
  lateMinutes?: number;
  undertimeMinutes?: number;
  halfDay?: boolean;
}

/** Whether the period of exactly these days is marked as paid for a person. */
export interface PayrollPayment {
  id: number;
  userId: number;
  /** The person's name when the period was first marked. */
  userName: string;
  periodStartBucket: string;
  periodEndBucket: string;
  paid: boolean;
  paidAt: string | null;
  paidByUserId: number | null;
  paidByName: string | null;
}
