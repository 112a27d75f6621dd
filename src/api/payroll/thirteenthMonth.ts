/*
 * Estimates a yearly extra payment for staff, exports it as CSV, and records its payout. Reads go
 * through `readYear`, which takes the store server's answer or computes the year here and marks
 * who was paid already. Finalizing does that slow reading outside a transaction and then writes
 * the run, the pay additions and the items together in one. A year can have one run at a time, so
 * the check for an existing run happens both before the reading and again inside the transaction.
 * Deleting a run frees its year for another one.
 */
import { and, desc, eq, inArray } from 'drizzle-orm';
import {
  thirteenthMonthItemsTable as i,
  payPeriodAdjustmentsTable,
  posSettingsTable,
  thirteenthMonthRunsTable as t,
  usersTable,
} from '../../database/schema/index.ts';
import { calendarAt, isCalendarDay } from '../../domain/dates.ts';
import { isPartial } from '../../domain/deviceSync.ts';
import { sum } from '../../domain/numbers.ts';
import {
  type FinalizedThirteenthMonth,
  type ItemWithPayout,
  payoutDate,
  type ThirteenthMonthEstimate,
  type ThirteenthMonthItem,
  type ThirteenthMonthReport,
  type ThirteenthMonthRun,
  thirteenthMonthCsv,
} from '../../domain/payroll/thirteenthMonth.ts';
import { writeAuditLog } from '../frame/auditLog.ts';
import { belongsToAccount, deleteRow, deleteRows, findRow, insertRow, insertRows } from '../frame/changes.ts';
import { sendCsvNamed } from '../frame/csvFile.ts';
import { withoutTransaction } from '../frame/dispatcher.ts';
import { requireRight } from '../frame/guards.ts';
import { readHistory } from '../frame/history.ts';
import { timeZoneOf } from '../frame/localDays.ts';
import { longRead } from '../frame/longRead.ts';
import { pathId, queryNumber, queryText, type RouteRequest } from '../frame/request.ts';
import { type RouteResponse, refuse } from '../frame/response.ts';
import { Router } from '../frame/router.ts';
import type { Work } from '../frame/work.ts';
import { withPersonSyncId } from '../store/staffSync.ts';
import { compute13thMonthReport } from './thirteenthMonthReport.ts';

/** Routes for the 13th month's pay: an estimate at any time, and what was paid out. */
export const thirteenthMonth = Router();

thirteenthMonth.get('/', requireRight('manageStaff'), longRead, async (req, res) => {
  res.json<ThirteenthMonthEstimate>(await readYear(req, res, requestedYear(req), queryNumber(req, 'branchId')));
});

// The export passes no branch, so it covers the staff of the whole account.
thirteenthMonth.get('/export.csv', requireRight('manageStaff'), longRead, async (req, res) => {
  const year = requestedYear(req);
  const { items } = await readYear(req, res, year);
  sendCsvNamed(res, `13th-month-pay-${year}`, thirteenthMonthCsv(items));
});

/**
 * A missing year becomes NaN or 0 here, and `isYear` rejects both. Years up to 2100 pass, so an
 * estimate may be asked for a year that has not begun.
 */
function requestedYear(req: RouteRequest): number {
  const year = Number(queryText(req, 'year'));
  return isYear(year, 2100) ? year : refuse(400, 'year must be a valid 4-digit year');
}

/**
 * Both ends are included. NaN and fractions such as 2024.5 fail the integer test, so no caller has
 * to check for them first.
 */
const isYear = (year: number, latest: number) => Number.isInteger(year) && year >= 2000 && year <= latest;

/**
 * The 13th month's pay for a year. A phone asks the store server, because it may lack older time records, and may not
 * know of a payout yet.
 */
async function readYear(
  req: RouteRequest,
  res: RouteResponse,
  year: number,
  branchId?: number,
): Promise<ThirteenthMonthEstimate> {
  // `data` stays empty when the year has to be computed on this device. `dataSource` says where
  // the records came from, and finalizing relies on it to refuse an incomplete year.
  const { dataSource, data } = await readHistory(req, res, {
    path: '/api/sync/thirteenth-month',
    query: { year: String(year), branchId: branchId?.toString() },
    tz: timeZoneOf(req),
  });
  // The cast holds because a server's report already carries the payout marks. Only a report
  // computed here still needs `withPaidOut`.
  const report = data as ThirteenthMonthReport<ItemWithPayout> | undefined;
  // `dataSource` comes after the spread so that it replaces one that the fetched report may
  // contain.
  return { ...(report ?? (await withPaidOut(req, await compute13thMonthReport(req, year, branchId)))), dataSource };
}

/**
 * Reads a year in a worker thread if the host has one, because a year takes a while to add up and must not delay the
 * tills.
 */
