import { expect, test } from 'vitest';
import { scheduledEnd } from './clockedTime.ts';
import { dayShifts } from './shifts.ts';

const NONE = { morningClockIn: null, morningClockOut: null, afternoonClockIn: null, afternoonClockOut: null };
const MORNING = { ...NONE, morningClockIn: '08:00', morningClockOut: '12:00' };
const AFTERNOON = { ...NONE, afternoonClockIn: '13:00', afternoonClockOut: '17:00' };
const DAY = { ...MORNING, afternoonClockIn: '13:00', afternoonClockOut: '17:00' };
const NIGHT = { ...NONE, morningClockIn: '22:00', morningClockOut: '06:00' };

test.each([
  [DAY, '23T07:55', '23T12:00'],
  [DAY, '23T11:59', '23T12:00'],
  [DAY, '23T12:00', '23T17:00'],
  [DAY, '23T17:30', null],
  [AFTERNOON, '23T07:00', '23T17:00'],
  [NIGHT, '23T21:50', '24T06:00'],
  // The person is back from a break in last night's shift.
  [NIGHT, '24T02:45', '24T06:00'],
  [NONE, '23T08:00', null],
])('with the hours %j on the 23rd, a clock-in on the %s ends at %s', (hours, clockIn, end) => {
  const manila = (time: string) => Date.parse(`2026-12-${time}+08:00`);
  const day = `2026-12-${clockIn.slice(0, 2)}`;
  const time = { day, clockIn: manila(clockIn), clockOut: null, durationMinutes: null, branchId: null };
  const shiftsOn = (day: string) => dayShifts(day === '2026-12-23' ? hours : NONE);
  expect(scheduledEnd(time, shiftsOn)).toBe(end && manila(end));
});
