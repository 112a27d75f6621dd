import type { ClockedTime, TimeOfDay } from '../attendance/clockedTime.ts';
import { type DayShifts, manilaMinuteOfDay, type Shift, shiftMinutesOf, shiftWorked } from '../attendance/shifts.ts';

// How long somebody was there, and how punctual they were.

const SHORTEST_MINUTES = 3;
const MERGED_GAP_MINUTES = 20;
const MINUTE = 60_000;

/**
 * Without slips at the time clock: what was shorter than three minutes is left out, and who comes back within twenty never
 * left. A short lunch stays one: whoever came for both parts of the day must not seem to have missed the second. The rows
 * are those of one person, in the order of their clock-ins.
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

/** By the clock, whatever the row says. */
export function presentMinutes({ clockIn, clockOut }: Pick<ClockedTime, 'clockIn' | 'clockOut'>, now: number): number {
  return Math.max(0, Math.round(((clockOut ?? now) - clockIn) / MINUTE));
}

/** What people with flexible hours are paid for: from the next full hour, or part of it, to the last. */
export function creditedMinutes(row: ClockedTime, step: number, now: number): number {
  const minuteIn = manilaMinuteOfDay(row.clockIn);
  const minuteOut = manilaMinuteOfDay(row.clockOut ?? now);
  const waste = ((step - (minuteIn % step)) % step) + (minuteOut % step);
  return Math.max(0, presentMinutes(row, now) - waste);
}

/** A time with the part of the day that it counts for. */
export interface Punctuality {
  /** Null outside the schedule. */
  shift: Shift | null;
  /** In minutes. */
  late: number;
  undertime: number;
}

/**
 * How punctual somebody was, for each of the times of one day. Breaks are nobody's delay: of all times in one part of the day
 * only the first can be late, and only the last can end too early.
 */
export function punctualityOf(times: readonly TimeOfDay[], shifts: DayShifts): Punctuality[] {
  const worked = times.map((time) => shiftWorked(shifts, time.minute));
  return times.map((time, at) => {
    const shift = worked[at]!;
    return {
      shift,
      late: shift && worked.indexOf(shift) === at ? within(shift, time.minute - shift.start) : 0,
      undertime: shift && worked.lastIndexOf(shift) === at ? undertimeOf(shift, time) : 0,
    };
  });
}

/** How much earlier than the end of the shift somebody left; nobody has who is still there. */
function undertimeOf(shift: Shift, { minute, clockIn, clockOut }: TimeOfDay): number {
  return clockOut ? within(shift, shift.end - minute - Math.round((clockOut - clockIn) / MINUTE)) : 0;
}

const within = (shift: Shift, minutes: number) => Math.min(Math.max(0, minutes), shiftMinutesOf(shift));
