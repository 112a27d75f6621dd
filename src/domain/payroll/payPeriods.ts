import { calendarAt, formatLocalDate, instantOn, latest, startOfDay, todayLocalDate } from '../dates.ts';
import type { Days } from '../period.ts';
import type { PaySchedule } from '../store/staff.ts';

/** The days for which somebody is paid at once, in the shop's calendar. */
export interface PayPeriod {
  /** The first instant. */
  start: Date;
  /** On the last day. */
  end: Date;
  payDate: Date;
}

/** The pay period in which a day lies. Without a pay schedule, people are paid by the month. */
export function computePayPeriod(schedule: PaySchedule | null, date: Date): PayPeriod {
  const at = calendarAt(date);
  const { year, month, day } = at;
  const [first, last] = daysOfPeriod(schedule ?? 'monthly_last');
  const end = new Date(startOfDay(year, month, last + 1).getTime() - 1000);
  return { start: startOfDay(year, month, first), end, payDate: new Date(end) };

  /** The first and the last day, counted from the start of this month: 0 is the last day of the month before. */
  function daysOfPeriod(paid: string): [number, number] {
    if (paid === 'daily') return [day, day];
    const [, weekday] = /^weekly_(\d)$/.exec(paid) ?? [];
    if (weekday) {
      const payday = day + ((Number(weekday) - at.weekday + 7) % 7);
      return [payday - 6, payday];
    }
    const endOfMonth = calendarAt(startOfDay(year, month + 1, 0)).day;
    if (paid === 'kinsenas') return day <= 15 ? [1, 15] : [16, endOfMonth];
    if (paid === 'monthly_10_20_last') return day <= 10 ? [1, 10] : day <= 20 ? [11, 20] : [21, endOfMonth];
    const payday = Number(/^monthly_(\d\d?)$/.exec(paid)?.[1]);
    if (!payday) return [1, endOfMonth];
    const endOfLastMonth = calendarAt(startOfDay(year, month, 0)).day;
    return day <= payday ? [payday + 1 - endOfLastMonth, payday] : [payday + 1, endOfMonth + payday];
  }
}

/** The first day of the pay period around an instant. */
export const periodStart = (schedule: PaySchedule | null, at: Date): string =>
  formatLocalDate(computePayPeriod(schedule, at).start);

/** The last day of the pay period around a day. */
export const periodEnd = (schedule: PaySchedule | null, day: string): string =>
  formatLocalDate(computePayPeriod(schedule, instantOn(day)).end);

/** The pay period before the one in which a day lies. */
export function periodBefore(schedule: PaySchedule | null, date: Date): PayPeriod {
  const { start } = computePayPeriod(schedule, date);
  return computePayPeriod(schedule, new Date(start.getTime() - 1));
}

/**
 * The day on which the last of the current pay periods ends. Only periods that include any of these `days` are
 * considered. Undefined if there are none.
 */
export function lastRunningDay(
  people: readonly { paySchedule: PaySchedule; terminatedAt: string | null }[],
  days?: Days,
  today = todayLocalDate(),
): string | undefined {
  const at = instantOn(today);
  const ends = people
    .filter(({ terminatedAt }) => !terminatedAt || terminatedAt >= today)
    .map(({ paySchedule }) => computePayPeriod(paySchedule, at))
    .filter(({ start, end }) => !days || (formatLocalDate(start) <= days.to && formatLocalDate(end) >= days.from))
    .map(({ end }) => formatLocalDate(end));
  return ends.length > 0 ? latest(...ends) : undefined;
}
