/*
 * Checks how named periods and pairs of days become calendar days and labels, passing a fixed time
 * as now so that the results don't depend on the day of the run.
 */
import { expect, test } from 'vitest';
import { parseInstant } from './dates.ts';
import { datesInRange, formatPickerDateLabel, type PeriodName, periodDays } from './period.ts';

/**
 * Every row gets these days, so the other periods must ignore them, and "custom" must keep its
 * open end.
 */
const custom = { from: '2025-11-30', to: '' };

// The week row counts back across a month: day 4 - 6 is -2, which must roll over to February 26.
test.each<[now: string, period: PeriodName, from: string, to: string]>([
  ['2026-03-15T00:30', 'today', '2026-03-15', '2026-03-15'],
  ['2026-03-01T12:00', 'yesterday', '2026-02-28', '2026-02-28'],
  ['2026-03-04T12:00', 'week', '2026-02-26', '2026-03-04'],
  ['2026-03-15T23:59', 'month', '2026-03-01', '2026-03-15'],
  ['2026-03-15T12:00', 'year', '2026-01-01', '2026-03-15'],
  ['2026-03-15T12:00', 'all', '', ''],
  ['2026-03-15T12:00', 'custom', '2025-11-30', ''],
])('at %s %s is from "%s" to "%s"', (now, period, from, to) => {
  expect(periodDays(period, custom, parseInstant(now))).toEqual({ from, to });
});

test('a day is written with the short name of its month', () => {
  expect(formatPickerDateLabel('2026-03-05')).toBe('Mar 5, 2026');
});

test('a range of days can cross months, is empty if reversed, and has at most 366 days', () => {
  expect(datesInRange('2024-02-28', '2024-03-01')).toEqual(['2024-02-28', '2024-02-29', '2024-03-01']);
  // Two days back gives a count of -2 + 1 = -1, which is raised to 0.
  expect(datesInRange('2024-03-01', '2024-02-28')).toEqual([]);
  expect(datesInRange('2024-01-01', '2030-01-01')).toHaveLength(366);
});
