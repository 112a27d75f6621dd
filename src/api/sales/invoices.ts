import { isIdOf } from '../../database/rowIds.ts';
import { ordersTable as t } from '../../database/schema/index.ts';
import type { InvoiceStamp } from '../../domain/sales/invoices.ts';
import { findRow, updateRow } from '../frame/changes.ts';
import { knownChoice } from '../frame/fields.ts';
import { refuse } from '../frame/response.ts';
import { Router } from '../frame/router.ts';
import { takeInvoiceNumber } from '../store/invoiceNumbers.ts';

/** Routes for invoice numbers, which the tax office requires on the receipt of a sale. */
export const invoices = Router();

/**
 * Gives a sale the next invoice number of the calling till. A sale has only one number, so a retry returns the same.
 */
invoices.post('/:id/invoice', async (req, res) => {
  const order = (await findRow(req, t, req.params.id)) ?? refuse(404, 'Not found');
  if (order.siNumber) {
    const { siNumber, birReceiptTemplate, birMin, birPtuNumber, birSerial } = order;
    return res.json<InvoiceStamp>({ siNumber, birReceiptTemplate, birMin, birPtuNumber, birSerial });
  }
  // Without a connection, a phone and the store server could give the same sale two numbers.
  if (!isIdOf(req.host.deviceNumber, order.id)) {
    refuse(409, 'Only the device that made this sale can issue its invoice.');
  }
  if (order.voidedAt || (order.refundStatus || 'none') !== 'none')
    refuse(409, "A refunded or voided sale can't get an invoice.");
  const birReceiptTemplate = knownChoice(['bir_vat', 'bir_nonvat'])(req.body.receiptTemplate);
  if (!birReceiptTemplate) refuse(400, "receiptTemplate ('bir_vat' | 'bir_nonvat') is required");
  const { counter: siNumber, min: birMin, ptuNumber: birPtuNumber, serial: birSerial } = await takeInvoiceNumber(req);
  const stamp = { siNumber, birReceiptTemplate, birMin, birPtuNumber, birSerial };
  await updateRow(req, t, order.id, stamp, { payload: (row) => ({ order: row }) });
  return res.json<InvoiceStamp>(stamp);
});

/** Stores an invoice number that the till has drawn before. */
invoices.post('/:id/bir-receipt', async (req, res) => {
  const { siNumber, receiptTemplate, min, ptuNumber, serial } = req.body;
  const birReceiptTemplate = knownChoice(['bir_vat', 'bir_nonvat'])(receiptTemplate);
  if (typeof siNumber !== 'number' || !Number.isFinite(siNumber) || !birReceiptTemplate) {
    return res
      .status(400)
      .json({ error: "siNumber (number) and receiptTemplate ('bir_vat' | 'bir_nonvat') are required" });
  }
  const stamp = {
    siNumber,
    birReceiptTemplate,
    birMin: text(min),
    birPtuNumber: text(ptuNumber),
    birSerial: text(serial),
  };
  const order = await updateRow(req, t, req.params.id, stamp, { payload: (row) => ({ order: row }) });
  if (!order) refuse(404, 'Not found');
  res.json<unknown>({ ok: true, siNumber, receiptTemplate });
});

const text = (value: unknown): string | null => (typeof value === 'string' ? value : null);
