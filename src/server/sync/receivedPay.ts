import { and, eq } from 'drizzle-orm';
import { belongsToAccount, updateRow } from '../../api/frame/changes.ts';
import type { Body } from '../../api/frame/request.ts';
import type { Work } from '../../api/frame/work.ts';
import { storeKeptPay } from '../../api/payroll/keptPay.ts';
import { findActiveDeduction, installmentSyncIds, isShortagePaidInCash } from '../../api/payroll/shortageDeductions.ts';
import {
  closingReportsTable,
  payPeriodAdjustmentsTable,
  payrollPaymentsTable,
  shortageDeductionsTable,
  thirteenthMonthItemsTable,
  thirteenthMonthRunsTable,
  usersTable,
} from '../../database/schema/index.ts';
import { type Arrival, findRowIds } from '../../database/sync/knownRows.ts';
import { type ChangeOutcome, dropRecord, findStoredRow, sendAgain, storeReceived } from './receivedRows.ts';

// Two devices may change somebody's pay before they sync. The person is still paid once, and a shortage is deducted
// once.

/**
 * Stores a deduction of a register's shortage from somebody's pay. A shortage is deducted once: if another device has
 * proposed, approved or settled it first, the installments of this deduction are removed.
 */
export async function storeShortage(work: Work, record: Body, arrival: Arrival): Promise<ChangeOutcome> {
  const t = shortageDeductionsTable;
  const read = () => findStoredRow(work, t, record, arrival);
  const isOpen = (await read()) || !(await isSettled(work, record, arrival));
  const taken = await (isOpen ? storeReceived(work, t, record, arrival) : dropRecord(work, t, record, arrival));
  const kept = installmentSyncIds(await read());
  const surplus = installmentSyncIds(record).filter((name) => !kept.includes(name));
  await removeAdjustments(work, surplus, arrival);
  return taken;
}

/** Whether the cashier has already brought the cash, or there is another deduction that nobody has declined. */
async function isSettled(work: Work, { closingReportId, closingReportSyncId }: Body, arrival: Arrival) {
  const ref = { id: closingReportId, syncId: closingReportSyncId };
  const report = await findStoredRow(work, closingReportsTable, ref, arrival);
  return report && ((await isShortagePaidInCash(work, report)) || (await findActiveDeduction(work, report)));
}

/** Stores a closing report. Once the cashier has brought the missing cash, it is no longer deducted from their pay. */
export async function storeClosingReport(work: Work, record: Body, arrival: Arrival): Promise<ChangeOutcome> {
  const taken = await storeReceived(work, closingReportsTable, record, arrival);
  const report = record.shortPaidAt ? await findStoredRow(work, closingReportsTable, record, arrival) : undefined;
  const deduction = report?.shortPaidAt && (await findActiveDeduction(work, report));
  if (!deduction) return taken;
  const { shortPaidAt: decidedAt, shortPaidBy: decidedByName } = report;
  await updateRow(work, shortageDeductionsTable, deduction.id, { status: 'declined', decidedAt, decidedByName });
  await removeAdjustments(work, installmentSyncIds(deduction), arrival);
  return taken;
}

async function removeAdjustments(work: Work, adjustments: readonly unknown[], arrival: Arrival): Promise<void> {
  for (const syncId of adjustments) await dropRecord(work, payPeriodAdjustmentsTable, { syncId }, arrival);
}

/**
 * Stores that somebody was paid for a pay period. If two devices mark the same period as paid, the record that arrives
 * first is kept, and the other device gets it.
 */
export async function storePayment(work: Work, record: Body, arrival: Arrival): Promise<ChangeOutcome> {
  const t = payrollPaymentsTable;
  const { userId: id, userSyncId: syncId, periodStartBucket, periodEndBucket } = record;
  const person = await findStoredRow(work, usersTable, { id, syncId }, arrival);
  // The payment is found by its period, because each device gives it another sync id.
  const isOfPeriod = and(
    belongsToAccount(work, t),
    eq(t.userId, person?.id ?? 0),
    eq(t.periodStartBucket, String(periodStartBucket)),
    eq(t.periodEndBucket, String(periodEndBucket)),
  );
  const read = () => work.db.select().from(t).where(isOfPeriod).get();
  const before = await read();
  if (before?.paid && record.paid) {
    await sendAgain(work, t, eq(t.id, before.id));
    return { status: 'skipped' };
  }
  const taken = await storeReceived(work, t, record, arrival);
  const payment = await read();
  if (payment?.paid) await storeKeptPay(work, payment.userId);
  else if (payment?.kept) await updateRow(work, t, payment.id, { kept: null });
  return taken;
}

/**
 * Stores one person's 13th-month pay. If two devices pay out the same year separately, the run that arrives first is
 * kept, and the other one is dropped.
 */
export async function storeThirteenthMonth(work: Work, record: Body, arrival: Arrival): Promise<ChangeOutcome> {
  const { runId: id, runSyncId: syncId, payoutAdjustmentSyncId } = record;
  const [own, ofYear] = await findRowIds(work.sql, thirteenthMonthRunsTable, [{ syncId }, { id, syncId }], arrival);
  if (own === ofYear) return storeReceived(work, thirteenthMonthItemsTable, record, arrival);
  await removeAdjustments(work, [payoutAdjustmentSyncId], arrival);
  return dropRecord(work, thirteenthMonthItemsTable, record, arrival);
}
