/*
 * Checks the summary of hours and the labor cost of a day against one fixed moment. The small
 * builders make staff and worked days, so each test states only the details that matter to it.
 */
import { expect, test } from 'vitest';
import { laborCostOf, type SummaryPerson, summarize } from './summary.ts';

const NOW = new Date('2026-12-09T12:00+08:00');
const person = (id: number, details: Partial<SummaryPerson>): SummaryPerson => ({
  id,
  name: `Staff ${id}`,
  payType: null,
  payRate: null,
  paySchedule: 'kinsenas',
  isFlexibleHours: false,
  ...details,
});
/**
 * The name differs from "Staff 1" and the like, which shows whether a result took its name from
 * the staff list or from the worked day.
 */
const worked = (userId: number, day: string, minutes: number) => ({ userId, userName: 'At work', day, minutes });

test('the summary has the hours of each person in their own pay period', () => {
  const staff = [person(1, { paySchedule: 'weekly_0' }), person(2, {}), person(3, {})];
  // The 480 minutes fall before the week of person 1, which leaves 600, or 10 hours. That is
  // exactly the limit for seven days and not low. 1285 minutes are 21.42 hours, just under the
  // limit of 21.43 for 15 days.
  const days = [worked(1, '2026-12-06', 480), worked(1, '2026-12-07', 600), worked(2, '2026-12-01', 1285)];
  const { perUserPeriod, hoursPeriod, hoursToday, uniformPeriod } = summarize(
    staff,
    [...days, worked(9, '2026-12-01', 60), worked(9, '2026-12-09', 30)],
    NOW,
  );
  expect(perUserPeriod).toMatchObject([
    { userId: 2, hours: 21.42, periodStart: '2026-12-01', periodEnd: '2026-12-15', periodDays: 15, lowHours: true },
    { userId: 1, hours: 10, periodStart: '2026-12-07', periodEnd: '2026-12-13', periodDays: 7, lowHours: false },
    { userId: 9, userName: 'At work', hours: 1.5, periodStart: null, periodDays: 7 },
    { userId: 3, hours: 0 },
  ]);
  // 1285, 600 and 90 minutes make 32.92 hours. Person 9 is not on the staff but still counts,
  // within the span of all the periods. One weekly schedule among the others rules out a uniform
  // period.
  expect([hoursPeriod, hoursToday, uniformPeriod]).toEqual([32.92, 0.5, null]);
  expect(summarize(staff.slice(1), [], NOW).uniformPeriod).toEqual({ start: '2026-12-01', end: '2026-12-15' });
});

test('a day costs a thirtieth of the pay for a month, a daily rate, or the hours worked', () => {
  const staff = [
    person(1, { payType: 'monthly', payRate: '7500' }),
    person(2, { payType: 'hourly', payRate: '80' }),
    person(3, { payType: 'daily', payRate: '610' }),
    person(4, { payRate: '1000' }),
  ];
  const today = staff.map(({ id }) => worked(id, '2026-12-09', 90));
  // 7500 is divided by 15 days, 90 minutes at 80 an hour cost 120, and the daily rate is due in
  // full. Person 4 has no pay type and costs nothing, and the record of the day before is left
  // out.
  expect(laborCostOf('2026-12-09', [...today, worked(3, '2026-12-08', 90)], staff)).toBe(500 + 120 + 610);
});
