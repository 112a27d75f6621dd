import { and, desc, eq, gte, lte, or, sql } from 'drizzle-orm';
import { attendanceRecordsTable as t, usersTable } from '../../database/schema/index.ts';
import {
  isBackFromBreak,
  isClockOutForgotten,
  isLateClockOut,
  isLeavingForBreak,
  isLeavingUnclocked,
  isSoonAfterClockIn,
} from '../../domain/attendance/clockedTime.ts';
import {
  ASKED_COOLDOWN_MS,
  type AttendanceScanEvent,
  type AttendanceScanResult,
  MAX_BADGE_LENGTH,
  SCAN_COOLDOWN_MS,
} from '../../domain/attendance/records.ts';
import { addDays, formatLocalDate } from '../../domain/dates.ts';
import { belongsToAccount } from '../frame/changes.ts';
import { withoutTransaction } from '../frame/dispatcher.ts';
import { optionalText } from '../frame/fields.ts';
import { refuse } from '../frame/response.ts';
import { Router } from '../frame/router.ts';
import type { Work } from '../frame/work.ts';
import {
  clockedTime,
  clockIn,
  clockOut,
  displayName,
  findOpenRecord,
  refuseClosedDay,
  type StoredRecord,
} from './clocking.ts';
import { shiftsAround } from './loadSchedules.ts';
import { loadIsSecondPartUnpaid, loadPunctuality } from './punctuality.ts';

/**
 * Routes for the time clock, which reads badges. They also work on the sign-in screen: the browser must be bound to a
 * business, but nobody has to be signed in.
 */
export const timeClock = Router();

const PULL_BUDGET_MS = 2000;

timeClock.post(
  '/',
  withoutTransaction(async (req, res) => {
    const { orvekAccountId } = req.session;
    if (!orvekAccountId) refuse(503, NO_BUSINESS);
    const badge = optionalText(req.body.barcode) ?? refuse(400, 'Barcode is required.');
    if (badge.length > MAX_BADGE_LENGTH) refuse(400, 'Barcode too long.');
    // The person may have clocked in on another device.
    await req.host.fetchChanges?.(PULL_BUDGET_MS);
    req.orvekAccountId = orvekAccountId;
    const result = await req.transaction((work) => scanBadge(work, badge));
    const isNew = result.action === 'clock_in' && !result.alreadyRecorded;
    res.status(isNew ? 201 : 200).json<AttendanceScanResult>(result);
  }),
);

const NO_BUSINESS =
  'Time clock not available — sign in with your Orvek Account first so the scan knows which tenant the badge belongs to.';

const DAY_MS = 86_400_000;

/** Recent time records, each with its clock-out, or its clock-in while it is open. */
timeClock.get('/recent', async (req, res) => {
  req.orvekAccountId = req.session.orvekAccountId ?? 0;
  const since = new Date(Date.now() - DAY_MS);
  const isRecent = or(gte(t.clockIn, since), gte(t.clockOut, since));
  // This limit keeps the search short. It leaves out only records that were open for a week.
  const isNear = gte(t.dayBucket, addDays(formatLocalDate(since), -7));
  const rows = await req.db
    .select()
    .from(t)
    .where(and(belongsToAccount(req, t), isNear, isRecent))
    .orderBy(desc(t.updatedAt))
    .limit(10);
  const items = rows.map(({ userId, userName, clockIn, clockOut, durationMinutes }) => ({
    userId,
    userName,
    action: clockOut ? ('clock_out' as const) : ('clock_in' as const),
    eventAt: clockOut ?? clockIn,
    durationMinutes,
  }));
  res.json<{ items: AttendanceScanEvent[] }>({ items });
});

