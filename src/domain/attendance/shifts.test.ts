import { expect, test } from 'vitest';
import type { WorkingHours } from './schedules.ts';
import { describeShifts, isNearShift, scheduledEnd } from './shifts.ts';

/** "08:00-12:00 13:00-17:00"; "-" for a part that is free. */
function hours(text: string): WorkingHours {
  const [morning = [], afternoon = []] = text.split(' ').map((part) => part.split('-').map((time) => time || null));
  const [morningClockIn = null, morningClockOut = null] = morning;
  const [afternoonClockIn = null, afternoonClockOut = null] = afternoon;
  return { morningClockIn, morningClockOut, afternoonClockIn, afternoonClockOut };
}

test.each([
  ['08:00-12:00 13:00-17:00', { '06:59': false, '07:00': true, '12:30': true, '18:00': true, '18:01': false }],
  ['22:00-06:00', { '20:59': false, '21:00': true, '27:00': true, '31:00': true, '31:01': false, '03:00': false }],
  ['14:00-23:30', { '24:30': true, '24:31': false }],
  ['08:00-', { '08:00': false }],
])('with the hours %s the screens open an hour before and close an hour after', (text, times) => {
  for (const [time, isOpen] of Object.entries(times)) {
    // Past midnight the hours of the day go on: 27:00 is three in the morning.
    const [hour = 0, minute = 0] = time.split(':').map(Number);
    expect([time, isNearShift(hours(text), hour * 60 + minute)]).toEqual([time, isOpen]);
  }
});

test('the hours of a day in words', () => {
  expect(describeShifts(hours('8:00-12:00 13:00-17:00'))).toBe('08:00–12:00, 13:00–17:00');
  expect([describeShifts(hours('- 13:00-17:00:30')), describeShifts(hours('08:00-'))]).toEqual(['13:00–17:00', null]);
});

test.each([
  ['08:00-12:00 13:00-17:00', '2026-12-23T07:55', '2026-12-23T12:00'],
  ['08:00-12:00 13:00-17:00', '2026-12-23T11:59', '2026-12-23T12:00'],
  ['08:00-12:00 13:00-17:00', '2026-12-23T12:00', '2026-12-23T17:00'],
  ['- 13:00-17:00', '2026-12-23T07:00', '2026-12-23T17:00'],
  // Past midnight the shift of the day ends on the next one, that of the day before on this.
  ['22:00-06:00', '2026-12-23T21:50', '2026-12-24T06:00'],
  ['22:00-06:00', '2026-12-23T00:30', '2026-12-23T06:00'],
  ['-', '2026-12-23T08:00', null],
  ['08:00-12:00 13:00-17:00', '2026-12-23T17:30', null],
])('with the hours %s who clocks in at %s works until %s', (text, clockIn, end) => {
  const manila = (time: string) => Date.parse(`${time}+08:00`);
  expect(scheduledEnd(clockIn.slice(0, 10), hours(text), manila(clockIn))).toBe(end && manila(end));
});
