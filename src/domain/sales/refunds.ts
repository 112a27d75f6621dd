import { groupedBy } from '../groups.ts';
import { toCentavos } from '../money.ts';
import { sum, withoutRoundingNoise } from '../numbers.ts';
import { type Order, type OrderItem, type PaymentPart, SPLIT_AMOUNTS, type SplitAmounts } from './orders.ts';

export interface RefundRequest {
  /** The idempotency key, so that a retry refunds once. The screen generates the key. */
  requestId?: string;
  /** Refunds everything that is left of every line. */
  full?: boolean;
  items?: { orderItemId: number; qty: number }[];
  refundMethod?: NonNullable<Order['refundMethod']>;
  supervisorUsername?: string;
  supervisorPassword?: string;
}

export interface RefundedOrder extends Order {
  /**
   * The quantities that this refund returned. They may be lower than requested if somebody else refunded goods first.
   */
  refunded?: { orderItemId: number; qty: number }[];
  /** What this refund added to `refundedTotal`. */
  refundedValue?: number;
}

export interface VoidRequest {
  reason?: string;
  supervisorUsername?: string;
  supervisorPassword?: string;
}

type Line = Pick<OrderItem, 'id' | 'quantity' | 'unitPrice' | 'refundedQty'>;

/** The quantity of a line that can still be refunded, in its own unit. */
export const remainingQty = ({ quantity, refundedQty }: Pick<Line, 'quantity' | 'refundedQty'>): number =>
  Math.max(0, withoutRoundingNoise(Number(quantity) - refundedQty));

/** The quantities that a refund takes of each line: never more than is left, even if a line is listed twice. */
export function linesToRefund<L extends Line>(lines: readonly L[], { full, items = [] }: RefundRequest) {
  const returns = groupedBy(items, ({ orderItemId }) => orderItemId);
  return lines.flatMap((line) => {
    const asked = (returns.get(line.id) ?? []).map(({ qty }) => Number(qty));
    const wanted = asked.filter((qty) => qty > 0).reduce((sum, qty) => sum + qty, 0);
    const qty = full ? remainingQty(line) : Math.min(wanted, remainingQty(line));
    return qty > 0 ? [{ line, qty: withoutRoundingNoise(qty) }] : [];
  });
}

type Sold = Pick<Order, 'total' | 'depositTotal' | 'refundedTotal'> & { items: readonly Line[] };

/**
 * The amount to pay back for returned goods: what was paid for all goods returned so far, less what was refunded
 * before. This makes up for the rounding of earlier refunds. All goods share the discounts on the whole sale, and
 * returned empties count as a payment.
 */
export function refundValue(
  { items, ...order }: Sold,
  taken: readonly { line: Pick<Line, 'id'>; qty: number }[],
): number {
  const back = items.map((line) => {
    const now = sum(taken, ({ line: { id }, qty }) => (id === line.id ? qty : 0));
    return { ...line, refundedQty: withoutRoundingNoise(line.refundedQty + now) };
  });
  return Math.max(0, toCentavos(paidForReturned({ ...order, items: back })) - toCentavos(order.refundedTotal)) / 100;
}

/**
 * How many of the points redeemed in a sale have to come back for all goods returned so far: the same share as of the
 * money, and all of them after a void.
 */
export function pointsForReturned({ items, voidedAt }: ReturnedSale, redeemed: number): number {
  return voidedAt ? redeemed : Math.round(paidForReturned({ items, total: redeemed, depositTotal: 0 }));
}

/** Explains the difference between the prices of returned goods and the refund; undefined if there is none. */
export function refundDifference(prices: number, value: number): { label: string; amount: number } | undefined {
  const centavos = toCentavos(value) - toCentavos(prices);
  if (centavos === 0) return undefined;
  const label = Math.abs(centavos) < 5 ? 'Rounding' : centavos < 0 ? 'Discounts of the sale' : 'Tax of the sale';
  return { label, amount: centavos / 100 };
}

