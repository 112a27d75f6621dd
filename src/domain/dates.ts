/** Anything that `Date` can read: milliseconds, an ISO text, or a day "2026-12-23". */
type Instant = Date | number | string;

/** The time zone of every shop. The devices of its owner may be in another one. */
export const SHOP_ZONE = 'Asia/Manila';
/** The shop's time is always this far ahead of UTC, because the Philippines have no summer time. */
const AHEAD_OF_UTC_MS = 8 * 3_600_000;

/** The date and the hour in the shop's time zone. As in a `Date`, January is month 0 and Sunday is weekday 0. */
export function calendarAt(instant: Instant = new Date()) {
  const shifted = new Date(new Date(instant).getTime() + AHEAD_OF_UTC_MS);
  return {
    year: shifted.getUTCFullYear(),
    month: shifted.getUTCMonth(),
    day: shifted.getUTCDate(),
    weekday: shifted.getUTCDay(),
    hour: shifted.getUTCHours(),
  };
}

/**
 * The start of a day in the shop's time zone. As in a `Date`, day 0 is the last day of the previous month, and month 12
 * is January of the next year.
 */
export function startOfDay(year: number, month: number, day: number): Date {
  return new Date(Date.UTC(year, month, day) - AHEAD_OF_UTC_MS);
}

/** The instant of a day "2026-12-23" and a time "14:47" in the shop's time zone. */
export function instantOn(day: string, time = '00:00'): Date {
  return parseInstant(`${day}T${time}`);
}

/** Reads a date and time. If the text has a time but no time zone, the shop's is used. */
export function parseInstant(text: string): Date {
  return new Date(/T[\d:.]+$/.test(text) ? `${text}+08:00` : text);
}

/**
 * A format for dates and times in the shop's time zone. Create each format once, because that takes much longer than
 * using it.
 */
export function shopFormat(locale?: string, options?: Intl.DateTimeFormatOptions): Intl.DateTimeFormat {
  return new Intl.DateTimeFormat(locale, { ...options, timeZone: SHOP_ZONE });
}

/** "Dec 23, 2026, 02:47 PM" */
export function formatDateTime(instant: Instant): string {
  return written(dateTime, instant);
}

/** "Dec 23, 2026, 2:47 PM", for printed documents. The time is the shop's, unless another time zone is given. */
export function formatPrintedDateTime(instant: Instant, timeZone?: string): string {
  return written(timeZone ? new Intl.DateTimeFormat('en-PH', { ...asPrinted, timeZone }) : printedTime, instant);
}

/** "Dec 23, 2026" */
export function formatDay(instant: Instant): string {
  return written(day, instant);
}

/** "December 23, 2026", for the top of a printed document. */
export function formatLongDay(instant: Instant): string {
  return written(longDay, instant);
}

/** "12/23/26, 2:47 PM", for narrow columns. */
export function formatShortDateTime(instant: Instant): string {
  return written(shortTime, instant);
}

/** "Dec 23, 2026, 02:47:09 PM", for documents that show seconds. */
export function formatDateTimeWithSeconds(instant: Instant): string {
  return written(timeWithSeconds, instant);
}

/** "02:47 PM" */
export function formatTime(instant: Instant): string {
  return written(time, instant);
}

/** "2:47 PM" for today, "Dec 23, 2:47 PM" for another day. */
export function formatRecentTime(instant: Instant): string {
  const isToday = formatLocalDate(instant) === todayLocalDate();
  return written(isToday ? timeOfDay : otherDay, instant);
}

/** "Dec 23, 02:47 PM", where the year is clear. */
export function formatDayAndTime(instant: Instant): string {
  return written(dayAndTime, instant);
}

/** "Dec 23, 6:02 AM", for the time when a register was opened. The format follows the language of the device. */
export function formatOpenTime(instant: Instant): string {
  return written(openTime, instant);
}

/** "08:05", on the 24-hour clock. */
export function formatClockTime(instant: Instant): string {
  return written(clockTime, instant);
}

/** "12/23/2026, 14:47", where there is little room. */
export function formatNumericDateTime(instant: Instant): string {
  return written(numericTime, instant);
}

/** "12/23, 14:47", where there is little room and the year is clear. */
export function formatNumericDayAndTime(instant: Instant): string {
  return written(timeInYear, instant);
}

const dateTime = shopFormat('en-PH', {
  month: 'short',
  day: 'numeric',
  year: 'numeric',
  hour: '2-digit',
  minute: '2-digit',
});
const timeWithSeconds = shopFormat('en-PH', {
  month: 'short',
  day: 'numeric',
  year: 'numeric',
  hour: '2-digit',
  minute: '2-digit',
  second: '2-digit',
});
const time = shopFormat('en-PH', { hour: '2-digit', minute: '2-digit' });
const dayAndTime = shopFormat('en-PH', {
  month: 'short',
  day: 'numeric',
  hour: '2-digit',
  minute: '2-digit',
});
const day = shopFormat('en-PH', { month: 'short', day: 'numeric', year: 'numeric' });
const longDay = shopFormat('en-PH', { month: 'long', day: 'numeric', year: 'numeric' });
const shortTime = shopFormat('en-PH', { dateStyle: 'short', timeStyle: 'short' });
const asPrinted = { dateStyle: 'medium', timeStyle: 'short' } as const;
const printedTime = shopFormat('en-PH', asPrinted);
const openTime = shopFormat(undefined, {
  month: 'short',
  day: 'numeric',
  hour: 'numeric',
  minute: '2-digit',
  hour12: true,
});
const timeOfDay = shopFormat('en-PH', { timeStyle: 'short' });
const otherDay = shopFormat('en-PH', {
  month: 'short',
  day: 'numeric',
  hour: 'numeric',
  minute: '2-digit',
});
const clockTime = shopFormat('en-PH', { hour: '2-digit', minute: '2-digit', hourCycle: 'h23' });

