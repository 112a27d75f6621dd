import { expect, test } from 'vitest';
import { greetingFor } from './greetings.ts';
import type { AttendanceScanResult } from './records.ts';

const scanned = (result: Partial<AttendanceScanResult>): AttendanceScanResult => ({
  action: 'clock_in',
  user: { id: 1, fullName: 'Ana', scheduledClockIn: '08:00' },
  recordId: 1,
  clockTime: new Date('2026-12-23T08:05+08:00').toISOString(),
  ...result,
});

const ASKED =
  'You were clocked in for 15h 0m. If you are leaving, you are done. If you have just arrived, scan again to clock in, and tell your manager.';

const JUST_ARRIVED = 'Ana — clocked out at 08:05. Just arrived? Scan again';
const HALF_DAY =
  'Shift duration: 9h 1m. Payroll found no clock-in for the second part of the day and counts half a day: tell your manager.';

test.each<[Partial<AttendanceScanResult>, string, string | undefined]>([
  [{ lateBy: 5 }, 'Welcome, Ana — clocked in at 08:05', 'Scheduled 08:00 — on time'],
  [
    { lateBy: 4, deductedMinutes: 12 },
    'Welcome, Ana — clocked in at 08:05',
    'Scheduled 08:00 — on time; payroll deducts 12 min',
  ],
  [{ lateBy: 6 }, 'Welcome, Ana — clocked in at 08:05', 'Scheduled 08:00 — 6 min late today'],
  [{ lateBy: -6 }, 'Welcome, Ana — clocked in at 08:05', 'Scheduled 08:00 — 6 min early'],
  [{ lateBy: null }, 'Welcome, Ana — clocked in at 08:05', undefined],
  [{ action: 'clock_out', durationMinutes: 125 }, 'Goodbye, Ana — clocked out at 08:05', 'Shift duration: 2h 5m'],
  [{ action: 'clock_out', durationMinutes: 900, isWholeDuty: false }, JUST_ARRIVED, ASKED],
  [
    { action: 'clock_out', durationMinutes: 900, isWholeDuty: false, isBackFromBreak: true },
    'Ana — clocked out at 08:05. Back from your break? Scan again',
    ASKED,
  ],
  [
    { action: 'clock_out', durationMinutes: 1447, isWholeDuty: true },
    'Goodbye, Ana — clocked out at 08:05',
    'Shift duration: 24h 7m',
  ],
  [
    { action: 'clock_out', durationMinutes: 10, isWholeDuty: false },
    JUST_ARRIVED,
    'You were clocked in for 10m. If you are leaving, you are done. If you have just arrived, scan again to clock in.',
  ],
  [
    { lateBy: 241, mayBeLeaving: true },
    'Welcome, Ana — clocked in at 08:05',
    'Scheduled 08:00 — 241 min late today. If you are leaving, a scan is missing: tell your manager.',
  ],
  [{ action: 'clock_out', durationMinutes: 541, isHalfDay: true }, 'Goodbye, Ana — clocked out at 08:05', HALF_DAY],
  // Many scanners send a badge twice.
  [
    { action: 'clock_out', durationMinutes: 541, isHalfDay: true, alreadyRecorded: true },
    'Goodbye, Ana — clocked out at 08:05',
    HALF_DAY,
  ],
  [{ action: 'clock_out', durationMinutes: 900, isWholeDuty: false, alreadyRecorded: true }, JUST_ARRIVED, ASKED],
  [
    { action: 'clock_out', alreadyRecorded: true },
    'Ana is already clocked out',
    "Recorded at 08:05 — scan again in a moment if this wasn't you.",
  ],
  [
    { action: 'clock_out', alreadyRecorded: true, dayClosed: true },
    'Ana is already clocked out',
    'Your last shift is closed for payroll. If you are here for another one, ask an admin to clock you in.',
  ],
])('%j is greeted "%s"', (result, title, detail) => {
  expect(greetingFor(scanned(result))).toMatchObject({ title, ...(detail && { detail }) });
});
