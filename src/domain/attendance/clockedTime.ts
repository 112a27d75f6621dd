import { addDays, formatLocalDate } from '../dates.ts';
import { DAY, type DayShifts, endOfShifts, manilaMinuteOfDay, shiftWorked, startOfShifts } from './shifts.ts';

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

const EARLIEST_MINUTES = 120;

/**
 * A time with the day to which it counts: what is clocked after midnight in a night's shift belongs to the evening before,
 * and who comes shortly before midnight for a shift that begins then is early for the next day.
 */
export function onItsDay(time: ClockedTime, shiftsOn: (day: string) => DayShifts): TimeOfDay {
  const minute = manilaMinuteOfDay(time.clockIn);
  const [before, after] = [addDays(time.day, -1), addDays(time.day, 1)];
  const nextMorning = minute + DAY;
  const ofDay = shiftsOn(time.day);
  const endBefore = endOfShifts(shiftsOn(before));
  const start = startOfShifts(ofDay);
  const isForNext = start + DAY <= endBefore && isEarly(time, start - minute);
  if (nextMorning < endBefore && !isForNext) return timeOfDay(time, nextMorning, before);
  const untilNext = startOfShifts(shiftsOn(after)) + DAY - minute;
  if (minute >= endOfShifts(ofDay) && untilNext <= EARLIEST_MINUTES) return timeOfDay(time, minute - DAY, after);
  // Whoever comes after midnight and had nothing to do the evening before is late for the night of this day.
  const first = ofDay.morning ?? ofDay.afternoon;
  const isLate = first && first.end > DAY && minute <= first.start - DAY / 2;
  return timeOfDay(time, isLate ? nextMorning : minute);
}

/** A guard may come while the last duty still runs. Who was only back from a break leaves soon after its end. */
const isEarly = ({ clockIn, clockOut }: ClockedTime, minutes: number): boolean =>
  minutes <= EARLIEST_MINUTES && (clockOut === null || clockOut - clockIn > 2 * minutes * 60_000);

/** Whether anybody could be there for a shift on another day than that of their clock-in. */
export const isNearMidnight = (shifts: DayShifts): boolean =>
  endOfShifts(shifts) > DAY || startOfShifts(shifts) < EARLIEST_MINUTES;

/** Its fields are named one by one: spreading the hundred thousand times of a year takes as long as all the rest. */
export function timeOfDay(time: ClockedTime, minute = manilaMinuteOfDay(time.clockIn), day = time.day): TimeOfDay {
  const { clockIn, clockOut, durationMinutes, branchId } = time;
  return { day, clockIn, clockOut, durationMinutes, branchId, minute };
}

/** When the part of a day ends that a clock-in belongs to, in milliseconds; null where none is still to end. */
export function scheduledEnd(time: ClockedTime, shiftsOn: (day: string) => DayShifts): number | null {
  const { day, minute } = onItsDay(time, shiftsOn);
  const shift = shiftWorked(shiftsOn(day), minute);
  return shift && shift.end > minute ? timeOn(day, shift.end) : null;
}

const HOUR = 3_600_000;
const LONGEST_SHIFT = 12 * HOUR;

/** Until when somebody who came then may be at work: after midnight, twelve hours and the end of their duty. */
function latestEnd(clockIn: number, shiftsOn: (day: string) => DayShifts): number {
  const midnight = new Date(`${addDays(formatLocalDate(clockIn), 1)}T00:00`).getTime();
  return Math.max(midnight, clockIn + LONGEST_SHIFT, dutyOf(clockIn, shiftsOn).end);
}

/** The duty for which somebody came then: its day, and its end in milliseconds. */
function dutyOf(clockIn: number, shiftsOn: (day: string) => DayShifts): { day: string; end: number } {
  const time = { day: formatLocalDate(clockIn), clockIn, clockOut: null, durationMinutes: null, branchId: null };
  const { day } = onItsDay(time, shiftsOn);
  return { day, end: timeOn(day, endOfShifts(shiftsOn(day))) };
}

const timeOn = (day: string, minute: number): number => Date.parse(`${day}T00:00+08:00`) + minute * 60_000;

/**
 * When somebody was gone who never clocked out and works here no more, in milliseconds. Null while they may be at work,
 * whatever their last day is.
 */
export function leftAt(clockIn: number, shiftsOn: (day: string) => DayShifts, now: number): number | null {
  const end = latestEnd(clockIn, shiftsOn);
  return end <= now ? end : null;
}

/** Whether somebody seems to have forgotten to clock out, as far as the next morning. A guard may wait for the next one. */
export function isTooLong(
  { clockIn, clockOut }: Pick<ClockedTime, 'clockIn' | 'clockOut'>,
  shiftsOn: (day: string) => DayShifts,
  now: number,
): boolean {
  const late = (clockOut ?? now) - HOUR;
  return late > clockIn + LONGEST_SHIFT && late > latestEnd(clockIn, shiftsOn);
}

/** Whether somebody seems to leave late, and not to come for the next duty: the end of theirs is nearer than its start. */
export function isRelievedLate(clockIn: number, clockOut: number, shiftsOn: (day: string) => DayShifts): boolean {
  const { day, end } = dutyOf(clockIn, shiftsOn);
  const tomorrow = addDays(day, 1);
  const next = timeOn(tomorrow, startOfShifts(shiftsOn(tomorrow)));
  // Before a day off, and after a day and a night, they may still come back for another night.
  const start = next > end && next < Infinity ? next : end + LONGEST_SHIFT;
  return clockOut - end < start - clockOut;
}
