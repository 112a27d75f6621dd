/*
 * Records bills without goods as purchase orders that have an expense category, and edits them.
 * Both routes put the amount and the category through the same checks, so an edit cannot skip what
 * was required at the start. Creating goes through an exported function that needs just a unit of
 * work and no request. Editing also recomputes the payment status, because payments may already
 * have been made against the old amount.
 */
import { purchaseOrdersTable as t } from '../../database/schema/index.ts';
import { may } from '../../domain/people.ts';
import { nextPaymentStatus } from '../../domain/purchasing/payments.ts';
import type { PurchaseOrder } from '../../domain/purchasing/purchaseOrders.ts';
import { resolveDefaultBranchId } from '../catalog/branchStock.ts';
import { findBySyncId, updateRow } from '../frame/changes.ts';
import { optionalText } from '../frame/fields.ts';
import { requireAuthenticated, requireRight } from '../frame/guards.ts';
import type { Body } from '../frame/request.ts';
import { refuse } from '../frame/response.ts';
import { Router } from '../frame/router.ts';
import type { Work } from '../frame/work.ts';
import { positiveAmount } from './purchaseOrderForm.ts';
import { insertOrder, purchaseOrderRecord, readOrder, type StoredPurchaseOrder } from './purchaseOrderRecords.ts';

/** Routes for bills that bring no goods, such as the rent. They are paid in portions like orders. */
export const payableExpenses = Router();

payableExpenses.post('/expense-payable', requireRight('manageBuying'), async (req, res) => {
  const { body } = req;
  const sent = await findBySyncId(req, t, body.syncId);
  if (sent) return res.status(201).json<PurchaseOrder>(await purchaseOrderRecord(req, sent.id));
  const expense = await createPayableExpensePo(req, {
    syncId: optionalText(body.syncId) ?? undefined,
    ...readBill(body),
    branchId: await resolveDefaultBranchId(req),
    payee: optionalText(body.payee) ?? optionalText(body.supplier),
    supplierContact: optionalText(body.supplierContact),
    notes: optionalText(body.note),
  });
  res.status(201).json<PurchaseOrder>(await purchaseOrderRecord(req, expense.id));
});

function readBill(body: Body): { amount: number; category: string } {
  const amount = positiveAmount(body.amount, 'Expense amount');
  return { amount, category: optionalText(body.category) ?? refuse(400, 'An expense category is required.') };
}

export interface PayableExpense
  extends Partial<Pick<StoredPurchaseOrder, 'syncId' | 'branchId' | 'supplierContact' | 'notes'>> {
  amount: number;
  category: string;
  /**
   * Null when nobody is named. The category then stands in for the supplier, so a bill for `Rent`
   * without a payee is stored with the supplier `Rent`.
   */
  payee: string | null;
}

export function createPayableExpensePo(
  work: Work,
  { amount, category, payee, ...rest }: PayableExpense,
): Promise<StoredPurchaseOrder> {
  // The category is kept apart from the supplier even when both have the same text, since the edit
  // route tells a bill from an order of goods by it.
  return insertOrder(work, {
    ...rest,
    supplier: payee ?? category,
    expenseCategory: category,
    status: 'expense',
    totalCost: String(amount),
  });
}

payableExpenses.put('/:id/expense-payable', requireAuthenticated(), async (req, res) => {
  const { body } = req;
  const order = await readOrder(req);
  if (!order.expenseCategory) refuse(409, 'Not a payable expense — use the normal PO editor.');
  // Until something is paid, this route asks for no special right. After that, a new amount would
  // change what the recorded payments add up to, so the right to run the store is needed.
  if (Number(order.amountPaid) > 0 && !may(req.session.userRole, 'runTheStore')) {
    refuse(409, 'This expense already has recorded payments — only an admin can edit it (or void the payments first).');
  }
  const { amount, category } = readBill(body);
  // The status depends on the new amount as well as on what was paid: with 500 paid, raising a
  // bill from 500 to 800 must not leave it marked as paid. Without a payee the stored supplier
  // stays, and without a note in the request the stored notes stay.
  await updateRow(req, t, order.id, {
    supplier: optionalText(body.payee) ?? order.supplier,
    expenseCategory: category,
    totalCost: String(amount),
    notes: typeof body.note === 'string' ? optionalText(body.note) : order.notes,
    paymentStatus: nextPaymentStatus(amount, Number(order.amountPaid)),
  });
  res.json<PurchaseOrder>(await purchaseOrderRecord(req, order.id));
});