/** Clocks a person in or out, whichever comes next. */
async function scanBadge(work: Work, badge: string): Promise<AttendanceScanResult> {
  const user =
    (await work.db
      .select()
      .from(usersTable)
      .where(and(belongsToAccount(work, usersTable), sql`lower(${usersTable.barcode}) = lower(${badge})`))
      .get()) ?? refuse(404, 'Badge not recognized. Ask admin to assign your barcode in Settings → Users.');
  if (!user.active) refuse(403, 'This staff account is disabled. Contact admin.');
  const { id, scheduledClockIn, isFlexibleHours } = user;
  const leaving = { id, fullName: displayName(user) };
  const arriving = { ...leaving, scheduledClockIn };
  const now = new Date();
  const wasJustNow = (time: Date | null, cooldown = SCAN_COOLDOWN_MS) =>
    time !== null && now.getTime() - time.getTime() < cooldown;

  const open = await findOpenRecord(work, id);
  if (open && wasJustNow(open.clockIn)) {
    const clockTime = open.clockIn.toISOString();
    return { action: 'clock_in', alreadyRecorded: true, user: arriving, recordId: open.id, clockTime };
  }
  if (open) {
    const record = await clockOut(work, open, now);
    return {
      action: 'clock_out',
      user: leaving,
      clockTime: now.toISOString(),
      ...(await endedShift(work, record, isFlexibleHours)),
    };
  }
  // A closed day has a clock-out that may be in the future.
  const isOver = ({ clockOut, dayClosed }: StoredRecord) => wasJustNow(clockOut) && (dayClosed || clockOut! <= now);
  const records = await latestRecords(work, id, now);
  const ended = records.find(isOver);
  const shift = ended && (await endedShift(work, ended, isFlexibleHours));
  // If the last answer asked the person whether they have just arrived, another scan after a moment means yes.
  if (shift && (shift.isWholeDuty !== false || wasJustNow(ended.clockOut, ASKED_COOLDOWN_MS))) {
    const repeated = { action: 'clock_out', alreadyRecorded: true, user: leaving } as const;
    return { ...repeated, clockTime: ended.clockOut!.toISOString(), ...shift };
  }

  await refuseClosedDay(work, id);
  const [latest] = records;
  if (latest?.dayClosed && (await isLeaving(work, latest, now))) {
    const known = { action: 'clock_out', alreadyRecorded: true, dayClosed: true } as const;
    return { ...known, user: leaving, recordId: latest.id, clockTime: latest.clockOut!.toISOString() };
  }
  const record = await clockIn(work, user, now, { notes: 'Scanned at login screen', createdByName: '(barcode scan)' });
  const { due, ...late } = await loadPunctuality(work, record);
  const arrived = { action: 'clock_in', user: { ...leaving, scheduledClockIn: due }, ...late } as const;
  const mayBeLeaving = await isScanMissing(work, record, late.lateBy, isFlexibleHours, latest);
  return { ...arrived, recordId: record.id, clockTime: now.toISOString(), ...(mayBeLeaving && { mayBeLeaving }) };
}

const VERY_LATE_MINUTES = 120;

/**
 * Whether somebody who clocks in may be leaving, because an earlier scan is missing: their break has just begun, they are
 * very late, or their duty is over. `before` is their time record before this one.
 */
async function isScanMissing(
  work: Work,
  { userId, clockIn, dayBucket }: StoredRecord,
  lateBy: number | null,
  isFlexible: boolean,
  before?: StoredRecord,
): Promise<boolean> {
  const shiftsOn = await shiftsAround(work, userId, dayBucket);
  const lastClockOut = before?.clockOut?.getTime() ?? 0;
  if (!isFlexible && isLeavingForBreak(clockIn.getTime(), lastClockOut, shiftsOn)) return true;
  // Somebody who is due about now has come to work, even if the 24-hour duty before this one has just ended.
  if (lateBy !== null && lateBy > -VERY_LATE_MINUTES) return lateBy >= VERY_LATE_MINUTES;
  return !isFlexible && isLeavingUnclocked(clockIn.getTime(), lastClockOut, shiftsOn);
}

/**
 * Whether somebody whose latest day is closed seems to scan because they leave. They are clocked out already, so the scan
 * must not clock them in.
 */
async function isLeaving(work: Work, { userId, clockIn }: StoredRecord, now: Date): Promise<boolean> {
  const shiftsOn = await shiftsAround(work, userId, formatLocalDate(clockIn));
  return isLateClockOut(clockIn.getTime(), now.getTime(), shiftsOn);
}

async function endedShift(
  work: Work,
  record: StoredRecord,
  isFlexible: boolean,
): Promise<Omit<AttendanceScanResult, 'action' | 'user' | 'clockTime'>> {
  const time = clockedTime(record);
  const { clockIn, clockOut, durationMinutes } = time;
  const ended = { recordId: record.id, durationMinutes: durationMinutes ?? undefined };
  if (!clockOut) return ended;
  const shiftsOn = await shiftsAround(work, record.userId, time.day);
  const isForgotten = isClockOutForgotten(time, shiftsOn, clockOut) && !isLateClockOut(clockIn, clockOut, shiftsOn);
  // The clock-out of a closed day is no scan, so it can't be a mistaken one.
  if (isForgotten || record.dayClosed) return { ...ended, isWholeDuty: !isForgotten };
  // People with flexible hours may still have old hours in their record, but no scheduled break.
  const isBack = !isFlexible && isBackFromBreak(time, shiftsOn);
  if (isBack) return { ...ended, isWholeDuty: false, isBackFromBreak: true };
  if (isSoonAfterClockIn(Number(durationMinutes))) return { ...ended, isWholeDuty: false };
  const isHalfDay = await loadIsSecondPartUnpaid(work, record);
  return { ...ended, isWholeDuty: true, ...(isHalfDay && { isHalfDay }) };
}

/** The latest records of a person. Ten are enough to find one that has just ended. */
function latestRecords(work: Work, userId: number, now: Date) {
  return work.db
    .select()
    .from(t)
    .where(and(belongsToAccount(work, t), eq(t.userId, userId), lte(t.clockIn, now)))
    .orderBy(desc(t.clockIn))
    .limit(10);
}
