import { groupedBy } from '../groups.ts';
import { figure, sum, withoutNoise } from '../numbers.ts';
import { computePoTotal, orderedCost, totalOf } from './orderTotals.ts';
import { TOLERANCE } from './payments.ts';
import type { PurchaseOrder, PurchaseOrderItem, ReceivedItem } from './purchaseOrders.ts';
import { arrivalCost, orderedLines } from './receiving.ts';

type Goods = Pick<PurchaseOrder, 'items' | 'receivedItems'>;
type Form = Pick<PurchaseOrder, 'items' | 'discountAmount' | 'discountType' | 'extraCharges'>;
/** As the screen has it, or as it is stored. */
type Order = Goods & Form & Pick<PurchaseOrder, 'status'> & { totalCost: number | string };

/** An ordered line beside what has come of it in all deliveries. */
export interface ArrivedLine extends PurchaseOrderItem {
  arrivals: readonly ReceivedItem[];
  /** Undefined where nothing was noted. */
  received?: number;
  /** The amounts of all lines make up what the order costs. */
  amount: number;
}

const arrivedValue = ({ receivedItems }: Goods) => withoutNoise(sum(receivedItems ?? [], arrivalCost));

/** What has come, with the discount and the charges of the order. */
export const arrivedTotal = (order: Goods & Form): number => totalOf(arrivedValue(order), order).total;

/**
 * Whether an order costs what has come of it. So it does once it is closed; as long as more may come, and when it was paid
 * as ordered and marked complete, it costs what was ordered.
 */
export function costsWhatCame(order: Order): boolean {
  const isOver = order.status === 'received' || order.status === 'cancelled';
  if (!isOver || !order.receivedItems) return false;
  return Math.abs(arrivedTotal(order) - Number(order.totalCost)) < TOLERANCE;
}

/** What an order comes to once it is edited. What has come decides on a closed one, unless its lines were corrected. */
export function totalsAfterEdit(before: Order | undefined, form: Form): ReturnType<typeof computePoTotal> {
  const totals = computePoTotal(form);
  const isAsOrdered = before && orderedCost(before.items) === totals.subtotal;
  if (!isAsOrdered || !costsWhatCame(before)) return totals;
  const subtotal = arrivedValue(before);
  return { subtotal, ...totalOf(subtotal, form) };
}

/** The lines of an order, and below them what came without having been ordered. */
export function arrivedLines(order: Order): ArrivedLine[] {
  const arrivals = arrivalsOf(order);
  const isClosed = costsWhatCame(order);
  const unordered = (arrivals.get(undefined) ?? []).map((line) => ({ line: { ...line, quantity: 0 }, of: [line] }));
  return [...order.items.map((line) => ({ line, of: arrivals.get(line) ?? [] })), ...unordered].map(({ line, of }) => ({
    ...line,
    arrivals: of,
    received: of.length > 0 || isClosed ? quantityOf(of) : undefined,
    ...(isClosed
      ? { unitCost: averageCost(of) ?? line.unitCost, amount: sum(of, arrivalCost) }
      : { amount: figure(line.quantity) * figure(line.unitCost) }),
  }));
}

/** What has come of each ordered line, in all deliveries. */
export function arrivalsByLine(order: Goods): ReceivedItem[][] {
  const arrivals = arrivalsOf(order);
  return order.items.map((line) => arrivals.get(line) ?? []);
}

/** By the line that they were ordered with. Lines that are alike have theirs in each delivery anew. */
function arrivalsOf({ items, receivedItems }: Goods): Map<PurchaseOrderItem | undefined, ReceivedItem[]> {
  const deliveries = [...groupedBy(receivedItems ?? [], ({ receivedAt }) => receivedAt).values()];
  const ordered = deliveries.flatMap((lines) =>
    orderedLines(items, lines).map((line, at) => [line, lines[at]!] as const),
  );
  const grouped = groupedBy(ordered, ([line]) => line);
  return new Map([...grouped].map(([line, pairs]) => [line, pairs.map(([, arrival]) => arrival)]));
}

export const quantityOf = (arrivals: readonly ReceivedItem[]) =>
  withoutNoise(sum(arrivals, ({ receivedQty }) => figure(receivedQty)));

function averageCost(arrivals: readonly ReceivedItem[]): number | undefined {
  const count = quantityOf(arrivals);
  const cost = sum(arrivals, ({ receivedQty, unitCost }) => figure(receivedQty) * figure(unitCost));
  return count > 0 ? cost / count : undefined;
}
