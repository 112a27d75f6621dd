import { and, eq, isNull } from 'drizzle-orm';
import { attendanceRecordsTable as t, usersTable } from '../../database/schema/index.ts';
import { durationMinutes } from '../../domain/attendance/records.ts';
import { formatLocalDate } from '../../domain/dates.ts';
import { findRow, insertRow, type NewRow, ofAccount, updateRow } from '../frame/changes.ts';
import type { RouteRequest } from '../frame/request.ts';
import { refuse } from '../frame/response.ts';
import type { Work } from '../frame/work.ts';

// What badges, buttons and administrators have in common when they write a clock-in or clock-out.

export type StoredRecord = typeof t.$inferSelect;
type StoredUser = typeof usersTable.$inferSelect;

export const displayName = ({ fullName, username }: Pick<StoredUser, 'fullName' | 'username'>) => fullName || username;

/** Nobody has more than one. */
export function findOpenRecord(work: Work, userId: number | undefined): Promise<StoredRecord | undefined> {
  return work.db
    .select()
    .from(t)
    .where(and(ofAccount(work, t), eq(t.userId, userId ?? 0), isNull(t.clockOut)))
    .get();
}

export function clockIn(
  work: Work,
  user: StoredUser,
  at: Date,
  details: Partial<NewRow<typeof t>> = {},
): Promise<StoredRecord> {
  return insertRow(work, t, {
    userId: user.id,
    userSyncId: user.syncId,
    userName: displayName(user),
    clockIn: at,
    dayBucket: formatLocalDate(at),
    ...details,
  });
}

export async function clockOut(work: Work, { id, clockIn }: StoredRecord, at: Date): Promise<StoredRecord> {
  const ended = { clockOut: at, durationMinutes: durationMinutes(clockIn.getTime(), at.getTime()) };
  return (await updateRow(work, t, id, ended))!;
}

/** Payroll counts on it that nothing is added to a closed day. */
export async function refuseClosedDay(work: Work, userId: number): Promise<void> {
  const closed = await work.db
    .select({ id: t.id })
    .from(t)
    .where(and(ofAccount(work, t), eq(t.dayBucket, formatLocalDate()), eq(t.userId, userId), t.dayClosed))
    .get();
  if (closed) {
    refuse(
      403,
      "Today's attendance has already been closed for payroll. Ask an admin to reopen it if you need to clock in again.",
    );
  }
}

/** For whom a request is: the caller, or whom an administrator names. */
export async function resolveTargetUser(req: RouteRequest, wanted: unknown): Promise<StoredUser | undefined> {
  const { userId, userRole } = req.session;
  const id = Number(wanted ?? userId);
  return id === userId || userRole === 'admin' ? findRow(req, usersTable, id) : undefined;
}
