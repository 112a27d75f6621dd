import { toCentavos } from '../money.ts';
import { sum, withoutNoise } from '../numbers.ts';
import type { Order, OrderItem } from './orders.ts';

export interface RefundRequest {
  /** Made by the screen: sent again after a lost answer, the refund counts once. */
  requestId?: string;
  /** All that is left of every line. */
  full?: boolean;
  items?: { orderItemId: number; qty: number }[];
  refundMethod?: NonNullable<Order['refundMethod']>;
  supervisorUsername?: string;
  supervisorPassword?: string;
}

export interface RefundedOrder extends Order {
  /** What this refund took of each line: less than was asked for when somebody else was faster. Told once. */
  refunded?: { orderItemId: number; qty: number }[];
}

export interface VoidRequest {
  reason?: string;
  supervisorUsername?: string;
  supervisorPassword?: string;
}

type Line = Pick<OrderItem, 'id' | 'quantity' | 'unitPrice' | 'refundedQty'>;

/** What a line can still give back, in its own unit. */
export const remainingQty = ({ quantity, refundedQty }: Pick<Line, 'quantity' | 'refundedQty'>): number =>
  Math.max(0, withoutNoise(Number(quantity) - refundedQty));

/** The quantities that a refund takes of each line: never more than is left, however often a line is named. */
export function refundedLines<L extends Line>(lines: readonly L[], { full, items = [] }: RefundRequest) {
  return lines.flatMap((line) => {
    const asked = items.filter(({ orderItemId }) => orderItemId === line.id).map(({ qty }) => Number(qty));
    const wanted = asked.filter((qty) => qty > 0).reduce((sum, qty) => sum + qty, 0);
    const qty = full ? remainingQty(line) : Math.min(wanted, remainingQty(line));
    return qty > 0 ? [{ line, qty: withoutNoise(qty) }] : [];
  });
}

/** At the prices paid, in whole centavos; discounts of the whole sale stay with the shop. */
export function refundValue(lines: readonly { line: Pick<Line, 'unitPrice'>; qty: number }[]): number {
  return toCentavos(sum(lines, ({ line, qty }) => line.unitPrice * qty)) / 100;
}

export function refundStatusOf(lines: readonly Pick<Line, 'quantity' | 'refundedQty'>[]): Order['refundStatus'] {
  if (lines.every((line) => remainingQty(line) === 0)) return 'full';
  return lines.some(({ refundedQty }) => refundedQty > 0) ? 'partial' : 'none';
}

type Paid = Pick<Order, 'paymentMethod' | 'total' | 'splitCashAmount' | 'splitEwalletAmount' | 'splitCreditAmount'>;

/** The part of a sale that was paid in this way. */
export function legOf(order: Paid, method: 'cash' | 'ewallet' | 'credit'): number {
  if (order.paymentMethod === method) return order.total;
  if (order.paymentMethod !== 'split') return 0;
  const legs = { cash: order.splitCashAmount, ewallet: order.splitEwalletAmount, credit: order.splitCreditAmount };
  return legs[method] ?? 0;
}

/** What went back as money. A refund lowers what the customer owes first. */
export function moneyRefunded(order: Paid & Pick<Order, 'refundedTotal'>): number {
  return order.refundedTotal - Math.min(order.refundedTotal, legOf(order, 'credit'));
}

/** The money that a refund of this value hands out, after the debt of its sale. */
export function moneyOfRefund(order: Paid & Pick<Order, 'refundedTotal'>, value: number): number {
  return moneyRefunded({ ...order, refundedTotal: order.refundedTotal + value }) - moneyRefunded(order);
}
