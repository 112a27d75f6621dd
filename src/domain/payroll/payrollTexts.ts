import { formatLocalDate, instantOn, todayLocalDate } from '../dates.ts';
import { formatMoney } from '../money.ts';
import { formatPickerDateLabel, shortDayLabel } from '../period.ts';
import type { PaySchedule, PayType } from '../store/staff.ts';
import { payScheduleLabel } from './monthlyReport.ts';
import { computePayPeriod } from './payPeriods.ts';
import type { ListedPayrollItem } from './payroll.ts';

// Texts about a person's pay.

/** "Mar 1–15", or "Mar 16 – Apr 15". */
export function payPeriodShortLabel({
  periodStartBucket: start,
  periodEndBucket: end,
}: Pick<ListedPayrollItem, 'periodStartBucket' | 'periodEndBucket'>): string {
  if (start.slice(0, 7) === end.slice(0, 7)) return `${shortDayLabel(start)}–${Number(end.slice(8))}`;
  return `${shortDayLabel(start)} – ${shortDayLabel(end)}`;
}

/** The first paid part of a range of days, for one person. A day is an empty text if there is none. */
export interface PaidDays {
  /** The first day whose pay is final. */
  from: string;
  /** The last day whose pay is final. */
  until: string;
  /**
   * The last day of a period that is marked as paid but still open. Hours that are entered for this period appear on
   * its payslip automatically.
   */
  openUntil: string;
  /**
   * Whether the person is paid by the hour. Then the clocked hours of these days are already paid, even without an
   * approval.
   */
  isByHour?: boolean;
}

/** "This period ends on Dec 31. …", for a period that is marked as paid but may still grow. */
export const openPeriodText = (lastDay: string): string =>
  `This period ${lastDay < todayLocalDate() ? 'ended' : 'ends'} on ${shortDayLabel(lastDay)}. If the payslip then shows more than was paid, pay the difference separately.`;

/** A warning for changes to a day that is already paid. `missed` says what to do if the pay is already kept. */
export function paidDayText({ until, openUntil }: PaidDays, missed: string): string {
  return until ? `This period is paid. ${missed}` : openUntil && `Already paid. ${openPeriodText(openUntil)}`;
}

export interface PayPeriodHistoryEntry {
  /** The first day of the period. */
  probe: string;
  /** "Mar 1 – Mar 15, 2026" */
  label: string;
}

const SHOWN_PERIODS: Partial<Record<string, number>> = { kinsenas: 24, weekly: 26, daily: 30 };

/** The pay periods before the one that begins on this day, the newest first: at most a year of them. */
export function payPeriodHistory(
  schedule: PaySchedule,
  start: string,
  count = SHOWN_PERIODS[schedule.replace(/_.*/, '')] ?? 12,
): PayPeriodHistoryEntry[] {
  let first = instantOn(start);
  return Array.from({ length: count }, () => {
    const period = computePayPeriod(schedule, new Date(first.getTime() - 1));
    first = period.start;
    const probe = formatLocalDate(first);
    return { probe, label: `${shortDayLabel(probe)} – ${formatPickerDateLabel(formatLocalDate(period.end))}` };
  });
}

/** "paid ₱2,760.00", if the pay has changed since it was handed out, or if it was handed out with another period. */
export const paidAmountText = ({ handedOut, salary, paid }: ListedPayrollItem): string | undefined =>
  handedOut === undefined || (paid && handedOut === salary) ? undefined : `paid ${formatMoney(handedOut)}`;

/** "₱900.00 unpaid from Jan 1–15", followed by ": no clock-out?" if a clock-out seems to be missing. */
export function unpaidText({ unpaidBefore: unpaid }: Pick<ListedPayrollItem, 'unpaidBefore'>): string | undefined {
  if (!unpaid) return undefined;
  const { periodStartBucket: start, periodEndBucket: end } = unpaid;
  const period = start === end ? shortDayLabel(start) : payPeriodShortLabel(unpaid);
  return `${formatMoney(unpaid.amount)} unpaid from ${period}${unpaid.forgottenClockOuts ? ': no clock-out?' : ''}`;
}

/** "today", "in 3d", "2d ago" */
export function payDueText(days: number): string {
  if (days < 0) return `${-days}d ago`;
  return days === 0 ? 'today' : days === 1 ? 'tomorrow' : `in ${days}d`;
}

/** The pay schedule, short enough for a narrow column. */
export function payScheduleColumnLabel(schedule: string): string {
  if (schedule === 'kinsenas') return 'Bi-Monthly';
  const [, day] = /^monthly_(\d+)$/.exec(schedule) ?? [];
  return day ? `${day}th of month` : payScheduleLabel(schedule);
}

const PER: Record<PayType, string> = { hourly: '/h', daily: '/d', monthly: '/pay' };

/** "₱610.00/d". A monthly rate is the pay for one payday, but with flexible hours it is the pay for a month. */
export const payRateText = ({ payRate, payType, isFlexibleHours }: ListedPayrollItem): string =>
  formatMoney(payRate) + (payType === 'monthly' && isFlexibleHours ? '/mo' : PER[payType]);
