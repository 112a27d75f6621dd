import type { WorkingHours } from '../attendance/schedules.ts';
import { manilaMinuteOfDay, type Shift, shiftsIn } from '../attendance/shifts.ts';
import { addDays } from '../dates.ts';
import { sum } from '../numbers.ts';

/** From one clock-in to its clock-out, in milliseconds. */
export interface ClockedTime {
  /** Of the clock-in, "2026-12-23". */
  day: string;
  clockIn: number;
  /** Null while on duty. */
  clockOut: number | null;
  durationMinutes: number | null;
  /** Null where nobody noted it. */
  branchId: number | null;
}

/** The same on the day to which it counts. */
export interface TimeOfDay extends ClockedTime {
  /** Of the clock-in, from the midnight at which the day began: 1470 is half past twelve in the night after it. */
  minute: number;
}

/** The parts of a working day, in minutes from its midnight on: one that ends at 1800 ends at six the next morning. */
export interface DayShifts {
  morning: Shift | null;
  afternoon: Shift | null;
}

const SHORTEST_MINUTES = 3;
const MERGED_GAP_MINUTES = 20;
const MINUTE = 60_000;
const DAY_MINUTES = 1440;

export function dayShifts(hours: WorkingHours): DayShifts {
  const { morning, afternoon } = shiftsIn(hours);
  const first = morning && { start: morning.start, end: endAfter(morning) };
  // Whoever works from 22:00 to 02:00 and from 02:30 to 06:00 has one night, not a day that begins at 02:30.
  const isSameNight = first && afternoon && first.end > DAY_MINUTES && afternoon.start < morning.start;
  const later = isSameNight ? DAY_MINUTES : 0;
  return {
    morning: first,
    afternoon: afternoon && { start: afternoon.start + later, end: endAfter(afternoon) + later },
  };
}

const endAfter = ({ start, end }: Shift) => (end > start ? end : end + DAY_MINUTES);

const startOfShifts = ({ morning, afternoon }: DayShifts): number => (morning ?? afternoon)?.start ?? Infinity;

/** When the last part of a day ends; 0 on a day off. */
export const endOfShifts = ({ morning, afternoon }: DayShifts): number =>
  Math.max(morning?.end ?? 0, afternoon?.end ?? 0);

const EARLIEST_MINUTES = 120;

/**
 * A time with the day to which it counts: what is clocked after midnight in a night's shift belongs to the evening before,
 * and who comes shortly before midnight for a shift that begins then is early for the next day.
 */
export function onItsDay(time: ClockedTime, shiftsOn: (day: string) => DayShifts): TimeOfDay {
  const minute = manilaMinuteOfDay(time.clockIn);
  const [before, after] = [addDays(time.day, -1), addDays(time.day, 1)];
  const nextMorning = minute + DAY_MINUTES;
  if (nextMorning < endOfShifts(shiftsOn(before))) return timeOfDay(time, nextMorning, before);
  const ofDay = shiftsOn(time.day);
  const untilNext = startOfShifts(shiftsOn(after)) + DAY_MINUTES - minute;
  if (minute >= endOfShifts(ofDay) && untilNext <= EARLIEST_MINUTES)
    return timeOfDay(time, minute - DAY_MINUTES, after);
  // Whoever comes after midnight and had nothing to do the evening before is late for the night of this day.
  const first = ofDay.morning ?? ofDay.afternoon;
  const isLate = first && first.end > DAY_MINUTES && minute <= first.start - DAY_MINUTES / 2;
  return timeOfDay(time, isLate ? nextMorning : minute);
}

/** Whether anybody could be there for a shift on another day than that of their clock-in. */
export const isNearMidnight = (shifts: DayShifts): boolean =>
  endOfShifts(shifts) > DAY_MINUTES || startOfShifts(shifts) < EARLIEST_MINUTES;

/** Its fields are named one by one: spreading the hundred thousand times of a year takes as long as all the rest. */
export function timeOfDay(time: ClockedTime, minute = manilaMinuteOfDay(time.clockIn), day = time.day): TimeOfDay {
  const { clockIn, clockOut, durationMinutes, branchId } = time;
  return { day, clockIn, clockOut, durationMinutes, branchId, minute };
}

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

export const shiftMinutesOf = ({ start, end }: Shift): number => end - start;

export function totalShiftMinutesOf({ morning, afternoon }: DayShifts): number {
  return sum([morning, afternoon], (shift) => (shift ? shiftMinutesOf(shift) : 0));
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

/** The part of the day for which somebody comes. Who comes after the end of the only one was there outside of it. */
export function shiftWorked({ morning, afternoon }: DayShifts, minute: number): Shift | null {
  if (morning && afternoon) return minute < morning.end ? morning : afternoon;
  const shift = morning ?? afternoon;
  return shift && minute <= shift.end ? shift : null;
}

/** How much earlier than the end of the shift somebody left; nobody has who is still there. */
function undertimeOf(shift: Shift, { minute, clockIn, clockOut }: TimeOfDay): number {
  return clockOut ? within(shift, shift.end - minute - Math.round((clockOut - clockIn) / MINUTE)) : 0;
}

const within = (shift: Shift, minutes: number) => Math.min(Math.max(0, minutes), shiftMinutesOf(shift));
