/*
 * Checks how time records become one entry per person and day, and how a search picks records by
 * name or notes. The records are built from short local times, and the expected instants go
 * through the same conversion, so the two can be compared as text.
 */
import { expect, test } from 'vitest';
import { parseInstant } from '../dates.ts';
import { groupAttendanceByDay, searchAttendance } from './log.ts';
import type { AttendanceRecord } from './records.ts';

const at = (time: string) => parseInstant(time).toISOString();

function record(id: number, userId: number, from: string, until: string | null, notes?: string): AttendanceRecord {
  // An open shift keeps null here, which the day's total counts as 0 minutes.
  const durationMinutes = until && (Date.parse(until) - Date.parse(from)) / 60_000;
  return {
    id,
    userId,
    userName: userId === 1 ? 'Ana Reyes' : 'Ben Cruz',
    clockIn: at(from),
    clockOut: until && at(until),
    durationMinutes,
    notes: notes ?? null,
  } as AttendanceRecord;
}

test('the log groups all shifts of one person on one day into one entry', () => {
  // Passed with the latest first, so the ascending order of the segments has to come from the
  // grouping itself.
  const groups = groupAttendanceByDay([
    record(5, 2, '2026-12-23T13:00', null, 'Jeepney strike'),
    record(4, 1, '2026-12-23T13:00', '2026-12-23T17:05', ' Delivery run '),
    record(3, 2, '2026-12-23T08:10', '2026-12-23T12:00'),
    record(2, 1, '2026-12-23T08:00', '2026-12-23T12:00', 'Delivery run'),
    record(1, 1, '2026-12-22T23:30', '2026-12-23T06:00'),
  ]);
  // Ben's day comes first because his first clock-in, 08:10, is later than Ana's 08:00. Ana's
  // minutes are 240 + 245 = 485, and her two notes become one after trimming. The night shift
  // belongs to the 22nd, the day of its clock-in, although it ends on the 23rd.
  expect(groups).toMatchObject([
    { key: '2026-12-23|2', firstIn: at('2026-12-23T08:10'), lastOut: null, totalMinutes: 230, anyOpen: true },
    {
      key: '2026-12-23|1',
      segments: [{ id: 2 }, { id: 4 }],
      firstIn: at('2026-12-23T08:00'),
      lastOut: at('2026-12-23T17:05'),
      totalMinutes: 485,
      anyOpen: false,
      notesCombined: 'Delivery run',
    },
    { dayBucket: '2026-12-22', lastOut: at('2026-12-23T06:00'), notesCombined: null },
  ]);
});

test('the log is searched by person and by notes', () => {
  // "ana" is found in the name of the first record and, whatever the case, in the notes of the
  // second.
  const records = [record(1, 1, '2026-12-23T08:00', null), record(2, 2, '2026-12-23T08:00', null, 'For ANA')];
  expect(searchAttendance(records, ' ana ').map(({ id }) => id)).toEqual([1, 2]);
  expect(searchAttendance(records, 'reyes').map(({ id }) => id)).toEqual([1]);
});
