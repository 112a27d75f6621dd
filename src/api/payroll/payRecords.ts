/*
 * Reads from the database what pay is computed from, but computes no pay itself. `loadPayRecords`
 * queries each table for a group of people, then `ofEach` splits the rows by person, so the number
 * of queries doesn't grow with the staff. `loadPayRules` adds the multipliers, grace minutes and
 * holidays that hold for the whole account. The queries are limited to the account of the `Work`
 * they are given.
 */
import { and, asc, eq, getTableColumns, gte, inArray, lte, type SQL } from 'drizzle-orm';
import type { SQLiteColumn } from 'drizzle-orm/sqlite-core';
import {
  holidaysTable as h,
  userScheduleOverridesTable as o,
  payPeriodAdjustmentsTable as p,
  posSettingsTable,
  attendanceRequestsTable as r,
  userSchedulesTable as s,
  payrollPaymentsTable as t,
  userPayAdjustmentsTable as u,
  usersTable,
} from '../../database/schema/index.ts';
import type { ClockedTime } from '../../domain/attendance/clockedTime.ts';
import { addDays } from '../../domain/dates.ts';
import { groupedBy } from '../../domain/groups.ts';
import type { ApprovedHours, PayRecords, PayRules } from '../../domain/payroll/payRecords.ts';
import { belongsToAccount } from '../frame/changes.ts';
import type { Work } from '../frame/work.ts';

/** All staff of the account that meet a condition. */
export function listStaff(work: Work, condition?: SQL): Promise<(typeof usersTable.$inferSelect)[]> {
  return work.db
    .select()
    .from(usersTable)
    .where(and(belongsToAccount(work, usersTable), condition))
    .orderBy(asc(usersTable.id));
}

/**
 * Loads the records of these people from which their pay is computed, for any period between two days. Each table is
 * read once.
 */
export async function loadPayRecords(
  work: Work,
  staff: readonly PayRecords['person'][],
  days: { from: string; to: string },
): Promise<PayRecords[]> {
  /** Reads one person's rows for a single person, but everybody's for several, because usually most are needed. */
  const ofStaff = (table: { orvekAccountId: SQLiteColumn }, userId: SQLiteColumn) =>
    and(belongsToAccount(work, table), staff.length === 1 ? eq(userId, staff[0]!.id) : undefined);
  // A clock-in around midnight may belong to the day before or after it (`assignToDay`).
  const withNights = { from: addDays(days.from, -1), to: addDays(days.to, 1) };
  // Days are text in the form YYYY-MM-DD, which sorts like dates. For June 1 to 15, this lets
  // through May 31 to June 16, so whoever computes the pay must still drop the extra days.
  const inDays = (day: SQLiteColumn) => and(gte(day, withNights.from), lte(day, withNights.to));

  // This and the queries below are only built here. Each one runs when it is awaited further down.
  // `day` gives the overrides the same field name for their date as the requests and period
  // adjustments have.
  const overrides = work.db
    .select({ ...getTableColumns(o), day: o.date })
    .from(o)
    .where(and(ofStaff(o, o.userId), inDays(o.date)))
    .orderBy(asc(o.date));
  // Weekly schedules and standing adjustments carry no day condition here, so a person's rows come
  // whatever the period is.
  const weekly = work.db.select().from(s).where(ofStaff(s, s.userId)).orderBy(asc(s.slot));
  const approved = work.db
    .select({
      userId: r.requesterUserId,
      day: r.targetDate,
      type: r.type,
      hours: r.hoursDecimal,
      multiplier: r.otMultiplier,
    })
    .from(r)
    .where(
      and(
        ofStaff(r, r.requesterUserId),
        inDays(r.targetDate),
        eq(r.status, 'approved'),
        inArray(r.type, ['overtime', 'offset']),
      ),
    )
    .orderBy(asc(r.targetDate), asc(r.id));
  const adjustments = work.db.select().from(u).where(ofStaff(u, u.userId)).orderBy(asc(u.sortOrder), asc(u.id));
  const periodAdjustments = work.db
    .select({ ...getTableColumns(p), day: p.effectiveDate })
    .from(p)
    .where(and(ofStaff(p, p.userId), inDays(p.effectiveDate)))
    .orderBy(asc(p.effectiveDate), asc(p.id));

  // Finds payments whose period overlaps the days asked for, without the extra day on either side.
  // For June 1 to 15, a payment for June 10 to 20 is found, but one for May 16 to 31 is not.
  const payments = work.db
    .select()
    .from(t)
    .where(and(ofStaff(t, t.userId), lte(t.periodStartBucket, days.to), gte(t.periodEndBucket, days.from)));

  const clockedOf = ofEach(await findClocked(work, withNights, staff));
  const overridesOf = ofEach(await overrides);
  const weeklyOf = ofEach(await weekly);
  // Turns the text columns into numbers before grouping, because the filter on `hours` below
  // compares numbers.
  const approvedOf = ofEach((await approved).map((request) => ({ ...request, ...approvedHours(request) })));
  const adjustmentsOf = ofEach(await adjustments);
  const periodAdjustmentsOf = ofEach(await periodAdjustments);
  const paymentsOf = ofEach(await payments);
  // Keeps the order of `staff`, and people without rows get empty lists. Requests whose hours are
  // missing or unreadable count as 0 hours and are dropped here.
  return staff.map((person) => ({
    person,
    clocked: clockedOf(person.id),
    overrides: overridesOf(person.id),
    weekly: weeklyOf(person.id),
    approved: approvedOf(person.id).filter(({ hours }) => hours > 0),
    adjustments: adjustmentsOf(person.id),
    periodAdjustments: periodAdjustmentsOf(person.id),
    payments: paymentsOf(person.id),
  }));
}

