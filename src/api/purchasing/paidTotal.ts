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
