/*
 * Turns a cash shortage on a closing report into a deduction from the cashier's pay, in two steps.
 * A proposal is stored as a pending row after checks that the shortage exists, is unpaid and has
 * no other active deduction. A decision then approves, delays or declines it, and approval writes
 * one pay adjustment per installment before the deduction itself is updated with their ids.
 * Approved and declined are final, while a delayed deduction can be decided again. Shortages are
 * matched by register, not by report.
 */
import { and, desc, eq, inArray, isNotNull, ne } from 'drizzle-orm';
import {
  closingReportsTable,
  payPeriodAdjustmentsTable,
  shortageDeductionsTable as t,
  usersTable,
} from '../../database/schema/index.ts';
import { isCalendarDay } from '../../domain/dates.ts';
import { periodStart } from '../../domain/payroll/payPeriods.ts';
import {
  DECISIONS,
  installments,
  MAX_INSTALLMENTS,
  nextPeriodStart,
  SHORTAGE_NAME,
  type ShortageDeduction,
} from '../../domain/payroll/shortageDeductions.ts';
import { may } from '../../domain/people.ts';
import { cashVariance, type StoredClose } from '../../domain/register/closingReport.ts';
import type { PaySchedule } from '../../domain/store/staff.ts';
import {
  belongsToAccount,
  findRow,
  insertRow,
  insertRows,
  loadParentSyncId,
  type SyncOptions,
  updateRow,
} from '../frame/changes.ts';
import { knownChoice } from '../frame/fields.ts';
import { requireAuthenticated, requireRight } from '../frame/guards.ts';
import { pathId, queryText } from '../frame/request.ts';
import { refuse } from '../frame/response.ts';
import { Router } from '../frame/router.ts';
import type { Work } from '../frame/work.ts';
import { withPersonSyncId } from '../store/staffSync.ts';
import { readNote, readPeriodAmount } from './payPeriodAdjustments.ts';

/** Routes for cash that registers were short of, and its deduction from the pay of their cashiers. */
export const shortageDeductions = Router();

type Stored = typeof t.$inferSelect;

shortageDeductions.get('/', requireAuthenticated(), async (req, res) => {
  const { userId, userRole } = req.session;
  const seesAll = may(userRole, 'manageStaff');
  // Accepts a list such as "pending, delayed". Empty pieces are dropped, and a filter with nothing
  // left in it doesn't limit the result. Statuses aren't checked against the known ones, so an
  // unknown one simply matches no row.
  const statuses = queryText(req, 'status')
    ?.split(',')
    .map((status) => status.trim())
    .filter(Boolean) as Stored['status'][] | undefined;
  // Conditions that are undefined are skipped by and(), so a manager without a filter gets all
  // deductions of the account.
  const isWanted = and(
    belongsToAccount(req, t),
    seesAll ? undefined : eq(t.userId, userId!),
    statuses?.length ? inArray(t.status, statuses) : undefined,
  );
  res.json<ShortageDeduction[]>(await req.db.select().from(t).where(isWanted).orderBy(desc(t.createdAt), desc(t.id)));
});

shortageDeductions.post('/', requireRight('manageStaff'), async (req, res) => {
  const { closingReportId, amount } = req.body;
  // Number(null) is 0, which would pass as an id. The NaN makes a null or missing id fail the
  // check below.
  const id = Number(closingReportId ?? Number.NaN);
  if (!Number.isFinite(id)) refuse(400, 'closingReportId must be a number');
  const report = (await findRow(req, closingReportsTable, id)) ?? refuse(404, 'Closing report not found');
  const variance = varianceOfCashier(report.snapshot);
  // A shortage is a negative variance. Zero covers both an exact count and a register that was
  // taken over.
  if (variance >= 0) refuse(400, "This closing report isn't short — nothing to propose a deduction for.");
  if (await isShortagePaidInCash(req, report)) refuse(409, 'This shortage was already settled as paid.');
  if (await findActiveDeduction(req, report)) {
    refuse(409, 'A deduction is already pending, delayed, or approved for this shortage.');
  }
  // The adjustments and the first effective date need the cashier's own row, so a report alone
  // isn't enough.
  const cashier =
    (await findRow(req, usersTable, report.userId)) ??
    refuse(400, 'The cashier on this closing report no longer exists — cannot propose a payroll deduction for them.');
  // The name comes from the report, as it was when the register was closed. A variance of -250.51
  // becomes the amount '250.51' unless the request gives another amount. The deduction starts with
  // the pay period that contains the present moment.
  const deduction = {
    closingReportId: report.id,
    userId: cashier.id,
    userName: report.userName,
    amount: amount === undefined ? (-variance).toFixed(2) : readPeriodAmount(amount),
    proposedByUserId: req.session.userId!,
    proposedByName: req.session.userName ?? '',
    effectiveDate: periodStart(cashier.paySchedule, new Date()),
  };
  res.status(201).json<ShortageDeduction>(await insertRow(req, t, deduction, ofShortage(req)));
});

