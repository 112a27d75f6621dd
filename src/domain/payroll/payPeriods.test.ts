import { expect, test } from 'vitest';
import { formatLocalDate } from '../dates.ts';
import type { PaySchedule } from '../store/staff.ts';
import { computePayPeriod } from './payPeriods.ts';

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
])('who is paid %s has on %s the period %s to %s', (schedule, day, start, end) => {
  const period = computePayPeriod(schedule, new Date(`${day}T18:00`));
  expect([period.start, period.end].map(formatLocalDate)).toEqual([start, end]);
  expect([period.start.getHours(), period.end.getHours(), period.payDate]).toEqual([0, 23, period.end]);
});
