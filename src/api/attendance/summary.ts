/*
 * Answers who is on duty now and what the staff have worked and cost in their current pay periods.
 * It reads the open records, loads the people, takes the range of days from their pay periods and
 * lets SQL add up the ended records by person and day. The minutes of open records are added
 * afterwards in code, because they depend on an assumed clock-out or on the current time.
 */
import { and, between, desc, inArray, isNull, sql } from 'drizzle-orm';
import { attendanceRecordsTable as t, usersTable as u } from '../../database/schema/index.ts';
import { durationMinutes } from '../../domain/attendance/records.ts';
import {
  type AttendanceSummary,
  currentPeriods,
  type DayMinutes,
  laborCostOf,
  summarize,
} from '../../domain/attendance/summary.ts';
import { isOnPayroll } from '../../domain/payroll/payRecords.ts';
import { scopedBranchIds } from '../frame/branchScope.ts';
import { belongsToAccount } from '../frame/changes.ts';
import { requireRight } from '../frame/guards.ts';
import { longRead } from '../frame/longRead.ts';
import { Router } from '../frame/router.ts';
import { intCast } from '../frame/sql.ts';
import { displayName, loadAssumedClockOut } from './clocking.ts';
import { withPunctuality } from './punctuality.ts';
import { recordBranch } from './recordBranch.ts';

/** Routes for the attendance summary: who is on duty, and what people have worked in their pay period. */
export const attendanceSummary = Router();

attendanceSummary.get('/summary', requireRight('seeBooks'), longRead, async (req, res) => {
  const branchIds = await scopedBranchIds(req);
  const now = new Date();
  // Records are filtered by the branch of the record, people further down by their own branch. No
  // list of branches means no filter.
  const isSeen = and(belongsToAccount(req, t), branchIds ? inArray(recordBranch, branchIds) : undefined);
  const openRows = await req.db
    .select()
    .from(t)
    .where(and(isSeen, isNull(t.clockOut)))
    .orderBy(desc(t.clockIn));
  // Covers the whole account, because somebody from another branch may have a record in a branch
  // that the caller sees.
  const everybody = new Map(
    (await req.db.select().from(u).where(belongsToAccount(req, u))).map((each) => [each.id, each]),
  );
  // People without a branch are left out as soon as the caller is limited to branches.
  const people = [...everybody.values()].filter(
    ({ branchId }) => !branchIds || (branchId !== null && branchIds.includes(branchId)),
  );
  const paid = people.filter(isOnPayroll).map((person) => ({ ...person, name: displayName(person) }));
  // Only active people count as staff, but today's labor cost gets `paid`, which still includes
  // inactive ones who may have worked today.
  const staff = paid.filter(({ active }) => active);
  const { today, earliest, latest } = currentPeriods(staff, now);
  // Gives one row for each person and day. `ended` prefers the stored duration and otherwise
  // rounds the time between the scans, so 90 minutes and 40 seconds count as 91; an open record
  // adds 0. `openSince` is the latest clock-in without a clock-out, or null.
  const days = await req.db
    .select({
      userId: t.userId,
      userName: t.userName,
      day: t.dayBucket,
      ended: ENDED_MINUTES,
      openSince: OPEN_SINCE,
    })
    .from(t)
    .where(and(isSeen, between(t.dayBucket, earliest, latest)))
    .groupBy(t.userId, t.dayBucket);
  const worked: DayMinutes[] = [];
  for (const { ended, openSince, ...ofDay } of days) {
    const left = openSince && (await loadAssumedClockOut(req, everybody.get(ofDay.userId), new Date(openSince)));
    // An open record counts up to its assumed clock-out, or up to now if there is none. With 60
    // ended minutes and a clock-in 150 minutes ago, the day has 210.
    const open = openSince ? durationMinutes(openSince, (left || now).getTime()) : 0;
    worked.push({ ...ofDay, minutes: ended + open });
  }
  res.json<AttendanceSummary>({
    onDutyCount: openRows.length,
    totalStaff: staff.length,
    openRows: await withPunctuality(req, openRows),
    laborCostToday: laborCostOf(today, worked, paid),
    ...summarize(staff, worked, now),
  });
});

/** SQL: the minutes of the records with a clock-out. */
const ENDED_MINUTES = intCast(
  sql`sum(coalesce(${t.durationMinutes}, max(0, round((${t.clockOut} - ${t.clockIn}) / 60000.0)), 0))`,
);

/** SQL: the clock-in of the open record, if there is one. */
const OPEN_SINCE = sql<number | null>`max(CASE WHEN ${t.clockOut} IS NULL THEN ${t.clockIn} END)`;