async function readYearBeside(req: RouteRequest, res: RouteResponse, year: number): Promise<ThirteenthMonthEstimate> {
  // The thread is sent a normal GET for the estimate with the caller's headers and session, so it
  // answers in the same shape as `readYear`. There is no `branchId`, because a payout covers all
  // branches.
  const url = `/api/thirteenth-month?year=${year}`;
  const answer = await req.host.readThreads?.office({ method: 'GET', url, headers: req.headers }, req.session);
  // There is no answer if the host has no read threads. The year is then read in this thread,
  // which is slower but gives the same kind of result.
  if (!answer) return readYear(req, res, year);
  // The round trip through JSON gives the body the form it would have after an HTTP call: dates
  // become text and undefined fields vanish. Any status but 200 ends as a 500 with a general
  // message.
  return answer.status === 200
    ? JSON.parse(JSON.stringify(answer.body))
    : refuse(500, "Couldn't compute the totals for the year. Try again.");
}

async function withPaidOut(work: Work, report: ThirteenthMonthReport): Promise<ThirteenthMonthReport<ItemWithPayout>> {
  // Adds to each person what was recorded as paid for the year. The items carry the year
  // themselves, so no join with the runs is needed.
  const rows = await work.db
    .select({ userId: i.userId, amount: i.thirteenthMonthPay, paidAt: i.paidAt })
    .from(i)
    .where(and(belongsToAccount(work, i), eq(i.year, report.year)));
  const paidOut = new Map(rows.map((row) => [row.userId, row]));
  // Goes by the people in the report, so somebody who was paid but is no longer in it does not
  // appear. The stored amount is text, so "1250.50" becomes 1250.5. It is what was paid then and
  // may differ from the current estimate beside it.
  const items = report.items.map((item) => {
    const paid = paidOut.get(item.userId);
    return {
      ...item,
      alreadyFinalized: !!paid,
      finalizedAmount: paid ? Number(paid.amount) : null,
      finalizedPaidAt: paid?.paidAt?.toISOString() ?? null,
    };
  });
  return { ...report, items };
}

// Runs without a surrounding transaction, because adding up a year is slow and would keep one open
// all that time. Only the final check and the writes are wrapped in `req.transaction`.
thirteenthMonth.post(
  '/finalize',
  requireRight('runPayroll'),
  withoutTransaction(async (req, res) => {
    const year = Number(req.body.year ?? Number.NaN);
    // The latest year allowed is the current one, unlike for estimates, so a future year cannot be
    // paid out.
    if (!isYear(year, calendarAt().year)) refuse(400, 'year must be a valid past or current year');
    const s = posSettingsTable;
    const settings = await req.db.select().from(s).where(belongsToAccount(req, s)).get();
    // An account without a settings row counts as having this pay turned off.
    if (!settings?.thirteenthMonthPayEnabled) {
      return refuse(403, '13th Month Pay is not enabled for this account. Turn it on in Settings first.');
    }
    // Checked early to spare the long computation when the year has a run already.
    await refuseFinalized(req, year);
    const { dataSource, items } = await readYearBeside(req, res, year);
    // Missing time records would make the amounts too low, so a partial year may be shown as an
    // estimate but not paid out.
    if (isPartial(dataSource)) {
      refuse(503, "This device doesn't have all records of the year. Connect it to the store server and try again.");
    }
    // The report can come from the store server, which may know of a payout that this database has
    // no run for. All items are tested here, not just the eligible ones.
    if (items.some(({ alreadyFinalized }) => alreadyFinalized)) refuseSecond(year);
    const eligible = items.filter((item) => item.eligible);
    if (eligible.length === 0) refuse(400, `No eligible employees found for ${year}.`);
    const { payoutDate: requested } = req.body;
    // A requested day that is not a calendar day is not refused. The day derived from the settings
    // is used instead.
    const day = isCalendarDay(requested) ? requested : payoutDate(year, settings);
    // Another request may have finalized the year while this one was computing, so the check is
    // repeated in the same transaction as the writes.
    const run = await req.transaction(async (work) => {
      await refuseFinalized(work, year);
      return payOut(work, year, day, eligible);
    });
    return res.status(201).json<unknown>(run);
  }),
);

async function refuseFinalized(work: Work, year: number): Promise<void> {
  const isOfYear = and(belongsToAccount(work, t), eq(t.year, year));
  if (await work.db.select({ id: t.id }).from(t).where(isOfYear).get()) refuseSecond(year);
}

const refuseSecond = (year: number) =>
  refuse(409, `Already finalized for ${year}. Delete the existing run first to re-finalize.`);

