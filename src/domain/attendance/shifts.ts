import { sum } from '../numbers.ts';
import type { WorkingHours } from './schedules.ts';

/** A part of a working day, in minutes after midnight. */
export interface DayPart {
  start: number;
  end: number;
}

/** Converts "08:05" or "08:05:30" to minutes after midnight; null if the text is not a time. */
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

/**
 * The parts of a working day, in minutes after its midnight. They go past 1440 on the next day: 1800 is 06:00 the next
 * morning, not 18:00.
 */
export interface DayShifts {
  morning: DayPart | null;
  afternoon: DayPart | null;
}

const HOUR = 60;
export const MINUTES_PER_DAY = 24 * HOUR;

export function dayShifts(hours: WorkingHours): DayShifts {
  const { morning, afternoon } = writtenShifts(hours);
  const first = morning && { start: morning.start, end: endAfter(morning) };
  // 22:00 to 02:00 and 02:30 to 06:00 are one night with a break. The second part doesn't begin at 02:30 on the first
  // day.
  const isSameNight = first && afternoon && first.end > MINUTES_PER_DAY && afternoon.start < morning.start;
  const later = isSameNight ? MINUTES_PER_DAY : 0;
  return {
    morning: first,
    afternoon: afternoon && { start: afternoon.start + later, end: endAfter(afternoon) + later },
  };
}

const endAfter = ({ start, end }: DayPart) => (end > start ? end : end + MINUTES_PER_DAY);

/**
 * The parts of a day as they were entered: one that runs past midnight ends before it starts. A part without a start or
 * an end is null.
 */
function writtenShifts(hours: WorkingHours): DayShifts {
  return {
    morning: shift(hours.morningClockIn, hours.morningClockOut),
    afternoon: shift(hours.afternoonClockIn, hours.afternoonClockOut),
  };
}

function shift(clockIn: string | null, clockOut: string | null): DayPart | null {
  const [start, end] = [minuteOfDay(clockIn), minuteOfDay(clockOut)];
  return start === null || end === null ? null : { start, end };
}

/** When the first part of a day begins; Infinity on a day off. */
export const startOfShifts = ({ morning, afternoon }: DayShifts): number => (morning ?? afternoon)?.start ?? Infinity;

/** When the last part of a day ends; 0 on a day off. */
export const endOfShifts = ({ morning, afternoon }: DayShifts): number =>
  Math.max(morning?.end ?? 0, afternoon?.end ?? 0);

export const shiftMinutesOf = ({ start, end }: DayPart): number => end - start;

export function totalShiftMinutesOf({ morning, afternoon }: DayShifts): number {
  return sum([morning, afternoon], (shift) => (shift ? shiftMinutesOf(shift) : 0));
}

/**
 * The part of the day for which somebody clocks in. If the day has only one part, a clock-in after its end is outside
 * the schedule (null).
 */
export function shiftWorked({ morning, afternoon }: DayShifts, minute: number): DayPart | null {
  if (morning && afternoon) return minute < morning.end ? morning : afternoon;
  const shift = morning ?? afternoon;
  return shift && minute <= shift.end ? shift : null;
}

/**
 * Whether a schedule allows the use of the shop's screens: from an hour before each part of a day until an hour after
 * it. `overtime` minutes are added to its end. `minute` counts from the midnight at which the day begins: 1500 is 01:00
 * on the next day.
 */
export function isNearShift({ morning, afternoon }: DayShifts, minute: number, overtime = 0): boolean {
  return [morning, afternoon].some(
    (shift) => shift && minute >= shift.start - HOUR && minute <= shift.end + overtime + HOUR,
  );
}

/** "08:00–12:00, 13:00–17:00"; null on a day off. */
export function describeShifts(hours: WorkingHours): string | null {
  const { morning, afternoon } = writtenShifts(hours);
  const texts = [morning, afternoon].flatMap((shift) =>
    shift ? `${timeOfMinute(shift.start)}–${timeOfMinute(shift.end)}` : [],
  );
  return texts.join(', ') || null;
}

/** Schedules use the time zone of the shop, wherever the device is. */
const MANILA_OFFSET_MINUTES = 480;

export const manilaMinuteOfDay = (time: number): number =>
  (Math.floor(time / 60_000) + MANILA_OFFSET_MINUTES) % MINUTES_PER_DAY;