const timeInYear = shopFormat('en-PH', {
  month: '2-digit',
  day: '2-digit',
  hour: '2-digit',
  minute: '2-digit',
  hourCycle: 'h23',
});
const numericTime = shopFormat('en-PH', {
  year: 'numeric',
  month: '2-digit',
  day: '2-digit',
  hour: '2-digit',
  minute: '2-digit',
  hourCycle: 'h23',
});

function written(format: Intl.DateTimeFormat, instant: Instant): string {
  const date = new Date(instant);
  return Number.isNaN(date.getTime()) ? String(date) : format.format(date);
}

/** Two clocks may differ by this much before anybody is warned. */
export const CLOCK_TOLERANCE_MS = 5 * 60_000;

/** The day of an instant in the shop's time zone, as "2026-12-23". */
export function formatLocalDate(instant: Instant = new Date()): string {
  if (isCalendarDay(instant)) return instant;
  const { year, month, day } = calendarAt(instant);
  return `${String(year).padStart(4, '0')}-${String(month + 1).padStart(2, '0')}-${String(day).padStart(2, '0')}`;
}

/** Whether a text is a valid day, such as "2028-02-29". */
export function isCalendarDay(text: unknown): text is string {
  if (typeof text !== 'string' || !/^\d{4}-\d\d-\d\d$/.test(text)) return false;
  const time = Date.parse(text);
  return !Number.isNaN(time) && new Date(time).toISOString().startsWith(text);
}

/**
 * The number of calendar days from today to an instant: 0 is today, and less than 0 is in the past. Use this for due
 * dates and expiry dates, because those last until the end of their day.
 */
export function daysUntil(instant: Instant, now: Instant = new Date()): number {
  return Math.round((Date.parse(formatLocalDate(instant)) - Date.parse(formatLocalDate(now))) / 86_400_000);
}

/** Whether an instant is in the current calendar month. */
export function isThisMonth(instant: Instant): boolean {
  return formatLocalDate(instant).slice(0, 7) === todayLocalDate().slice(0, 7);
}

/** "2027-12-31", for a date that is stored as the start of its day in UTC. */
export function utcDay(time: number | null): string | null {
  return time === null ? null : new Date(time).toISOString().slice(0, 10);
}

/** The day that is this many days later. One day after "2026-12-31" is "2027-01-01". */
export function addDays(day: string, days: number): string {
  return new Date(Date.parse(day) + days * 86_400_000).toISOString().slice(0, 10);
}

/** The earliest of several days such as "2026-12-23". */
export const earliest = (...days: string[]): string => days.sort()[0]!;
/** The latest of several days such as "2026-12-23". */
export const latest = (...days: string[]): string => days.sort().at(-1)!;

export function todayLocalDate(): string {
  return formatLocalDate();
}

/** "45m", "2h 5m" */
export function formatDurationMinutes(minutes: number): string {
  const hours = Math.floor(minutes / 60);
  return hours > 0 ? `${hours}h ${minutes % 60}m` : `${minutes % 60}m`;
}

/** "0:59", "10:05" */
export function formatMinutesHM(minutes: number): string {
  return `${Math.floor(minutes / 60)}:${String(minutes % 60).padStart(2, '0')}`;
}

/** "just now", "59m ago", "2h ago" */
export function formatMinutesAgo(instant: Instant): string {
  const minutes = Math.floor((Date.now() - new Date(instant).getTime()) / 60_000);
  if (minutes < 1) return 'just now';
  return minutes < 60 ? `${minutes}m ago` : `${Math.floor(minutes / 60)}h ago`;
}

/** "never", "12s ago", "1 minute ago", "2 hours ago" */
export function longAgo(time: string | number | null | undefined): string {
  if (!time) return 'never';
  const seconds = Math.floor((Date.now() - new Date(time).getTime()) / 1000);
  if (seconds < 0) return 'just now';
  if (seconds < 60) return `${seconds}s ago`;
  const [count, unit] =
    seconds < 3600 ? [seconds / 60, 'minute'] : seconds < 86_400 ? [seconds / 3600, 'hour'] : [seconds / 86_400, 'day'];
  return `${Math.floor(count)} ${unit}${Math.floor(count) === 1 ? '' : 's'} ago`;
}

/** "12s ago", "1m ago", "2h ago", "3d ago". A time in the future is "just now". */
export function compactAgo(time: Instant): string {
  const seconds = Math.floor((Date.now() - new Date(time).getTime()) / 1000);
  if (seconds < 0) return 'just now';
  if (seconds < 60) return `${seconds}s ago`;
  if (seconds < 3600) return `${Math.floor(seconds / 60)}m ago`;
  return seconds < 86_400 ? `${Math.floor(seconds / 3600)}h ago` : `${Math.floor(seconds / 86_400)}d ago`;
}
