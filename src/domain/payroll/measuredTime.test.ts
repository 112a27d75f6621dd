import { expect, test } from 'vitest';
import { assignToDay, type ClockedTime } from '../attendance/clockedTime.ts';
import { dayShifts } from '../attendance/shifts.ts';
import { mergeDuplicateAttendanceRows, punctualityOf, workedMinutes } from './measuredTime.ts';
import { clocked, hours } from './people.fixtures.ts';

const at = (time: string) => Date.parse(`2026-06-01T${time}+08:00`);

test.each([
  ['08:00-12:00 12:15-17:00', '08:00-17:00=540'],
  ['08:00-12:00 12:21-17:00', '08:00-12:00=240 12:21-17:00=279'],
  ['08:00-08:02 08:30-09:00', '08:30-09:00=30'],
  ['08:00- 09:00-17:00', '08:00-17:00=540'],
  ['08:00-12:00 12:10-', '08:00-12:00=240'],
  ['08:00-17:00 09:00-10:00', '08:00-17:00=540'],
  ['17:59-', '17:59-=1'],
])('the time records %s are merged to %s', (times, merged) => {
  const rows = times.split(' ').map((time): ClockedTime => {
    const [from, until] = time.split('-') as [string, string];
    return {
      day: '2026-06-01',
      clockIn: at(from),
      clockOut: until ? at(until) : null,
      durationMinutes: null,
      branchId: null,
    };
  });
  const written = mergeDuplicateAttendanceRows(rows, at('18:00')).map((row) => {
    const [from, until] = [row.clockIn, row.clockOut].map(
      (time) => time && new Date(time + 8 * 3_600_000).toISOString().slice(11, 16),
    );
    return `${from}-${until ?? ''}=${workedMinutes(row, at('18:00'))}`;
  });
  expect(written.join(' ')).toBe(merged);
});

test.each([
  // The hours of each day, the time records, and their days, late minutes and undertime.
  ['08:00-12:00 13:00-17:00', '1 11:59-12:00', '1 239 0'],
  ['08:00-12:00 13:00-17:00', '1 12:00-16:00', '1 0 60'],
  ['08:00-12:00 13:00-17:00', '1 18:00-19:00', '1 240 0'],
  ['08:00-12:00', '1 06:00-11:00', '1 0 60'],
  ['08:00-12:00', '1 11:30-12:00', '1 210 0'],
  ['08:00-12:00', '1 12:30-13:00', '1 outside'],
  // Only the first scan of a part of the day can be late, only the last too early.
  ['08:00-17:00', '1 08:05-12:00, 1 13:00-15:00, 1 15:30-16:50', '1 5 0, 1 0 0, 1 0 10'],
  ['08:00-12:00 13:00-17:00', '1 08:00-10:00, 1 10:30-11:30, 1 13:10-17:00', '1 0 0, 1 0 30, 1 10 0'],
  // Somebody who worked until two and then went for lunch was there at one.
  ['08:00-12:00 13:00-17:00', '1 08:00-14:00, 1 15:00-17:00', '1 0 0, 1 0 0'],
  // Somebody who worked into the afternoon may take the lunch break afterwards, but not a longer one.
  ['08:00-12:00 13:00-17:00', '1 08:00-13:10, 1 16:55-17:00', '1 0 0, 1 165 0'],
  ['08:00-12:00 13:00-17:00', '1 08:00-10:00, 1 10:30-13:10, 1 14:00-17:00', '1 0 0, 1 0 0, 1 0 0'],
  // Somebody who has lunch second may take the whole break, too. Leaving a few minutes late does not move the break.
  ['08:00-12:00 13:00-17:00', '1 08:00-12:57, 1 13:58-17:00', '1 0 0, 1 1 0'],
  ['08:00-12:00 13:00-17:00', '1 08:00-12:15, 1 13:15-17:00', '1 0 0, 1 0 0'],
  ['08:00-12:00 13:00-17:00', '1 08:00-12:05, 1 13:05-17:00', '1 0 0, 1 5 0'],
  ['22:00-02:00 03:00-06:00', '1 22:00-02:50, 2 03:50-06:00', '1 0 0, 1 0 0'],
  // Hours between two shifts are no lunch break.
  ['10:00-14:00 17:00-21:00', '1 10:00-14:46, 1 17:40-21:00', '1 0 0, 1 40 0'],
  // Lateness ends with the day.
  ['08:00-12:00 13:00-17:00', '1 08:00-17:00, 1 19:00-21:00', '1 0 0, 1 0 0'],
  ['08:00-12:00 13:00-17:00', '1 08:00-15:30, 1 19:00-21:00', '1 0 0, 1 30 0'],
  // A night shift belongs to the day on which it begins.
  ['22:00-06:00', '1 21:30-06:00', '1 0 0'],
  ['22:00-06:00', '1 22:00-05:00', '1 0 60'],
  ['22:00-06:00', '1 22:00-23:00', '1 0 420'],
  ['22:00-06:00', '1 22:00-02:00, 2 02:30-06:00', '1 0 0, 1 0 0'],
  ['22:00-06:00', '2 00:30-06:00', '1 150 0'],
  ['08:00-12:00 22:00-06:00', '1 08:00-12:00, 2 00:30-06:00, 2 08:20-12:00', '1 0 0, 1 150 0, 2 20 0'],
  ['00:00-08:00', '1 23:50-08:00, 3 00:10-08:00', '2 0 0, 3 10 0'],
  // A night with a break may be entered as its two parts.
  ['22:00-02:00 02:30-06:00', '1 22:10-02:00, 2 02:30-05:50', '1 10 0, 1 0 10'],
])('with the hours %s, the records %s have this day, lateness and undertime: %s', (working, times, expected) => {
  const shifts = dayShifts(hours(...(working.split(' ') as [string, string?])));
  const placed = clocked(...times.split(', ')).map((time) => assignToDay(time, () => shifts));
  const days = [...new Set(placed.map(({ day }) => day))];
  const found = days.flatMap((day) => {
    const ofDay = placed.filter((time) => time.day === day);
    return punctualityOf(ofDay, shifts).map(({ shift, late, undertime }) =>
      [Number(day.slice(8)), ...(shift ? [late, undertime] : ['outside'])].join(' '),
    );
  });
  expect(found.join(', ')).toBe(expected);
});

test('after an evening off, a clock-in past midnight is late for the night shift of the new day', () => {
  const night = dayShifts(hours('22:00-06:00'));
  const off = dayShifts(hours('-'));
  const [came] = clocked('2 00:30-06:00').map((time) =>
    assignToDay(time, (day) => (day === '2026-06-02' ? night : off)),
  );
  expect([came!.day, ...punctualityOf([came!], night)]).toMatchObject(['2026-06-02', { late: 150, undertime: 0 }]);
});
