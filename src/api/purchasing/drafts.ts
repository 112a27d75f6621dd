import { and, eq } from 'drizzle-orm';
import { purchaseOrdersTable as t } from '../../database/schema/index.ts';
import type { DraftPaymentType, PurchaseOrder } from '../../domain/purchasing/purchaseOrders.ts';
import { insertRow, ofAccount } from '../frame/changes.ts';
import { isNumeric, known, optionalText } from '../frame/fields.ts';
import { requireOwnFund } from '../frame/guards.ts';
import { assertSaneMoney } from '../frame/moneyGuard.ts';
import { refuse } from '../frame/response.ts';
import { Router } from '../frame/router.ts';
import { addEntry, newEntry } from '../register/entries.ts';
import { readFund } from '../register/fundRecords.ts';
import { generatePoNumber, purchaseOrderRecord } from './purchaseOrderRecords.ts';

/** Purchases that a cashier pays from the register before anybody has written down what was bought. */
export const purchaseDrafts = Router();

const paymentTypes: readonly DraftPaymentType[] = ['cash', 'cheque', 'online_transfer'];

purchaseDrafts.post('/draft', requireOwnFund(), async (req, res) => {
  const { body, session } = req;
  const syncId = optionalText(body.syncId) ?? undefined;
  const stored =
    syncId &&
    (await req.db
      .select()
      .from(t)
      .where(and(ofAccount(req, t), eq(t.syncId, syncId)))
      .get());
  if (stored) return res.json<PurchaseOrder>(purchaseOrderRecord(stored));

  const amount =
    isNumeric(body.amount) && Number(body.amount) > 0
      ? Number(body.amount)
      : refuse(400, 'A positive amount is required.');
  assertSaneMoney(amount, 'Purchase amount');
  const supplier = optionalText(body.supplier) ?? refuse(400, 'Supplier is required.');
  const note = optionalText(body.note);
  const paymentType = known(paymentTypes)(body.paymentType) ?? 'cash';
  const isTransfer = paymentType === 'online_transfer';
  const referenceNumber = optionalText(body.referenceNumber) ?? undefined;
  if (isTransfer && !referenceNumber) refuse(400, 'Reference number is required for an online transfer.');

  const order = await insertRow(req, t, {
    syncId,
    poNumber: await generatePoNumber(req),
    supplier,
    supplierContact: optionalText(body.supplierContact),
    status: 'draft',
    paymentStatus: 'paid',
    paymentType,
    totalCost: String(amount),
    amountPaid: String(amount),
    notes: note ?? 'Draft PO — line items to be added.',
    createdBy: session.userId,
    createdByName: session.userName,
  });
  const fund = await readFund(req, req.openFund!.id);
  const entry = newEntry(fund, {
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
  await addEntry(req, fund, isTransfer ? 'ewalletAdjustments' : 'adjustments', entry);
  res.status(201).json<PurchaseOrder>(purchaseOrderRecord(order));
});
