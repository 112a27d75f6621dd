import { addDays, formatLocalDate, instantOn } from '../dates.ts';
import {
  type DayShifts,
  endOfShifts,
  MINUTES_PER_DAY,
  manilaMinuteOfDay,
  shiftWorked,
  startOfShifts,
} from './shifts.ts';

/** The time from one clock-in to its clock-out. Both are in milliseconds. */
export interface ClockedTime {
  /** The day of the clock-in, "2026-12-23". */
  day: string;
  clockIn: number;
  /** Null while on duty. */
  clockOut: number | null;
  durationMinutes: number | null;
  /** Null if the branch is unknown. */
  branchId: number | null;
}

/**
 * A clocked time whose `day` is the working day to which it belongs. That may be the day before or after the clock-in.
 */
export interface AssignedTime extends ClockedTime {
  /**
   * The clock-in in minutes after the midnight at which `day` begins. 1470 is 00:30 on the next day; a negative number
   * is before `day`.
   */
  minute: number;
}

const EARLIEST_MINUTES = 120;

/**
 * Finds the day to which a clocked time belongs. A clock-in after midnight within a night shift belongs to the evening
 * before. A clock-in shortly before midnight for a shift that begins around midnight is early for the next day.
 */
export function assignToDay(time: ClockedTime, shiftsOn: (day: string) => DayShifts): AssignedTime {
  const minute = manilaMinuteOfDay(time.clockIn);
  const [before, after] = [addDays(time.day, -1), addDays(time.day, 1)];
  const nextMorning = minute + MINUTES_PER_DAY;
  const ofDay = shiftsOn(time.day);
  const endBefore = endOfShifts(shiftsOn(before));
  const start = startOfShifts(ofDay);
  const isForNext = start + MINUTES_PER_DAY <= endBefore && isEarly(time, start - minute);
  if (nextMorning < endBefore && !isForNext) return withDayAndMinute(time, nextMorning, before);
  const untilNext = startOfShifts(shiftsOn(after)) + MINUTES_PER_DAY - minute;
  if (minute >= endOfShifts(ofDay) && untilNext <= EARLIEST_MINUTES)
    return withDayAndMinute(time, minute - MINUTES_PER_DAY, after);
  // If the evening before was off, somebody who comes after midnight is late for the night shift of this day.
  const first = ofDay.morning ?? ofDay.afternoon;
  const isLate = first && first.end > MINUTES_PER_DAY && minute <= first.start - MINUTES_PER_DAY / 2;
  return withDayAndMinute(time, isLate ? nextMorning : minute);
}

/**
 * Guesses whether somebody came for the next duty while the last one was still running, as a guard may. Somebody who
 * was only back from a break would leave soon after the end of the last duty.
 */
const isEarly = ({ clockIn, clockOut }: ClockedTime, minutes: number): boolean =>
  minutes <= EARLIEST_MINUTES && (clockOut === null || clockOut - clockIn > 2 * minutes * 60_000);

/** Whether somebody with these hours may clock in on the day before or after the one to which the work belongs. */
export const isNearMidnight = (shifts: DayShifts): boolean =>
  endOfShifts(shifts) > MINUTES_PER_DAY || startOfShifts(shifts) < EARLIEST_MINUTES;

/**
 * Adds the minute of the clock-in. The fields are listed one by one, because `...time` would double the time that a
 * report over a hundred thousand records takes.
 */
export function withDayAndMinute(
  time: ClockedTime,
  minute = manilaMinuteOfDay(time.clockIn),
  day = time.day,
): AssignedTime {
  const { clockIn, clockOut, durationMinutes, branchId } = time;
  return { day, clockIn, clockOut, durationMinutes, branchId, minute };
}

/**
 * The scheduled end of the part of the day for which somebody clocked in, in milliseconds; null outside the schedule.
 */
export function scheduledEnd(time: ClockedTime, shiftsOn: (day: string) => DayShifts): number | null {
  const { day, minute } = assignToDay(time, shiftsOn);
  const shift = shiftWorked(shiftsOn(day), minute);
  return shift && shift.end > minute ? timeOn(day, shift.end) : null;
}

const HOUR_MS = 3_600_000;
const LONGEST_SHIFT = 12 * HOUR_MS;

/**
 * The latest usual end of work after a clock-in: midnight, twelve hours after the clock-in, or the end of the duty,
 * whichever is last. Midnight alone would end a night duty too early.
 */
function latestEnd(clockIn: number, shiftsOn: (day: string) => DayShifts): number {
  const midnight = instantOn(addDays(formatLocalDate(clockIn), 1)).getTime();
  return Math.max(midnight, clockIn + LONGEST_SHIFT, dutyOf(clockIn, shiftsOn).end);
}

