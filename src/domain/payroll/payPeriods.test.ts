/*
 * Checks where pay periods begin and end, and until which day a month stays open. The first table
 * sends one day per row through `computePayPeriod`; the second gives `lastRunningDay` a fixed
 * today, so that its results do not depend on the clock.
 */
import { expect, test } from 'vitest';
import { calendarAt, formatLocalDate } from '../dates.ts';
import type { PaySchedule } from '../store/staff.ts';
import { computePayPeriod, lastRunningDay } from './payPeriods.ts';

// A weekly period ends on the next payday, which may be the day itself: Saturday 2025-05-03 is six
// days before Friday the 9th, so its period starts on the 3rd.
test.each<[PaySchedule | null, string, string, string]>([
  ['daily', '2026-02-28', '2026-02-28', '2026-02-28'],
  ['weekly_5', '2025-05-02', '2025-04-26', '2025-05-02'],
  ['weekly_5', '2025-05-03', '2025-05-03', '2025-05-09'],
  ['weekly_0', '2025-04-30', '2025-04-28', '2025-05-04'],
  ['kinsenas', '2024-02-15', '2024-02-01', '2024-02-15'],
  ['kinsenas', '2024-02-20', '2024-02-16', '2024-02-29'],
  ['monthly_10_20_last', '2026-01-31', '2026-01-21', '2026-01-31'],
  ['monthly_15', '2026-03-15', '2026-02-16', '2026-03-15'],
  ['monthly_25', '2025-12-26', '2025-12-26', '2026-01-25'],
  ['monthly_25', '2026-01-10', '2025-12-26', '2026-01-25'],
  [null, '2026-02-03', '2026-02-01', '2026-02-28'],
])('with the pay schedule %s, the period around %s is from %s to %s', (schedule, day, start, end) => {
  const period = computePayPeriod(schedule, new Date(`${day}T18:00+08:00`));
  expect([period.start, period.end].map(formatLocalDate)).toEqual([start, end]);
  // The period ends one second before midnight, hence hour 23.
  expect([calendarAt(period.start).hour, calendarAt(period.end).hour, period.payDate]).toEqual([0, 23, period.end]);
});

test.each([
  [
    'the current month is open until its last pay period ends',
    ['kinsenas', 'monthly_last'],
    '',
    '2026-12',
    '2026-12-31',
  ],
  [
    'last month is open until a current period that began in it ends',
    ['kinsenas', 'monthly_25'],
    '',
    '2026-11',
    '2026-12-25',
  ],
  ['somebody who has left keeps no month open', ['monthly_25'], '2026-12-09', '2026-12', undefined],
  ['a month without current periods is not open', ['kinsenas', 'monthly_25'], '', '2026-10', undefined],
] as const)('%s', (_, schedules, terminatedAt, month, until) => {
  const people = schedules.map((paySchedule) => ({ paySchedule, terminatedAt }));
  // The bounds are compared as text, so 2026-11-31 works although November has no such day.
  expect(lastRunningDay(people, { from: `${month}-01`, to: `${month}-31` }, '2026-12-10')).toBe(until);
});
