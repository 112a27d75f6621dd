import { formatLocalDate } from '../dates.ts';
import { groupedBy } from '../groups.ts';
import { sum } from '../numbers.ts';
import { computePayPeriod } from '../payroll/payPeriods.ts';
import { type ChosenPeriod, type Days, periodDays } from '../period.ts';
import { plain } from '../search.ts';
import type { StaffUser } from '../store/staff.ts';
import type { AttendanceRecord } from './records.ts';

/** What one person worked on one day. */
export interface AttendanceDayGroup {
  key: string;
  dayBucket: string;
  userId: number;
  userName: string;
  /** In the order of their clock-ins. */
  segments: AttendanceRecord[];
  firstIn: string;
  /** Null while on duty. */
  lastOut: string | null;
  totalMinutes: number;
  anyOpen: boolean;
  notesCombined: string | null;
}

/** Groups time records by person and day. The day with the latest first clock-in is listed first. */
export function groupAttendanceByDay(records: readonly AttendanceRecord[]): AttendanceDayGroup[] {
  const days = groupedBy(records, ({ clockIn, userId }) => `${formatLocalDate(clockIn)}|${userId}`);
  return [...days].map(dayGroup).sort((one, other) => Date.parse(other.firstIn) - Date.parse(one.firstIn));
}

function dayGroup([key, records]: [string, AttendanceRecord[]]): AttendanceDayGroup {
  const segments = records.toSorted((one, other) => Date.parse(one.clockIn) - Date.parse(other.clockIn));
  const { userId, clockIn } = segments[0]!;
  const anyOpen = segments.some(({ clockOut }) => !clockOut);
  const ends = segments
    .flatMap(({ clockOut }) => clockOut ?? [])
    .sort((one, other) => Date.parse(one) - Date.parse(other));
  const notes = new Set(segments.flatMap(({ notes }) => notes?.trim() || []));
  return {
    key,
    dayBucket: key.slice(0, 10),
    userId,
    userName: records[0]!.userName,
    segments,
    firstIn: clockIn,
    lastOut: anyOpen ? null : ends.at(-1)!,
    totalMinutes: sum(segments, ({ durationMinutes }) => durationMinutes ?? 0),
    anyOpen,
    notesCombined: [...notes].join(' · ') || null,
  };
}

/** A line of the attendance log: one person's day, or one shift of that day. */
export interface LogLine {
  key: string;
  day: AttendanceDayGroup;
  /** The position of the shift in `day.segments`, from 1; absent for the line of the whole day. */
  shift?: number;
  /** The time record of this line; for a whole day, the first of its segments. */
  record: AttendanceRecord;
  from: string;
  until: string | null;
  isOpen: boolean;
  minutes: number | null;
  notes: string | null;
}

/** The lines of the log. `expanded` has the keys of the expanded days. */
export function logLines(days: readonly AttendanceDayGroup[], expanded: ReadonlySet<string>): LogLine[] {
  return days.flatMap((day) => {
    const { key, segments, firstIn, lastOut, anyOpen, totalMinutes, notesCombined } = day;
    const times = { from: firstIn, until: lastOut, isOpen: anyOpen, minutes: totalMinutes, notes: notesCombined };
    const line = { key, day, record: segments[0]!, ...times };
    return hasSeveralShifts(day) && expanded.has(key)
      ? [line, ...segments.map((record, at) => shiftLine(day, record, at + 1))]
      : line;
  });
}

export const hasSeveralShifts = ({ segments }: AttendanceDayGroup): boolean => segments.length > 1;

function shiftLine(day: AttendanceDayGroup, record: AttendanceRecord, shift: number): LogLine {
  const { clockIn: from, clockOut: until, durationMinutes: minutes, notes } = record;
  return { key: `${day.key}|${shift}`, day, shift, record, from, until, isOpen: !until, minutes, notes };
}

/** The records whose person or notes contain the text. */
export function searchAttendance(records: readonly AttendanceRecord[], text: string): readonly AttendanceRecord[] {
  const wanted = plain(text.trim());
  if (!wanted) return records;
  return records.filter(({ userName, notes }) => plain(`${userName}\n${notes ?? ''}`).includes(wanted));
}

/**
 * The days from the start to the end of the current pay period of one person. If `userId` is null, they cover the
 * current periods of all active staff. Undefined if no such person is active.
 */
export function payPeriodDays(
  staff: readonly Pick<StaffUser, 'id' | 'active' | 'paySchedule'>[],
  userId: number | null,
  now = new Date(),
): Days | undefined {
  const days = staff
    .filter(({ id, active }) => active && (userId === null || id === userId))
    .map(({ paySchedule }) => computePayPeriod(paySchedule, now))
    .flatMap(({ start, end }) => [formatLocalDate(start), formatLocalDate(end)])
    .sort();
  return days.length > 0 ? { from: days[0]!, to: days.at(-1)! } : undefined;
}

export type AttendancePeriod = 'today' | 'week' | 'month' | 'payperiod' | 'custom';

/** The days of a chosen period; today if the pay period is unknown. */
export function attendancePeriodDays({ period, ...custom }: ChosenPeriod<AttendancePeriod>, payPeriod?: Days): Days {
  if (period !== 'payperiod') return periodDays(period, custom);
  return payPeriod ?? periodDays('today', custom);
}
