import type { AssignedTime, ClockedTime } from '../attendance/clockedTime.ts';
import { type DayPart, type DayShifts, manilaMinuteOfDay, shiftMinutesOf, shiftWorked } from '../attendance/shifts.ts';

// How long somebody was there, and how punctual they were.

const SHORTEST_MINUTES = 3;
const MERGED_GAP_MINUTES = 20;
const MINUTE = 60_000;

/**
 * Corrects slips at the time clock: records shorter than three minutes are dropped, and two records of one day with a
 * gap of up to twenty minutes become one. The records before and after a short lunch (`isLunch`) stay separate, because
 * somebody who came for both parts of the day must not seem to have missed the second. The rows are those of one
 * person, in the order of their clock-ins.
 */
export function mergeDuplicateAttendanceRows<Row extends ClockedTime>(
  rows: readonly Row[],
  now: number,
  isLunch: (before: Row, after: Row) => boolean = () => false,
): Row[] {
  const merged: Row[] = [];
  for (const row of rows) {
    if (row.clockOut && workedMinutes(row, now) < SHORTEST_MINUTES) continue;
    const last = merged.at(-1);
    const end = last?.clockOut ?? now;
    const isSame = last?.day === row.day && row.clockIn <= end + MERGED_GAP_MINUTES * MINUTE;
    const hasLeft = isSame && row.clockIn >= end && isLunch(last, row);
    if (last && isSame && !hasLeft) merged[merged.length - 1] = joined(last, row, end, now);
    else merged.push(row);
  }
  return merged;
}

function joined<Row extends ClockedTime>(first: Row, next: ClockedTime, end: number, now: number): Row {
  const isLater = !first.clockOut || (next.clockOut && next.clockOut > end);
  const clockOut = isLater ? next.clockOut : first.clockOut;
  return { ...first, clockOut, durationMinutes: presentMinutes({ ...first, clockOut }, now) };
}

export function workedMinutes(row: ClockedTime, now: number): number {
  return row.durationMinutes ?? presentMinutes(row, now);
}

/** The minutes from clock-in to clock-out, even if the row has another `durationMinutes`. */
export function presentMinutes({ clockIn, clockOut }: Pick<ClockedTime, 'clockIn' | 'clockOut'>, now: number): number {
  return Math.max(0, Math.round(((clockOut ?? now) - clockIn) / MINUTE));
}

/**
 * The minutes that people with flexible hours are paid for. The clock-in is rounded up to a full `step` of minutes, the
 * clock-out down.
 */
export function creditedMinutes(row: ClockedTime, step: number, now: number): number {
  const minuteIn = manilaMinuteOfDay(row.clockIn);
  const minuteOut = manilaMinuteOfDay(row.clockOut ?? now);
  const waste = ((step - (minuteIn % step)) % step) + (minuteOut % step);
  return Math.max(0, presentMinutes(row, now) - waste);
}

/** How punctual a time record is, measured by the part of the day to which it belongs. */
export interface RecordPunctuality {
  /** The part of the day to which the record belongs; null outside the schedule. */
  shift: DayPart | null;
  /** How many minutes too late the record begins. `undertime` is how many minutes too early it ends. */
  late: number;
  undertime: number;
}

/**
 * How late each time record of one day begins, and how much too early it ends. Within one part of the day only the
 * first record can be late, and only the last can end too early. Lateness ends with that part of the day.
 */
export function punctualityOf(times: readonly AssignedTime[], shifts: DayShifts): RecordPunctuality[] {
  const worked = times.map((time) => shiftWorked(shifts, time.minute));
  return times.map((time, at) => {
    const shift = worked[at]!;
    const isFirst = shift && worked.indexOf(shift) === at;
    return {
      shift,
      late: isFirst ? Math.max(0, Math.min(time.minute, shift.end) - dueMinute(shift, shifts, times.slice(0, at))) : 0,
      undertime: shift && worked.lastIndexOf(shift) === at ? undertimeOf(shift, time) : 0,
    };
  });
}

/** The longest lunch break. A longer gap separates two shifts. */
const MAX_LUNCH_MINUTES = 120;

/**
 * The minute at which somebody is due for a part of the day. If they have worked through the first quarter of the planned
 * lunch break, they may take the whole break afterwards, because two people in a shop have lunch one after the other.
 * Between two shifts, this holds only for somebody who has worked into the second one.
 */
function dueMinute({ start }: DayPart, { morning }: DayShifts, before: readonly AssignedTime[]): number {
  const left = Math.max(...before.map((time) => (time.clockOut ? endMinuteOf(time, time.clockOut) : 0)));
  const planned = morning ? Math.max(0, start - morning.end) : 0;
  const isLunchLate = planned <= MAX_LUNCH_MINUTES && left >= start - 0.75 * planned;
  return morning && (isLunchLate || left > start) ? left + planned : start;
}

/** How many minutes before the end of the shift somebody left; 0 while they are still there. */
function undertimeOf(shift: DayPart, time: AssignedTime): number {
  return time.clockOut ? within(shift, shift.end - endMinuteOf(time, time.clockOut)) : 0;
}

const endMinuteOf = ({ minute, clockIn }: AssignedTime, clockOut: number) =>
  minute + Math.round((clockOut - clockIn) / MINUTE);

const within = (shift: DayPart, minutes: number) => Math.min(Math.max(0, minutes), shiftMinutesOf(shift));
