import { calendarAt, formatLocalDate, startOfDay } from './dates.ts';

/** The days from `from` to `to`, both included, such as "2026-12-01". An empty `from` or `to` leaves that end open. */
export interface Days {
  from: string;
  to: string;
}

/** Periods that a screen can offer. */
export const periodLabels = {
  today: 'Today',
  yesterday: 'Yesterday',
  week: 'This Week',
  month: 'This Month',
  year: 'This Year',
  all: 'All Time',
  custom: 'Custom',
};
export type PeriodName = keyof typeof periodLabels;

/**
 * The period that somebody chose on a screen. The days belong to "Custom" and are kept while another period is chosen.
 */
export interface ChosenPeriod<Name extends string = PeriodName> extends Days {
  period: Name;
}

/**
 * The days of a period. A week is today and the six days before. A month or a year goes from its first day to today.
 */
export function periodDays(period: PeriodName, { from, to }: Days, now = new Date()): Days {
  const { year, month, day } = calendarAt(now);
  const since = (month: number, day: number) => ({
    from: formatLocalDate(startOfDay(year, month, day)),
    to: formatLocalDate(now),
  });
  switch (period) {
    case 'today':
      return since(month, day);
    case 'yesterday': {
      const yesterday = formatLocalDate(startOfDay(year, month, day - 1));
      return { from: yesterday, to: yesterday };
    }
    case 'week':
      return since(month, day - 6);
    case 'month':
      return since(month, 1);
    case 'year':
      return since(0, 1);
    case 'all':
      return { from: '', to: '' };
    case 'custom':
      return { from, to };
  }
}

/** The name of a chosen period: "This Week", "2026-12-01 → 2026-12-15". */
export function periodText({ period, from, to }: ChosenPeriod): string {
  return period === 'custom' && from && to ? daysText({ from, to }) : periodLabels[period];
}

/** "2026-12-01 → 2026-12-15", or just "2026-12-01" for a single day. */
export function daysText({ from, to }: Days): string {
  return from === to ? from : `${from} → ${to}`;
}

/** The first and last day of a month; January is 0. */
export function monthDays(year: number, month: number): Days {
  return { from: formatLocalDate(startOfDay(year, month, 1)), to: formatLocalDate(startOfDay(year, month + 1, 0)) };
}

const MOST_DAYS = 366;

/** All days from the first to the last, at most 366. */
export function datesInRange(first: string, last: string): string[] {
  const [start, end] = [Date.parse(first), Date.parse(last)];
  const count = Math.min((end - start) / 86_400_000 + 1, MOST_DAYS);
  return Array.from({ length: Math.max(0, count) || 0 }, (_, at) =>
    new Date(start + at * 86_400_000).toISOString().slice(0, 10),
  );
}

export const MONTH_NAMES = [
  'January',
  'February',
  'March',
  'April',
  'May',
  'June',
  'July',
  'August',
  'September',
  'October',
  'November',
  'December',
];

/** "Mar 5, 2026" for the day "2026-03-05". */
export function formatPickerDateLabel(day: string): string {
  return `${shortDayLabel(day)}, ${day.slice(0, 4)}`;
}

/** "Mar 1, 2026 – Mar 15, 2026" */
export function formatDateRange(first: string, last: string): string {
  return `${formatPickerDateLabel(first)} – ${formatPickerDateLabel(last)}`;
}

/** "Mar 5", where the year is clear. */
export function shortDayLabel(day: string): string {
  const [, month = 0, date = 0] = day.split('-').map(Number);
  return `${MONTH_NAMES[month - 1]?.slice(0, 3)} ${date}`;
}

/** "Mar 05" */
export function formatShortDay(day: string): string {
  return `${shortDayLabel(day).slice(0, 3)} ${day.slice(8)}`;
}
