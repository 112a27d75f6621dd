import { expect, test } from 'vitest';
import { clocked, RULES, recordsOf } from './people.fixtures.ts';
import { endedPeriods, thirteenthMonthOf } from './thirteenthMonth.ts';

test('a month without work does not lower what the other months earned', () => {
  const records = recordsOf({
    person: {
      payType: 'monthly',
      payRate: '22000',
      paySchedule: 'monthly_last',
      createdAt: new Date('2026-03-01'),
      // Every day is a workday. A month has more days than its rate is divided by, so missing all costs more than the
      // rate.
      scheduledClockIn: '08:00',
      scheduledClockOut: '17:00',
    },
    clocked: clocked(...Array.from({ length: 30 }, (_, day) => `${day + 1} 08:00-17:00`)),
  });
  const now = new Date('2026-07-01T08:00+08:00');
  const basis = { locked: new Map<string, number>(), rules: RULES, now };
  const earned = thirteenthMonthOf(records, endedPeriods(records.person, 2026, now), basis);
  expect(earned?.periodBreakdown.map(({ grossSalary }) => grossSalary)).toEqual([0, 0, 0, 22000]);
  expect(earned).toMatchObject({ totalBasicSalaryEarned: 22000, thirteenthMonthPay: 1833.33 });
});
