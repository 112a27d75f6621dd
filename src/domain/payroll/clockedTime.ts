import { manilaMinuteOfDay, type Shift } from '../attendance/shifts.ts';
import { sum } from '../numbers.ts';

/** From one clock-in to its clock-out. */
export interface ClockedTime {
  /** Of the clock-in, "2026-12-23". */
  day: string;
  clockIn: Date;
  /** Null while on duty. */
  clockOut: Date | null;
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
export function mergeDuplicateAttendanceRows(rows: readonly ClockedTime[], now: Date): ClockedTime[] {
  const merged: ClockedTime[] = [];
  for (const row of rows) {
    if (row.clockOut && workedMinutes(row, now) < SHORTEST_MINUTES) continue;
    const last = merged.at(-1);
    const end = last?.clockOut ?? now;
    const isSame = last?.day === row.day && row.clockIn.getTime() <= end.getTime() + MERGED_GAP_MINUTES * MINUTE;
    if (last && isSame) merged[merged.length - 1] = joined(last, row, end, now);
    else merged.push(row);
  }
  return merged;
}

function joined(first: ClockedTime, next: ClockedTime, end: Date, now: Date): ClockedTime {
  const isLater = !first.clockOut || (next.clockOut && next.clockOut > end);
  const clockOut = isLater ? next.clockOut : first.clockOut;
  return { ...first, clockOut, durationMinutes: presentMinutes({ ...first, clockOut }, now) };
}

export function workedMinutes(row: ClockedTime, now: Date): number {
  return row.durationMinutes ?? presentMinutes(row, now);
}

/** By the clock, whatever the row says. */
export function presentMinutes({ clockIn, clockOut }: Pick<ClockedTime, 'clockIn' | 'clockOut'>, now: Date): number {
  return Math.max(0, Math.round(((clockOut ?? now).getTime() - clockIn.getTime()) / MINUTE));
}

/** What people with flexible hours are paid for: from the next full hour, or part of it, to the last. */
export function creditedMinutes(row: ClockedTime, step: number, now: Date): number {
  const minuteIn = manilaMinuteOfDay(row.clockIn.getTime());
  const minuteOut = manilaMinuteOfDay((row.clockOut ?? now).getTime());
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
export function shiftWorked({ morning, afternoon }: DayShifts, clockIn: Date): Shift | null {
  const minute = minuteOf(clockIn);
  if (morning && afternoon) return minute < morning.end ? morning : afternoon;
  const shift = morning ?? afternoon;
  return shift && minutesPast(shift, shift.start, minute) <= shiftMinutesOf(shift) ? shift : null;
}

export function lateMinutesFor(shift: Shift, { clockIn }: Pick<ClockedTime, 'clockIn'>): number {
  return within(shift, minutesPast(shift, shift.start, minuteOf(clockIn)));
}

/** How much earlier than the end of the shift somebody left; nobody has who is still there. */
export function undertimeMinutesFor(shift: Shift, { clockIn, clockOut }: Pick<ClockedTime, 'clockIn' | 'clockOut'>) {
  if (!clockOut) return 0;
  const minuteOut = minuteOf(clockIn) + Math.round((clockOut.getTime() - clockIn.getTime()) / MINUTE);
  return within(shift, minutesPast(shift, minuteOut, shift.end));
}

const minuteOf = (time: Date) => manilaMinuteOfDay(time.getTime());

/** From one minute of the day to another; in a shift that runs past midnight the other may be on the next day. */
function minutesPast(shift: Shift, from: number, to: number): number {
  const minutes = to - from;
  return shift.end < shift.start && minutes <= -720 ? minutes + 1440 : minutes;
}

const within = (shift: Shift, minutes: number) => Math.min(Math.max(0, minutes), shiftMinutesOf(shift));
