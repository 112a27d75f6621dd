import { calendarAt, formatLocalDate, startOfDay } from '../dates.ts';
import type { Punctuality } from '../payroll/punctuality.ts';

/** A time record, from a clock-in to its clock-out. `due` and `lateBy` are only sent for open records. */
export interface AttendanceRecord extends Partial<Punctuality> {
  id: number;
  syncId: string;
  userId: number;
  /** The person's name at the clock-in. */
  userName: string;
  /**
   * The branch where the person clocked in, or else their own, for example after a badge scan. Null if neither is
   * known, and in older records.
   */
  branchId: number | null;
  clockIn: string;
  /** Null while on duty. */
  clockOut: string | null;
  durationMinutes: number | null;
  /** The day of the clock-in, "2026-12-23". */
  dayBucket: string;
  notes: string | null;
  createdByName: string | null;
  editedByName: string | null;
  /** Whether the day is closed for payroll. Then the person can't clock in on it any more. */
  dayClosed: boolean;
  dayClosedAt: string | null;
  dayClosedByName: string | null;
}

/** The result of a badge scan at the time clock. */
export interface AttendanceScanResult {
  action: 'clock_in' | 'clock_out';
  /** Set if this scan has stored nothing. Usually the badge was scanned twice, and this result repeats the first one. */
  alreadyRecorded?: true;
  /** Set if the person leaves after their day was closed for payroll, which has stored the clock-out already. */
  dayClosed?: true;
  user: { id: number; fullName: string; scheduledClockIn?: string | null };
  recordId: number;
  clockTime: string;
  /** How many minutes late the person came; negative if early. */
  lateBy?: number | null;
  /**
   * The minutes that payroll deducts for being late, although the greeting says "on time"; absent if there are none.
   */
  deductedMinutes?: number;
  durationMinutes?: number;
  /**
   * Only for a clock-out: whether the person seems to have been on duty until now. If not, they may have just arrived,
   * because an earlier scan is missing, or this one was one too many. Then the greeting asks them to scan again.
   */
  isWholeDuty?: boolean;
  /** Set if `isWholeDuty` is false because the person may be back from a break (`isBackFromBreak`). */
  isBackFromBreak?: true;
  /**
   * Only for a clock-out: set if payroll counts half a day, because it found no clock-in for the second part of the day.
   */
  isHalfDay?: true;
  /** Set if somebody who clocked in may be leaving, because an earlier scan is missing. */
  mayBeLeaving?: true;
}

export interface AttendanceScanEvent {
  userId: number;
  userName: string;
  action: AttendanceScanResult['action'];
  eventAt: string;
  durationMinutes: number | null;
}

/** A badge that is scanned again within this time is a slip of the hand or of the scanner. */
export const SCAN_COOLDOWN_MS = 60_000;

/**
 * The shorter cooldown after a clock-out that may have been meant as a clock-in. It is for scanners that send a badge
 * twice.
 */
export const ASKED_COOLDOWN_MS = 3000;

export const MAX_BADGE_LENGTH = 128;

export const ENDS_TOO_EARLY = 'The clock-out must be after the clock-in.';

/** The length of an ended record in minutes; the times are in milliseconds. */
export const durationMinutes = (clockIn: number, clockOut: number): number =>
  Math.max(0, Math.round((clockOut - clockIn) / 60_000));

/** The note on a time record that was ended because the person had another open record. */
const AUTO_MERGED = 'Auto-merged at clock-out: another open clock-in existed for this staff (cross-device race).';

/**
 * The fields that end the older of two open time records, which two devices made for the same person. Times are in
 * milliseconds.
 */
export function endAsMerged({ clockIn, notes }: { clockIn: number; notes: string | null }, clockOut: number) {
  return { clockOut, durationMinutes: durationMinutes(clockIn, clockOut), notes: appendNote(notes, AUTO_MERGED) };
}

/** Removes the note about an automatic end, once the real clock-out is known. */
export const withoutMergeNote = (notes: string | null): string | null =>
  notes?.replace(`\n${AUTO_MERGED}`, '').replace(AUTO_MERGED, '') || null;

const appendNote = (notes: string | null, line: string) => (notes?.trim() ? `${notes.trim()}\n${line}` : line);

/**
 * Whether the time records of a day are final. Those of this month and the three months before it can be corrected. An
 * older one can still be ended, if it is open.
 */
export function isFinalDay(day: string, now = new Date()): boolean {
  const { year, month } = calendarAt(now);
  return day < formatLocalDate(startOfDay(year, month - 3, 1));
}
