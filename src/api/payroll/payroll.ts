import { and, eq } from 'drizzle-orm';
import { payrollPaymentsTable as t, usersTable } from '../../database/schema/index.ts';
import { isCalendarDay } from '../../domain/dates.ts';
import type { DataSource } from '../../domain/deviceSync.ts';
import { newKeptPay } from '../../domain/payroll/keptPay.ts';
import type { PayrollPayment, PayrollReport } from '../../domain/payroll/payroll.ts';
import { timeRecordCsv } from '../../domain/payroll/timeRecordCsv.ts';
import type { Days } from '../../domain/period.ts';
import { BRANCH_DENIED, branchInFileName, requestedBranchScope, scopedUserId } from '../frame/branchScope.ts';
import { belongsToAccount, findRow, insertRow, updateRow } from '../frame/changes.ts';
import { sendCsv } from '../frame/csvFile.ts';
import { optionalInstant } from '../frame/fields.ts';
import { requireAuthenticated, requireRight } from '../frame/guards.ts';
import { readHistory } from '../frame/history.ts';
import { localDateString, timeZoneOf } from '../frame/localDays.ts';
import { longRead } from '../frame/longRead.ts';
import { queryNumber, queryText, type RouteRequest } from '../frame/request.ts';
import { type RouteResponse, refuse } from '../frame/response.ts';
import { Router } from '../frame/router.ts';
import type { Work } from '../frame/work.ts';
import { withPersonSyncId } from '../store/staffSync.ts';
import { storeKeptPay } from './keptPay.ts';
import { loadPayRecords } from './payRecords.ts';
import { computePayrollReport, earliestPeriodStart, requestedRange } from './payrollReport.ts';

/** Routes for the payroll: what people are paid, and which pay periods are marked as paid. */
export const payroll = Router();

payroll.get('/payroll', requireAuthenticated(), longRead, async (req, res) => {
  const onlyUserId = scopedUserId(req, queryNumber(req, 'userId')) ?? undefined;
  res.json<PayrollReport & { dataSource: DataSource }>(await readPayroll(req, res, onlyUserId));
});

payroll.get('/time-record-export.csv', requireRight('seeBooks'), longRead, async (req, res) => {
  const userId = queryNumber(req, 'userId');
  const report = await readPayroll(req, res);
  const items = report.items.filter((item) => userId === undefined || item.userId === userId);
  const person = userId === undefined ? '' : (items[0]?.userName ?? '').replace(/[^a-z\d]+/gi, '_');
  const branch = await branchInFileName(req, await requestedBranchScope(req));
  sendCsv(req, res, 'time-records', timeRecordCsv(items), branch, person);
});

/** The payroll for the days or pay periods that a request names. For older ones, a phone asks the store server. */
async function readPayroll(
  req: RouteRequest,
  res: RouteResponse,
  onlyUserId?: number,
): Promise<PayrollReport & { dataSource: DataSource }> {
  const branches = await visibleBranches(req, onlyUserId);
  const range = requestedRange(req);
  const asOf = optionalInstant(queryText(req, 'asOf'));
  const tz = timeZoneOf(req);
  const { dataSource, data } = await readHistory(req, res, {
    path: '/api/sync/payroll',
    query: {
      from: queryText(req, 'from'),
      to: queryText(req, 'to'),
      asOf: queryText(req, 'asOf'),
      userId: onlyUserId?.toString(),
      dailyBreakdown: queryText(req, 'dailyBreakdown'),
    },
    tz,
    scope: branches,
    since: queryText(req, 'from') ?? (await earliestPeriodStart(req, localDateString(asOf ?? new Date(), tz))),
  });
  const withDays = queryText(req, 'dailyBreakdown') !== 'false';
  const report =
    (data as PayrollReport | undefined) ??
    (await computePayrollReport(req, { asOf, range, branches, onlyUserId, withDays, withUnpaid: !asOf && !range }));
  return { ...report, dataSource };
}

