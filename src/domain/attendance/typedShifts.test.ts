/*
 * Checks the path of typed clock times: filling gaps from the schedule, finding the first
 * obstacle, and working out the instant and the day to which a time belongs. `shifts` writes the
 * typed parts as short texts, where an empty side of the dash is an empty field.
 */
import { expect, test } from 'vitest';
import {
  isAfterMidnight,
  lastDayOf,
  localDateTimeToIso,
  proposeShifts,
  shiftObstacle,
  type TypedShift,
} from './typedShifts.ts';

const MORNING = { morningClockIn: '08:00', morningClockOut: '12:00' };
const AFTERNOON = { afternoonClockIn: '13:00', afternoonClockOut: '17:00' };
const NONE = { morningClockIn: null, morningClockOut: null, afternoonClockIn: null, afternoonClockOut: null };

/** Makes typed shifts from texts such as "08:00-12:00". */
const shifts = (...texts: string[]): TypedShift[] =>
  texts.map((text) => {
    const [clockIn = '', clockOut = ''] = text.split('-');
    return { clockIn, clockOut };
  });

// What was typed wins over the schedule. Parts are matched by position after empty ones are
// dropped, so a schedule with only an afternoon fills the first typed part.
test.each([
  [['-'], { ...MORNING, ...AFTERNOON }, ['08:00-12:00', '13:00-17:00']],
  [['-'], { ...NONE, ...AFTERNOON }, ['13:00-17:00']],
  [['07:30-'], { ...NONE, ...MORNING }, ['07:30-12:00']],
  [['-', '14:00-'], NONE, ['-', '14:00-']],
])('after %j was typed, the schedule %j fills in what is missing', (typed, hours, proposed) => {
  expect(proposeShifts(shifts(...typed), hours)).toEqual(shifts(...proposed));
});

// A missing clock-out is no obstacle, since somebody may still be at work. "8:00" fails for want
// of its leading zero. The last row passes because a second part without a clock-in is ignored,
// even with "99:99" as its end.
test.each([
  [['08:00-'], undefined],
  [['-12:00'], 'Segment 1 clock-in time required'],
  [['8:00-12:00'], 'Segment 1 clock-in is invalid'],
  [['08:00-5pm'], 'Invalid clock-out time'],
  [['08:00-12:00', '25:00-'], 'Segment 2 clock-in is invalid'],
  [['08:00-12:00', '13:00-99:99'], 'Invalid clock-out time'],
  [['08:00-12:00', '-99:99'], undefined],
])('the typed shifts %j have this obstacle: %s', (typed, obstacle) => {
  expect(shiftObstacle(shifts(...typed))).toBe(obstacle);
});

test('a typed time becomes an instant, unless it is not a time', () => {
  // The shop's clock is eight hours ahead of UTC.
  expect(localDateTimeToIso('2026-12-23', '08:00')).toBe('2026-12-23T00:00:00.000Z');
  expect([localDateTimeToIso('', '08:00'), localDateTimeToIso('2026-12-23', '8:00')]).toEqual([undefined, undefined]);
});

test.each([
  ['22:00-06:00', '2027-01-01'],
  ['08:00-17:00', '2026-12-31'],
  ['08:00-', '2026-12-31'],
])('on New Year’s Eve %s ends on %s', (shift, day) => {
  expect(lastDayOf('2026-12-31', shifts(shift)[0]!)).toBe(day);
});

// From 23:30 to 00:15 is a break of 45 minutes, so the second part is on the next day. From 17:00
// to 08:00 is 900 minutes, over the limit of 360. Without the first clock-out the break is
// unknown, and the answer is false.
test.each([
  ['22:00-02:00', '03:00-', true],
  ['18:00-23:30', '00:15-', true],
  ['08:00-12:00', '13:00-', false],
  // The afternoon was typed first.
  ['13:00-17:00', '08:00-', false],
  ['22:00-', '03:00-', false],
])('after %s the part %s is on the next day: %s', (first, second, isNextDay) => {
  const [one, other] = shifts(first, second);
  expect(isAfterMidnight(one!, other!)).toBe(isNextDay);
});
