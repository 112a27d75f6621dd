import { and, eq, isNull, or, sql } from 'drizzle-orm';
import {
  purchaseOrderPaymentsTable as payment,
  purchaseOrdersTable as po,
  cashFundsTable as t,
} from '../../database/schema/index.ts';
import { isDelivered } from '../../domain/purchasing/purchaseOrders.ts';
import { isPurchasePayment } from '../../domain/register/entries.ts';
import type { CashFundAdjustment } from '../../domain/register/register.ts';
import { deleteRow, ofAccount, rowOfAccount, syncIdOf } from '../frame/changes.ts';
import { refuse } from '../frame/response.ts';
import type { Work } from '../frame/work.ts';
import type { StoredPurchaseOrder } from '../purchasing/purchaseOrderRecords.ts';
import { replaceEntry, SIDES } from './entryChanges.ts';
import type { StoredFund } from './fundRecords.ts';

// Some expenses of a register have paid for a purchase, and some have become one.

export async function refusePurchasePayment(work: Work, entry: CashFundAdjustment): Promise<void> {
  if (!isPurchasePayment(entry) || !(await madeByPayments(work)).has(entry.id)) return;
  refuse(409, `This paid for purchase ${entry.salesInvoiceNumber}. Manage it from that purchase's payment history.`);
}

/** Ids of the expenses that payments have made. Of a purchase that was deleted they stand for themselves. */
export async function madeByPayments(work: Work): Promise<ReadonlySet<string | null | undefined>> {
  const payments = await work.db
    .select({ id: payment.adjustmentLinkId })
    .from(payment)
    .where(and(ofAccount(work, payment), isNull(payment.deletedAt)));
  return new Set(payments.map(({ id }) => id));
}

/**
 * Two devices that make an order of the same expense apart make one: it is named after the expense. An order that was
 * deleted keeps its name, so the next one gets another.
 */
export async function convertedOrderName(
  work: Work,
  fund: StoredFund,
  { time, deletedOrders }: CashFundAdjustment,
): Promise<string> {
  return [await syncIdOf(work, t, fund), time, ...(deletedOrders ? [deletedOrders] : [])].join(':');
}

/** An order is about to be deleted: what it was made of is an expense like any other again, though it may lack something. */
export async function releaseExpense(work: Work, order: StoredPurchaseOrder): Promise<void> {
  const isNamedIn = SIDES.map((side) => sql`instr(${t[side]}, ${order.poNumber}) > 0`);
  const funds = await work.db
    .select()
    .from(t)
    .where(and(ofAccount(work, t), or(...isNamedIn, sql`instr(${order.syncId}, ${t.syncId}) = 1`)));
  const entries = funds.flatMap((fund) =>
    SIDES.flatMap((side) => (fund[side] ?? []).map((entry) => ({ fund, side, entry }))),
  );
  for (const { fund, side, entry } of entries) {
    if ((await purchaseOf(work, fund, entry))?.id !== order.id) continue;
    const { convertedToPoId, convertedToPoNumber, deletedOrders = 0, ...expense } = entry;
    const confirmed = !!expense.category && !!expense.salesInvoiceNumber;
    await replaceEntry(work, fund, side, { ...expense, confirmed, deletedOrders: deletedOrders + 1 });
    return;
  }
}

/** The purchase order that an expense has become. */
export async function purchaseOf(work: Work, fund: StoredFund, expense: CashFundAdjustment) {
  const { convertedToPoId, convertedToPoNumber } = expense;
  if (!convertedToPoId || !convertedToPoNumber) return undefined;
  const isLinked = and(rowOfAccount(work, po, convertedToPoId), eq(po.poNumber, convertedToPoNumber));
  const isNamed = and(ofAccount(work, po), eq(po.syncId, await convertedOrderName(work, fund, expense)));
  return work.db.select().from(po).where(or(isLinked, isNamed)).get();
}

/** An expense takes its purchase order along, as long as none of the goods have arrived. */
export async function deletePurchaseOf(work: Work, fund: StoredFund, expense: CashFundAdjustment): Promise<void> {
  const order = await purchaseOf(work, fund, expense);
  if (!order) return;
  if (isDelivered(order.status)) {
    refuse(
      409,
      "This purchase's items were already received into inventory. Reverse or adjust the Purchase Order's stock first, then delete it.",
    );
  }
  await deleteRow(work, po, order.id);
}
