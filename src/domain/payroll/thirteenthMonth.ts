import { csvLine } from '../csv.ts';
import { calendarAt, formatLocalDate, latest, startOfDay, todayLocalDate } from '../dates.ts';
import type { DataSource } from '../deviceSync.ts';
import { roundToHundredths, sum } from '../numbers.ts';
import type { EmploymentStatus, PaySchedule, PayType } from '../store/staff.ts';
import { computePay } from './computePay.ts';
import { computePayPeriod, type PayPeriod } from './payPeriods.ts';
import { employedDuring, type PaidPerson, type PayRecords, type PayRules } from './payRecords.ts';
import type { PayrollItem } from './payroll.ts';

/** What people get as their 13th month: a twelfth of their basic salary in the year. */
export interface ThirteenthMonthReport<Item = ThirteenthMonthItem> {
  year: number;
  asOf: string;
  items: Item[];
  /** How many pay periods are not over yet: until then the sums may grow. */
  periodsStillOpen: number;
  /** How many people were added after January 15 of the year, but may have worked here before. */
  enteredLate?: number;
}

export interface ThirteenthMonthItem {
  userId: number;
  userName: string;
  branchId: number | null;
  payType: PayType | null;
  paySchedule: PaySchedule;
  employmentStatus: EmploymentStatus | null;
  totalBasicSalaryEarned: number;
  thirteenthMonthPay: number;
  /** For information only: the sum is always divided by twelve. */
  monthsWithEarnings: number;
  eligible: boolean;
  periodsIncluded: number;
  periodBreakdown: EarnedPeriod[];
}

export interface EarnedPeriod
  extends Pick<PayrollItem, 'periodStartBucket' | 'periodEndBucket' | 'payDateBucket' | 'grossSalary'> {
  /** Where the salary comes from: a locked payroll, or else the current payroll. */
  source: 'locked' | 'live';
}

/** A 13th month's pay, with what was already paid out. */
export interface ItemWithPayout extends ThirteenthMonthItem {
  alreadyFinalized: boolean;
  finalizedAmount: number | null;
  finalizedPaidAt: string | null;
}

/** The 13th month's pay of somebody. Once it is finalized it stays, whatever they earn in the rest of the year. */
export const payoutOf = ({ finalizedAmount, thirteenthMonthPay }: ItemWithPayout): number =>
  finalizedAmount ?? thirteenthMonthPay;

/** How much more somebody would get if the year were paid out now. */
export const earnedSincePayout = (item: ItemWithPayout): number =>
  Math.max(0, roundToHundredths(item.thirteenthMonthPay - payoutOf(item)));

/** The report and its source. A phone without a connection may lack a part of the year. */
export type ThirteenthMonthEstimate = ThirteenthMonthReport<ItemWithPayout> & { dataSource: DataSource };

/** The pay periods that end in a year, in their order. */
export function periodsOfYear(schedule: PaySchedule, year: number): PayPeriod[] {
  const periods: PayPeriod[] = [];
  let day = startOfDay(year, 0, 1);
  for (;;) {
    const period = computePayPeriod(schedule, day);
    if (calendarAt(period.end).year > year) return periods;
    periods.push(period);
    day = new Date(period.end.getTime() + 1000);
  }
}

const scheduleOf = ({ paySchedule }: Pick<PaidPerson, 'paySchedule'>): PaySchedule => paySchedule ?? 'monthly_last';

/** The pay periods of a year that are over. The sums of the others still grow. */
export function endedPeriods(person: Pick<PaidPerson, 'paySchedule'>, year: number, now: Date): PayPeriod[] {
  return periodsOfYear(scheduleOf(person), year).filter(({ end }) => end < now);
}

/**
 * How many pay periods of a year are not over. Each pay schedule has its own. The period in which somebody left counts,
 * too, because their sum lacks its pay until it ends.
 */
export function countOpenPeriods(staff: readonly PaidPerson[], year: number, now: Date): number {
  const schedules = new Set<PaySchedule>(staff.length > 0 ? staff.map(scheduleOf) : ['monthly_last']);
  return sum([...schedules], (schedule) => {
    const open = periodsOfYear(schedule, year).filter(({ end }) => end >= now);
    const paid = staff.filter((person) => scheduleOf(person) === schedule);
    return open.filter((period) => staff.length === 0 || paid.some((person) => employedDuring(person, period))).length;
  });
}

/**
 * Whether somebody was added here after January 15 and may have earned something earlier in that year. People who were
 * hired on the day when they were added, or later, have not.
 */
export function isEnteredLate({ createdAt, hireDate }: PaidPerson, year: number): boolean {
  const entered = formatLocalDate(createdAt);
  return entered > `${year}-01-15` && entered <= `${year}-12-31` && (!hireDate || hireDate < entered);
}

type PaidPeriod = Pick<PayrollItem, 'userId' | 'periodStartBucket' | 'periodEndBucket'>;

