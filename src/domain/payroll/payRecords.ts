import type { ClockedTime } from '../attendance/clockedTime.ts';
import type { Schedules, UsualHours, WeeklyHours } from '../attendance/workingHours.ts';
import { earliest, formatLocalDate, instantOn, latest } from '../dates.ts';
import type { EmploymentStatus, PaySchedule, PayType } from '../store/staff.ts';
import type { PaidHoliday } from './holidayPay.ts';
import type { KeptPay } from './keptPay.ts';
import type { UserPayAdjustment } from './payAdjustments.ts';
import type { PayPeriodAdjustment } from './payPeriodAdjustments.ts';
import type { PayPeriod } from './payPeriods.ts';

/**
 * The records of one person from which their pay is computed. Lists with a `day` are sorted by it, and may reach beyond
 * the period.
 */
export interface PayRecords {
  person: PaidPerson;
  clocked: readonly ClockedTime[];
  overrides: readonly DayOverride[];
  /** The weekly schedules, in the order of their slots. */
  weekly: readonly WeeklyHours[];
  approved: readonly ApprovedHours[];
  /** The standing adjustments, in the order in which the payslip lists them. */
  adjustments: readonly Pick<UserPayAdjustment, 'id' | 'name' | 'kind' | 'amountType' | 'amount' | 'active'>[];
  periodAdjustments: readonly (Pick<PayPeriodAdjustment, 'id' | 'name' | 'kind' | 'amount' | 'note'> & OfDay)[];
  /** The periods that were marked as paid, and those whose mark was removed again. */
  payments: readonly PaidMark[];
  /**
   * Whether an older version marked this pay as paid. In that version, a monthly rate was divided by the workdays of a
   * whole month, and the deductions for lateness and undertime had no limit. The pay that it showed must not change.
   */
  hasOldRules?: boolean;
}

export interface PaidMark {
  periodStartBucket: string;
  periodEndBucket: string;
  paid: boolean;
  paidAt: Date | null;
  paidByName: string | null;
  /** What was paid; null if the mark was removed, or is from an older version. */
  kept: KeptPay | null;
}

export interface PaidPerson extends UsualHours {
  id: number;
  fullName: string;
  username: string;
  branchId: number | null;
  payType: PayType | null;
  payRate: string | null;
  paySchedule: PaySchedule | null;
  employmentStatus: EmploymentStatus;
  terminatedAt: Date | null;
  createdAt: Date;
  /** The first day of work, as it was entered. `createdAt` is when the person was added here. */
  hireDate: string | null;
  isFlexibleHours: boolean;
  flexStandardHoursPerDay: number | null;
  flexStandardDaysPerMonth: number | null;
  flexMinHoursPerVisit: number;
  flexRoundingMinutes: number;
}

interface OfDay {
  day: string;
}

export type DayOverride = NonNullable<Schedules['override']> & OfDay & { leaveKind: string | null };

/** Whether a day was granted as paid leave. */
export const isPaidLeave = (override: DayOverride | undefined): boolean =>
  override?.isLeave === true && override.leaveKind === 'paid';

/** Whether payroll can compute somebody's pay: they have a pay type and a rate. */
export const hasPayRate = ({ payType, payRate }: Pick<PaidPerson, 'payType' | 'payRate'>): boolean =>
  payType !== null && Number(payRate) > 0;

/** Approved overtime, which is paid with a premium, or offset hours, which are paid like usual ones. */
export interface ApprovedHours extends OfDay {
  type: 'overtime' | 'offset';
  hours: number;
  /** Null for the multiplier in the shop's settings. */
  multiplier: number | null;
}

/** The shop's rules for computing pay. */
export interface PayRules {
  /** With 0, payroll ignores lateness. */
  lateMultiplier: number;
  undertimeMultiplier: number;
  overtimeMultiplier: number;
  /** How many minutes are forgiven each time somebody comes late or leaves early. */
  graceMinutes: number;
  holidays: readonly PaidHoliday[];
}

/** The days to compute the pay for: a pay period, or any range of days. */
export type WantedPeriod = PayPeriod & { isRange?: boolean };

/** The part of a wanted period in which a person was employed. */
export interface WorkedPeriod extends WantedPeriod {
  from: string;
  to: string;
  /** From this day on, a workday without a time record is an absence. */
  expectedFrom: string;
}

/**
 * Whether somebody is on the payroll. People who have left stay on it for the time they worked. Others who are disabled
 * are not paid.
 */
export const isOnPayroll = ({ active, employmentStatus }: { active: boolean; employmentStatus: EmploymentStatus }) =>
  active || employmentStatus === 'terminated';

/**
 * The part of a period in which somebody was employed; undefined if they left before it or were added after it. The pay
 * date stays as it is.
 */
export function employedDuring(person: PaidPerson, wanted: WantedPeriod): WorkedPeriod | undefined {
  const { from, to: last } = daysOf(wanted);
  const created = formatLocalDate(person.createdAt);
  const left = lastDayOf(person) ?? last;
  if (left < from) return undefined;
  const to = earliest(left, last);
  const end = left < last ? instantOn(left) : wanted.end;
  return created > to ? undefined : { ...wanted, end, from, to, expectedFrom: latest(from, created) };
}

/** The days of a period, both included. */
export const daysOf = ({ start, end }: Pick<WantedPeriod, 'start' | 'end'>) => ({
  from: formatLocalDate(start),
  to: formatLocalDate(end),
});

/**
 * The last day of terminated people; undefined for others. If that day is unknown, it is '', so that they were employed
 * in no period.
 */
const lastDayOf = ({ employmentStatus, terminatedAt }: PaidPerson) =>
  employmentStatus === 'terminated' ? (terminatedAt ? formatLocalDate(terminatedAt) : '') : undefined;

/** The entries whose day is in a period. The list must be sorted by day. */
export function entriesBetween<T extends OfDay>(list: readonly T[], { from, to }: { from: string; to: string }): T[] {
  return list.slice(
    firstAt(list, (day) => day >= from),
    firstAt(list, (day) => day > to),
  );
}

/**
 * Finds the index of the first entry whose day is reached, by binary search, because a year of records is searched
 * again for each pay period.
 */
function firstAt(list: readonly OfDay[], isReached: (day: string) => boolean): number {
  let [low, high] = [0, list.length];
  while (low < high) {
    const middle = (low + high) >> 1;
    if (isReached(list[middle]!.day)) high = middle;
    else low = middle + 1;
  }
  return low;
}
