import { addDays, instantOn } from '../dates.ts';
import { isTimeOfDay, type WorkingHours } from './schedules.ts';
import { MINUTES_PER_DAY, minuteOfDay } from './shifts.ts';

/** A clock-in and clock-out as they are typed, "HH:MM" or empty. */
export interface TypedShift {
  clockIn: string;
  clockOut: string;
}

export const NO_SHIFT: TypedShift = { clockIn: '', clockOut: '' };

/** The parts of a working day for which a time is known. */
export function shiftsOfDay(hours: WorkingHours): (TypedShift & { name: string })[] {
  const morning = { name: 'Morning', clockIn: hours.morningClockIn ?? '', clockOut: hours.morningClockOut ?? '' };
  const afternoon = {
    name: 'Afternoon',
    clockIn: hours.afternoonClockIn ?? '',
    clockOut: hours.afternoonClockOut ?? '',
  };
  return [morning, afternoon].filter(({ clockIn, clockOut }) => clockIn || clockOut);
}

/** Proposes the scheduled times for empty fields. */
export function proposeShifts(typed: readonly TypedShift[], hours: WorkingHours): TypedShift[] {
  const scheduled = shiftsOfDay(hours);
  const count = Math.max(typed.length, scheduled.length);
  return Array.from({ length: count }, (_, at) => {
    const [own, proposed] = [typed[at] ?? NO_SHIFT, scheduled[at] ?? NO_SHIFT];
    return { clockIn: own.clockIn || proposed.clockIn, clockOut: own.clockOut || proposed.clockOut };
  });
}

/** The instant of a time on the shop's clock; undefined if it is not a time. */
export function localDateTimeToIso(day: string, time: string): string | undefined {
  const instant = instantOn(day, time);
  return isTimeOfDay(time) && !Number.isNaN(instant.getTime()) ? instant.toISOString() : undefined;
}

/** Whether the clock-out is on the next day, as from 22:00 to 06:00. */
export const endsNextDay = ({ clockIn, clockOut }: TypedShift): boolean =>
  isTimeOfDay(clockIn) && isTimeOfDay(clockOut) && clockOut < clockIn;

/** The day of the clock-out. */
export const lastDayOf = (day: string, shift: TypedShift): string => (endsNextDay(shift) ? addDays(day, 1) : day);

const LONGEST_BREAK_MINUTES = 360;

/**
 * Whether the second part of a working day begins after midnight. It does if its clock-in is earlier in the day than
 * the first one, and only a break lies between the two parts. After a longer gap, the later part was typed first.
 */
export function isAfterMidnight(first: TypedShift, second: TypedShift): boolean {
  const [start, end, next] = [first.clockIn, first.clockOut, second.clockIn].map(minuteOfDay);
  if (start == null || end == null || next == null) return false;
  return next < start && (next - end + MINUTES_PER_DAY) % MINUTES_PER_DAY < LONGEST_BREAK_MINUTES;
}

/** What is wrong with the typed parts of a day. A second part without a clock-in is ignored. */
export function shiftObstacle([first = NO_SHIFT, second = NO_SHIFT]: readonly TypedShift[]): string | undefined {
  if (!first.clockIn) return 'Segment 1 clock-in time required';
  if (!isTimeOfDay(first.clockIn)) return 'Segment 1 clock-in is invalid';
  if (second.clockIn && !isTimeOfDay(second.clockIn)) return 'Segment 2 clock-in is invalid';
  const ends = [first.clockOut, second.clockIn && second.clockOut];
  return ends.some((end) => end && !isTimeOfDay(end)) ? 'Invalid clock-out time' : undefined;
}
