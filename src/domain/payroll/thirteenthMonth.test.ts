import { expect, test } from 'vitest';
import { clocked, RULES, recordsOf } from './people.fixtures.ts';
import { countOpenPeriods, endedPeriods, thirteenthMonthOf } from './thirteenthMonth.ts';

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

test('the period in which somebody left is open until it ends, even if nobody else has their pay schedule', () => {
  const { person: weekly } = recordsOf({ person: { paySchedule: 'weekly_6' } });
  const left = { employmentStatus: 'terminated', terminatedAt: new Date('2026-12-20T17:00+08:00') } as const;
  const { person: monthly } = recordsOf({ person: { paySchedule: 'monthly_last', ...left } });
  const openOn = (day: string) => countOpenPeriods([weekly, monthly], 2026, new Date(`${day}T08:00+08:00`));
  // The last week of the year ends on December 26.
  expect(['2026-12-26', '2026-12-27', '2027-01-01'].map(openOn)).toEqual([2, 1, 0]);
});
