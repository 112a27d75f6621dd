/** Anything that `Date` reads: milliseconds, an ISO text, a day "2026-12-23". */
type Instant = Date | number | string;

/** "Dec 23, 2026, 02:47 PM" */
export function formatDateTime(instant: Instant): string {
  return written(dateTime, instant);
}

/** "Dec 23, 2026, 2:47 PM", as documents and stamps write it; in the calendar of the shop, or of the device that asks. */
export function formatPrintedTime(instant: Instant, timeZone?: string): string {
  return written(timeZone ? new Intl.DateTimeFormat('en-PH', { ...asPrinted, timeZone }) : printedTime, instant);
}

/** "Dec 23, 2026" */
export function formatDay(instant: Instant): string {
  return written(day, instant);
}

/** "December 23, 2026", in the head of a paper. */
export function formatLongDay(instant: Instant): string {
  return written(longDay, instant);
}

/** "12/23/26, 2:47 PM", for narrow columns. */
export function formatShortTime(instant: Instant): string {
  return written(shortTime, instant);
}

/** "Dec 23, 2026, 02:47:09 PM", on papers that count to the second. */
export function formatTimeWithSeconds(instant: Instant): string {
  return written(timeWithSeconds, instant);
}

/** "02:47 PM" */
export function formatTime(instant: Instant): string {
  return written(time, instant);
}

/** "2:47 PM"; of another day "Dec 23, 2:47 PM". */
export function formatRecentTime(instant: Instant): string {
  const isToday = formatLocalDate(instant) === todayLocalDate();
  return written(isToday ? timeOfDay : otherDay, instant);
}

/** "Dec 23, 02:47 PM", where the year is plain. */
export function formatDayAndTime(instant: Instant): string {
  return written(dayAndTime, instant);
}

/** "Dec 23, 6:02 AM" in the language of the device: when a register was opened. */
export function formatOpenTime(instant: Instant): string {
  return written(openTime, instant);
}

/** "08:05", on the 24-hour clock. */
export function formatClockTime(instant: Instant): string {
  return written(clockTime, instant);
}

/** "12/23/2026, 14:47", where every millimetre counts. */
export function formatNumericTime(instant: Instant): string {
  return written(numericTime, instant);
}

/** "12/23, 14:47", where the year is plain as well. */
export function formatTimeInYear(instant: Instant): string {
  return written(timeInYear, instant);
}

// Made once: a list of orders writes hundreds, and making a format takes a hundred times as long as using it.
const dateTime = new Intl.DateTimeFormat('en-PH', {
  month: 'short',
  day: 'numeric',
  year: 'numeric',
  hour: '2-digit',
  minute: '2-digit',
});
const timeWithSeconds = new Intl.DateTimeFormat('en-PH', {
  month: 'short',
  day: 'numeric',
  year: 'numeric',
  hour: '2-digit',
  minute: '2-digit',
  second: '2-digit',
});
const time = new Intl.DateTimeFormat('en-PH', { hour: '2-digit', minute: '2-digit' });
const dayAndTime = new Intl.DateTimeFormat('en-PH', {
  month: 'short',
  day: 'numeric',
  hour: '2-digit',
  minute: '2-digit',
});
const day = new Intl.DateTimeFormat('en-PH', { month: 'short', day: 'numeric', year: 'numeric' });
const longDay = new Intl.DateTimeFormat('en-PH', { month: 'long', day: 'numeric', year: 'numeric' });
const shortTime = new Intl.DateTimeFormat('en-PH', { dateStyle: 'short', timeStyle: 'short' });
const asPrinted = { dateStyle: 'medium', timeStyle: 'short' } as const;
const printedTime = new Intl.DateTimeFormat('en-PH', asPrinted);
const openTime = new Intl.DateTimeFormat(undefined, {
  month: 'short',
  day: 'numeric',
  hour: 'numeric',
  minute: '2-digit',
  hour12: true,
});
const timeOfDay = new Intl.DateTimeFormat('en-PH', { timeStyle: 'short' });
const otherDay = new Intl.DateTimeFormat('en-PH', {
  month: 'short',
  day: 'numeric',
  hour: 'numeric',
  minute: '2-digit',
});
const clockTime = new Intl.DateTimeFormat('en-PH', { hour: '2-digit', minute: '2-digit', hourCycle: 'h23' });

const timeInYear = new Intl.DateTimeFormat('en-PH', {
  month: '2-digit',
  day: '2-digit',
  hour: '2-digit',
  minute: '2-digit',
  hourCycle: 'h23',
});
const numericTime = new Intl.DateTimeFormat('en-PH', {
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

/** Nobody is troubled with a clock that is wrong by less. */
export const CLOCK_TOLERANCE_MS = 5 * 60_000;

/** The day "2026-12-23" on which an instant lies in the shop's calendar. */
export function formatLocalDate(instant: Instant = new Date()): string {
  if (isCalendarDay(instant)) return instant;
  const date = new Date(instant);
  const [month, day] = [date.getMonth() + 1, date.getDate()].map((part) => String(part).padStart(2, '0'));
  return `${date.getFullYear()}-${month}-${day}`;
}

/** Whether a text is a day that exists, such as "2028-02-29". */
export function isCalendarDay(text: unknown): text is string {
  if (typeof text !== 'string' || !/^\d{4}-\d\d-\d\d$/.test(text)) return false;
  const time = Date.parse(text);
  return !Number.isNaN(time) && new Date(time).toISOString().startsWith(text);
}

/**
 * How many days of the calendar from today to that of an instant: 0 is today, below zero is past. What is due is late, and
 * what expires has expired, on an earlier day than today, not at an earlier moment.
 */
export function daysUntil(instant: Instant, now: Instant = new Date()): number {
  return Math.round((Date.parse(formatLocalDate(instant)) - Date.parse(formatLocalDate(now))) / 86_400_000);
}

/** Whether an instant lies in the calendar month that it is now. */
export function isThisMonth(instant: Instant): boolean {
  return formatLocalDate(instant).slice(0, 7) === todayLocalDate().slice(0, 7);
}

/** "2027-12-31", where a day of no particular calendar is kept as the instant at which it begins in UTC. */
export function utcDay(time: number | null): string | null {
  return time === null ? null : new Date(time).toISOString().slice(0, 10);
}

/** "2026-12-31" is one day before "2027-01-01". */
export function addDays(day: string, days: number): string {
  return new Date(Date.parse(day) + days * 86_400_000).toISOString().slice(0, 10);
}

/** Of days such as "2026-12-23". */
export const earliest = (...days: string[]): string => days.sort()[0]!;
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

/** "12s ago", "1m ago", "2h ago", "3d ago"; what lies ahead is "just now". */
export function compactAgo(time: Instant): string {
  const seconds = Math.floor((Date.now() - new Date(time).getTime()) / 1000);
  if (seconds < 0) return 'just now';
  if (seconds < 60) return `${seconds}s ago`;
  if (seconds < 3600) return `${Math.floor(seconds / 60)}m ago`;
  return seconds < 86_400 ? `${Math.floor(seconds / 3600)}h ago` : `${Math.floor(seconds / 86_400)}d ago`;
}
