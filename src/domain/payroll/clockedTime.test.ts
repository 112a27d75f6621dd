import { expect, test } from 'vitest';
import {
  type ClockedTime,
  lateMinutesFor,
  mergeDuplicateAttendanceRows,
  shiftWorked,
  undertimeMinutesFor,
  workedMinutes,
} from './clockedTime.ts';

const at = (time: string) => Date.parse(`2026-06-01T${time}+08:00`);
const minute = (time: string) => Number(time.slice(0, 2)) * 60 + Number(time.slice(3));

test.each([
  ['08:00-12:00 12:15-17:00', '08:00-17:00=540'],
  ['08:00-12:00 12:21-17:00', '08:00-12:00=240 12:21-17:00=279'],
  ['08:00-08:02 08:30-09:00', '08:30-09:00=30'],
  ['08:00- 09:00-17:00', '08:00-17:00=540'],
  ['08:00-12:00 12:10-', '08:00-12:00=240'],
  ['08:00-17:00 09:00-10:00', '08:00-17:00=540'],
  ['17:59-', '17:59-=1'],
])('clocked %s counts as %s', (times, merged) => {
  const rows = times.split(' ').map((time): ClockedTime => {
    const [from, until] = time.split('-') as [string, string];
    return { day: '2026-06-01', clockIn: at(from), clockOut: until ? at(until) : null, durationMinutes: null };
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
  // morning, afternoon, clocked in, for how many minutes, late, left early
  ['08:00-12:00', '13:00-17:00', '11:59', 1, 239, 0],
  ['08:00-12:00', '13:00-17:00', '12:00', 240, 0, 60],
  ['08:00-12:00', '13:00-17:00', '18:00', 60, 240, 0],
  ['08:00-12:00', '', '06:00', 300, 0, 60],
  ['08:00-12:00', '', '11:30', 30, 210, 0],
  ['08:00-12:00', '', '12:30', 30, undefined, undefined],
  ['', '22:00-06:00', '00:30', 330, 150, 0],
  ['', '22:00-06:00', '21:30', 510, 0, 0],
  ['', '22:00-06:00', '22:00', 420, 0, 60],
  ['', '22:00-06:00', '22:00', 60, 0, 420],
])('with the hours %s %s who comes at %s for %i minutes is %s late and leaves %s early', (...row) => {
  const [morning, afternoon, clockedIn, minutes, late, early] = row;
  const shift = (text: string) => (text ? { start: minute(text.slice(0, 5)), end: minute(text.slice(6)) } : null);
  const clockIn = at(clockedIn);
  const time = { clockIn, clockOut: clockIn + minutes * 60_000 };
  const worked = shiftWorked({ morning: shift(morning), afternoon: shift(afternoon) }, clockIn);
  expect(worked && [lateMinutesFor(worked, time), undertimeMinutesFor(worked, time)]).toEqual(
    late === undefined ? null : [late, early],
  );
});
