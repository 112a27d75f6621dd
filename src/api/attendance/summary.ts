import { and, between, desc, inArray, isNull, sql } from 'drizzle-orm';
import { attendanceRecordsTable as t, usersTable as u } from '../../database/schema/index.ts';
import { type AttendanceSummary, currentPeriods, laborCostOf, summarize } from '../../domain/attendance/summary.ts';
import { isOnPayroll } from '../../domain/payroll/payRecords.ts';
import { scopedBranchIds } from '../frame/branchScope.ts';
import { ofAccount } from '../frame/changes.ts';
import { requireRight } from '../frame/guards.ts';
import { longRead } from '../frame/longRead.ts';
import { Router } from '../frame/router.ts';
import { intCast } from '../frame/sql.ts';
import { withArrivals } from './arrivals.ts';
import { displayName } from './clocking.ts';
import { recordBranch } from './recordBranch.ts';

/** Who is on duty, and what everybody has worked in their pay period. */
export const attendanceSummary = Router();

attendanceSummary.get('/summary', requireRight('seeBooks'), longRead, async (req, res) => {
  const branchIds = await scopedBranchIds(req);
  const now = new Date();
  const isSeen = and(ofAccount(req, t), branchIds ? inArray(recordBranch, branchIds) : undefined);
  const openRows = await req.db
    .select()
    .from(t)
    .where(and(isSeen, isNull(t.clockOut)))
    .orderBy(desc(t.clockIn));
  const people = await req.db
    .select()
    .from(u)
    .where(and(ofAccount(req, u), branchIds ? inArray(u.branchId, branchIds) : undefined));
  const paid = people.filter(isOnPayroll).map((person) => ({ ...person, name: displayName(person) }));
  const staff = paid.filter(({ active }) => active);
  const { today, earliest, latest } = currentPeriods(staff, now);
  const worked = await req.db
    .select({ userId: t.userId, userName: t.userName, day: t.dayBucket, minutes: minutesUntil(now) })
    .from(t)
    .where(and(isSeen, between(t.dayBucket, earliest, latest)))
    .groupBy(t.userId, t.dayBucket);
  res.json<AttendanceSummary>({
    onDutyCount: openRows.length,
    totalStaff: staff.length,
    openRows: await withArrivals(req, openRows),
    laborCostToday: laborCostOf(today, worked, paid),
    ...summarize(staff, worked, now),
  });
});

/** SQL: how long records were; those that are open count until now. */
function minutesUntil(now: Date) {
  const elapsed = sql`round((coalesce(${t.clockOut}, ${now.getTime()}) - ${t.clockIn}) / 60000.0)`;
  return intCast(sql`sum(coalesce(${t.durationMinutes}, max(0, ${elapsed})))`);
}
