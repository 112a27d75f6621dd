import { formatLocalDate } from '../dates.ts';
import { hundredths } from '../numbers.ts';
import type { EmploymentStatus, PaySchedule, PayType } from '../store/staff.ts';
import type { UserPayAdjustment } from './payAdjustments.ts';
import type { PayPeriodAdjustment } from './payPeriodAdjustments.ts';
import { periodBefore } from './payPeriods.ts';
import type { PaidPerson } from './payRecords.ts';

/** What everybody gets for their pay period, the next to be paid first. */
export interface PayrollReport<Item = PayrollItem> {
  /** The instant whose pay periods these are. */
  asOf: string;
  items: Item[];
}

/** As lists show it. What each day brought is most of the answer, and only papers tell it. */
export type PayrollSums = Omit<PayrollItem, 'dailyBreakdown'>;

/**
 * The pay of one person for one period, and how it came about. Money and hours have two decimals; what is added up is
 * not rounded before, so the parts may miss the whole by a centavo.
 */
export interface PayrollItem {
  userId: number;
  userName: string;
  branchId: number | null;
  payType: PayType;
  payRate: number;
  paySchedule: PaySchedule;
  periodStart: string;
  /** The last day of who left before the period was over. */
  periodEnd: string;
  payDate: string;
  /** The same three as days of the shop's calendar, for people to read. */
  periodStartBucket: string;
  periodEndBucket: string;
  payDateBucket: string;
  hoursInPeriod: number;
  daysInPeriod: number;
  isFlexibleHours: boolean;
  /** Only of people with flexible hours: what they are paid for. */
  flexCreditedHoursInPeriod?: number;
  lateMinutesInPeriod: number;
  lateDeductionMinutes: number;
  lateDeductionAmount: number;
  undertimeMinutesInPeriod: number;
  undertimeDeductionMinutes: number;
  undertimeDeductionAmount: number;
  halfDayCount: number;
  absentInPeriod: number;
  /** Of a monthly rate; the gross salary is without it already. */
  absentDeductionAmount: number;
  /** The same for half days. */
  halfDayDeductionAmount: number;
  /** Of who is paid by the hour; none once the pay is kept. */
  forgottenClockOuts: number;
  paidLeaveCount: number;
  unpaidLeaveCount: number;
  employmentStatus: EmploymentStatus;
  terminatedAt: string | null;
  grossSalary: number;
  /** Of a monthly rate, where somebody has joined or left within the period. */
  partOfPeriod?: PartOfPeriod;
  otHoursInPeriod: number;
  otPay: number;
  /** Those of the overtime hours that the gross salary pays too, so that only their premium is in `otPay`. */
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
  /** From payday on: what was to be taken from the pay, such as an advance, and is more than that. */
  notDeducted: number;
  paid: boolean;
  /** It is paid, and what is entered for its days changes it all the same. An older server doesn't tell. */
  isOpen?: boolean;
  paidAt: string | null;
  paidByName: string | null;
  /** What the person got then; absent where nobody noted it. */
  handedOut?: number;
  /** Only told with the present period. */
  unpaidBefore?: UnpaidPay;
}

/** What is left of the pay for the period before: earned after it was handed out, or never marked as paid. */
export interface UnpaidPay
  extends Pick<PayrollItem, 'periodStartBucket' | 'periodEndBucket'>,
    Partial<Pick<PayrollItem, 'forgottenClockOuts'>> {
  amount: number;
}

/** Of a pay that is marked as paid, what was earned after it; nothing where nobody noted what was handed out. */
export const earnedSincePaid = ({ salary, handedOut = salary }: Pick<PayrollItem, 'salary' | 'handedOut'>): number =>
  hundredths(Math.max(0, salary - handedOut));

/** Whether a pay that is marked as paid is the one of which the present payroll says that a part is unpaid. */
export const isPartlyPaid = (item: PayrollSums, now = new Date()): boolean =>
  item.paid &&
  earnedSincePaid(item) > 0 &&
  item.periodStartBucket === formatLocalDate(periodBefore(item.paySchedule, now).start);

/** Whether each hour that was clocked is paid. */
export const isPaidByHour = ({ payType, isFlexibleHours }: Pick<PaidPerson, 'payType' | 'isFlexibleHours'>): boolean =>
  payType === 'hourly' || isFlexibleHours;

/** For how many of its workdays somebody was here. */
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

/** A standing adjustment, and the money it came to. */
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

/** A day, or each time that somebody was there on it. */
export interface DailyBreakdownEntry {
  date: string;
  /** 0 is Sunday. */
  dayOfWeek: number;
  status: DayStatus;
  /** Approved overtime of the day, on its first entry. */
  otHours?: number;
  // The rest is of who was present.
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

/** Whether somebody has got their pay for the period of exactly these days. */
export interface PayrollPayment {
  id: number;
  userId: number;
  /** As they were called when it was first told. */
  userName: string;
  periodStartBucket: string;
  periodEndBucket: string;
  paid: boolean;
  paidAt: string | null;
  paidByUserId: number | null;
  paidByName: string | null;
}
