/*
 * Maps the codes of orders and payments to the words and colours on screen. The two status tables
 * are keyed by the types of `PurchaseOrder`, so a status added there needs an entry here to
 * compile.
 */
import type { PurchaseOrder } from '../../domain/purchasing/purchaseOrders.ts';
import type { Tone } from '../ui/index.ts';

/** How an order stands, in words and in the colour of its badge. */
export const orderStatuses: Record<PurchaseOrder['status'], [label: string, tone: Tone]> = {
  draft: ['Draft', 'Amber'],
  pending: ['Pending', 'Amber'],
  ordered: ['Ordered', 'Info'],
  partially_received: ['Partially Received', 'Violet'],
  received: ['Received', 'Good'],
  cancelled: ['Cancelled', 'Danger'],
  expense: ['Expense', 'Info'],
};

export const paymentStatuses: Record<PurchaseOrder['paymentStatus'], string> = {
  not_paid: 'Not Paid',
  paid: 'Paid',
  partial: 'Partial',
  on_credit: 'On Credit',
};

/**
 * Keyed by plain strings, so the compiler doesn't notice a missing method.
 */
const paymentMethods: Record<string, string> = {
  cash: 'Cash',
  cheque: 'Cheque',
  online_transfer: 'Online Transfer',
  ewallet: 'E-Wallet',
  mixed: 'Mixed',
};

/**
 * An unlisted method is shown as its own code: "cheque" gives "Cheque", but "voucher" stays
 * "voucher".
 */
export const paymentMethodLabel = (method: string): string => paymentMethods[method] ?? method;

/** Less has come than was ordered, or more. */
export const differenceTone = (received: number, ordered: number): string | false =>
  (received < ordered && 'text-danger') || (received > ordered && 'text-good');
