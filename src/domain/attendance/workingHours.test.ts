/*
 * Checks which hours apply to a person on a given day for each of five uses: closing the day, the
 * schedule lock, payroll, manual entry and the person's own week. Every case combines usual hours,
 * weekly schedules and an override for the day. The schedules start at different times, so the
 * start of the morning alone tells which source was used.
 */
import { expect, test } from 'vitest';
import type { WorkingHours } from './schedules.ts';
import {
  hoursForDayClose,
  hoursForManualEntry,
  hoursForOwnWeek,
  hoursForPayroll,
  hoursForScheduleLock,
  type Schedules,
} from './workingHours.ts';

/**
 * With null, all four times are null, which makes a day without hours.
 */
const from = (morningClockIn: string | null): WorkingHours => ({
  morningClockIn,
  morningClockOut: morningClockIn && '12:00',
  afternoonClockIn: null,
  afternoonClockOut: null,
});
const USUAL = {
  person: { scheduledClockIn: '09:00', scheduledClockOut: '12:00', afternoonClockIn: null, afternoonClockOut: null },
};
/**
 * Both schedules include Tuesday (2), where the first in the list must win. The spaces in the
 * second list must not matter.
 */
const WEEKLY = {
  ...USUAL,
  weekly: [
    { ...from('07:00'), daysOfWeek: '1,2' },
    { ...from('06:00'), daysOfWeek: ' 2, 6' },
  ],
};
/**
 * The dates fix the weekdays: Monday is in the first schedule only, Saturday in the second only,
 * and Sunday in neither.
 */
const MONDAY = '2026-12-21';
const TUESDAY = '2026-12-22';
const SATURDAY = '2026-12-26';
const SUNDAY = '2026-12-27';
const OFF = null;

/**
 * The table has the start of the morning that each use gets. The uses differ on some days, so each has its own
 * function.
 */
test.each<[string, string, Omit<Schedules, 'weekly'> & Partial<Schedules>, Record<string, string | null>]>([
  [
    'a weekday with two schedules',
    TUESDAY,
    WEEKLY,
    { close: '07:00', lock: '07:00', payroll: '07:00', entry: '07:00', own: '07:00' },
  ],
  [
    'a weekday of the second schedule',
    SATURDAY,
    WEEKLY,
    { close: '06:00', lock: '06:00', payroll: '06:00', entry: '06:00', own: '06:00' },
  ],
  [
    'a weekday without a schedule',
    SUNDAY,
    WEEKLY,
    { close: OFF, lock: '07:00', payroll: OFF, entry: '07:00', own: OFF },
  ],
  [
    'somebody without weekly schedules',
    SUNDAY,
    USUAL,
    { close: '09:00', lock: '09:00', payroll: '09:00', entry: '09:00', own: '09:00' },
  ],
  [
    'a day with hours of its own',
    MONDAY,
    { ...WEEKLY, override: { ...from('10:00'), isLeave: false } },
    { close: '10:00', lock: '10:00', payroll: '10:00', entry: '07:00', own: '07:00' },
  ],
  [
    'a day off',
    MONDAY,
    { ...WEEKLY, override: { ...from(null), isLeave: false } },
    { close: OFF, lock: OFF, payroll: OFF, entry: '07:00', own: '07:00' },
  ],
  [
    'a day of leave',
    MONDAY,
    { ...WEEKLY, override: { ...from(null), isLeave: true } },
    { close: OFF, lock: OFF, payroll: '07:00', entry: '07:00', own: '07:00' },
  ],
  ['somebody without any hours', MONDAY, {}, { close: OFF, lock: OFF, payroll: OFF, entry: OFF, own: OFF }],
])('each use gets its own hours for %s', (_, day, known, expected) => {
  // `known` comes last, so its weekly schedules replace the empty list.
  const schedules = { weekly: [], ...known };
  // `hoursForOwnWeek` takes a weekday instead of a date, so an override for one day can't reach
  // it. A date without a time is read as midnight UTC, hence `getUTCDay`: the local weekday would
  // be a day early west of Greenwich.
  const hours = {
    close: hoursForDayClose(day, schedules),
    lock: hoursForScheduleLock(day, schedules),
    payroll: hoursForPayroll(day, schedules, false),
    entry: hoursForManualEntry(day, schedules),
    own: hoursForOwnWeek(new Date(day).getUTCDay(), schedules),
  };
  expect(Object.fromEntries(Object.entries(hours).map(([use, { morningClockIn }]) => [use, morningClockIn]))).toEqual(
    expected,
  );
});

test('people with flexible hours have no schedule in payroll', () => {
  // Monday has hours from 07:00 in `WEEKLY`, so the nulls can come only from the last argument.
  expect(hoursForPayroll(MONDAY, WEEKLY, true)).toEqual(from(null));
});