/** What was paid for all goods of a sale that have been returned so far. */
export function paidForReturned({ items, total, depositTotal }: Omit<Sold, 'refundedTotal'>): number {
  const paid = Math.max(0, total - depositTotal);
  if (items.every((line) => remainingQty(line) === 0)) return paid;
  const sold = sum(items, ({ unitPrice, quantity }) => unitPrice * Number(quantity));
  const left = sum(items, (line) => line.unitPrice * remainingQty(line));
  return sold > 0 ? (paid * (sold - left)) / sold : 0;
}

export function refundStatusOf(lines: readonly Pick<Line, 'quantity' | 'refundedQty'>[]): Order['refundStatus'] {
  if (lines.every((line) => remainingQty(line) === 0)) return 'full';
  return lines.some(({ refundedQty }) => refundedQty > 0) ? 'partial' : 'none';
}

type Paid = Pick<Order, 'paymentMethod' | 'total' | keyof SplitAmounts>;

/** The amount of a sale that was paid by this method. */
export function amountPaidBy(order: Paid, method: PaymentPart): number {
  if (order.paymentMethod === method) return order.total;
  if (order.paymentMethod !== 'split') return 0;
  return order[SPLIT_AMOUNTS[method]] ?? 0;
}

export type SaleMoney = Paid & Pick<Order, 'refundMethod' | 'refundedTotal'> & { voidedAt: string | Date | null };

/**
 * What was refunded or voided by payment method, worked out from the order alone. Refunds count for the part sold on
 * credit first, then for the method of the last refund. For credit that the customer had already paid, see
 * `api/register/moneyBack.ts`.
 */
export function refundedByMethod(order: SaleMoney): Record<PaymentPart, number> {
  if (order.voidedAt) {
    return {
      cash: amountPaidBy(order, 'cash'),
      ewallet: amountPaidBy(order, 'ewallet'),
      credit: amountPaidBy(order, 'credit'),
    };
  }
  const { refundedTotal, refundMethod } = order;
  const credit = Math.min(refundedTotal, Math.max(0, amountPaidBy(order, 'credit')));
  const money = withoutRoundingNoise(refundedTotal - credit);
  return { cash: refundMethod === 'cash' ? money : 0, ewallet: refundMethod === 'ewallet' ? money : 0, credit };
}

/**
 * The part of a refund that lowers the customer's debt: up to the part sold on credit, and never more than the customer
 * owes now. The rest can be paid out. To void a sale, pass its total as `value`.
 */
export function refundOffDebt(order: SaleMoney, value: number, owed: number): number {
  const after = refundedByMethod({ ...order, refundedTotal: order.refundedTotal + value });
  const credit = toCentavos(after.credit) - toCentavos(refundedByMethod(order).credit);
  return Math.max(0, Math.min(credit, toCentavos(owed))) / 100;
}

/** What has been returned of a sale, and what was refunded for it by payment method. */
export interface Returned extends ReturnType<typeof refundedByMethod> {
  /** The refunded or voided amount. */
  value: number;
  /** The returned quantities by line id, in the unit of the line. */
  goods: Readonly<Record<number, number>>;
}

/** What was returned between two states of a sale. It finds goods that two devices refunded before they synced. */
export function returnedBetween(before: ReturnedSale, after: ReturnedSale): Returned {
  const [was, is] = [returnedOf(before), returnedOf(after)];
  const grown = (part: PaymentPart | 'value') => withoutRoundingNoise(is[part] - was[part]);
  const goods = after.items.map(({ id }) => [id, withoutRoundingNoise((is.goods[id] ?? 0) - (was.goods[id] ?? 0))]);
  return {
    cash: grown('cash'),
    ewallet: grown('ewallet'),
    credit: grown('credit'),
    value: grown('value'),
    goods: Object.fromEntries(goods),
  };
}

type ReturnedSale = SaleMoney & { items: readonly Line[] };

function returnedOf(order: ReturnedSale): Returned {
  const { voidedAt, total, refundedTotal, items } = order;
  const goods = items.map((line) => [line.id, Number(line.quantity) - (voidedAt ? 0 : remainingQty(line))]);
  return { ...refundedByMethod(order), value: voidedAt ? total : refundedTotal, goods: Object.fromEntries(goods) };
}