// If two devices have closed a register separately, it has two reports but only one shortage.

/**
 * Finds a pending, delayed or approved deduction for this shortage. On a device that has one, nobody can propose
 * another, or enter that the shortage was paid in cash.
 */
export function findActiveDeduction(work: Work, report: OfRegister): Promise<Stored | undefined> {
  // This query isn't awaited, because it becomes a subquery of the one below.
  const reports = work.db
    .select({ id: closingReportsTable.id })
    .from(closingReportsTable)
    .where(sameRegister(work, report));
  // Everything but declined counts as active, so a declined proposal makes room for a new one.
  const isActive = and(belongsToAccount(work, t), inArray(t.closingReportId, reports), ne(t.status, 'declined'));
  return work.db.select().from(t).where(isActive).get();
}

/** Whether the cashier has paid the shortage in cash. */
export async function isShortagePaidInCash(work: Work, report: OfRegister): Promise<boolean> {
  const { id, shortPaidAt } = closingReportsTable;
  // Looks at all reports of the register, so a payment entered on one of them settles the shortage
  // for the others too.
  const isPaid = and(sameRegister(work, report), isNotNull(shortPaidAt));
  return !!(await work.db.select({ id }).from(closingReportsTable).where(isPaid).limit(1).get());
}

type OfRegister = Pick<typeof closingReportsTable.$inferSelect, 'cashFundId'>;

const sameRegister = (work: Work, { cashFundId }: OfRegister) =>
  and(belongsToAccount(work, closingReportsTable), eq(closingReportsTable.cashFundId, cashFundId));

/** The shortage for which the cashier alone is responsible. It is 0 if somebody else took the register over. */
const varianceOfCashier = (snapshot: StoredClose): number =>
  'opening' in snapshot ? 0 : (cashVariance(snapshot) ?? 0);

shortageDeductions.post('/:id/decide', requireRight('runPayroll'), async (req, res) => {
  const id = pathId(req, 'bad id');
  const decision =
    knownChoice(DECISIONS)(req.body.decision) ?? refuse(400, "decision must be 'approve', 'delay', or 'decline'");
  const deduction = (await findRow(req, t, id)) ?? refuse(404, 'not found');
  const { status } = deduction;
  // A second approval would deduct the money twice, so a decided deduction can't be decided again.
  if (status === 'approved' || status === 'declined') refuse(409, `deduction is already ${status}`);
  const decisionNotes = readNote(req.body.decisionNotes);
  // An invalid day is treated as if none had been sent. Approval then uses the stored effective
  // date, and a delay uses the start of the next period.
  const day = isCalendarDay(req.body.effectiveDate) ? req.body.effectiveDate : undefined;
  // If two people delay the same deduction at once, it is still delayed by only one period.
  const delayedFrom = isCalendarDay(req.body.delayedFrom) ? req.body.delayedFrom : deduction.effectiveDate;
  // The schedule is null if the cashier's row is gone, and the decision still goes ahead.
  const schedule = (await findRow(req, usersTable, deduction.userId))?.paySchedule ?? null;
  // These are functions so that only the chosen one runs. Approval inserts rows, which must not
  // happen for the other two decisions.
  const consequences = {
    approve: () => takeFromPay(req, { ...deduction, decisionNotes }, partsOf(req.body.installments), day, schedule),
    delay: () => ({
      status: 'delayed' as const,
      effectiveDate: day ?? nextPeriodStart(schedule, delayedFrom),
    }),
    decline: () => ({ status: 'declined' as const }),
  };
  // The consequence is awaited first, because the ids of new adjustments belong in the same update
  // as the status.
  const changes = {
    ...(await consequences[decision]()),
    decidedByUserId: req.session.userId,
    decidedByName: req.session.userName ?? '',
    decidedAt: new Date(),
    decisionNotes,
  };
  res.json<ShortageDeduction>((await updateRow(req, t, id, changes, ofShortage(req)))!);
});

