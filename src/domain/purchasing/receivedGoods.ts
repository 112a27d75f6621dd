import { isThisMonth } from '../dates.ts';
import { groupedBy } from '../groups.ts';
import { groupedPesos } from '../money.ts';
import { numberOrZero, sum, withoutRoundingNoise } from '../numbers.ts';
import { computePoTotal, orderedCost, totalOf } from './orderTotals.ts';
import { TOLERANCE } from './payments.ts';
import {
  isAnyReceived,
  isOrderOver,
  type PurchaseOrder,
  type PurchaseOrderItem,
  type ReceivedItem,
} from './purchaseOrders.ts';
import { matchOrderedLines, piecesPerUnit, receivedCost, withUnitsAndCosts } from './receiving.ts';

type Goods = Pick<PurchaseOrder, 'items' | 'receivedItems'>;
type Form = Pick<PurchaseOrder, 'items' | 'discountAmount' | 'discountType' | 'extraCharges'>;
type Order = Goods & Form & Pick<PurchaseOrder, 'status'>;
/** An order with its total cost, as a number on the screen or as text from the database. */
type StoredOrder = Order & { totalCost: number | string };

const worthOf = (arrivals: readonly ReceivedItem[] | null) => withoutRoundingNoise(sum(arrivals ?? [], receivedCost));

/** The cost of the received goods, with the order's discount and charges. */
export const receivedTotal = (order: Goods & Form): number => totalOf(worthOf(order.receivedItems), order).total;

/** Whether the cost of an order is final: a delivery was recorded, and nothing more is expected. */
export function isCostFinal(order: Goods & Pick<Order, 'status'>): boolean {
  return !!order.receivedItems && (isOrderOver(order.status) || isFullyReceived(order));
}

/** Whether the ordered lines have been received in full. */
export function isFullyReceived(order: Goods): boolean {
  if (!order.receivedItems || order.items.length === 0) return false;
  const arrivals = groupByLine(order);
  return order.items.every((line) => missingQuantity(line.quantity, arrivals.get(line) ?? []) === 0);
}

/** The quantity of a line that has not been received yet. */
export const missingQuantity = (ordered: number, arrivals: readonly ReceivedItem[]): number =>
  Math.max(0, withoutRoundingNoise(numberOrZero(ordered) - receivedQuantity(arrivals)));

/**
 * The totals of an order. While more goods are expected, it costs the ordered goods, but never less than the received
 * ones. After that it costs the received goods, or the ordered ones if no delivery was recorded.
 */
export function orderTotals(order: Order): ReturnType<typeof computePoTotal> {
  const came = worthOf(order.receivedItems);
  const subtotal = isCostFinal(order) ? came : Math.max(came, orderedCost(order.items));
  return { subtotal, ...totalOf(subtotal, order) };
}

/** Whether an order costs the received goods. Some old orders were closed at the ordered cost, and keep it. */
export const costsReceivedGoods = (order: StoredOrder): boolean =>
  isCostFinal(order) &&
  (!isOrderOver(order.status) || Math.abs(receivedTotal(order) - Number(order.totalCost)) < TOLERANCE);

/**
 * The received goods and the totals of an order after an edit. If the order costs the received goods, a new price of a
 * line also applies to them.
 */
export function applyOrderEdit(before: StoredOrder | undefined, form: Form) {
  const receivedItems = before?.receivedItems ?? null;
  const isAsOrdered = !before || (isOrderOver(before.status) && !costsReceivedGoods(before));
  if (isAsOrdered) return { receivedItems, totals: computePoTotal(form) };
  const order = { ...before, ...form };
  if (isCostFinal(order)) order.receivedItems = atCorrectedPrices(before, form.items);
  return { receivedItems: order.receivedItems, totals: orderTotals(order) };
}

function atCorrectedPrices(before: Goods, items: PurchaseOrderItem[]): ReceivedItem[] {
  const [was, is] = [orderedLineOfEach(before), orderedLineOfEach({ ...before, items })];
  return before.receivedItems!.map((arrival) => {
    const [price, corrected] = [was.get(arrival)?.unitCost, is.get(arrival)?.unitCost];
    const isCorrected =
      price !== undefined && corrected !== undefined && numberOrZero(price) !== numberOrZero(corrected);
    return isCorrected ? { ...arrival, unitCost: corrected } : arrival;
  });
}

/** A line with the goods received for it in all deliveries. */
export interface ShownLine extends PurchaseOrderItem {
  arrivals: readonly ReceivedItem[];
  /** The received quantity. Undefined if no delivery was recorded. */
  received?: number;
  /** The cost of the line, before discount and charges. */
  amount: number;
}

const showsWhatCame = (order: StoredOrder) =>
  !!order.receivedItems && (isOrderOver(order.status) ? costsReceivedGoods(order) : hasGoodsHere(order));

/** The cost of an order so far: the received goods, even if more are expected. Without any, the stored total. */
export const costSoFar = (order: StoredOrder): number =>
  showsWhatCame(order) ? receivedTotal(order) : Number(order.totalCost);

