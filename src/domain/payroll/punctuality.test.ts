/*
 * Checks what a clock-in screen tells a person about lateness, and that it agrees with payroll.
 * The first two tables give punctualityAt weekly hours, usual hours or an override, and compare
 * the start that it finds for the latest clock-in. The last table runs deductedForArrival and the
 * payslip on the same records and rules, so a change to one calculation that leaves out the other
 * fails here.
 */
import { expect, test } from 'vitest';
import { clocked, type Given, hours, pay, RULES, recordsOf, weekly } from './people.fixtures.ts';
import { deductedForArrival, punctualityAt } from './punctuality.ts';

// The number before a time is the day of June 2026, and a record that ends in a dash is still
// open. After work into the second part, the due time is an hour after the last clock-out: 13:10
// gives 14:10, so 16:55 is 165 minutes late. At 19:00 the shift is over, so lateness stops at its
// end: 17:00 less 16:30 is 30.
test.each([
  // Weekly hours and time records; when the last one was due, and by how many minutes it was late.
  ['08:00-17:00', '1 08:12-', '08:00', 12],
  ['08:00-17:00', '1 07:50-', '08:00', -10],
  ['08:00-17:00', '1 08:00-12:00, 1 13:00-', '08:00', null],
  ['08:00-12:00 13:00-17:00', '1 08:00-12:00, 1 13:05-', '13:00', 5],
  ['08:00-12:00 13:00-17:00', '1 08:00-14:00, 1 15:00-', '13:00', null],
  ['08:00-12:00 13:00-17:00', '1 08:00-12:57, 1 13:50-', '13:00', null],
  ['08:00-12:00 13:00-17:00', '1 08:00-12:57, 1 13:58-', '13:57', 1],
  ['08:00-12:00 13:00-17:00', '1 08:00-13:10, 1 16:55-', '14:10', 165],
  ['08:00-12:00 13:00-17:00', '1 08:00-15:30, 1 19:00-', '16:30', 30],
  ['08:00-17:00', '1 08:00-17:00, 1 18:00-', null, null],
  ['22:00-06:00', '1 22:00-01:00, 2 01:40-', '22:00', null],
  ['22:00-06:00', '2 00:30-', '22:00', 150],
  ['00:00-08:00', '1 23:50-', '00:00', -10],
])('with the hours %s, the last of the records %s was due at %s and is late by %s', (hours, times, due, lateBy) => {
  const ofPerson = clocked(...times.split(', '));
  // Every weekday has the hours, because an arrival can belong to a neighbouring day: 23:50 is ten
  // minutes early for the next day, and 00:30 is 150 minutes late for the day before.
  const schedule = weekly('0,1,2,3,4,5,6', ...(hours.split(' ') as [string, string?]));
  const records = recordsOf({ weekly: [schedule], clocked: ofPerson });
  expect(punctualityAt(records, ofPerson.at(-1)!.clockIn)).toEqual({ due, lateBy });
});

// Unpaid leave keeps the usual start, while paid leave has no due time, because punctualityAt
// returns before it looks at any hours.
test.each<[string, object | undefined, string | null]>([
  ['no other hours', undefined, '08:00'],
  ['a day off', { isLeave: false }, null],
  ['leave', { isLeave: true }, '08:00'],
  ['paid leave', { isLeave: true, leaveKind: 'paid' }, null],
  ['another start', { isLeave: false, morningClockIn: '10:00' }, '10:00'],
])('a usual start without an end gives way to the hours of the day: %s', (_, changes, due) => {
  // The changes are spread last, so that a row's own start replaces the empty hours.
  const override = { day: '2026-06-01', isLeave: false, leaveKind: null, ...hours('-'), ...changes };
  const person = { scheduledClockIn: '08:00' };
  const ofPerson = clocked('1 08:40-');
  const records = recordsOf({ person, clocked: ofPerson, overrides: changes ? [override] : [] });
  expect(punctualityAt(records, ofPerson[0]!.clockIn).due).toBe(due);
});

const daily = { weekly: [weekly('0,1,2,3,4,5,6', '08:00-12:00', '13:00-17:00')] };
const lateTwice = clocked('1 08:02-12:00', '1 13:04-');

// The number is what the last clock-in alone costs. Each late minute counts three times: 13:04 is
// 4 minutes after 13:00 and costs 12, and with a start at 13:02 it costs 6.
test.each<[string, Given, object, number]>([
  ['comes late to both parts of the day', { clocked: lateTwice }, {}, 12],
  ['is forgiven five minutes', { clocked: lateTwice }, { graceMinutes: 5 }, 0],
  ['works where lateness costs nothing', { clocked: lateTwice }, { lateMultiplier: 0 }, 0],
  ['comes back from a break', { clocked: clocked('1 13:00-14:00', '1 14:30-') }, {}, 0],
  ['was gone for a moment', { clocked: clocked('1 13:00-13:03', '1 13:04-') }, {}, 0],
  [
    'has other hours that day',
    { overrides: [{ day: '2026-06-01', isLeave: false, leaveKind: null, ...hours('13:02-17:00') }] },
    {},
    6,
  ],
  ['has flexible hours', { person: { isFlexibleHours: true } }, {}, 0],
  ['is paid by the hour', { person: { payType: 'hourly' } }, {}, 12],
  ['has no rate', { person: { payRate: null } }, {}, 0],
])('a clock-in shows the same deduction as the payslip if the person %s', (_, given, rules, expected) => {
  const records = { ...daily, clocked: clocked('1 13:04-'), ...given };
  // Without grace, even a few late minutes count, unless a row sets its own.
  const all = { ...RULES, graceMinutes: 0, ...rules };
  const last = records.clocked.at(-1)!.clockIn;
  expect(deductedForArrival(recordsOf(records), all, last)).toBe(expected);
  // The payslip deducts the same, besides what it deducts for earlier clock-ins.
  const before = { ...records, clocked: records.clocked.slice(0, -1) };
  // Both payslips are computed for the moment of the last clock-in, once with it and once without
  // it. What 08:02 costs is in both, so the difference leaves only the 12 for 13:04.
  const [now, then] = [records, before].map((known) => pay(known, { rules: all, now: new Date(last) }));
  expect((now?.lateDeductionMinutes ?? 0) - (then?.lateDeductionMinutes ?? 0)).toBe(expected);
});
