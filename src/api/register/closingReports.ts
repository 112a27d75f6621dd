import { and, desc } from 'drizzle-orm';
import { cashFundsTable, closingReportsTable as t } from '../../database/schema/index.ts';
import { may } from '../../domain/people.ts';
import { CLOSING_REPORTS_LISTED, type ClosingReport, type StoredClose } from '../../domain/register/closingReport.ts';
import { BRANCH_DENIED, branchPredicate, requestedBranchScope } from '../frame/branchScope.ts';
import { belongsToAccount, findBySyncId, findRow, insertRow, isAccountRow, updateRow } from '../frame/changes.ts';
import { optionalText } from '../frame/fields.ts';
import { requireRight } from '../frame/guards.ts';
import type { Body } from '../frame/request.ts';
import { refuse } from '../frame/response.ts';
import { Router } from '../frame/router.ts';
import type { Work } from '../frame/work.ts';
import { findActiveDeduction, isShortagePaidInCash } from '../payroll/shortageDeductions.ts';
import type { StoredRegister } from './registerRecords.ts';

/** Routes for the reports that are stored when registers are closed. */
export const closingReports = Router();

const overseers = requireRight('seeAllSales');
const NOT_FOUND = 'Report not found';

closingReports.get('/', overseers, async (req, res) => {
  const scope = await requestedBranchScope(req);
  if (scope.mode === 'deny') refuse(403, BRANCH_DENIED);
  const reports = await req.db
    .select()
    .from(t)
    .where(and(belongsToAccount(req, t), branchPredicate(scope, t.branchId)))
    .orderBy(desc(t.closedAt), desc(t.id))
    .limit(CLOSING_REPORTS_LISTED);
  res.json<ClosingReport[]>(reports.map(reportRecord));
});

closingReports.get('/:id', overseers, async (req, res) => {
  const scope = await requestedBranchScope(req);
  const report = await req.db
    .select()
    .from(t)
    .where(and(isAccountRow(req, t, req.params.id), branchPredicate(scope, t.branchId)))
    .get();
  res.json<ClosingReport>(reportRecord(report ?? refuse(404, NOT_FOUND)));
});

closingReports.post('/', async (req, res) => {
  const { cashFundId, snapshot, htmlReport } = req.body;
  if (!cashFundId || !snapshot || !htmlReport) refuse(400, 'cashFundId, snapshot and htmlReport are required');
  const form = readSentReport(req.body);
  const register = (await findRow(req, cashFundsTable, Number(cashFundId))) ?? refuse(404, 'Cash fund not found.');
  const { userId, userRole } = req.session;
  if (register.userId !== userId && !may(userRole, 'supervise')) {
    refuse(403, 'You can only submit a closing report for your own register.');
  }
  const syncId = optionalText(req.body.syncId) ?? undefined;
  const report = (await findBySyncId(req, t, syncId)) ?? (await storeReport(req, register, { syncId, ...form }));
  res.status(201).json<ClosingReport>(reportRecord(report));
});

export function readSentReport(sent: unknown): { snapshot: StoredClose; htmlReport: string } {
  const { snapshot, htmlReport }: Body = Object(sent);
  return snapshot instanceof Object && typeof htmlReport === 'string'
    ? { snapshot, htmlReport }
    : refuse(400, 'snapshot must be an object and htmlReport a text');
}

/** Stores the report of a close under the name of the register's cashier, whoever closes it. */
export function storeReport(
  work: Work,
  register: StoredRegister,
  report: { syncId?: string; snapshot: StoredClose; htmlReport: string },
): Promise<typeof t.$inferSelect> {
  const closedAt = new Date();
  return insertRow(work, t, {
    ...report,
    branchId: register.branchId,
    cashFundId: register.id,
    userId: register.userId,
    userName: register.userName,
    date: closedAt.toISOString().slice(0, 10),
    closedAt,
  });
}

closingReports.patch('/:id/settle-short', requireRight('manageStaff'), async (req, res) => {
  const report = (await findRow(req, t, req.params.id)) ?? refuse(404, NOT_FOUND);
  if (await isShortagePaidInCash(req, report)) refuse(409, 'Short already settled');
  if (await findActiveDeduction(req, report)) {
    refuse(409, 'A payroll-deduction proposal is active for this shortage — resolve or decline it first.');
  }
  const settled = await updateRow(req, t, report.id, {
    shortPaidAt: new Date(),
    shortPaidBy: req.session.userName ?? '',
  });
  res.json<ClosingReport>(reportRecord(settled!));
});

function reportRecord(report: typeof t.$inferSelect) {
  const { syncId, orvekAccountId, branchId, updatedAt, ...fields } = report;
  return fields;
}
