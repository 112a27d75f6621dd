import { formatLocalDate, todayLocalDate } from '../dates.ts';
import { formatMoney } from '../money.ts';
import { formatPickerDateLabel, shortDayLabel } from '../period.ts';
import type { PaySchedule, PayType } from '../store/staff.ts';
import { payScheduleLabel } from './monthlyReport.ts';
import { computePayPeriod } from './payPeriods.ts';
import type { PayrollSums } from './payroll.ts';

// What the payroll says of each person.

/** "Mar 1–15", or "Mar 16 – Apr 15". */
export function payPeriodShortLabel({
  periodStartBucket: start,
  periodEndBucket: end,
}: Pick<PayrollSums, 'periodStartBucket' | 'periodEndBucket'>): string {
  if (start.slice(0, 7) === end.slice(0, 7)) return `${shortDayLabel(start)}–${Number(end.slice(8))}`;
  return `${shortDayLabel(start)} – ${shortDayLabel(end)}`;
}

/** For which of some days somebody has got their pay already; empty for none. */
export interface PaidDays {
  /** The last of those whose pay is kept: what is entered for them now is in no pay. */
  until: string;
  /** When a period ends that is paid and still open: what is entered for it is on its payslip by itself. */
  openUntil: string;
  /** Hours that were clocked on them are paid as well, approved or not. */
  isByHour?: boolean;
}

/** "This period ends on Dec 31. …": of one that is paid and may still grow. */
export const openPeriodText = (lastDay: string): string =>
  `This period ${lastDay < todayLocalDate() ? 'ended' : 'ends'} on ${shortDayLabel(lastDay)}. If the payslip shows more than was paid, pay the difference separately.`;

/** To whoever changes the time of a day; `missed` says what to do once its period is over. */
export function paidDayText({ until, openUntil }: PaidDays, missed: string): string {
  return until ? `This period is paid. ${missed}` : openUntil && `Already paid. ${openPeriodText(openUntil)}`;
}

export interface PayPeriodHistoryEntry {
  /** Its first day. */
  probe: string;
  /** "Mar 1 – Mar 15, 2026" */
  label: string;
}

const SHOWN_PERIODS: Partial<Record<string, number>> = { kinsenas: 24, weekly: 26, daily: 30 };

/** The pay periods before the one that begins on this day, the newest first: about a year of them. */
export function payPeriodHistory(
  schedule: PaySchedule,
  start: string,
  count = SHOWN_PERIODS[schedule.replace(/_.*/, '')] ?? 12,
): PayPeriodHistoryEntry[] {
  let first = new Date(`${start}T00:00`);
  return Array.from({ length: count }, () => {
    const before = new Date(first.getFullYear(), first.getMonth(), first.getDate() - 1);
    const period = computePayPeriod(schedule, before);
    first = period.start;
    const probe = formatLocalDate(first);
    return { probe, label: `${shortDayLabel(probe)} – ${formatPickerDateLabel(formatLocalDate(period.end))}` };
  });
}

/** "paid ₱2,760.00": what somebody got whose pay has become another one since. */
export const paidOtherwiseText = ({ handedOut, salary }: PayrollSums): string | undefined =>
  handedOut === undefined || handedOut === salary ? undefined : `paid ${formatMoney(handedOut)}`;

/** "₱900.00 unpaid from Jan 1–15", and ": no clock-out?" where hours in it were perhaps not worked. */
export function unpaidText({ unpaidBefore: unpaid }: Pick<PayrollSums, 'unpaidBefore'>): string | undefined {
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

/** As a narrow column has it. */
export function payScheduleColumnLabel(schedule: string): string {
  if (schedule === 'kinsenas') return 'Bi-Monthly';
  const [, day] = /^monthly_(\d+)$/.exec(schedule) ?? [];
  return day ? `${day}th of month` : payScheduleLabel(schedule);
}

const PER: Record<PayType, string> = { hourly: '/h', daily: '/d', monthly: '/mo' };

/** "₱610.00/d" */
export const payRateText = ({ payRate, payType }: PayrollSums): string => formatMoney(payRate) + PER[payType];
