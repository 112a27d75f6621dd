import { type purchaseOrderPaymentsTable as p, purchaseOrdersTable as t } from '../../database/schema/index.ts';
import { withoutRoundingNoise } from '../../domain/numbers.ts';
import { nextPaymentStatus, type PaymentSource, paymentCounts } from '../../domain/purchasing/payments.ts';
import { updateRow } from '../frame/changes.ts';
import type { Work } from '../frame/work.ts';
import type { StoredPurchaseOrder } from './purchaseOrderRecords.ts';

export type StoredPayment = typeof p.$inferSelect;

/** What a payment adds to the paid amount of its order: nothing unless it is approved and not voided. */
export const approvedAmount = (payment: StoredPayment | undefined): number =>
  payment && paymentCounts(payment) ? Number(payment.amount) : 0;

/** Adds a payment to the paid amount of an order. A negative amount takes it off again. */
export async function addToPaid(
  work: Work,
  order: StoredPurchaseOrder,
  change: number,
  method?: PaymentSource,
): Promise<void> {
  if (change === 0) return;
  const amountPaid = withoutRoundingNoise(Math.max(0, Number(order.amountPaid) + change));
  const paymentStatus = nextPaymentStatus(Number(order.totalCost), amountPaid);
  const paymentType = (paymentStatus === 'paid' && method) || (order.paymentType ?? method ?? null);
  await updateRow(work, t, order.id, { amountPaid: String(amountPaid), paymentStatus, paymentType });
}

/**
 * Corrects the paid amount of a purchase after somebody has corrected the register entry that paid it. As long as the
 * purchase is a draft, its cost is what was paid.
 */
export async function correctPaidAmount(work: Work, order: StoredPurchaseOrder, change: number): Promise<void> {
  const amountPaid = String(withoutRoundingNoise(Number(order.amountPaid) + change));
  const totalCost = order.status === 'draft' ? amountPaid : order.totalCost;
  const paymentStatus = nextPaymentStatus(Number(totalCost), Number(amountPaid));
  // This payment has no record of its own, so the order itself has to bring the new amount to other devices.
  const syncOptions = { payload: (order: StoredPurchaseOrder) => ({ ...order, isPaidByItself: true }) };
  await updateRow(work, t, order.id, { totalCost, amountPaid, paymentStatus }, syncOptions);
}