/** Pays out a year: people get their part as an addition in the pay period around the given day. */
async function payOut(work: Work, year: number, day: string, eligible: readonly ThirteenthMonthItem[]) {
  // The order of the inserts matters: the items store the ids of both the run and the additions,
  // so those two must exist first.
  const ids = eligible.map(({ userId }) => userId);
  const staff = await work.db
    .select({ id: usersTable.id, syncId: usersTable.syncId })
    .from(usersTable)
    .where(and(belongsToAccount(work, usersTable), inArray(usersTable.id, ids)));
  // Doubles as the list of people known to this database. Eligible people who are not in it are
  // left out of the run, the total and the additions.
  const syncIds = new Map(staff.map(({ id, syncId }) => [id, syncId]));
  const paid = eligible.filter(({ userId }) => syncIds.has(userId));
  // The total and the count come from `paid`, not from `eligible`, so they match the items stored
  // below. Amounts are stored as text with two decimals.
  const run = await insertRow(work, t, {
    year,
    lockedByUserId: work.session.userId,
    lockedByName: work.session.userName,
    payoutDate: day,
    totalPayout: sum(paid, ({ thirteenthMonthPay }) => thirteenthMonthPay).toFixed(2),
    itemCount: paid.length,
  });
  const adjustments = await insertRows(
    work,
    payPeriodAdjustmentsTable,
    paid.map((item) => ({
      userId: item.userId,
      effectiveDate: day,
      name: `13th Month Pay ${year}`,
      kind: 'addition' as const,
      amount: item.thirteenthMonthPay.toFixed(2),
      note: `Auto-generated by 13th Month Pay finalize — ${item.totalBasicSalaryEarned.toFixed(2)} basic salary earned ÷ 12.`,
    })),
    withPersonSyncId(work),
  );
  const adjustmentSyncIds = new Map(adjustments.map(({ id, syncId }) => [id, syncId]));
  // `adjustments[at]` pairs each person with their addition by position. That needs `insertRows`
  // to return the rows in the order given, and `paid` to stay unchanged between the two inserts.
  const items = await insertRows(
    work,
    i,
    paid.map((item, at) => ({
      runId: run.id,
      year,
      userId: item.userId,
      userSyncId: syncIds.get(item.userId),
      userName: item.userName,
      totalBasicSalaryEarned: item.totalBasicSalaryEarned.toFixed(2),
      thirteenthMonthPay: item.thirteenthMonthPay.toFixed(2),
      monthsWithEarnings: item.monthsWithEarnings,
      snapshotJson: JSON.stringify(item.periodBreakdown),
      payoutAdjustmentId: adjustments[at]!.id,
    })),
    {
      // Numeric ids belong to this database, so the payload also names the run and the addition by
      // their sync ids.
      payload: (item) => ({
        ...item,
        runSyncId: run.syncId,
        payoutAdjustmentSyncId: adjustmentSyncIds.get(item.payoutAdjustmentId!),
      }),
    },
  );
  const totalPayout = Number(run.totalPayout);
  await writeAuditLog(work, {
    action: 'thirteenth_month_finalize',
    entityType: 'thirteenth_month_run',
    entityId: run.id,
    afterValue: { year, payoutDate: day, totalPayout, itemCount: run.itemCount },
  });
  // `totalPayout` replaces the text from the row with a number.
  return { ...run, totalPayout, items };
}

thirteenthMonth.get('/runs', requireRight('runPayroll'), async (req, res) => {
  const runs = await req.db.select().from(t).where(belongsToAccount(req, t)).orderBy(desc(t.year));
  res.json<{ runs: ThirteenthMonthRun[] }>({ runs: runs.map(runRecord) });
});

thirteenthMonth.get('/runs/:id', requireRight('runPayroll'), async (req, res) => {
  const run = (await findRow(req, t, pathId(req))) ?? refuse(404, 'Run not found');
  // Sorted by id, which is the order in which the items were inserted. `snapshotJson` is replaced
  // by the parsed `snapshot`, the periods as they stood when the year was finalized.
  const items = await req.db.select().from(i).where(eq(i.runId, run.id)).orderBy(i.id);
  res.json<FinalizedThirteenthMonth>({
    ...run,
    totalPayout: Number(run.totalPayout),
    items: items.map(({ snapshotJson, ...item }) => ({
      ...item,
      totalBasicSalaryEarned: Number(item.totalBasicSalaryEarned),
      thirteenthMonthPay: Number(item.thirteenthMonthPay),
      snapshot: JSON.parse(snapshotJson),
    })),
  });
});

/** Deletes the record of the payout only. The additions stay on the payslips. */
thirteenthMonth.delete('/runs/:id', requireRight('runPayroll'), async (req, res) => {
  const run = (await findRow(req, t, pathId(req))) ?? refuse(404, 'Run not found');
  // The items go before the run they point to. Once the run is gone, `refuseFinalized` finds
  // nothing and the year can be finalized again.
  await deleteRows(req, i, eq(i.runId, run.id));
  await deleteRow(req, t, run.id);
  // The log keeps the year, count and total, because the rows that held them are deleted by now.
  await writeAuditLog(req, {
    action: 'thirteenth_month_unfinalize',
    entityType: 'thirteenth_month_run',
    entityId: run.id,
    beforeValue: { year: run.year, itemCount: run.itemCount, totalPayout: Number(run.totalPayout) },
  });
  res.json({ ok: true });
});

/**
 * Picks the fields for the list of runs, so other columns of the row are not sent.
 */
function runRecord({ id, year, lockedAt, lockedByName, payoutDate, totalPayout, itemCount }: typeof t.$inferSelect) {
  return { id, year, lockedAt, lockedByName, payoutDate, totalPayout: Number(totalPayout), itemCount };
}