/** The number of installments: 1, unless the request asks for at least two. */
function partsOf(value: unknown): number {
  // Text such as '3' is accepted as a number. Values like 0, 1.5, 'x' or anything above
  // MAX_INSTALLMENTS give 1 instead of an error.
  const count = Number(value);
  return Number.isInteger(count) && count >= 2 && count <= MAX_INSTALLMENTS ? count : 1;
}

async function takeFromPay(
  work: Work,
  { syncId, userId, userName, amount, effectiveDate, decisionNotes }: Stored,
  count: number,
  day: string | undefined,
  schedule: PaySchedule | null,
) {
  // The first installment falls on the day chosen with the approval, or else on the day of the
  // proposal.
  const parts = installments(amount, count, day ?? effectiveDate, schedule);
  // The status and the count are passed in explicitly because the stored deduction isn't approved
  // yet and has no count at this point.
  const names = installmentSyncIds({ syncId, status: 'approved', installmentCount: count });
  // Each part takes the sync id at its own position, so both lists must keep the same order and
  // length. With two installments for Ben, the names end in "Ben (1/2)" and "Ben (2/2)", while a
  // single one has no suffix.
  const adjustments = await insertRows(
    work,
    payPeriodAdjustmentsTable,
    parts.map((part, at) => ({
      syncId: names[at],
      userId,
      effectiveDate: part.day,
      name: `${SHORTAGE_NAME}${userName}${count > 1 ? ` (${at + 1}/${count})` : ''}`,
      kind: 'deduction' as const,
      amount: part.amount,
      note: decisionNotes,
    })),
    withPersonSyncId(work),
  );
  const ids = adjustments.map(({ id }) => id);
  // The first adjustment is linked directly. The count and the list of ids are stored only for two
  // or more installments and are null otherwise.
  return {
    status: 'approved' as const,
    payPeriodAdjustmentId: ids[0],
    installmentCount: count > 1 ? count : null,
    installmentAdjustmentIds: count > 1 ? JSON.stringify(ids) : null,
  };
}

/**
 * The sync ids of the adjustments that deduct an approved shortage, the same on all devices. If the store server and a
 * phone without a connection both approve it in equally many installments, the adjustments are the same rows.
 */
export function installmentSyncIds({ syncId, status, installmentCount }: Partial<Record<keyof Stored, unknown>> = {}) {
  // A single installment is stored with a null count, which partsOf turns back into 1.
  const count = partsOf(installmentCount);
  // Two installments of a deduction with sync id X give X-1/2 and X-2/2, and a single one gives
  // X-1/1. The count is part of the id, so approvals with different counts never share a row.
  // Without a sync id or an approval the list is empty.
  return syncId && status === 'approved'
    ? Array.from({ length: count }, (_, at) => `${syncId}-${at + 1}/${count}`)
    : [];
}

function ofShortage(work: Work): SyncOptions<typeof t> {
  return {
    // Adds the sync ids of the cashier, the closing report and the first adjustment to the synced
    // row, next to their local ids. There is no adjustment to look up until the deduction is
    // approved.
    payload: async (deduction) => ({
      ...deduction,
      userSyncId: await loadParentSyncId(work, usersTable, deduction.userId),
      closingReportSyncId: await loadParentSyncId(work, closingReportsTable, deduction.closingReportId),
      payPeriodAdjustmentSyncId: await loadParentSyncId(
        work,
        payPeriodAdjustmentsTable,
        deduction.payPeriodAdjustmentId,
      ),
    }),
  };
}