/** The cost of an order in the books: the received goods, even if more are expected or some were taken out again. */
export const bookedCost = (order: StoredOrder): number =>
  order.receivedItems && !isOrderOver(order.status) ? receivedTotal(order) : Number(order.totalCost);

/** The lines as screens and papers show them. */
export function shownLines(order: StoredOrder): ShownLine[] {
  const isByArrivals = showsWhatCame(order);
  return linesWithDeliveries(order).map(({ line, arrivals }) => ({
    ...line,
    arrivals,
    received: arrivals.length > 0 || isByArrivals ? receivedQuantity(arrivals) : undefined,
    ...(isByArrivals
      ? { unitCost: averageCost(arrivals) ?? line.unitCost, amount: sum(arrivals, receivedCost) }
      : { amount: numberOrZero(line.quantity) * numberOrZero(line.unitCost) }),
  }));
}

export interface LineWithDeliveries {
  line: PurchaseOrderItem;
  arrivals: readonly ReceivedItem[];
}

/**
 * Each ordered line with its received goods. Received goods without an ordered line follow, unless they cancel out.
 * Somebody may have changed the ordered line to another product since, or from cases to pieces.
 */
export function linesWithDeliveries(order: Goods): LineWithDeliveries[] {
  const arrivals = groupByLine(order);
  const unordered = groupedBy(arrivals.get(undefined) ?? [], goodsOf);
  return [
    ...order.items.map((line) => ({ line, arrivals: arrivals.get(line) ?? [] })),
    ...[...unordered.values()].filter(isLeft).map((of) => ({ line: unorderedLine(of.at(-1)!), arrivals: of })),
  ];
}

const goodsOf = (line: ReceivedItem) => JSON.stringify([line.productId, line.orderMode, piecesPerUnit(line)]);

const unorderedLine = (arrival: ReceivedItem): PurchaseOrderItem => {
  const { productId, productName, unitCost, orderMode, packsPerUnit, wholesaleUnit } = arrival;
  return { productId, productName, quantity: 0, unitCost, orderMode, packsPerUnit, wholesaleUnit };
};

/** Whether anything is left of received goods after corrections: a quantity, or a difference in cost. */
const isLeft = (arrivals: ReceivedItem[]) => receivedQuantity(arrivals) !== 0 || worthOf(arrivals) !== 0;

/**
 * Products of which more was received than ordered, in pieces. Two devices may have recorded the same delivery, or
 * somebody entered both cases and their pieces.
 */
export const receivedTooMany = (order: Goods): PiecesOfProduct[] =>
  [...piecesByProduct(order).values()].filter(({ came, ordered }) => came > ordered);

interface PiecesOfProduct {
  name: string;
  came: number;
  ordered: number;
}

function piecesByProduct(order: Goods): Map<number, PiecesOfProduct> {
  const products = groupedBy(linesWithDeliveries(order), ({ line }) => numberOrZero(line.productId));
  return new Map(
    [...products].map(([productId, lines]) => {
      const name = lines[0]!.line.productName;
      const came = sum(lines, ({ line, arrivals }) => receivedQuantity(arrivals) * piecesPerUnit(line));
      const ordered = sum(lines, ({ line }) => numberOrZero(line.quantity) * piecesPerUnit(line));
      return [productId, { name, came: withoutRoundingNoise(came), ordered: withoutRoundingNoise(ordered) }];
    }),
  );
}

/** The pieces of a product that have been ordered but not received yet, and the number of orders that bring them. */
export interface PiecesToCome {
  pieces: number;
  orders: number;
}

/** What open orders still bring, by product id. Leave out orders that are over, because they bring nothing more. */
export function piecesToCome(openOrders: readonly Goods[]): Map<number, PiecesToCome> {
  const toCome = new Map<number, PiecesToCome>();
  for (const order of openOrders) {
    for (const [productId, { came, ordered }] of piecesByProduct(order)) {
      if (came >= ordered) continue;
      const { pieces, orders } = toCome.get(productId) ?? { pieces: 0, orders: 0 };
      toCome.set(productId, { pieces: withoutRoundingNoise(pieces + ordered - came), orders: orders + 1 });
    }
  }
  return toCome;
}

/**
 * Whether an order counts as received by mistake: it was received this month, and its `receivedItems` are empty or
 * cancel out. It may lose its `receivedAt`, because the Purchase Book of this month was not handed in yet.
 */
export const isReceivedByMistake = (order: Goods & { receivedAt: Date | string | null }): boolean =>
  !!order.receivedAt && isThisMonth(order.receivedAt) && !isAnyLeft(order);

/** Whether any received goods are still here, that is, not taken out again. */
export const hasGoodsHere = (order: Goods & Pick<Order, 'status'>): boolean =>
  order.receivedItems?.length ? isAnyLeft(order) : isAnyReceived(order.status);

const isAnyLeft = (order: Goods): boolean => [...groupByLine(order).values()].some(isLeft);

type PaidOrder = StoredOrder & { amountPaid: number | string };

/**
 * Whether an order leaves something behind when it is cancelled: received goods, or, if they were taken out again,
 * money that was paid for them.
 */