/** The key of one person's period in a map of locked payrolls. */
export const lockedKey = ({ userId, periodStartBucket, periodEndBucket }: PaidPeriod) =>
  `${userId} ${periodStartBucket} ${periodEndBucket}`;

/**
 * The 13th month's pay that a person has earned in these periods. `locked` holds the gross salaries of locked payrolls.
 */
export function thirteenthMonthOf(
  records: PayRecords,
  periods: readonly PayPeriod[],
  { locked, rules, now }: { locked: ReadonlyMap<string, number>; rules: PayRules; now: Date },
): ThirteenthMonthItem | undefined {
  const { person } = records;
  const hired = person.hireDate ?? formatLocalDate(person.createdAt);
  const periodBreakdown = periods.flatMap((period): EarnedPeriod[] => {
    const pay = employedDuring(person, period) && computePay(records, period, rules, now, false);
    // Somebody who comes back gets a new hire date. Periods before it still apply if they were paid.
    if (!pay || (pay.periodEndBucket < hired && !isPaidFor(records, pay))) return [];
    const { periodStartBucket, periodEndBucket, payDateBucket, grossSalary } = pay;
    const days = { periodStartBucket, periodEndBucket, payDateBucket };
    const kept = locked.get(lockedKey(pay));
    // Missed days can cost more than a month's pay, but don't reduce other months.
    const earned = Math.max(0, kept ?? grossSalary);
    return [{ ...days, grossSalary: earned, source: kept === undefined ? 'live' : 'locked' }];
  });
  if (periodBreakdown.length === 0) return undefined;
  const earned = sum(periodBreakdown, ({ grossSalary }) => grossSalary);
  const paid = periodBreakdown.filter(({ grossSalary }) => grossSalary > 0);
  return {
    userId: person.id,
    userName: person.fullName || person.username,
    branchId: person.branchId,
    payType: person.payType,
    paySchedule: scheduleOf(person),
    employmentStatus: person.employmentStatus,
    totalBasicSalaryEarned: roundToHundredths(earned),
    thirteenthMonthPay: roundToHundredths(earned / 12),
    monthsWithEarnings: new Set(paid.map(({ periodEndBucket }) => periodEndBucket.slice(0, 7))).size,
    eligible: earned > 0,
    periodsIncluded: periodBreakdown.length,
    periodBreakdown,
  };
}

/** Whether a period, or a part of it, is marked as paid. If somebody leaves, the mark may end on their last day. */
const isPaidFor = ({ payments }: PayRecords, { periodStartBucket: from, periodEndBucket: to }: PayrollItem) =>
  payments.some(
    ({ paid, periodStartBucket, periodEndBucket }) => paid && periodStartBucket <= to && periodEndBucket >= from,
  );

const COLUMNS =
  'employee,employment_status,pay_schedule,months_with_earnings,total_basic_salary_earned,thirteenth_month_pay,eligible';

export function thirteenthMonthCsv(items: readonly ItemWithPayout[]): string {
  const lines = items.map((item) =>
    csvLine(
      item.userName,
      item.employmentStatus,
      item.paySchedule,
      item.monthsWithEarnings,
      item.totalBasicSalaryEarned.toFixed(2),
      payoutOf(item).toFixed(2),
      item.eligible ? 'yes' : 'no',
    ),
  );
  return [COLUMNS, ...lines].join('\n');
}

/** A year whose 13th month's pay was paid out. */
export interface ThirteenthMonthRun {
  id: number;
  year: number;
  lockedAt: string;
  lockedByName: string | null;
  payoutDate: string;
  totalPayout: number;
  itemCount: number;
}

export interface FinalizedThirteenthMonth extends ThirteenthMonthRun {
  items: (Pick<
    ThirteenthMonthItem,
    'userName' | 'totalBasicSalaryEarned' | 'thirteenthMonthPay' | 'monthsWithEarnings'
  > & {
    id: number;
    userId: number | null;
    /** The adjustment that pays the 13th month; null after somebody has deleted it. */
    payoutAdjustmentId: number | null;
    paidAt: string | null;
    snapshot: EarnedPeriod[];
  })[];
}

/**
 * The payout day in the settings, or the last day of a shorter month. If that day is past, today is the payout day,
 * because the payslip for an earlier day may already be paid.
 */
export function payoutDate(
  year: number,
  settings: { thirteenthMonthPayoutMonth: number; thirteenthMonthPayoutDay: number },
  today = todayLocalDate(),
): string {
  const [month, day] = [settings.thirteenthMonthPayoutMonth || 12, settings.thirteenthMonthPayoutDay || 24];
  const endOfMonth = calendarAt(startOfDay(year, month, 0)).day;
  return latest(formatLocalDate(startOfDay(year, month - 1, Math.min(day, endOfMonth))), today);
}