/** The branches whose staff a request may see. People can see their own pay, wherever they work. */
async function visibleBranches(req: RouteRequest, userId?: number) {
  if (userId !== undefined && userId === req.session.userId) return undefined;
  const scope = await requestedBranchScope(req);
  return scope.mode === 'deny' ? refuse(403, BRANCH_DENIED) : scope;
}

payroll.post('/payroll/mark-paid', requireRight('runPayroll'), async (req, res) => {
  const { userId, periodStartBucket, periodEndBucket, paid, salary } = req.body;
  if (!Number.isFinite(Number(userId ?? Number.NaN))) refuse(400, 'userId is required');
  if (!isCalendarDay(periodStartBucket)) return refuse(400, 'periodStartBucket (YYYY-MM-DD) is required');
  if (!isCalendarDay(periodEndBucket)) return refuse(400, 'periodEndBucket (YYYY-MM-DD) is required');
  const person = (await findRow(req, usersTable, Number(userId))) ?? refuse(404, 'Staff member not found');
  const period = { userId: person.id, periodStartBucket, periodEndBucket };
  const isOfPeriod = and(
    belongsToAccount(req, t),
    eq(t.userId, period.userId),
    eq(t.periodStartBucket, periodStartBucket),
    eq(t.periodEndBucket, periodEndBucket),
  );
  const stored = await req.db.select().from(t).where(isOfPeriod).get();
  const isPaid = paid !== false;
  const handedOut = typeof salary === 'number' ? salary : undefined;
  if (isPaid && stored?.paid) {
    const before = stored.kept?.handedOut;
    // Only somebody who knows how much was handed out before can pay the rest. Others might pay the whole amount again.
    if (handedOut && before !== undefined && before === req.body.handedOut && handedOut > before) {
      return res.json<PayrollPayment>(paymentRecord(await payRest(req, stored, handedOut)));
    }
    // The first person who marked the period as paid stays on record.
    const isOwn = stored.paidByUserId === req.session.userId;
    if (!isOwn) refuse(409, `Already paid by ${stored.paidByName ?? 'somebody else'}`);
    return res.json<PayrollPayment>(paymentRecord(stored));
  }
  const days = { from: periodStartBucket, to: periodEndBucket };
  const payment = isPaid ? await paidNow(req, person, days, handedOut) : NOT_PAID;
  const userName = person.fullName || person.username;
  const row = stored
    ? await updateRow(req, t, stored.id, payment, withPersonSyncId(req))
    : await insertRow(req, t, { ...period, userName, ...payment }, withPersonSyncId(req));
  await storeKeptPay(req, person.id);
  return res.json<PayrollPayment>(paymentRecord(row!));
});

/**
 * The fields of a new paid mark. `handedOut` is the amount on the screen, because a phone that lacks some time records
 * would compute less.
 */
async function paidNow(work: Work, person: typeof usersTable.$inferSelect, days: Days, handedOut?: number) {
  const [records] = await loadPayRecords(work, [person], days);
  return { ...paidBy(work), kept: { ...newKeptPay(records!), handedOut } };
}

const paidBy = ({ session }: Work) => ({
  paid: true,
  paidAt: new Date(),
  paidByUserId: session.userId ?? null,
  paidByName: session.userName ?? null,
});

/**
 * Marks the rest of a pay as paid. It keeps the rate and hours of the first mark, so a later raise doesn't change them.
 */
async function payRest(work: Work, stored: typeof t.$inferSelect, handedOut: number) {
  // Removes the first mark, because the store server would ignore a second mark of a paid period from a phone.
  await updateRow(work, t, stored.id, NOT_PAID, withPersonSyncId(work));
  const payment = { ...paidBy(work), kept: { ...stored.kept!, handedOut } };
  return (await updateRow(work, t, stored.id, payment, withPersonSyncId(work)))!;
}

const NOT_PAID = { paid: false, paidAt: null, paidByUserId: null, paidByName: null, kept: null };

const paymentRecord = ({ kept, ...payment }: typeof t.$inferSelect) => payment;