export const leavesGoodsOrMoney = (
  order: Pick<PaidOrder, 'items' | 'receivedItems' | 'status' | 'amountPaid'>,
): boolean => hasGoodsHere(order) || (!!order.receivedItems?.length && Number(order.amountPaid) > 0);

/** The amount that is still owed for received goods. */
export function owedForGoods(order: PaidOrder): number {
  const owed = costSoFar(order) - Number(order.amountPaid);
  return hasGoodsHere(order) && order.status !== 'cancelled' && owed >= TOLERANCE ? owed : 0;
}

/**
 * The reason why only an admin can cancel an order; undefined if others can, too. Cancelling may hide the cost of its
 * goods, because the Purchase Book leaves out cancelled orders.
 */
export function cancelObstacle(order: PaidOrder): string | undefined {
  const owed = owedForGoods(order);
  const paid = order.status !== 'cancelled' && leavesGoodsOrMoney(order) ? Number(order.amountPaid) : 0;
  const state =
    (owed > 0 && `were received, and ${groupedPesos(owed)} is still owed`) ||
    (paid > 0 &&
      (hasGoodsHere(order)
        ? 'were received and paid for'
        : `were taken out of stock again, but ${groupedPesos(paid)} was paid`));
  return state ? `Its goods ${state}. Only an admin can cancel it.` : undefined;
}

/** Groups the received goods of all deliveries by ordered line. Goods without a line are under undefined. */
const groupByLine = (order: Goods): Map<PurchaseOrderItem | undefined, ReceivedItem[]> => {
  const lines = orderedLineOfEach(order);
  return groupedBy(order.receivedItems ?? [], (arrival) => lines.get(arrival));
};

/**
 * Finds the ordered line of each received one. Each delivery is matched by itself. If several lines match, they are
 * taken in order.
 */
export function orderedLineOfEach({ items, receivedItems }: Goods): Map<ReceivedItem, PurchaseOrderItem | undefined> {
  const deliveries = [...groupedBy(receivedItems ?? [], ({ receivedAt }) => receivedAt).values()];
  return new Map(
    deliveries.flatMap((arrivals) => {
      const lines = matchOrderedLines(items, arrivals);
      return arrivals.map((arrival, at) => [arrival, lines[at]] as const);
    }),
  );
}

export const receivedQuantity = (arrivals: readonly ReceivedItem[]) =>
  withoutRoundingNoise(sum(arrivals, ({ receivedQty }) => numberOrZero(receivedQty)));

/** How many pieces of a product are here, if it came by the piece and by the case. */
export const receivedPieces = (arrivals: readonly ReceivedItem[]) =>
  withoutRoundingNoise(sum(arrivals, (line) => numberOrZero(line.receivedQty) * piecesPerUnit(line)));

/**
 * Fills in the unit and the price of the lines of a delivery that have none. For goods taken out again, that is the
 * price at which they were received.
 */
export function pricedDelivery(order: Goods, lines: readonly ReceivedItem[]): ReceivedItem[] {
  const arrivals = groupByLine(order);
  const ordered = matchOrderedLines(order.items, lines);
  const priced = lines.map((line, at) => {
    const quantity = numberOrZero(line.receivedQty);
    if (quantity >= 0 || line.unitCost != null) return line;
    const came = arrivals
      .get(ordered[at])
      ?.filter(({ productId }) => numberOrZero(productId) === numberOrZero(line.productId));
    const unitCost = costWhenReceived(came ?? [], -quantity);
    return unitCost === undefined ? line : { ...line, unitCost };
  });
  return withUnitsAndCosts(order.items, priced);
}

/**
 * The cost of a unit when a quantity is taken out again: that of a delivery of which the same quantity is left, or else
 * of the last `arrivals`. If all goods are taken out, it is the average, so that their costs cancel out. Undefined if
 * no goods are here.
 */
export function costWhenReceived(arrivals: readonly ReceivedItem[], quantity: number): number | undefined {
  if (quantity === receivedQuantity(arrivals)) return averageCost(arrivals);
  /** The goods left of each delivery, in reverse order. */
  const here: { count: number; cost: number }[] = [];
  function takeBack(wanted: number, at?: number): number | undefined {
    const likely = [
      ...here.filter(({ cost }) => cost === at),
      ...here.filter(({ count }) => count === wanted),
      ...here,
    ];
    let [taken, value] = [0, 0];
    for (const rest of likely) {
      const count = Math.min(rest.count, wanted - taken);
      rest.count -= count;
      taken += count;
      value += count * rest.cost;
    }
    return taken > 0 ? value / taken : undefined;
  }
  for (const { receivedQty, unitCost } of arrivals) {
    const [count, cost] = [numberOrZero(receivedQty), numberOrZero(unitCost)];
    if (count < 0) takeBack(-count, cost);
    else here.unshift({ count, cost });
  }
  return takeBack(quantity);
}

function averageCost(arrivals: readonly ReceivedItem[]): number | undefined {
  const count = receivedQuantity(arrivals);
  const cost = sum(arrivals, ({ receivedQty, unitCost }) => numberOrZero(receivedQty) * numberOrZero(unitCost));
  return count > 0 ? cost / count : undefined;
}