/** The duty for which somebody clocked in: its day, and its end in milliseconds. */
function dutyOf(clockIn: number, shiftsOn: (day: string) => DayShifts): { day: string; end: number } {
  const { day } = arrivalAt(clockIn, shiftsOn);
  return { day, end: timeOn(day, endOfShifts(shiftsOn(day))) };
}

function arrivalAt(clockIn: number, shiftsOn: (day: string) => DayShifts): AssignedTime {
  const time = { day: formatLocalDate(clockIn), clockIn, clockOut: null, durationMinutes: null, branchId: null };
  return assignToDay(time, shiftsOn);
}

const timeOn = (day: string, minute: number): number => instantOn(day).getTime() + minute * 60_000;

/**
 * The clock-out time for somebody who has left the job without clocking out, in milliseconds. Null before that time.
 * The last day of their employment is ignored, because it may be weeks later.
 */
export function assumedClockOut(clockIn: number, shiftsOn: (day: string) => DayShifts, now: number): number | null {
  const end = latestEnd(clockIn, shiftsOn);
  return end <= now ? end : null;
}

/**
 * Whether a clocked time is so long that somebody seems to have forgotten to clock out. An hour more than usual is
 * fine, because a guard may wait for the next one.
 */
export function isClockOutForgotten(
  { clockIn, clockOut }: Pick<ClockedTime, 'clockIn' | 'clockOut'>,
  shiftsOn: (day: string) => DayShifts,
  now: number,
): boolean {
  const late = (clockOut ?? now) - HOUR_MS;
  return late > clockIn + LONGEST_SHIFT && late > latestEnd(clockIn, shiftsOn);
}

/** Whether somebody clocks out so soon after the clock-in that they may only have scanned their badge once too often. */
export const isSoonAfterClockIn = (minutes: number): boolean => minutes <= 10;

const QUARTER_HOUR_MS = 900_000;

/**
 * Whether somebody who clocks out may be back from their break, because they forgot to clock out for it. This is so in
 * the last quarter of an hour of the break, or in its second half if it is short. Somebody who clocks out after the
 * break seems to take it late, as many do.
 */
export function isBackFromBreak(time: ClockedTime, shiftsOn: (day: string) => DayShifts): boolean {
  const { day, minute } = assignToDay(time, shiftsOn);
  const { morning, afternoon } = shiftsOn(day);
  if (!morning || !afternoon || !time.clockOut || minute >= morning.end) return false;
  const left = timeOn(day, afternoon.start) - time.clockOut;
  return left > 0 && left <= Math.min(QUARTER_HOUR_MS, ((afternoon.start - morning.end) * 60_000) / 2);
}

/**
 * Whether somebody who clocks in during the first half of the planned break may be leaving for it, because the clock-in
 * before it is missing. Somebody who clocked out after the middle of the first part of the day is only back early. An
 * earlier clock-out tells nothing, because it may have been the arrival. `lastClockOut` is 0 if they never clocked out.
 */
export function isLeavingForBreak(
  clockIn: number,
  lastClockOut: number,
  shiftsOn: (day: string) => DayShifts,
): boolean {
  const { day, minute } = arrivalAt(clockIn, shiftsOn);
  const { morning, afternoon } = shiftsOn(day);
  if (!morning || !afternoon || minute < morning.end || minute >= middleOf(morning.end, afternoon.start)) return false;
  return lastClockOut < timeOn(day, middleOf(morning.start, morning.end));
}

const middleOf = (start: number, end: number) => (start + end) / 2;

/** Whether a scan after the end of a duty seems to be a late clock-out, and not the arrival for the next duty. */
export function isLateClockOut(clockIn: number, clockOut: number, shiftsOn: (day: string) => DayShifts): boolean {
  const { day, end } = dutyOf(clockIn, shiftsOn);
  const tomorrow = addDays(day, 1);
  const next = timeOn(tomorrow, startOfShifts(shiftsOn(tomorrow)));
  // If no next duty is scheduled after this one, as before a day off or after a 24-hour duty, they may still come back
  // for another night, twelve hours later.
  const start = next > end && next < Infinity ? next : end + LONGEST_SHIFT;
  return clockOut >= end && clockOut - end < start - clockOut;
}

/**
 * Whether somebody who clocks in after the end of a duty seems to leave it, so that an earlier scan is missing. Somebody
 * who was clocked in until shortly before its end has only come back. `lastClockOut` is 0 if they never clocked out.
 */
export function isLeavingUnclocked(
  clockIn: number,
  lastClockOut: number,
  shiftsOn: (day: string) => DayShifts,
): boolean {
  const today = formatLocalDate(clockIn);
  return [addDays(today, -1), today].some((day) => {
    const shifts = shiftsOn(day);
    if (endOfShifts(shifts) === 0) return false;
    const wasThere = lastClockOut > timeOn(day, endOfShifts(shifts)) - 2 * HOUR_MS;
    return !wasThere && isLateClockOut(timeOn(day, startOfShifts(shifts)), clockIn, shiftsOn);
  });
}
