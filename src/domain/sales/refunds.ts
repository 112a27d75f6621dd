import { toCentavos } from '../money.ts';
import { sum, withoutNoise } from '../numbers.ts';
import { type Order, type OrderItem, type PaymentPart, SPLIT_AMOUNTS, type SplitAmounts } from './orders.ts';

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
  /** What it gave back for them, as money or off the debt. */
  refundedValue?: number;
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

type Sold = Pick<Order, 'total' | 'depositTotal' | 'refundedTotal'> & { items: readonly Line[] };

/**
 * What goes back for goods: their share of what was paid for all goods of the sale, less what it has given back already.
 * Discounts, points and added tax are shared by all goods; empties that were handed in are a payment like money. So a
 * sale that comes back piece by piece gives back what was paid for it, to the centavo, and one that was free nothing.
 */
export function refundValue(
  { items, ...order }: Sold,
  taken: readonly { line: Pick<Line, 'id'>; qty: number }[],
): number {
  const back = items.map((line) => {
    const now = sum(taken, ({ line: { id }, qty }) => (id === line.id ? qty : 0));
    return { ...line, refundedQty: withoutNoise(line.refundedQty + now) };
  });
  return Math.max(0, toCentavos(paidForReturned({ ...order, items: back })) - toCentavos(order.refundedTotal)) / 100;
}

/** Why goods give back another amount than the prices of their lines say; undefined when they don't. */
export function sharedByGoods(prices: number, value: number): { label: string; amount: number } | undefined {
  const centavos = toCentavos(value) - toCentavos(prices);
  if (centavos === 0) return undefined;
  const label = Math.abs(centavos) < 5 ? 'Rounding' : centavos < 0 ? 'Discounts of the sale' : 'Tax of the sale';
  return { label, amount: centavos / 100 };
}

/** What was paid for all goods of a sale that came back by now. */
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

/** The part of a sale that was paid in this way. */
export function legOf(order: Paid, method: PaymentPart): number {
  if (order.paymentMethod === method) return order.total;
  if (order.paymentMethod !== 'split') return 0;
  return order[SPLIT_AMOUNTS[method]] ?? 0;
}

export type SaleMoney = Paid & Pick<Order, 'refundMethod' | 'refundedTotal'> & { voidedAt: string | Date | null };

/**
 * What a sale has given back by now, by itself: what was sold on credit first, and the rest as the last refund went. Where
 * the customer had paid already, entries make up for the difference.
 */
export function givenBack(order: SaleMoney): Record<PaymentPart, number> {
  if (order.voidedAt) {
    return { cash: legOf(order, 'cash'), ewallet: legOf(order, 'ewallet'), credit: legOf(order, 'credit') };
  }
  const { refundedTotal, refundMethod } = order;
  const credit = Math.min(refundedTotal, Math.max(0, legOf(order, 'credit')));
  const money = withoutNoise(refundedTotal - credit);
  return { cash: refundMethod === 'cash' ? money : 0, ewallet: refundMethod === 'ewallet' ? money : 0, credit };
}

/**
 * The part of what goes back that is taken off the debt: of what was sold on credit, never more than its buyer owes now.
 * The rest is handed out. Of a sale that is voided all of its total goes back.
 */
export function offDebt(order: SaleMoney, value: number, owed: number): number {
  const after = givenBack({ ...order, refundedTotal: order.refundedTotal + value });
  const credit = toCentavos(after.credit) - toCentavos(givenBack(order).credit);
  return Math.max(0, Math.min(credit, toCentavos(owed))) / 100;
}

/** What has come back of a sale by now, and what went back for it. */
export interface Returned extends ReturnType<typeof givenBack> {
  /** What all of it was worth. */
  value: number;
  /** By the ids of the lines, in their own unit. */
  goods: Readonly<Record<number, number>>;
}

/** What happened between two states of a sale; two devices may take the same goods back before they hear of each other. */
export function returnedBetween(before: ReturnedSale, after: ReturnedSale): Returned {
  const [was, is] = [returnedOf(before), returnedOf(after)];
  const grown = (part: PaymentPart | 'value') => withoutNoise(is[part] - was[part]);
  const goods = after.items.map(({ id }) => [id, withoutNoise((is.goods[id] ?? 0) - (was.goods[id] ?? 0))]);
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
  return { ...givenBack(order), value: voidedAt ? total : refundedTotal, goods: Object.fromEntries(goods) };
}
