import { daysUntil, formatPrintedDateTime } from '../../../domain/dates.ts';
import {
  type BirInvoiceInfo,
  type InvoiceStamp,
  invoiceInfo,
  missingForInvoice,
} from '../../../domain/sales/invoices.ts';
import type { Order } from '../../../domain/sales/orders.ts';
import { reprintReceipt } from '../../../domain/sales/reprint.ts';
import type { PosSettings } from '../../../domain/store/settings.ts';
import { printRefundReceipt, type RefundReceiptData } from '../../print/refundReceipt.ts';
import { printInvoice } from '../../print/salesInvoice.ts';
import { printSalesReceipt } from '../../print/salesReceipt.ts';
import { fetchDeviceTaxRegistration } from '../../store/api.ts';
import { refusalMessage, toast } from '../../ui/index.ts';
import { issueInvoiceNumber, recordReprint } from '../api.ts';

/** Prints a sale's invoice or receipt again, and records that in the audit log. */
export async function reprintOrder(sold: Order, settings?: PosSettings): Promise<void> {
  const order = { ...sold, ...(settings && (await issueMissingNumber(sold, settings))) };
  const receipt = reprintReceipt(order, settings);
  const info = settings && (await stampedInvoice(order, settings));
  if (info && order.birReceiptTemplate) printInvoice[order.birReceiptTemplate](receipt, info);
  else printSalesReceipt(receipt, () => toast('Please allow pop-ups to print'));
  await recordReprint(order.id).catch(() => {});
}

/**
 * Issues an invoice number for a sale that has none, for example because the customer took no receipt. Undefined if the
 * sale gets no number, for example because it was made on another day.
 */
async function issueMissingNumber(order: Order, settings: PosSettings): Promise<InvoiceStamp | undefined> {
  const { receiptTemplate } = settings;
  const isRefundedOrVoided = order.voidedAt || order.refundStatus !== 'none';
  if (order.siNumber || isRefundedOrVoided || receiptTemplate === 'orvek') return undefined;
  const registration = await fetchDeviceTaxRegistration().catch(() => undefined);
  if (!registration?.active || missingForInvoice({ settings, registration }).length > 0) return undefined;
  try {
    if (daysUntil(order.createdAt) === 0) return await issueInvoiceNumber(order.id, receiptTemplate);
    toast('An invoice can only be issued on the day of the sale. Printing a plain receipt.');
  } catch (error) {
    toast(`${refusalMessage(error)} Printing a plain receipt.`);
  }
  return undefined;
}

/**
 * The details on a sale's invoice. The registration numbers stored with the sale are used before those of this device.
 */
async function stampedInvoice(order: Order, settings: PosSettings): Promise<BirInvoiceInfo | undefined> {
  const { siNumber, birMin, birPtuNumber, birSerial } = order;
  if (!siNumber) return undefined;
  const own = await fetchDeviceTaxRegistration().catch(() => undefined);
  const registration = {
    birMin: birMin ?? own?.birMin,
    birPtuNumber: birPtuNumber ?? own?.birPtuNumber,
    birSerial: birSerial ?? own?.birSerial,
    birValidUntil: own?.birValidUntil,
  };
  const head = { settings, registration };
  return missingForInvoice(head).length === 0 ? invoiceInfo(head, siNumber) : undefined;
}

/** Prints the receipt of a refund. `refunded` has the returned quantities by line id. */
export function printOrderRefundReceipt(
  { refNumber, items, refundedAt }: Order,
  refunded: ReadonlyMap<number, number>,
  refundTotal: number,
  settings?: PosSettings,
  details?: Pick<RefundReceiptData, 'reprintStamp' | 'takenOffDebt'>,
): void {
  const lines = items.flatMap(({ id, productName: name, unitPrice }) => {
    const qty = refunded.get(id) ?? 0;
    return qty > 0 ? [{ qty, name, unitPrice, subtotal: unitPrice * qty }] : [];
  });
  printRefundReceipt({
    storeName: settings?.storeName || 'Orvek POS',
    storeTin: settings?.storeTin || undefined,
    dateStr: formatPrintedDateTime(refundedAt ?? new Date()),
    originalRefNumber: refNumber,
    items: lines,
    refundTotal,
    ...details,
  });
}

/** Prints everything that was refunded of a sale so far, on one receipt. */
export function reprintRefundReceipt(order: Order, settings?: PosSettings): void {
  const refunded = new Map(order.items.map(({ id, refundedQty }) => [id, refundedQty]));
  printOrderRefundReceipt(order, refunded, order.refundedTotal, settings, {
    reprintStamp: { reprintedAt: formatPrintedDateTime(new Date()) },
  });
}
