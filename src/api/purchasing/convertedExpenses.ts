/*
 * Turns an expense already taken from a register into a paid purchase order. The request names the
 * register and the time of the expense and supplies the goods. After the checks, the order is
 * inserted and the expense is rewritten to point to it, which blocks a second conversion.
 */
import { cashFundsTable, purchaseOrdersTable as t } from '../../database/schema/index.ts';
import { formatLocalDate } from '../../domain/dates.ts';
import type { PurchaseOrder } from '../../domain/purchasing/purchaseOrders.ts';
import { findBySyncId, findRow } from '../frame/changes.ts';
import { isNumeric, optionalText } from '../frame/fields.ts';
import { requireRight } from '../frame/guards.ts';
import { claimOnce } from '../frame/once.ts';
import { refuse } from '../frame/response.ts';
import { Router } from '../frame/router.ts';
import { replaceEntry } from '../register/entryChanges.ts';
import { convertedOrderSyncId, refusePurchasePayment } from '../register/purchaseExpenses.ts';
import { readGoods, requiredSupplier } from './purchaseOrderForm.ts';
import { insertOrder, purchaseOrderRecord } from './purchaseOrderRecords.ts';

/** Routes that turn a register's expense for goods into a purchase order, which is paid already. */
export const convertedExpenses = Router();

convertedExpenses.post('/convert-from-expense', requireRight('manageBuying'), async (req, res) => {
  const { body } = req;
  const time = optionalText(body.expenseTime);
  if (!isNumeric(body.fundId) || !time) refuse(400, 'fundId and expenseTime are required.');
  const supplier = requiredSupplier(body.supplier);
  const goods = readGoods(body);
  if (goods.items.length === 0) refuse(400, 'Add at least one item to the purchase order.');

  const register = (await findRow(req, cashFundsTable, Number(body.fundId))) ?? refuse(404, 'Source fund not found');
  // Entries have no id in the request, so the type and the exact time identify the expense. A
  // register without adjustments gives the same 404.
  const expense =
    register.adjustments?.find((entry) => entry.type === 'expense' && entry.time === time) ??
    refuse(404, 'Source expense not found');
  // Derived from the register and the expense, so a retry arrives at the same id and can find the
  // order made before.
  const syncId = await convertedOrderSyncId(req, register, expense);
  const requestId = optionalText(body.requestId);
  // Finds an order only if the request id was claimed before and the order exists. This must come
  // before the check of `convertedToPoId`: the first attempt set that field, so a retry would get
  // a 409 instead of its order.
  const made = requestId && !(await claimOnce(req, requestId)) && (await findBySyncId(req, t, syncId));
  if (made) return res.status(201).json<PurchaseOrder>(await purchaseOrderRecord(req, made.id));
  if (expense.convertedToPoId) refuse(409, 'This expense was already converted to a purchase order.');
  await refusePurchasePayment(req, expense);

  const invoice = optionalText(expense.salesInvoiceNumber);
  // The amount paid is the cost of the goods entered, not the amount of the expense. A typed
  // reference comes first; otherwise invoice 123 gives "SI#123", and an invoice number of "0"
  // counts as none.
  const order = await insertOrder(req, {
    syncId,
    branchId: register.branchId,
    supplier,
    ...goods,
    paymentStatus: 'paid',
    paymentType: optionalText(body.paymentType) ?? 'cash',
    paymentReference: optionalText(body.paymentReference) ?? (invoice && invoice !== '0' ? `SI#${invoice}` : null),
    amountPaid: goods.totalCost,
    notes: optionalText(body.notes) ?? `Converted from cash expense (${formatLocalDate(time)})`,
  });
  // Done after the insert because it needs the id and number of the order. The other fields of the
  // expense are kept.
  await replaceEntry(req, register, 'adjustments', {
    ...expense,
    convertedToPoId: order.id,
    convertedToPoNumber: order.poNumber,
    confirmed: true,
  });
  res.status(201).json<PurchaseOrder>(await purchaseOrderRecord(req, order.id));
});
