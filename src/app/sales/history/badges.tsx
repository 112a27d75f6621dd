/*
 * Small badges that show whether an order was refunded or voided and how it was paid.
 */
import type { OrderSummary } from '../../../domain/sales/orders.ts';
import { type PaidOrder, paymentMethodLabel, paymentMethodTone } from '../../../domain/sales/payments.ts';
import { Badge } from '../../ui/index.ts';

/**
 * Any status other than full or partial gives `false`, which React renders as nothing.
 */
export function RefundStatusBadge({ refundStatus }: Pick<OrderSummary, 'refundStatus'>) {
  if (refundStatus === 'full') return <Badge tone="Danger">Refunded</Badge>;
  return refundStatus === 'partial' && <Badge tone="Amber">Part. Refund</Badge>;
}

/**
 * An order without `voidedAt` gets no badge.
 */
export function VoidedBadge({ voidedAt }: Pick<OrderSummary, 'voidedAt'>) {
  return voidedAt && <Badge tone="Danger">Voided</Badge>;
}

export function PaymentBadge({ order }: { order: PaidOrder }) {
  return <Badge tone={paymentMethodTone(order.paymentMethod)}>{paymentMethodLabel(order)}</Badge>;
}
