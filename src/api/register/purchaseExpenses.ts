import { and, eq, isNull, or, sql } from 'drizzle-orm';
import {
  purchaseOrderPaymentsTable as payment,
  purchaseOrdersTable as po,
  cashFundsTable as t,
} from '../../database/schema/index.ts';
import { isAnyReceived } from '../../domain/purchasing/purchaseOrders.ts';
import { isPurchasePayment } from '../../domain/register/entries.ts';
import type { CashFundAdjustment } from '../../domain/register/register.ts';
import { belongsToAccount, deleteRow, ensureSyncId, isAccountRow } from '../frame/changes.ts';
import { refuse } from '../frame/response.ts';
import type { Work } from '../frame/work.ts';
import type { StoredPurchaseOrder } from '../purchasing/purchaseOrderRecords.ts';
import { ENTRY_LISTS, replaceEntry } from './entryChanges.ts';
import type { StoredRegister } from './registerRecords.ts';

// Some expenses of a register were made by paying a purchase order. Others were turned into a purchase order later.

export async function refusePurchasePayment(work: Work, entry: CashFundAdjustment): Promise<void> {
  if (!isPurchasePayment(entry) || !(await expenseIdsOfPayments(work)).has(entry.id)) return;
  refuse(409, `This paid for purchase ${entry.salesInvoiceNumber}. Manage it from that purchase's payment history.`);
}

/**
 * The ids of register expenses that were made by payments of purchase orders. If the order was deleted, its expenses
 * are not included, and can be changed like any other.
 */
export async function expenseIdsOfPayments(work: Work): Promise<ReadonlySet<string | null | undefined>> {
  const payments = await work.db
    .select({ id: payment.adjustmentLinkId })
    .from(payment)
    .where(and(belongsToAccount(work, payment), isNull(payment.deletedAt)));
  return new Set(payments.map(({ id }) => id));
}

/**
 * The sync id for the order that an expense is turned into. It is made from the expense, so two devices that do this
 * separately make only one order. After that order was deleted, the next one gets a new id.
 */
export async function convertedOrderSyncId(
  work: Work,
  register: StoredRegister,
  { time, deletedOrders }: CashFundAdjustment,
): Promise<string> {
  return [await ensureSyncId(work, t, register), time, ...(deletedOrders ? [deletedOrders] : [])].join(':');
}

/**
 * Makes the expense of an order that is about to be deleted a normal expense again. It becomes unconfirmed if its
 * category or invoice number is missing.
 */
export async function releaseExpense(work: Work, order: StoredPurchaseOrder): Promise<void> {
  const isNamedIn = ENTRY_LISTS.map((list) => sql`instr(${t[list]}, ${order.poNumber}) > 0`);
  const registers = await work.db
    .select()
    .from(t)
    .where(and(belongsToAccount(work, t), or(...isNamedIn, sql`instr(${order.syncId}, ${t.syncId}) = 1`)));
  const entries = registers.flatMap((register) =>
    ENTRY_LISTS.flatMap((list) => (register[list] ?? []).map((entry) => ({ register, list, entry }))),
  );
  for (const { register, list, entry } of entries) {
    if ((await purchaseOf(work, register, entry))?.id !== order.id) continue;
    const { convertedToPoId, convertedToPoNumber, deletedOrders = 0, ...expense } = entry;
    const confirmed = !!expense.category && !!expense.salesInvoiceNumber;
    await replaceEntry(work, register, list, { ...expense, confirmed, deletedOrders: deletedOrders + 1 });
    return;
  }
}

/** The purchase order that an expense has become. */
export async function purchaseOf(work: Work, register: StoredRegister, expense: CashFundAdjustment) {
  const { convertedToPoId, convertedToPoNumber } = expense;
  if (!convertedToPoId || !convertedToPoNumber) return undefined;
  const isLinked = and(isAccountRow(work, po, convertedToPoId), eq(po.poNumber, convertedToPoNumber));
  const isNamed = and(belongsToAccount(work, po), eq(po.syncId, await convertedOrderSyncId(work, register, expense)));
  return work.db.select().from(po).where(or(isLinked, isNamed)).get();
}

/**
 * Deletes the purchase order that an expense has become, because the expense is about to be deleted. Refuses if goods
 * of the order were received.
 */
export async function deletePurchaseOf(
  work: Work,
  register: StoredRegister,
  expense: CashFundAdjustment,
): Promise<void> {
  const order = await purchaseOf(work, register, expense);
  if (!order) return;
  if (isAnyReceived(order.status)) {
    refuse(
      409,
      "This purchase's items were already received into inventory. Reverse or adjust the Purchase Order's stock first, then delete it.",
    );
  }
  await deleteRow(work, po, order.id);
}
