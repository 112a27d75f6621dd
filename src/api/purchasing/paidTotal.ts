import { type purchaseOrderPaymentsTable as p, purchaseOrdersTable as t } from '../../database/schema/index.ts';
import { withoutNoise } from '../../domain/numbers.ts';
import { nextPaymentStatus, type PaymentSource, paymentCounts } from '../../domain/purchasing/payments.ts';
import { updateRow } from '../frame/changes.ts';
import type { Work } from '../frame/work.ts';
import type { StoredPurchaseOrder } from './purchaseOrderRecords.ts';

export type StoredPayment = typeof p.$inferSelect;

/** What a payment adds to the paid total of its order. */
export const countedAmount = (payment: StoredPayment | undefined): number =>
  payment && paymentCounts(payment) ? Number(payment.amount) : 0;

/** Adds what was paid to an order, or takes back what was not. */
export async function countPaid(
  work: Work,
  order: StoredPurchaseOrder,
  change: number,
  method?: PaymentSource,
): Promise<void> {
  if (change === 0) return;
  const amountPaid = withoutNoise(Math.max(0, Number(order.amountPaid) + change));
  const paymentStatus = nextPaymentStatus(Number(order.totalCost), amountPaid);
  const paymentType = (paymentStatus === 'paid' && method) || (order.paymentType ?? method ?? null);
  await updateRow(work, t, order.id, { amountPaid: String(amountPaid), paymentStatus, paymentType });
}

/**
 * The amount that a cashier has paid at the register was corrected by so much. As long as nobody has written down what was
 * bought, the purchase costs what was paid.
 */
export async function correctDraft(work: Work, order: StoredPurchaseOrder, change: number): Promise<void> {
  const amountPaid = String(withoutNoise(Number(order.amountPaid) + change));
  const totalCost = order.status === 'draft' ? amountPaid : order.totalCost;
  const paymentStatus = nextPaymentStatus(Number(totalCost), Number(amountPaid));
  // Other devices know this payment from the order alone.
  const travel = { payload: (order: StoredPurchaseOrder) => ({ ...order, isPaidByItself: true }) };
  await updateRow(work, t, order.id, { totalCost, amountPaid, paymentStatus }, travel);
}
