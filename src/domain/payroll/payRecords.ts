import type { ClockedTime } from '../attendance/clockedTime.ts';
import type { Schedules, UsualHours, WeeklyHours } from '../attendance/workingHours.ts';
import { earliest, formatLocalDate, latest } from '../dates.ts';
import type { EmploymentStatus, PaySchedule, PayType } from '../store/staff.ts';
import type { PaidHoliday } from './holidayPay.ts';
import type { KeptPay } from './keptPay.ts';
import type { UserPayAdjustment } from './payAdjustments.ts';
import type { PayPeriodAdjustment } from './payPeriodAdjustments.ts';
import type { PayPeriod } from './payPeriods.ts';

/** All that the pay of one person is made from. What has days is in their order, and may reach beyond the period. */
export interface PayRecords {
  person: PaidPerson;
  clocked: readonly ClockedTime[];
  overrides: readonly DayOverride[];
  /** In the order of their slots. */
  weekly: readonly WeeklyHours[];
  approved: readonly ApprovedHours[];
  /** In the order of the payslip. */
  adjustments: readonly Pick<UserPayAdjustment, 'id' | 'name' | 'kind' | 'amountType' | 'amount' | 'active'>[];
  periodAdjustments: readonly (Pick<PayPeriodAdjustment, 'id' | 'name' | 'kind' | 'amount' | 'note'> & OfDay)[];
  /** The periods for which it was told whether the person has got their pay. */
  payments: readonly Payment[];
}

export interface Payment {
  periodStartBucket: string;
  periodEndBucket: string;
  paid: boolean;
  paidAt: Date | null;
  paidByName: string | null;
  /** What was paid; null where nobody was, or nobody noted it. */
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
  /** Kept apart from when they were entered here. */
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

/** Whether somebody gets their pay through the system. */
export const isPaid = ({ payType, payRate }: Pick<PaidPerson, 'payType' | 'payRate'>): boolean =>
  payType !== null && Number(payRate) > 0;

/** Overtime, or hours in place of others. */
export interface ApprovedHours extends OfDay {
  type: 'overtime' | 'offset';
  hours: number;
  /** Null for that of the shop. */
  multiplier: number | null;
}

/** What holds for everybody in the shop. */
export interface PayRules {
  /** How many minutes are deducted for each that somebody is late; 0 measures none. */
  lateMultiplier: number;
  undertimeMultiplier: number;
  overtimeMultiplier: number;
  /** Forgiven each time. */
  graceMinutes: number;
  holidays: readonly PaidHoliday[];
}

/** What is to be paid: a pay period, or any days, of which a monthly rate pays only those that were worked. */
export type WantedPeriod = PayPeriod & { isRange?: boolean };

/** The part of it in which a person worked here. */
export interface WorkedPeriod extends WantedPeriod {
  from: string;
  to: string;
  /** From this day on they are missed when they don't come. */
  expectedFrom: string;
}

/** Whose pay is computed: also of who has left, for the time before. Who only may not sign in is not paid either. */
export const isOnPayroll = ({ active, employmentStatus }: { active: boolean; employmentStatus: EmploymentStatus }) =>
  active || employmentStatus === 'terminated';

/** Nothing for who had left before or came later. The pay date stays as it is. */
export function employedDuring(person: PaidPerson, wanted: WantedPeriod): WorkedPeriod | undefined {
  const { from, to: last } = daysOf(wanted);
  const created = formatLocalDate(person.createdAt);
  const left = lastDayOf(person) ?? last;
  if (left < from) return undefined;
  const to = earliest(left, last);
  const end = left < last ? new Date(`${left}T00:00`) : wanted.end;
  return created > to ? undefined : { ...wanted, end, from, to, expectedFrom: latest(from, created) };
}

/** The days of a period, both included. */
export const daysOf = ({ start, end }: Pick<WantedPeriod, 'start' | 'end'>) => ({
  from: formatLocalDate(start),
  to: formatLocalDate(end),
});

/** Of who has left; nobody knows when somebody was here who left without a date. */
const lastDayOf = ({ employmentStatus, terminatedAt }: PaidPerson) =>
  employmentStatus === 'terminated' ? (terminatedAt ? formatLocalDate(terminatedAt) : '') : undefined;

/** Of a list in the order of its days, those of a period. */
export function between<T extends OfDay>(list: readonly T[], { from, to }: { from: string; to: string }): T[] {
  return list.slice(
    firstAt(list, (day) => day >= from),
    firstAt(list, (day) => day > to),
  );
}

/** A year of records is looked through once for each pay period: halving them finds the place at once. */
function firstAt(list: readonly OfDay[], isReached: (day: string) => boolean): number {
  let [low, high] = [0, list.length];
  while (low < high) {
    const middle = (low + high) >> 1;
    if (isReached(list[middle]!.day)) high = middle;
    else low = middle + 1;
  }
  return low;
}
