import {
  type AssignedTime,
  assignToDay,
  assumedClockOut,
  type ClockedTime,
  isNearMidnight,
  withDayAndMinute,
} from '../attendance/clockedTime.ts';
import { type DayShifts, dayShifts, endOfShifts, MINUTES_PER_DAY } from '../attendance/shifts.ts';
import { hoursForDayClose, hoursForPayroll, usualHours } from '../attendance/workingHours.ts';
import { addDays, instantOn } from '../dates.ts';
import type { Days } from '../period.ts';
import { entriesBetween, type PayRecords, type WorkedPeriod } from './payRecords.ts';

// The hours that a person was scheduled to work on the days of a period, and the hours that they were there.

/**
 * Returns a function that finds the scheduled hours of a day. It covers the period, and the day before and after it.
 */
export function shiftsOf({ person, weekly, overrides }: PayRecords, { from, to }: Days): (day: string) => DayShifts {
  const ofDays = entriesBetween(overrides, { from: addDays(from, -1), to: addDays(to, 1) });
  const overrideOn = new Map(ofDays.map((override) => [override.day, override]));
  // Most days share the hours of their weekday, so these are cached. A day always gets the same objects for its parts,
  // so callers can compare them with `===`.
  const known = new Map<string | number, DayShifts>();
  return (day) => {
    const override = overrideOn.get(day);
    const key = override ? day : new Date(day).getUTCDay();
    const shifts =
      known.get(key) ?? dayShifts(hoursForPayroll(day, { override, weekly, person }, person.isFlexibleHours));
    known.set(key, shifts);
    return shifts;
  };
}

/**
 * Returns a function that finds the scheduled hours of a day, also for people with flexible hours. These hours tell
 * when a duty ends.
 */
export function requiredHoursOf({ person, weekly, overrides }: PayRecords): (day: string) => DayShifts {
  const overrideOn = (day: string) => overrides.find((override) => override.day === day);
  return (day) => dayShifts(hoursForDayClose(day, { override: overrideOn(day), weekly, person }));
}

/**
 * The time records whose working day (`assignToDay`) is in a period. An open record of a terminated person ends at the
 * latest usual end of work, once that is past.
 */
export function clockedDuring(
  records: PayRecords,
  { from, to }: Days,
  shiftsOn: (day: string) => DayShifts,
  at: Date,
): AssignedTime[] {
  const { person, weekly, overrides, clocked } = records;
  const ended = (time: ClockedTime) =>
    time.clockOut === null && person.employmentStatus === 'terminated'
      ? { ...time, clockOut: assumedClockOut(time.clockIn, requiredHoursOf(records), at.getTime()) }
      : time;
  const ofDays = entriesBetween(overrides, { from: addDays(from, -1), to: addDays(to, 1) });
  const hasNights = [usualHours(person), ...weekly, ...ofDays].some((hours) => isNearMidnight(dayShifts(hours)));
  if (!hasNights) return entriesBetween(clocked, { from, to }).map((time) => withDayAndMinute(ended(time)));
  return entriesBetween(clocked, { from: addDays(from, -1), to: addDays(to, 1) })
    .map((time) => assignToDay(ended(time), shiftsOn))
    .filter(({ day }) => day >= from && day <= to);
}

/** Whether all work of a period is done. Its last night shift may end on the morning after. */
export function isWorkOver(records: PayRecords, period: WorkedPeriod, at: Date): boolean {
  const shiftsOn = shiftsOf(records, period);
  const midnight = instantOn(period.to).getTime();
  const end = midnight + Math.max(MINUTES_PER_DAY, endOfShifts(shiftsOn(period.to))) * 60_000;
  return at.getTime() >= end && clockedDuring(records, period, shiftsOn, at).every(({ clockOut }) => clockOut !== null);
}
