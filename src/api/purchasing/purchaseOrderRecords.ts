import { and, asc, eq, isNull, like, max, type SQL, sql } from 'drizzle-orm';
import { jsonObject } from '../../database/json.ts';
import { purchaseOrderPaymentsTable as p, purchaseOrdersTable as t } from '../../database/schema/index.ts';
import { todayLocalDate } from '../../domain/dates.ts';
import { pesos } from '../../domain/money.ts';
import { orderStatusLabel } from '../../domain/purchasing/labels.ts';
import { LISTED_FIELDS, type PurchaseOrder } from '../../domain/purchasing/purchaseOrders.ts';
import { owedForGoods } from '../../domain/purchasing/receivedGoods.ts';
import { belongsToAccount, findRow, insertRow, type NewRow, type RowId } from '../frame/changes.ts';
import type { Body, RouteRequest } from '../frame/request.ts';
import { JsonText, refuse } from '../frame/response.ts';
import { realCast } from '../frame/sql.ts';
import type { Work } from '../frame/work.ts';

export type StoredPurchaseOrder = typeof t.$inferSelect;

const list = (column: SQL | typeof t.paymentSplits) => sql`json(coalesce(${column}, '[]'))`;

const fields = {
  id: t.id,
  poNumber: t.poNumber,
  branchId: t.branchId,
  supplier: t.supplier,
  supplierContact: t.supplierContact,
  status: t.status,
  orderDate: t.orderDate,
  expectedDeliveryDate: t.expectedDeliveryDate,
  paymentStatus: t.paymentStatus,
  paymentType: t.paymentType,
  paymentReference: t.paymentReference,
  paymentSplits: list(t.paymentSplits),
  items: t.items,
  totalCost: realCast(t.totalCost),
  discountAmount: realCast(t.discountAmount),
  discountType: sql`CASE ${t.discountType} WHEN 'percent' THEN 'percent' ELSE 'amount' END`,
  discountPropagateToCost: t.discountPropagateToCost,
  extraCharges: t.extraCharges,
  extraChargesPropagateToCost: t.extraChargesPropagateToCost,
  amountPaid: realCast(t.amountPaid),
  expenseCategory: t.expenseCategory,
  notes: t.notes,
  createdBy: t.createdBy,
  createdByName: t.createdByName,
  receivedBy: t.receivedBy,
  receivedByName: t.receivedByName,
  receivedItems: t.receivedItems,
  receivedAt: t.receivedAt,
  pendingReceiveItems: t.pendingReceiveItems,
  pendingReceiveByUserId: t.pendingReceiveByUserId,
  pendingReceiveByName: t.pendingReceiveByName,
  pendingReceiveAt: t.pendingReceiveAt,
  pendingReceiveNotes: t.pendingReceiveNotes,
  createdAt: t.createdAt,
} satisfies Record<Exclude<keyof PurchaseOrder, 'lastPaidByName' | 'amountToApprove'>, unknown>;

const listedFields = {
  ...Object.fromEntries(LISTED_FIELDS.map((name) => [name, fields[name]])),
  itemCount: sql`json_array_length(${t.items})`,
  paymentSplits: fields.paymentSplits,
};

/** SQL condition: a manager still has to approve or reject the payment. */
export const awaitsApproval = and(eq(p.status, 'pending'), isNull(p.deletedAt));

/** SQL: the sum of an order's payments that wait for approval. */
const amountToApprove = (work: Work) =>
  sql<number>`(${work.db
    .select({ amount: sql`total(${realCast(p.amount)})` })
    .from(p)
    .where(and(eq(p.poId, t.id), awaitsApproval))})`;

/**
 * The orders, the oldest first. Each has the amount that waits for approval, and who made the latest payment that was
 * approved or rejected, even if it was voided since.
 */
