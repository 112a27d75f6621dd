/*
 * Turns the stored codes of orders and payments into readable English. Each label function looks
 * its code up in a table and falls back to the code itself. The two text builders add amounts and
 * quantities to such words.
 */
import { formatMoney } from '../money.ts';
import { withoutRoundingNoise } from '../numbers.ts';
import type { PaymentSplit, PurchaseOrder, PurchaseOrderItem } from './purchaseOrders.ts';

/** The labels of order states, on screens and papers. An unknown state, from imported data, is shown unchanged. */
const orderStatuses: Record<PurchaseOrder['status'], string> = {
  draft: 'Draft',
  pending: 'Pending',
  ordered: 'Ordered',
  partially_received: 'Partially Received',
  received: 'Received',
  cancelled: 'Cancelled',
  expense: 'Expense',
};

const paymentStatuses: Record<PurchaseOrder['paymentStatus'], string> = {
  not_paid: 'Not Paid',
  paid: 'Paid',
  partial: 'Partial',
  on_credit: 'On Credit',
};

/**
 * The keys are plain strings, so the compiler doesn't report a missing method, unlike in the two
 * tables above. A method without an entry here is shown as its stored code.
 */
const paymentMethods: Record<string, string> = {
  cash: 'Cash',
  cheque: 'Cheque',
  online_transfer: 'Online Transfer',
  ewallet: 'E-Wallet',
  mixed: 'Mixed',
  fund: 'Store Fund',
};

export const orderStatusLabel = (status: PurchaseOrder['status']): string => orderStatuses[status] ?? status;
export const paymentStatusLabel = (status: PurchaseOrder['paymentStatus']): string => paymentStatuses[status] ?? status;
export const paymentMethodLabel = (method: string): string => paymentMethods[method] ?? method;

/** "Cheque — ₱10,000.00 (0012345)" */
export const splitText = ({ type, amount, reference }: PaymentSplit): string =>
  `${paymentMethodLabel(type)} — ${formatMoney(amount)}${reference ? ` (${reference})` : ''}`;

/** The text after a number of wholesale units: "cases (=48 units)". */
export function wholesaleText(
  { wholesaleUnit, packsPerUnit }: Pick<PurchaseOrderItem, 'wholesaleUnit' | 'packsPerUnit'>,
  quantity: number,
): string {
  // A line without a pack size counts one piece per unit.
  const pieces = withoutRoundingNoise(quantity * (packsPerUnit || 1));
  // Only a quantity of exactly 1 stays singular, so 0 and 0.5 get the "s", too.
  return `${wholesaleUnit || 'box'}${quantity === 1 ? '' : 's'} (=${pieces} units)`;
}
