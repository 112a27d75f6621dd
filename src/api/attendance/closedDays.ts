/*
 * Closes one person's day for payroll and reopens it, both for callers with the `runPayroll`
 * right. Each route checks the body with `readDay`, marks the records of that person and day in
 * one update and answers with them. Closing first ends a record that is still open, so that the
 * closed day has no running time. Reopening clears only the marks and leaves that clock-out as it
 * is.
 */
import { and, eq } from 'drizzle-orm';
import { attendanceRecordsTable as t } from '../../database/schema/index.ts';
import { scheduledEnd } from '../../domain/attendance/clockedTime.ts';
import { type AttendanceRecord, durationMinutes, isFinalDay } from '../../domain/attendance/records.ts';
import { isCalendarDay } from '../../domain/dates.ts';
import { belongsToAccount, updateRow, updateRows } from '../frame/changes.ts';
import { requireRight } from '../frame/guards.ts';
import type { Body } from '../frame/request.ts';
import { refuse } from '../frame/response.ts';
import { Router } from '../frame/router.ts';
import { clockedTime, clockOutTimeFor } from './clocking.ts';
import { shiftsAround } from './loadSchedules.ts';

/**
 * Routes that close a person's day, and reopen it. An administrator closes a day that is paid before it has ended.
 * After that the person can't clock in again on that day.
 */
export const closedDays = Router();

interface ChangedDay {
  date: string;
  userId: number;
  records: AttendanceRecord[];
}

closedDays.post('/close-day', requireRight('runPayroll'), async (req, res) => {
  const { userId, date } = readDay(req.body);
  const isOfDay = and(eq(t.userId, userId), eq(t.dayBucket, date));
  const stored = await req.db
    .select()
    .from(t)
    .where(and(belongsToAccount(req, t), isOfDay));
  if (stored.length === 0) refuse(404, 'No attendance found for this employee on this date — nothing to close.');
  const { userId: closerId, userName: closerName } = req.session;
  const open = stored.find(({ clockOut }) => !clockOut);
  if (open) {
    const time = clockedTime(open);
    // The scheduled end comes first, and it may still be ahead: closing at 15:00 a shift that ends
    // at 18:00 stores 18:00. Without a scheduled end, the time is now, or earlier for somebody who
    // has left the job.
    const clockOut =
      scheduledEnd(time, await shiftsAround(req, userId, date)) ?? (await clockOutTimeFor(req, open)).getTime();
    await updateRow(req, t, open.id, {
      clockOut: new Date(clockOut),
      durationMinutes: durationMinutes(time.clockIn, clockOut),
      editedBy: closerId,
      editedByName: closerName,
    });
  }
  const closed = { dayClosed: true, dayClosedAt: new Date(), dayClosedBy: closerId, dayClosedByName: closerName };
  // This covers the records that were already complete, too. Closing a closed day again replaces
  // the time and the name of who closed it.
  const records = await updateRows(req, t, isOfDay, closed);
  res.json<ChangedDay & { closed: true }>({ closed: true, date, userId, records });
});

closedDays.post('/reopen-day', requireRight('runPayroll'), async (req, res) => {
  const { userId, date } = readDay(req.body);
  // Matches closed records only, so reopening a day twice gives a 404 the second time.
  const isClosed = and(eq(t.userId, userId), eq(t.dayBucket, date), t.dayClosed);
  const reopened = { dayClosed: false, dayClosedAt: null, dayClosedBy: null, dayClosedByName: null };
  const records = await updateRows(req, t, isClosed, reopened);
  if (records.length === 0) refuse(404, "This date isn't closed.");
  res.json<ChangedDay & { reopened: true }>({ reopened: true, date, userId, records });
});

/**
 * Accepts `userId` only as a JSON number, so the text "7" is refused. Days that are already final
 * can be neither closed nor reopened.
 */
function readDay({ userId, date }: Body) {
  if (typeof userId !== 'number') refuse(400, 'userId is required');
  if (!isCalendarDay(date)) refuse(400, 'date (YYYY-MM-DD) is required');
  if (isFinalDay(date)) refuse(403, 'This date is more than 3 months old and is already final.');
  return { userId, date };
}
