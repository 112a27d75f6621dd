/** The slots for the weekly schedules of one person, who may have up to five. */
export const SCHEDULE_SLOTS = [1, 2, 3, 4, 5] as const;

export const MAX_SCHEDULE_NAME = 60;

/** The parts of a working day, each "HH:MM" on the 24-hour clock, or null. An end before its start is on the next day. */
export interface WorkingHours {
  morningClockIn: string | null;
  morningClockOut: string | null;
  afternoonClockIn: string | null;
  afternoonClockOut: string | null;
}

/** Weekly working hours of one person. */
export interface UserSchedule extends WorkingHours {
  id: number;
  userId: number;
  slot: number;
  name: string;
  /** "1,2,3" from Monday to Wednesday; 0 is Sunday. */
  daysOfWeek: string;
}

export type UserScheduleForm = Omit<UserSchedule, 'id'>;

export const WEEKDAYS = ['Sun', 'Mon', 'Tue', 'Wed', 'Thu', 'Fri', 'Sat'] as const;

export const WEEKDAY_NAMES = ['Sunday', 'Monday', 'Tuesday', 'Wednesday', 'Thursday', 'Friday', 'Saturday'] as const;

/** Reads the weekdays from a list, or from a text such as "1, 2, x". Each weekday is returned once, in order. */
export function weekdaysIn(days: unknown): number[] {
  const named = new Set((Array.isArray(days) ? days : String(days ?? '').split(',')).map((day) => String(day).trim()));
  return WEEKDAYS.flatMap((_, day) => (named.has(String(day)) ? day : []));
}

export function isTimeOfDay(text: string): boolean {
  return /^([01]\d|2[0-3]):[0-5]\d$/.test(text);
}

/**
 * Formats a time field while somebody types: "0800" and "8:00" become "08:00", and "1:00 PM" becomes "13:00". `before`
 * is the text before the last key.
 */
export function typedTime(text: string, before: string): string {
  const [, hour, minutes = '00', half] = /^\s*(\d?\d)(?::?(\d\d))?:?\s*([ap])/i.exec(text) ?? [];
  if (hour) return `${String(to24Hours(Number(hour), half === 'p' || half === 'P')).padStart(2, '0')}:${minutes}`;
  const kept = text.replace(/[^\d:]/g, '').replace(/:+/g, ':');
  if (before.length !== 1) return kept.slice(0, 5);
  if (/^\d:$/.test(kept)) return `0${kept}`;
  // No hour begins with these digits, so "930" is 09:30.
  if (/^[3-9]\d$/.test(kept)) return `0${kept[0]}:${kept[1]}`;
  return /^\d\d$/.test(kept) ? `${kept}:` : kept.slice(0, 5);
}

/** Converts an hour with AM or PM to the 24-hour clock. 13 stays 13, even with "AM" or "PM". */
function to24Hours(hour: number, isAfternoon: boolean): number {
  if (hour === 12) return isAfternoon ? 12 : 0;
  return isAfternoon && hour > 0 && hour < 12 ? hour + 12 : hour;
}

/** The lowest slot that is free, if any is. */
export function nextFreeSlot(schedules: readonly Pick<UserSchedule, 'slot'>[]): number | undefined {
  return SCHEDULE_SLOTS.find((slot) => !schedules.some((schedule) => schedule.slot === slot));
}

export interface ScheduleLockStatus {
  locked: boolean;
  /** The hours of the day, if the screens are locked; null on a day off. */
  scheduleWindow?: string | null;
}
