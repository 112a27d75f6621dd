import { and, eq, gt, isNull, lte, not, or } from 'drizzle-orm';
import { branchesTable, attendanceRecordsTable as t, usersTable } from '../../database/schema/index.ts';
import { assignToDay, assumedClockOut, type ClockedTime } from '../../domain/attendance/clockedTime.ts';
import { durationMinutes } from '../../domain/attendance/records.ts';
import { formatLocalDate, todayLocalDate } from '../../domain/dates.ts';
import { may } from '../../domain/people.ts';
import { belongsToAccount, findRow, insertRow, loadParentSyncId, type NewRow, updateRow } from '../frame/changes.ts';
import type { RouteRequest } from '../frame/request.ts';
import { refuse } from '../frame/response.ts';
import type { Work } from '../frame/work.ts';
import { shiftsAround } from './loadSchedules.ts';

// Functions that store clock-ins and clock-outs, whether they come from a badge, a button or an administrator.

export type StoredRecord = typeof t.$inferSelect;
type StoredUser = typeof usersTable.$inferSelect;

export const displayName = ({ fullName, username }: Pick<StoredUser, 'fullName' | 'username'>) => fullName || username;

/** The open time record of a person. Nobody has more than one. */
export function findOpenRecord(work: Work, userId: number | undefined): Promise<StoredRecord | undefined> {
  return work.db
    .select()
    .from(t)
    .where(and(belongsToAccount(work, t), eq(t.userId, userId ?? 0), isNull(t.clockOut)))
    .get();
}

/** Stores a clock-in. Its branch is the person's own, unless `details` has another. */
export async function clockIn(
  work: Work,
  user: StoredUser,
  at: Date,
  details: Partial<NewRow<typeof t>> = {},
): Promise<StoredRecord> {
  if (!details.clockOut) await endPlanned(work, user.id, at);
  return insertRow(work, t, {
    userId: user.id,
    userSyncId: user.syncId,
    userName: displayName(user),
    branchId: user.branchId,
    branchSyncId: await loadParentSyncId(work, branchesTable, user.branchId),
    clockIn: at,
    dayBucket: formatLocalDate(at),
    ...details,
  });
}

/**
 * Ends records whose clock-out is still in the future, because a new clock-in would otherwise pay these hours twice.
 * Such a record remains if a day was closed early and then reopened.
 */
async function endPlanned(work: Work, userId: number, at: Date): Promise<void> {
  const isPlanned = and(lte(t.clockIn, at), gt(t.clockOut, at), gt(t.clockOut, new Date()), not(t.dayClosed));
  const planned = await work.db
    .select()
    .from(t)
    .where(and(belongsToAccount(work, t), eq(t.userId, userId), isPlanned));
  for (const record of planned) await clockOut(work, record, at);
}

/** Stores a clock-out. It is never before the clock-in, even if the clocks of two devices differ. */
export async function clockOut(work: Work, { id, clockIn }: StoredRecord, at: Date): Promise<StoredRecord> {
  const end = at < clockIn ? clockIn : at;
  const ended = { clockOut: end, durationMinutes: durationMinutes(clockIn.getTime(), end.getTime()) };
  return (await updateRow(work, t, id, ended))!;
}

/** The clock-out time for an open record: now, or earlier if the person has left the job. */
export async function clockOutTimeFor(work: Work, { userId, clockIn }: StoredRecord): Promise<Date> {
  return (await loadAssumedClockOut(work, await findRow(work, usersTable, userId), clockIn)) ?? new Date();
}

/**
 * The clock-out time for somebody who has left the job without clocking out. Undefined for people who work here, and
 * before that time.
 */
export async function loadAssumedClockOut(
  work: Work,
  person: Pick<StoredUser, 'id' | 'employmentStatus'> | undefined,
  clockIn: Date,
): Promise<Date | undefined> {
  if (person?.employmentStatus !== 'terminated') return undefined;
  const shiftsOn = await shiftsAround(work, person.id, formatLocalDate(clockIn));
  const end = assumedClockOut(clockIn.getTime(), shiftsOn, Date.now());
  return end === null ? undefined : new Date(end);
}

/**
 * Ends the open record of somebody who left the job without clocking out and now comes back. Otherwise they would seem
 * to have worked all the time since then. The record stays open if they may still be at work.
 */
export async function endOpenRecordOnReturn(work: Work, person: StoredUser): Promise<void> {
  const open = await findOpenRecord(work, person.id);
  const end = open && (await loadAssumedClockOut(work, person, open.clockIn));
  if (end) await clockOut(work, open, end);
}

/** Refuses a clock-in on a day that was closed, because payroll may have paid it already. */
export async function refuseClosedDay(work: Work, userId: number): Promise<void> {
  const [now, today] = [new Date(), todayLocalDate()];
  const isPaidNow = and(lte(t.clockIn, now), gt(t.clockOut, now));
  const closed = await work.db
    .select()
    .from(t)
    .where(and(belongsToAccount(work, t), eq(t.userId, userId), t.dayClosed, or(eq(t.dayBucket, today), isPaidNow)));
  if (closed.length === 0) return;
  // If last night's scheduled shift ended this morning and was closed, the person can still come for the next one.
  const shiftsOn = await shiftsAround(work, userId, today);
  const arrival = { day: today, clockIn: now.getTime(), clockOut: null, durationMinutes: null, branchId: null };
  const { day } = assignToDay(arrival, shiftsOn);
  const isClosed = (record: StoredRecord) =>
    record.clockOut! > now || assignToDay(clockedTime(record), shiftsOn).day === day;
  if (closed.some(isClosed)) {
    refuse(
      403,
      "Today's attendance has already been closed for payroll. Ask an admin to reopen it if you need to clock in again.",
    );
  }
}

export const clockedTime = ({ dayBucket, clockIn, clockOut, ...record }: StoredRecord): ClockedTime => ({
  ...record,
  day: dayBucket,
  clockIn: clockIn.getTime(),
  clockOut: clockOut?.getTime() ?? null,
});

/** The person for whom a request is: the caller, or somebody else if an administrator asks. */
export async function resolveTargetUser(req: RouteRequest, wanted: unknown): Promise<StoredUser | undefined> {
  const { userId, userRole } = req.session;
  const id = Number(wanted ?? userId);
  return id === userId || may(userRole, 'runPayroll') ? findRow(req, usersTable, id) : undefined;
}
