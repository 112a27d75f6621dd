import type { WorkingHours } from './schedules.ts';

/** A part of a working day, in minutes after midnight. One that ends before it starts runs past midnight. */
export interface Shift {
  start: number;
  end: number;
}

/** "08:05" as minutes after midnight, also with seconds; null for what is no time. */
export function minuteOfDay(time: string | null | undefined): number | null {
  const [, hours, minutes] = /^(\d{1,2}):(\d\d)/.exec(time ?? '') ?? [];
  if (Number(hours) <= 23 && Number(minutes) <= 59) return Number(hours) * 60 + Number(minutes);
  return null;
}

/** "08:05" */
export function timeOfMinute(minute: number): string {
  return `${twoDigits(Math.floor(minute / 60) % 24)}:${twoDigits(minute % 60)}`;
}

const twoDigits = (part: number) => (part < 10 ? `0${part}` : `${part}`);

/** A part without a start or an end is none. */
interface DayParts {
  morning: Shift | null;
  afternoon: Shift | null;
}

export function shiftsIn(hours: WorkingHours): DayParts {
  return {
    morning: shift(hours.morningClockIn, hours.morningClockOut),
    afternoon: shift(hours.afternoonClockIn, hours.afternoonClockOut),
  };
}

function shift(clockIn: string | null, clockOut: string | null): Shift | null {
  const [start, end] = [minuteOfDay(clockIn), minuteOfDay(clockOut)];
  return start === null || end === null ? null : { start, end };
}

const HOUR = 60;
/** In minutes. */
export const DAY = 24 * HOUR;

/**
 * Whether somebody may use the shop's screens: from an hour before each part of a day until an hour after it and after the
 * `overtime`. Minutes count from the midnight at which that day begins, so that 1500 is one in the morning after it.
 */
export function isNearShift({ morning, afternoon }: DayParts, minute: number, overtime = 0): boolean {
  return [morning, afternoon].some(
    (shift) => shift && minute >= shift.start - HOUR && minute <= shift.end + overtime + HOUR,
  );
}

/** "08:00–12:00, 13:00–17:00"; null on a day off. */
export function describeShifts(hours: WorkingHours): string | null {
  const { morning, afternoon } = shiftsIn(hours);
  const texts = [morning, afternoon].flatMap((shift) =>
    shift ? `${timeOfMinute(shift.start)}–${timeOfMinute(shift.end)}` : [],
  );
  return texts.join(', ') || null;
}

/** Schedules are in the time of the shop's calendar, wherever the device stands. */
const MANILA_OFFSET_MINUTES = 480;

export const manilaMinuteOfDay = (time: number): number => (Math.floor(time / 60_000) + MANILA_OFFSET_MINUTES) % 1440;
