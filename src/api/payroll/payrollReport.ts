import { and, eq, gte, isNotNull } from 'drizzle-orm';
import { payrollPaymentsTable as t, usersTable } from '../../database/schema/index.ts';
import { addDays, earliest, formatLocalDate, instantOn, isCalendarDay, latest } from '../../domain/dates.ts';
import { computePay } from '../../domain/payroll/computePay.ts';
import { computePayPeriod, periodBefore, periodStart } from '../../domain/payroll/payPeriods.ts';
import { hasPayRate, isOnPayroll, type WantedPeriod } from '../../domain/payroll/payRecords.ts';
import type { PayrollReport } from '../../domain/payroll/payroll.ts';
import { computeUnpaidPay, type MarkedDays } from '../../domain/payroll/unpaid.ts';
import { type BranchScope, branchPredicate } from '../frame/branchScope.ts';
import { belongsToAccount } from '../frame/changes.ts';
import { hasRecordsSince } from '../frame/history.ts';
import { queryText, type RouteRequest } from '../frame/request.ts';
import { refuse } from '../frame/response.ts';
import type { Work } from '../frame/work.ts';
import { listStaff, loadPayRecords, loadPayRules } from './payRecords.ts';

export interface PayrollReportOptions {
  /** Computes the pay periods around this instant. The default is now. */
  asOf?: Date;
  /** Computes these days instead of pay periods. */
  range?: { from: string; to: string };
  /** Limits the report to people of these branches. The default also includes people without a branch. */
  branches?: BranchScope;
  /** Limits the report to this person, even if they were disabled. */
  onlyUserId?: number;
  /** Includes the daily breakdown. */
  withDays?: boolean;
  /** Includes what is still unpaid for the period before today's. */
  withUnpaid?: boolean;
}

export async function computePayrollReport(work: Work, options: PayrollReportOptions): Promise<PayrollReport> {
  const { asOf = new Date(), range, branches, onlyUserId, withDays, withUnpaid } = options;
  const isWanted = onlyUserId === undefined ? undefined : eq(usersTable.id, onlyUserId);
  const isThere = branches && branchPredicate(branches, usersTable.branchId);
  const found = (await listStaff(work, and(isWanted, isThere))).filter(hasPayRate);
  const staff = onlyUserId === undefined ? found.filter(isOnPayroll) : found;
  if (staff.length === 0) return { asOf: asOf.toISOString(), items: [] };
  const periods = staff.map(({ paySchedule }) => (range ? periodOfRange(range) : computePayPeriod(paySchedule, asOf)));
  const now = new Date();
  const before = withUnpaid ? staff.map(({ paySchedule }) => periodBefore(paySchedule, now)) : [];
  const days = {
    from: earliest(...[...periods, ...before].map(({ start }) => formatLocalDate(start))),
    to: latest(...periods.map(({ end }) => formatLocalDate(end))),
  };
  const records = await loadPayRecords(work, staff, days);
  const rules = await loadPayRules(work);
  const marked = withUnpaid ? await markedDays(work, addDays(days.from, -31)) : [];
  const items = records.flatMap((person, at) => {
    const item = computePay(person, periods[at]!, rules, now, withDays);
    const last = before[at];
    // A phone may lack a part of that period, and then it can't say what is unpaid.
    const isKnown = last && hasRecordsSince(work, formatLocalDate(last.start));
    const unpaid = isKnown ? computeUnpaidPay(person, last, rules, now, marked) : undefined;
    return item ? { ...item, unpaidBefore: unpaid } : [];
  });
  items.sort((one, other) => Date.parse(one.payDate) - Date.parse(other.payDate));
  return { asOf: asOf.toISOString(), items };
}

function markedDays(work: Work, since: string): Promise<MarkedDays[]> {
  return work.db
    .select({ userId: t.userId, from: t.periodStartBucket, to: t.periodEndBucket })
    .from(t)
    .where(and(belongsToAccount(work, t), t.paid, gte(t.periodStartBucket, since)));
}

/**
 * The earliest day on which any pay period around this day begins. A phone may have time records for the day itself,
 * but not for the start of its pay period.
 */
export async function earliestPeriodStart(work: Work, day: string): Promise<string> {
  const schedules = await work.db
    .selectDistinct({ paySchedule: usersTable.paySchedule })
    .from(usersTable)
    .where(and(belongsToAccount(work, usersTable), isNotNull(usersTable.payRate)));
  const at = instantOn(day);
  return earliest(day, ...schedules.map(({ paySchedule }) => periodStart(paySchedule, at)));
}

function periodOfRange({ from, to }: { from: string; to: string }): WantedPeriod {
  const end = instantOn(to, '23:59:59');
  return { start: instantOn(from), end, payDate: end, isRange: true };
}

/**
 * Reads the first and the last day of a report from the request. Undefined if the report covers pay periods instead.
 */
export function requestedRange(req: RouteRequest): PayrollReportOptions['range'] {
  const [from, to] = ['from', 'to'].map((name) => {
    const day = queryText(req, name);
    return !day || isCalendarDay(day) ? day : refuse(400, `${name} must be a day, YYYY-MM-DD`);
  });
  return from && to ? { from, to } : undefined;
}
