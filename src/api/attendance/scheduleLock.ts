/*
 * Tells a till whether to lock its screens for the signed-in person at the day and time that the
 * till itself reports. `checkLock` first rules out everybody whom the lock does not concern, then
 * compares the time with the shifts of the day, of the day before and of the day after. The lock
 * is lenient: missing or unreadable input leaves the screens open.
 */
import { and, eq, inArray } from 'drizzle-orm';
import { attendanceRequestsTable, posSettingsTable } from '../../database/schema/index.ts';
import type { ScheduleLockStatus } from '../../domain/attendance/schedules.ts';
import {
  dayShifts,
  describeShifts,
  isNearShift,
  MINUTES_PER_DAY,
  minuteOfDay,
} from '../../domain/attendance/shifts.ts';
import { hoursForScheduleLock } from '../../domain/attendance/workingHours.ts';
import { addDays, isCalendarDay } from '../../domain/dates.ts';
import { sum } from '../../domain/numbers.ts';
import { may } from '../../domain/people.ts';
import { belongsToAccount } from '../frame/changes.ts';
import { requireRight } from '../frame/guards.ts';
import { queryText, type RouteRequest } from '../frame/request.ts';
import { Router } from '../frame/router.ts';
import { loadSchedules } from './loadSchedules.ts';

/**
 * Routes for the schedule lock. If the shop has turned it on, it locks the screens for staff outside their working
 * hours.
 */
export const scheduleLock = Router();

scheduleLock.get('/schedule-lock-check', requireRight('useTill'), async (req, res) => {
  res.json<ScheduleLockStatus>(await checkLock(req));
});

async function checkLock(req: RouteRequest): Promise<ScheduleLockStatus> {
  const { userId, userRole } = req.session;
  const [day, time] = [queryText(req, 'localDate'), queryText(req, 'localTime')];
  const minute = time?.length === 5 ? minuteOfDay(time) : null;
  // The setting is tested last, so the database is not asked when one of the other answers already
  // decides.
  if (!userId || may(userRole, 'runPayroll') || !isCalendarDay(day) || minute === null || !(await isLockOn(req))) {
    return { locked: false };
  }
  const hoursOn = async (day: string) => hoursForScheduleLock(day, await loadSchedules(req, userId, day));
  const [yesterday, tomorrow] = [addDays(day, -1), addDays(day, 1)];
  const approved = await approvedRequests(req, userId, [yesterday, day]);
  // Only yesterday's requests lengthen last night's shift. Hours become minutes, so 2 hours add
  // 120, and a request without hours adds 0.
  const overtime = sum(approved, (request) => (request.day === yesterday ? Number(request.hours) * 60 : 0));
  const shiftsOn = async (day: string) => dayShifts(await hoursOn(day));
  // Minutes count from the midnight of the day whose shifts are compared. For yesterday's shifts,
  // 00:30 is 30 + 1440 = 1470, which is 60 after an end at 23:30 (1410). For tomorrow's shifts,
  // 23:00 is 1380 - 1440 = -60, an hour before a start at 00:00. Each further day is loaded only
  // if the ones before it did not open the screens.
  const isOpen =
    isNearShift(await shiftsOn(day), minute) ||
    // Last night's shift may still run, and its overtime after it.
    isNearShift(await shiftsOn(yesterday), minute + MINUTES_PER_DAY, overtime) ||
    isNearShift(await shiftsOn(tomorrow), minute - MINUTES_PER_DAY) ||
    // With an approved request for the day, other hours are allowed.
    approved.some((request) => request.day === day);
  // The window names only the hours of the day that was asked for, even if the shift of a
  // neighbouring day was compared too.
  return isOpen ? { locked: false } : { locked: true, scheduleWindow: describeShifts(await hoursOn(day)) };
}

async function isLockOn(req: RouteRequest): Promise<boolean> {
  const { scheduleLockEnabled } = posSettingsTable;
  const settings = await req.db
    .select({ scheduleLockEnabled })
    .from(posSettingsTable)
    .where(belongsToAccount(req, posSettingsTable))
    .get();
  // A shop without a settings row has no lock.
  return settings?.scheduleLockEnabled ?? false;
}

function approvedRequests(req: RouteRequest, userId: number, days: string[]) {
  const t = attendanceRequestsTable;
  const isApproved = and(eq(t.requesterUserId, userId), inArray(t.targetDate, days), eq(t.status, 'approved'));
  return req.db
    .select({ day: t.targetDate, hours: t.hoursDecimal })
    .from(t)
    .where(and(belongsToAccount(req, t), isApproved));
}
