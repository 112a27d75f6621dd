/*
 * Computes a year's extra pay per person from their ended pay periods. It selects the staff, finds
 * their periods, and loads records, pay rules and locked salaries once for the widest span of
 * days. `thirteenthMonthOf` then works out each person from this shared basis. People and periods
 * are matched by position, so their order must not change on the way.
 */
import { and, asc, eq, gte, lte, sql } from 'drizzle-orm';
import { payrollRunItemsTable as i, payrollRunsTable as r } from '../../database/schema/index.ts';
import { earliest, formatLocalDate, latest } from '../../domain/dates.ts';
import { hasPayRate, isOnPayroll } from '../../domain/payroll/payRecords.ts';
import {
  countOpenPeriods,
  endedPeriods,
  isEnteredLate,
  lockedKey,
  type ThirteenthMonthReport,
  thirteenthMonthOf,
} from '../../domain/payroll/thirteenthMonth.ts';
import { belongsToAccount } from '../frame/changes.ts';
import type { Work } from '../frame/work.ts';
import { listStaff, loadPayRecords, loadPayRules } from './payRecords.ts';

/** Computes the 13th month's pay of the staff, or of one branch. Each table is read once for the whole year. */
export async function compute13thMonthReport(
  work: Work,
  year: number,
  branchId?: number,
): Promise<ThirteenthMonthReport> {
  // One instant serves the whole report, so a period cannot count as open in one step and ended in
  // another.
  const now = new Date();
  // `paid` is everybody with a pay rate, and `staff` narrows that to the payroll and the wanted
  // branch. Open periods are counted over `paid`, so that number is the same for every branch.
  const paid = (await listStaff(work)).filter(hasPayRate);
  const staff = paid.filter(
    (person) => isOnPayroll(person) && (branchId === undefined || person.branchId === branchId),
  );
  const report = {
    year,
    asOf: now.toISOString(),
    periodsStillOpen: countOpenPeriods(paid, year, now),
    enteredLate: staff.filter((person) => isEnteredLate(person, year)).length,
  };
  const periods = staff.map((person) => endedPeriods(person, year, now));
  const all = periods.flat();
  // Without an ended period there is no first or last day to load, so this returns before
  // `earliest` and `latest` get an empty list.
  if (all.length === 0) return { ...report, items: [] };
  const days = {
    from: earliest(...all.map(({ start }) => formatLocalDate(start))),
    to: latest(...all.map(({ end }) => formatLocalDate(end))),
  };
  const records = await loadPayRecords(work, staff, days);
  const basis = { locked: await lockedSalaries(work, days), rules: await loadPayRules(work), now };
  // `periods[at]` belongs to the right person only if `loadPayRecords` keeps the order of `staff`.
  // People without a result are dropped.
  const items = records.flatMap((person, at) => thirteenthMonthOf(person, periods[at]!, basis) ?? []);
  return { ...report, items: items.sort((one, other) => one.userName.localeCompare(other.userName)) };
}

/**
 * The gross salaries of locked payrolls, by `lockedKey`. The payroll that was locked last applies. An unreadable
 * payslip is 0.
 */
async function lockedSalaries(work: Work, { from, to }: { from: string; to: string }): Promise<Map<string, number>> {
  // SQLite's JSON functions fail on malformed text, which would break the whole query. An empty
  // object stands in, has no `grossSalary`, and so yields 0.
  const snapshot = sql`CASE WHEN json_valid(${i.snapshotJson}) THEN ${i.snapshotJson} ELSE '{}' END`;
  // A salary stored as text, such as "1200", is not a JSON number and also counts as 0.
  const isNumber = sql`json_type(${snapshot}, '$.grossSalary') IN ('integer', 'real')`;
  const rows = await work.db
    .select({
      userId: i.userId,
      periodStartBucket: i.periodStartBucket,
      periodEndBucket: i.periodEndBucket,
      grossSalary: sql<number>`CASE WHEN ${isNumber} THEN ${snapshot} ->> 'grossSalary' ELSE 0 END`,
    })
    .from(i)
    .innerJoin(r, eq(r.id, i.runId))
    .where(and(belongsToAccount(work, i), gte(i.periodStartBucket, from), lte(i.periodEndBucket, to)))
    .orderBy(asc(r.lockedAt), asc(r.id));
  // A later entry replaces an earlier one with the same key, so the ascending sort by `lockedAt`
  // decides the winner. If a period was locked with 900 and later with 950, 950 remains. Rows
  // without a user are skipped.
  return new Map(
    rows.flatMap(({ userId, ...row }) => (userId ? [[lockedKey({ userId, ...row }), row.grossSalary]] : [])),
  );
}
