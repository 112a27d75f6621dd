/*
 * Pins the texts that name pay periods, schedules and due days, including how many past periods
 * are listed when no count is given.
 */
import { expect, test } from 'vitest';
import type { PaySchedule } from '../store/staff.ts';
import { payDueText, payPeriodHistory, payScheduleColumnLabel } from './payrollTexts.ts';

// The count depends on the part of the schedule before the first underscore: `weekly_6` becomes
// `weekly` and gives 26, while `monthly_15` finds no entry and falls back to 12. The period that
// begins on the given day is left out.
test.each<[PaySchedule, string, number, string[]]>([
  ['kinsenas', '2026-03-16', 24, ['Mar 1 – Mar 15, 2026', 'Feb 16 – Feb 28, 2026', 'Feb 1 – Feb 15, 2026']],
  ['monthly_10_20_last', '2026-03-11', 12, ['Mar 1 – Mar 10, 2026', 'Feb 21 – Feb 28, 2026', 'Feb 11 – Feb 20, 2026']],
  ['monthly_15', '2026-01-16', 12, ['Dec 16 – Jan 15, 2026', 'Nov 16 – Dec 15, 2025']],
  ['weekly_6', '2026-03-15', 26, ['Mar 8 – Mar 14, 2026']],
  ['daily', '2026-03-01', 30, ['Feb 28 – Feb 28, 2026']],
])('with the pay schedule %s, the history before %s lists %i periods', (schedule, start, count, first) => {
  const labels = payPeriodHistory(schedule, start).map(({ label }) => label);
  expect([labels.length, labels.slice(0, first.length)]).toEqual([count, first]);
});

test('pay schedules and due days fit into narrow columns', () => {
  expect(['kinsenas', 'monthly_last', 'monthly_20', 'weekly_3', 'daily'].map(payScheduleColumnLabel)).toEqual([
    'Bi-Monthly',
    'Monthly (last day)',
    '20th of month',
    'Weekly (Wednesday)',
    'Daily',
  ]);
  expect([-2, 0, 1, 3].map(payDueText)).toEqual(['2d ago', 'today', 'tomorrow', 'in 3d']);
});
