import { sum } from '../numbers.ts';
import type { WorkingHours } from './schedules.ts';

/** A part of a working day, in minutes after midnight. */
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

/** The parts of a working day, in minutes from its midnight on: one that ends at 1800 ends at six the next morning. */
export interface DayShifts {
  morning: Shift | null;
  afternoon: Shift | null;
}

const HOUR = 60;
/** In minutes. */
export const DAY = 24 * HOUR;

export function dayShifts(hours: WorkingHours): DayShifts {
  const { morning, afternoon } = writtenShifts(hours);
  const first = morning && { start: morning.start, end: endAfter(morning) };
  // Whoever works from 22:00 to 02:00 and from 02:30 to 06:00 has one night, not a day that begins at 02:30.
  const isSameNight = first && afternoon && first.end > DAY && afternoon.start < morning.start;
  const later = isSameNight ? DAY : 0;
  return {
    morning: first,
    afternoon: afternoon && { start: afternoon.start + later, end: endAfter(afternoon) + later },
  };
}

const endAfter = ({ start, end }: Shift) => (end > start ? end : end + DAY);

/** As they are told: a part that ends before it starts runs past midnight, one without a start or an end is none. */
function writtenShifts(hours: WorkingHours): DayShifts {
  return {
    morning: shift(hours.morningClockIn, hours.morningClockOut),
    afternoon: shift(hours.afternoonClockIn, hours.afternoonClockOut),
  };
}

function shift(clockIn: string | null, clockOut: string | null): Shift | null {
  const [start, end] = [minuteOfDay(clockIn), minuteOfDay(clockOut)];
  return start === null || end === null ? null : { start, end };
}

/** When the first part of a day begins; never on a day off. */
export const startOfShifts = ({ morning, afternoon }: DayShifts): number => (morning ?? afternoon)?.start ?? Infinity;

/** When the last part of a day ends; 0 on a day off. */
export const endOfShifts = ({ morning, afternoon }: DayShifts): number =>
  Math.max(morning?.end ?? 0, afternoon?.end ?? 0);

export const shiftMinutesOf = ({ start, end }: Shift): number => end - start;

export function totalShiftMinutesOf({ morning, afternoon }: DayShifts): number {
  return sum([morning, afternoon], (shift) => (shift ? shiftMinutesOf(shift) : 0));
}

/** The part of the day for which somebody comes. Who comes after the end of the only one was there outside of it. */
export function shiftWorked({ morning, afternoon }: DayShifts, minute: number): Shift | null {
  if (morning && afternoon) return minute < morning.end ? morning : afternoon;
  const shift = morning ?? afternoon;
  return shift && minute <= shift.end ? shift : null;
}

/**
 * Whether somebody may use the shop's screens: from an hour before each part of a day until an hour after it and after the
 * `overtime`. Minutes count from the midnight at which that day begins, so that 1500 is one in the morning after it.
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

/** Schedules are in the time of the shop's calendar, wherever the device stands. */
const MANILA_OFFSET_MINUTES = 480;

export const manilaMinuteOfDay = (time: number): number => (Math.floor(time / 60_000) + MANILA_OFFSET_MINUTES) % DAY;
