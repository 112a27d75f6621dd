import { formatClockTime, formatDurationMinutes } from '../dates.ts';
import { isSoonAfterClockIn } from './clockedTime.ts';
import type { AttendanceScanResult } from './records.ts';

/** What the time clock says after a scan. */
export interface Greeting {
  kind: 'ok' | 'info' | 'warning' | 'err';
  title: string;
  detail?: string;
  /** Set if the time clock plays no tones, although it shows the answer in amber. */
  isSilent?: true;
}

const ON_TIME_MINUTES = 5;

export function greetingFor({ action, alreadyRecorded, user, clockTime, ...result }: AttendanceScanResult): Greeting {
  const [name, time] = [user.fullName, formatClockTime(clockTime)];
  const minutes = result.durationMinutes ?? 0;
  // The person may be leaving, or may have forgotten a scan and have just arrived. Only they know, so the greeting tells
  // them what to do in both cases.
  if (result.isWholeDuty === false) {
    const after = formatDurationMinutes(minutes);
    // Somebody who has just clocked in has scanned once too often, so no scan is missing.
    const report = isSoonAfterClockIn(minutes) ? '' : ', and tell your manager';
    return {
      kind: 'warning',
      title: `${name} — clocked out at ${time}. ${result.isBackFromBreak ? 'Back from your break?' : 'Just arrived?'} Scan again`,
      // People who have lunch second are asked each day. If the clock played its tones then, they would stop listening.
      isSilent: result.isBackFromBreak,
      detail: `You were clocked in for ${after}. If you are leaving, you are done. If you have just arrived, scan again to clock in${report}.`,
    };
  }
  const goodbye = `Goodbye, ${name} — clocked out at ${time}`;
  const duration = `Shift duration: ${formatDurationMinutes(minutes)}`;
  // This is said again after a second scan, because many scanners send a badge twice.
  if (result.isHalfDay) return { kind: 'warning', title: goodbye, detail: `${duration}. ${HALF_DAY}` };
  if (alreadyRecorded) {
    const title = `${name} is already clocked ${action === 'clock_in' ? 'in' : 'out'}`;
    if (result.dayClosed) {
      const detail =
        'Your last shift is closed for payroll. If you are here for another one, ask an admin to clock you in.';
      return { kind: 'warning', title, detail };
    }
    return {
      kind: 'info',
      title,
      // Many scanners send a badge twice. After tones at each scan, people would scan again, or stop listening.
      isSilent: true,
      detail: `Recorded at ${time} — scan again in a moment if this wasn't you.`,
    };
  }
  if (action === 'clock_out') return { kind: 'ok', title: goodbye, detail: duration };
  const title = `Welcome, ${name} — clocked in at ${time}`;
  const arrival = describeArrival(user.scheduledClockIn, result);
  if (!result.mayBeLeaving) return { kind: 'ok', title, detail: arrival };
  return { kind: 'warning', title, detail: `${arrival ? `${arrival}. ` : ''}${SCAN_MISSING}` };
}

const HALF_DAY = 'Payroll found no clock-in for the second part of the day and counts half a day: tell your manager.';
const SCAN_MISSING = 'If you are leaving, a scan is missing: tell your manager.';

function describeArrival(
  scheduled: string | null | undefined,
  { lateBy, deductedMinutes }: Pick<AttendanceScanResult, 'lateBy' | 'deductedMinutes'>,
): string | undefined {
  if (!scheduled || lateBy === undefined || lateBy === null) return undefined;
  if (lateBy > ON_TIME_MINUTES) return `Scheduled ${scheduled} — ${lateBy} min late today`;
  if (lateBy < -ON_TIME_MINUTES) return `Scheduled ${scheduled} — ${-lateBy} min early`;
  return `Scheduled ${scheduled} — on time${deductedMinutes ? `; payroll deducts ${deductedMinutes} min` : ''}`;
}

/** Whether somebody is a few minutes late, but still greeted as on time. */
export const isSlightlyLate = (lateBy: number | null): boolean =>
  lateBy !== null && lateBy > 0 && lateBy <= ON_TIME_MINUTES;

/** The heading above the reason why a scan failed. `status` is the HTTP status if the scan was refused. */
export function failureTitle(status = 0): string {
  if (status === 400 || status === 404) return 'Badge not recognized';
  return status === 403 ? 'Not clocked in or out' : 'Time clock not available';
}