export async function listOrders(work: Work, condition: SQL | undefined, isBrief: boolean): Promise<JsonText> {
  const payers = work.db
    .select({ poId: p.poId, paidByName: p.paidByName, at: max(p.paidAt).as('at') })
    .from(p)
    .where(and(belongsToAccount(work, p), sql`${p.status} IS NOT 'pending'`))
    .groupBy(p.poId)
    .as('payers');
  const paid = { lastPaidByName: payers.paidByName, amountToApprove: amountToApprove(work) };
  const rows = await work.db
    .select({ record: jsonObject({ ...(isBrief ? listedFields : fields), ...paid }) })
    .from(t)
    .leftJoin(payers, eq(payers.poId, t.id))
    .where(and(belongsToAccount(work, t), condition))
    .orderBy(asc(t.createdAt), asc(t.id));
  return new JsonText(`[${rows.map(({ record }) => record).join(',')}]`);
}

/** What an order costs, and what of it is paid or waits for approval. */
export async function readCostAndPayments(work: Work, { id }: StoredPurchaseOrder) {
  const owed = await work.db
    .select({
      totalCost: realCast(t.totalCost),
      amountPaid: realCast(t.amountPaid),
      amountToApprove: amountToApprove(work),
    })
    .from(t)
    .where(eq(t.id, id))
    .get();
  return owed!;
}

/** Reads an order as the API sends it. */
export async function purchaseOrderRecord(work: Work, id: number): Promise<JsonText> {
  const row = await work.db
    .select({ record: jsonObject(fields) })
    .from(t)
    .where(eq(t.id, id))
    .get();
  return new JsonText(row!.record);
}

/** A stored order with its discount as a number, as the functions that calculate totals need it. */
export function withParsedDiscount(order: StoredPurchaseOrder) {
  return {
    ...order,
    discountAmount: Number(order.discountAmount),
    discountType: order.discountType === 'percent' ? ('percent' as const) : ('amount' as const),
  };
}

/** Finds the order that the path names, and refuses the request if there is none. */
export async function readOrder(req: RouteRequest, refusal = 'Not found'): Promise<StoredPurchaseOrder> {
  return (await findRow(req, t, req.params.id as RowId)) ?? refuse(404, refusal);
}

/**
 * Refuses an action on an order that has changed since the person saw it, for instance while a dialog was open. The
 * request says what the screen showed.
 */
export function refuseChanged(order: StoredPurchaseOrder, { shownStatus, shownPaid, shownOwed }: Body): void {
  const { status, amountPaid } = order;
  const isOtherwise = (shown: unknown, amount: number) => shown !== undefined && Number(shown) !== amount;
  const [paid, owed] = [Number(amountPaid), owedForGoods(withParsedDiscount(order))];
  const change =
    (shownStatus !== undefined && shownStatus !== status && orderStatusLabel(status)) ||
    (isOtherwise(shownPaid, paid) && `${pesos(paid)} paid`) ||
    (isOtherwise(shownOwed, owed) && `${pesos(owed)} owed for its goods`);
  if (change) refuse(409, `This order has changed: ${change}.`);
}

/** Stores a new order of the person who asks, under the next number of the day. */
export async function insertOrder(
  work: Work,
  values: Omit<NewRow<typeof t>, 'poNumber' | 'createdBy' | 'createdByName'>,
): Promise<StoredPurchaseOrder> {
  const { userId: createdBy, userName: createdByName } = work.session;
  return insertRow(work, t, { ...values, poNumber: await generatePoNumber(work), createdBy, createdByName });
}

/** Makes the next order number of the day, such as "PO-261223-0001". */
async function generatePoNumber(work: Work): Promise<string> {
  const prefix = `PO-${todayLocalDate().slice(2).replaceAll('-', '')}-`;
  const given = await work.db
    .select({ poNumber: t.poNumber })
    .from(t)
    .where(and(belongsToAccount(work, t), like(t.poNumber, `${prefix}%`)));
  const counters = given.map(({ poNumber }) => Number.parseInt(poNumber.slice(poNumber.lastIndexOf('-') + 1), 10) || 0);
  return prefix + String(Math.max(0, ...counters) + 1).padStart(4, '0');
}
