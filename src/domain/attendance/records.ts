import { formatLocalDate } from '../dates.ts';
import type { Arrival } from '../payroll/arrivals.ts';

/** From one clock-in to its clock-out. How punctual somebody came is told of who is on duty. */
export interface AttendanceRecord extends Partial<Arrival> {
  id: number;
  syncId: string;
  userId: number;
  /** As they were called at the clock-in. */
  userName: string;
  /** Where they clocked in, as far as that is known, else where they work. Older records may not tell. */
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
  /** No more clock-ins that day: payroll counts on it. */
  dayClosed: boolean;
  dayClosedAt: string | null;
  dayClosedByName: string | null;
}

/** What a badge did at the time clock. */
export interface AttendanceScanResult {
  action: 'clock_in' | 'clock_out';
  /** It was scanned twice: the answer is that of the first time. */
  alreadyRecorded?: true;
  user: { id: number; fullName: string; scheduledClockIn?: string | null };
  recordId: number;
  clockTime: string;
  /** Minutes after they were due; negative when they came early. */
  lateBy?: number | null;
  /** The minutes that payroll deducts for being late, of who is greeted as on time; absent where it deducts none. */
  deductedMinutes?: number;
  durationMinutes?: number;
  /** Of one that ends on another day: whether the person seems to have been on duty until now. */
  isWholeDuty?: boolean;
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

/** The same after a clock-out that may have been meant to clock in: long enough for a scanner that sends a badge twice. */
export const ASKED_COOLDOWN_MS = 3000;

export const MAX_BADGE_LENGTH = 128;

export const ENDS_TOO_EARLY = 'The clock-out must be after the clock-in.';

/** Of a record that has ended; times in milliseconds. */
export const durationMinutes = (clockIn: number, clockOut: number): number =>
  Math.max(0, Math.round((clockOut - clockIn) / 60_000));

/** What stands at a clock-in that ended because the person had another open one. */
const AUTO_MERGED = 'Auto-merged at clock-out: another open clock-in existed for this staff (cross-device race).';

/** The end of the older of two clock-ins that two devices opened for one person; times in milliseconds. */
export function endForNewer({ clockIn, notes }: { clockIn: number; notes: string | null }, clockOut: number) {
  return { clockOut, durationMinutes: durationMinutes(clockIn, clockOut), notes: appendNote(notes, AUTO_MERGED) };
}

/** The notes of a record whose real clock-out has become known. */
export const withoutMerge = (notes: string | null): string | null =>
  notes?.replace(`\n${AUTO_MERGED}`, '').replace(AUTO_MERGED, '') || null;

const appendNote = (notes: string | null, line: string) => (notes?.trim() ? `${notes.trim()}\n${line}` : line);

/** Whether the time records of a day can't be changed any more: on the first of a month those of the third month before become final. */
export function isFinalDay(day: string, now = new Date()): boolean {
  return day < formatLocalDate(new Date(now.getFullYear(), now.getMonth() - 3, 1));
}