/**
 * Reads the time records without the query layer, because a year has a hundred thousand of them. With the query layer,
 * the report on a year takes a third longer.
 */
async function findClocked(
  work: Work,
  { from, to }: { from: string; to: string },
  staff: readonly PayRecords['person'][],
): Promise<(ClockedTime & { userId: number })[]> {
  // A null for `?4` switches off the condition on the person. Rows of people outside `staff` may
  // then come along, but nobody asks for them after grouping.
  const rows = await work.sql.all(
    `SELECT user_id, day_bucket, clock_in, clock_out, duration_minutes, branch_id FROM attendance_records
     WHERE orvek_account_id = ?1 AND day_bucket BETWEEN ?2 AND ?3 AND (?4 IS NULL OR user_id = ?4)
     ORDER BY day_bucket, clock_in`,
    [work.orvekAccountId, from, to, staff.length === 1 ? staff[0]!.id : null],
  );
  // The rows are plain arrays, so this order must match the columns of the SELECT. The cast checks
  // nothing: a column added in only one of the two places would shift the values silently. Clock
  // times stay the stored numbers.
  return (rows as [number, string, number, number | null, number | null, number | null][]).map(
    ([userId, day, clockIn, clockOut, durationMinutes, branchId]) => ({
      userId,
      day,
      clockIn,
      clockOut,
      durationMinutes,
      branchId,
    }),
  );
}

function approvedHours({ type, hours, multiplier }: { type: string; hours: string | null; multiplier: string | null }) {
  // The query lets only 'overtime' and 'offset' through, which is what the cast relies on. For the
  // numbers, '1.5' gives 1.5, while null, '' and unreadable text give 0 hours or no multiplier. A
  // multiplier of '0' also counts as none.
  return {
    type: type as ApprovedHours['type'],
    hours: Number(hours) || 0,
    multiplier: Number(multiplier) || null,
  };
}

/** Groups rows by person. Returns a function that gives the rows of one person, in the order in which they came. */
function ofEach<T extends { userId: number }>(rows: readonly T[]): (userId: number) => T[] {
  // Groups once, so that looking up a person doesn't go through the rows of everybody again.
  const people = groupedBy(rows, ({ userId }) => userId);
  return (userId) => people.get(userId) ?? [];
}

export async function loadPayRules(work: Work): Promise<PayRules> {
  const { lateMultiplier, undertimeMultiplier, defaultOtMultiplier, attendanceGraceMinutes } = posSettingsTable;
  const settings = await work.db
    .select({ lateMultiplier, undertimeMultiplier, defaultOtMultiplier, attendanceGraceMinutes })
    .from(posSettingsTable)
    .where(belongsToAccount(work, posSettingsTable))
    .get();
  const isInForce = and(belongsToAccount(work, h), h.isActive);
  // An account without settings gets these defaults. With `??`, a stored 0 for lateness or
  // undertime stays 0, but with `||`, an overtime multiplier of 0 or an unreadable one becomes
  // 1.3.
  return {
    lateMultiplier: settings?.lateMultiplier ?? 3,
    undertimeMultiplier: settings?.undertimeMultiplier ?? 3,
    overtimeMultiplier: Number(settings?.defaultOtMultiplier) || 1.3,
    graceMinutes: settings?.attendanceGraceMinutes ?? 0,
    holidays: await work.db.select().from(h).where(isInForce).orderBy(asc(h.id)),
  };
}
