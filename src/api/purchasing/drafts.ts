/*
 * Takes a purchase that is paid from the register before its items are known. One request writes
 * two linked records: an order with the status `draft`, whose cost equals what was paid, and then
 * a register entry that books the same amount as an expense. The order comes first because the
 * entry carries its id and number. A request that repeats a known sync id gets the existing order
 * back.
 */
import { purchaseOrdersTable as t } from '../../database/schema/index.ts';
import type { DraftPaymentType, PurchaseOrder } from '../../domain/purchasing/purchaseOrders.ts';
import { findBySyncId } from '../frame/changes.ts';
import { knownChoice, optionalText } from '../frame/fields.ts';
import { requireOwnFund } from '../frame/guards.ts';
import { refuse } from '../frame/response.ts';
import { Router } from '../frame/router.ts';
import { addEntry, newEntry } from '../register/entryChanges.ts';
import { readRegister } from '../register/registerRecords.ts';
import { positiveAmount, requiredSupplier } from './purchaseOrderForm.ts';
import { insertOrder, purchaseOrderRecord } from './purchaseOrderRecords.ts';

/** Routes for purchases that a cashier pays from the register before anybody has written down what was bought. */
export const purchaseDrafts = Router();

const paymentTypes: readonly DraftPaymentType[] = ['cash', 'cheque', 'online_transfer'];

purchaseDrafts.post('/draft', requireOwnFund(), async (req, res) => {
  const { body } = req;
  // A client that sends the same purchase again must not take the money from the register twice,
  // so this check comes before anything is written.
  const sent = await findBySyncId(req, t, body.syncId);
  if (sent) return res.json<PurchaseOrder>(await purchaseOrderRecord(req, sent.id));

  const amount = positiveAmount(body.amount, 'Purchase amount');
  const supplier = requiredSupplier(body.supplier);
  const note = optionalText(body.note);
  const paymentType = knownChoice(paymentTypes)(body.paymentType) ?? 'cash';
  // A transfer goes to the e-wallet list of the register and needs a reference number. Cash and
  // cheques go to the other list, and a reference sent with them is not kept.
  const isTransfer = paymentType === 'online_transfer';
  const referenceNumber = optionalText(body.referenceNumber) ?? undefined;
  if (isTransfer && !referenceNumber) refuse(400, 'Reference number is required for an online transfer.');

  const register = await readRegister(req, req.openFund!.id);
  const order = await insertOrder(req, {
    syncId: optionalText(body.syncId) ?? undefined,
    branchId: register.branchId,
    supplier,
    supplierContact: optionalText(body.supplierContact),
    status: 'draft',
    paymentStatus: 'paid',
    paymentType,
    totalCost: String(amount),
    amountPaid: String(amount),
    notes: note ?? 'Draft PO — line items to be added.',
  });
  // Money that leaves the register is negative: a purchase of 250 gives an order with 250 as cost
  // and as paid amount, and an entry of -250.
  const entry = newEntry(register, {
    type: 'expense',
    amount: -amount,
    category: 'Inventory',
    reason: `PO #${order.poNumber} · ${supplier} (draft)`,
    salesInvoiceNumber: order.poNumber,
    recipient: supplier,
    note: note ?? undefined,
    confirmed: true,
    convertedToPoId: order.id,
    convertedToPoNumber: order.poNumber,
    poPaymentLink: true,
    ...(isTransfer && { referenceNumber, ewalletAccountSyncId: optionalText(body.ewalletAccountSyncId) ?? undefined }),
  });
  await addEntry(req, register, isTransfer ? 'ewalletAdjustments' : 'adjustments', entry);
  res.status(201).json<PurchaseOrder>(await purchaseOrderRecord(req, order.id));
});
