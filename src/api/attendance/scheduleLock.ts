import { and, eq } from 'drizzle-orm';
import { attendanceRequestsTable, posSettingsTable } from '../../database/schema/index.ts';
import type { ScheduleLockStatus } from '../../domain/attendance/schedules.ts';
import { describeShifts, isNearShift, minuteOfDay } from '../../domain/attendance/shifts.ts';
import { hoursForScheduleLock } from '../../domain/attendance/workingHours.ts';
import { ofAccount } from '../frame/changes.ts';
import { isDay } from '../frame/fields.ts';
import { requireRole } from '../frame/guards.ts';
import { queryText, type RouteRequest } from '../frame/request.ts';
import { Router } from '../frame/router.ts';
import { schedulesOf } from './schedulesOf.ts';

/** Keeps staff out of the shop's screens outside their hours, where the shop wants that. */
export const scheduleLock = Router();

scheduleLock.get('/schedule-lock-check', requireRole('cashier', 'manager', 'admin'), async (req, res) => {
  res.json<ScheduleLockStatus>(await checkLock(req));
});

async function checkLock(req: RouteRequest): Promise<ScheduleLockStatus> {
  const { userId, userRole } = req.session;
  const [day, time] = [queryText(req, 'localDate'), queryText(req, 'localTime')];
  const minute = time?.length === 5 ? minuteOfDay(time) : null;
  if (!userId || userRole === 'admin' || !isDay(day) || minute === null || !(await isLockOn(req))) {
    return { locked: false };
  }
  const hours = hoursForScheduleLock(day, await schedulesOf(req, userId, day));
  if (isNearShift(hours, minute) || (await hasApprovedRequest(req, userId, day))) return { locked: false };
  return { locked: true, scheduleWindow: describeShifts(hours) };
}

async function isLockOn(req: RouteRequest): Promise<boolean> {
  const { scheduleLockEnabled } = posSettingsTable;
  const settings = await req.db
    .select({ scheduleLockEnabled })
    .from(posSettingsTable)
    .where(ofAccount(req, posSettingsTable))
    .get();
  return settings?.scheduleLockEnabled ?? false;
}

/** Whoever may work other hours that day comes and goes by them. */
async function hasApprovedRequest(req: RouteRequest, userId: number, day: string): Promise<boolean> {
  const t = attendanceRequestsTable;
  const isApproved = and(eq(t.requesterUserId, userId), eq(t.targetDate, day), eq(t.status, 'approved'));
  const request = await req.db
    .select({ id: t.id })
    .from(t)
    .where(and(ofAccount(req, t), isApproved))
    .limit(1)
    .get();
  return request !== undefined;
}
