/*
 * Checks when the screens are open around the parts of a day, and how its hours are written.
 * `hours` builds the working hours from a short text, and `dayShifts` turns them into minutes for
 * `isNearShift`.
 */
import { expect, test } from 'vitest';
import type { WorkingHours } from './schedules.ts';
import { dayShifts, describeShifts, isNearShift } from './shifts.ts';

/** Makes working hours from a text such as "08:00-12:00 13:00-17:00". A part that is free is "-". */
function hours(text: string): WorkingHours {
  // An empty side of the dash becomes null, so "08:00-" has a clock-in without a clock-out.
  const [morning = [], afternoon = []] = text.split(' ').map((part) => part.split('-').map((time) => time || null));
  const [morningClockIn = null, morningClockOut = null] = morning;
  const [afternoonClockIn = null, afternoonClockOut = null] = afternoon;
  return { morningClockIn, morningClockOut, afternoonClockIn, afternoonClockOut };
}

// In the split night, 28:00 is minute 1680. The first part closes at 1620, so the screens are open
// only because the second part moves to the next day, 1590 to 1800. A plain 03:00 is minute 180 of
// the first day, long before the opening.
test.each([
  ['08:00-12:00 13:00-17:00', { '06:59': false, '07:00': true, '12:30': true, '18:00': true, '18:01': false }],
  ['22:00-06:00', { '20:59': false, '21:00': true, '27:00': true, '31:00': true, '31:01': false, '03:00': false }],
  ['14:00-23:30', { '24:30': true, '24:31': false }],
  ['22:00-02:00 02:30-06:00', { '03:00': false, '28:00': true, '31:01': false }],
  ['08:00-', { '08:00': false }],
])('with the hours %s the screens open an hour before and close an hour after', (text, times) => {
  for (const [time, isOpen] of Object.entries(times)) {
    // Past midnight the hours of the day go on: 27:00 is three in the morning.
    const [hour = 0, minute = 0] = time.split(':').map(Number);
    expect([time, isNearShift(dayShifts(hours(text)), hour * 60 + minute)]).toEqual([time, isOpen]);
  }
});

test('the hours of a day are written without incomplete parts', () => {
  expect(describeShifts(hours('8:00-12:00 13:00-17:00'))).toBe('08:00–12:00, 13:00–17:00');
  // Seconds are dropped, and a day without a complete part gives null.
  expect([describeShifts(hours('- 13:00-17:00:30')), describeShifts(hours('08:00-'))]).toEqual(['13:00–17:00', null]);
});
