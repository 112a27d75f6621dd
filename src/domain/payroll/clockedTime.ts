import { manilaMinuteOfDay, type Shift } from '../attendance/shifts.ts';
import { sum } from '../numbers.ts';

/** From one clock-in to its clock-out, in milliseconds. */
export interface ClockedTime {
  /** Of the clock-in, "2026-12-23". */
  day: string;
  clockIn: number;
  /** Null while on duty. */
  clockOut: number | null;
  durationMinutes: number | null;
}

/** The parts of a working day; a day off has none. */
export interface DayShifts {
  morning: Shift | null;
  afternoon: Shift | null;
}

const SHORTEST_MINUTES = 3;
const MERGED_GAP_MINUTES = 20;
const MINUTE = 60_000;

/**
 * Without slips at the time clock: what was shorter than three minutes is left out, and who comes back within twenty never
 * left. The rows are those of one person, in the order of their clock-ins.
 */
export function mergeDuplicateAttendanceRows(rows: readonly ClockedTime[], now: number): ClockedTime[] {
  const merged: ClockedTime[] = [];
  for (const row of rows) {
    if (row.clockOut && workedMinutes(row, now) < SHORTEST_MINUTES) continue;
    const last = merged.at(-1);
    const end = last?.clockOut ?? now;
    const isSame = last?.day === row.day && row.clockIn <= end + MERGED_GAP_MINUTES * MINUTE;
    if (last && isSame) merged[merged.length - 1] = joined(last, row, end, now);
    else merged.push(row);
  }
  return merged;
}

function joined(first: ClockedTime, next: ClockedTime, end: number, now: number): ClockedTime {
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

export function shiftMinutesOf({ start, end }: Shift): number {
  return end > start ? end - start : 1440 - start + end;
}

export function totalShiftMinutesOf({ morning, afternoon }: DayShifts): number {
  return sum([morning, afternoon], (shift) => (shift ? shiftMinutesOf(shift) : 0));
}

/** The part of the day that a clock-in counts for. Who comes after the end of the only one was there outside of it. */
export function shiftWorked({ morning, afternoon }: DayShifts, clockIn: number): Shift | null {
  const minute = manilaMinuteOfDay(clockIn);
  if (morning && afternoon) return minute < morning.end ? morning : afternoon;
  const shift = morning ?? afternoon;
  return shift && minutesPast(shift, shift.start, minute) <= shiftMinutesOf(shift) ? shift : null;
}

export function lateMinutesFor(shift: Shift, { clockIn }: Pick<ClockedTime, 'clockIn'>): number {
  return within(shift, minutesPast(shift, shift.start, manilaMinuteOfDay(clockIn)));
}

/** How much earlier than the end of the shift somebody left; nobody has who is still there. */
export function undertimeMinutesFor(shift: Shift, { clockIn, clockOut }: Pick<ClockedTime, 'clockIn' | 'clockOut'>) {
  if (!clockOut) return 0;
  const minuteOut = manilaMinuteOfDay(clockIn) + Math.round((clockOut - clockIn) / MINUTE);
  return within(shift, minutesPast(shift, minuteOut, shift.end));
}

/** From one minute of the day to another; in a shift that runs past midnight the other may be on the next day. */
function minutesPast(shift: Shift, from: number, to: number): number {
  const minutes = to - from;
  return shift.end < shift.start && minutes <= -720 ? minutes + 1440 : minutes;
}

const within = (shift: Shift, minutes: number) => Math.min(Math.max(0, minutes), shiftMinutesOf(shift));
