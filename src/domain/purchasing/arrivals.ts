import { isThisMonth } from '../dates.ts';
import { groupedBy } from '../groups.ts';
import { groupedPesos } from '../money.ts';
import { figure, sum, withoutNoise } from '../numbers.ts';
import { computePoTotal, orderedCost, totalOf } from './orderTotals.ts';
import { TOLERANCE } from './payments.ts';
import { isDelivered, type PurchaseOrder, type PurchaseOrderItem, type ReceivedItem } from './purchaseOrders.ts';
import { arrivalCost, countedLines, orderedLines, piecesPerUnit } from './receiving.ts';

type Goods = Pick<PurchaseOrder, 'items' | 'receivedItems'>;
type Form = Pick<PurchaseOrder, 'items' | 'discountAmount' | 'discountType' | 'extraCharges'>;
type Order = Goods & Form & Pick<PurchaseOrder, 'status'>;
/** As the screen has it, or as it is stored. */
type StoredOrder = Order & { totalCost: number | string };

const worthOf = (arrivals: readonly ReceivedItem[] | null) => withoutNoise(sum(arrivals ?? [], arrivalCost));

/** What has come, with the discount and the charges of the order. */
export const arrivedTotal = (order: Goods & Form): number => totalOf(worthOf(order.receivedItems), order).total;

const isOver = ({ status }: Pick<Order, 'status'>) => status === 'received' || status === 'cancelled';

/** Whether what has come decides on the cost: the order is closed, or nothing that was ordered is missing. */
export function isSettled(order: Goods & Pick<Order, 'status'>): boolean {
  return !!order.receivedItems && (isOver(order) || isWhole(order));
}

/** Nothing that was ordered is missing. */
export function isWhole(order: Goods): boolean {
  if (!order.receivedItems || order.items.length === 0) return false;
  const arrivals = groupByLine(order);
  return order.items.every((line) => missingOf(line.quantity, arrivals.get(line) ?? []) === 0);
}

/** What is still to come of a line. */
export const missingOf = (ordered: number, arrivals: readonly ReceivedItem[]): number =>
  Math.max(0, withoutNoise(figure(ordered) - quantityOf(arrivals)));

/** What an order comes to: what was ordered, but never less than what is here already, and in the end what came. */
export function orderTotals(order: Order): ReturnType<typeof computePoTotal> {
  const came = worthOf(order.receivedItems);
  const subtotal = isSettled(order) ? came : Math.max(came, orderedCost(order.items));
  return { subtotal, ...totalOf(subtotal, order) };
}

/** Whether an order costs what has come of it. Some of old were closed at what was ordered, and stay so. */
export const costsWhatCame = (order: StoredOrder): boolean =>
  isSettled(order) && (!isOver(order) || Math.abs(arrivedTotal(order) - Number(order.totalCost)) < TOLERANCE);

/**
 * What an order comes to once it is edited, and what has come of it. When nothing more is expected, another price for a line
 * is the one that it came for.
 */
export function afterEdit(before: StoredOrder | undefined, form: Form) {
  const receivedItems = before?.receivedItems ?? null;
  const isAsOrdered = !before || (isOver(before) && !costsWhatCame(before));
  if (isAsOrdered) return { receivedItems, totals: computePoTotal(form) };
  const order = { ...before, ...form };
  if (isSettled(order)) order.receivedItems = atCorrectedPrices(before, form.items);
  return { receivedItems: order.receivedItems, totals: orderTotals(order) };
}

function atCorrectedPrices(before: Goods, items: PurchaseOrderItem[]): ReceivedItem[] {
  const [was, is] = [lineOfEach(before), lineOfEach({ ...before, items })];
  return before.receivedItems!.map((arrival) => {
    const [price, corrected] = [was.get(arrival)?.unitCost, is.get(arrival)?.unitCost];
    const isCorrected = price !== undefined && corrected !== undefined && figure(price) !== figure(corrected);
    return isCorrected ? { ...arrival, unitCost: corrected } : arrival;
  });
}

/** An ordered line beside what has come of it in all deliveries. */
export interface ShownLine extends PurchaseOrderItem {
  arrivals: readonly ReceivedItem[];
  /** Undefined where nothing was noted. */
  received?: number;
  /** The amounts of all lines make up `costSoFar`, before the discount and the charges. */
  amount: number;
}

const showsWhatCame = (order: StoredOrder) =>
  !!order.receivedItems && (isOver(order) ? costsWhatCame(order) : isHere(order));

/** What an order has cost by now: what has come, though more may follow. */
export const costSoFar = (order: StoredOrder): number =>
  showsWhatCame(order) ? arrivedTotal(order) : Number(order.totalCost);

/** What the books say that was bought: what has come, also while some of it is away again or more was ordered. */
export const bookedCost = (order: StoredOrder): number =>
  order.receivedItems && !isOver(order) ? arrivedTotal(order) : Number(order.totalCost);

/** The lines as the screen and the papers show them, and below them what came without having been ordered. */
export function shownLines(order: StoredOrder): ShownLine[] {
  const isByArrivals = showsWhatCame(order);
  return linesAndArrivals(order).map(({ line, arrivals }) => ({
    ...line,
    arrivals,
    received: arrivals.length > 0 || isByArrivals ? quantityOf(arrivals) : undefined,
    ...(isByArrivals
      ? { unitCost: averageCost(arrivals) ?? line.unitCost, amount: sum(arrivals, arrivalCost) }
      : { amount: figure(line.quantity) * figure(line.unitCost) }),
  }));
}

export interface LineAndArrivals {
  line: PurchaseOrderItem;
  arrivals: readonly ReceivedItem[];
}

/**
 * Each ordered line with what has come of it, and below them the goods that are here without one: it may have become another
 * product since, or pieces in place of cases.
 */
export function linesAndArrivals(order: Goods): LineAndArrivals[] {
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

/** Not all of it was taken back, or not at the price it came for. */
const isLeft = (arrivals: ReceivedItem[]) => quantityOf(arrivals) !== 0 || worthOf(arrivals) !== 0;

/**
 * Products of which more has come than was ordered, in pieces: two devices may have counted in the same delivery, or somebody
 * the pieces of cases that were there already.
 */
export function countedTooOften(order: Goods): { name: string; came: number; ordered: number }[] {
  const products = groupedBy(linesAndArrivals(order), ({ line }) => figure(line.productId));
  return [...products.values()]
    .map((lines) => ({
      name: lines[0]!.line.productName,
      came: withoutNoise(sum(lines, ({ line, arrivals }) => quantityOf(arrivals) * piecesPerUnit(line))),
      ordered: withoutNoise(sum(lines, ({ line }) => figure(line.quantity) * piecesPerUnit(line))),
    }))
    .filter(({ came, ordered }) => came > ordered);
}

/**
 * Nothing is here of an order in the month in which it was received: somebody has closed it too early, or counted in what they
 * have taken back since. Nobody has handed that month in, and the order had never come.
 */
export const isReceiptSlip = (order: Goods & { receivedAt: Date | string | null }): boolean =>
  !!order.receivedAt && isThisMonth(order.receivedAt) && !isAnyLeft(order);

/** Whether something has come that was not taken back since. */
export const isHere = (order: Goods & Pick<Order, 'status'>): boolean =>
  order.receivedItems?.length ? isAnyLeft(order) : isDelivered(order.status);

const isAnyLeft = (order: Goods): boolean => [...groupByLine(order).values()].some(isLeft);

type PaidOrder = StoredOrder & { amountPaid: number | string };

/**
 * Whether there is something to keep when an order ends: its goods, or, where they were taken back, what had been paid for
 * them.
 */
export const hasCome = (order: Pick<PaidOrder, 'items' | 'receivedItems' | 'status' | 'amountPaid'>): boolean =>
  isHere(order) || (!!order.receivedItems?.length && Number(order.amountPaid) > 0);

/** What is still owed for goods that have come. */
export function owedForGoods(order: PaidOrder): number {
  const owed = costSoFar(order) - Number(order.amountPaid);
  return isHere(order) && order.status !== 'cancelled' && owed >= TOLERANCE ? owed : 0;
}

/** Why an order can't be cancelled, but by who could delete it: its goods would leave the books, and what they cost. */
export function cancelObstacle(order: PaidOrder): string | undefined {
  const owed = owedForGoods(order);
  const paid = order.status !== 'cancelled' && hasCome(order) ? Number(order.amountPaid) : 0;
  const state =
    (owed > 0 && `have come, and ${groupedPesos(owed)} is still owed`) ||
    (paid > 0 &&
      (isHere(order) ? 'have come and are paid for' : `were taken back, but ${groupedPesos(paid)} was paid`));
  return state ? `Its goods ${state}. Only an administrator can cancel it.` : undefined;
}

/** What has come of each ordered line, in all deliveries, and what came without one. */
const groupByLine = (order: Goods): Map<PurchaseOrderItem | undefined, ReceivedItem[]> => {
  const lines = lineOfEach(order);
  return groupedBy(order.receivedItems ?? [], (arrival) => lines.get(arrival));
};

/** The line that each arrival was ordered with. Lines that are alike have theirs in each delivery anew. */
export function lineOfEach({ items, receivedItems }: Goods): Map<ReceivedItem, PurchaseOrderItem | undefined> {
  const deliveries = [...groupedBy(receivedItems ?? [], ({ receivedAt }) => receivedAt).values()];
  return new Map(
    deliveries.flatMap((arrivals) => {
      const lines = orderedLines(items, arrivals);
      return arrivals.map((arrival, at) => [arrival, lines[at]] as const);
    }),
  );
}

export const quantityOf = (arrivals: readonly ReceivedItem[]) =>
  withoutNoise(sum(arrivals, ({ receivedQty }) => figure(receivedQty)));

/** The lines of a delivery, each with its unit and its price. What is taken back costs what it came for. */
export function pricedDelivery(order: Goods, lines: readonly ReceivedItem[]): ReceivedItem[] {
  const arrivals = groupByLine(order);
  const ordered = orderedLines(order.items, lines);
  const priced = lines.map((line, at) => {
    const quantity = figure(line.receivedQty);
    if (quantity >= 0 || line.unitCost != null) return line;
    const came = arrivals.get(ordered[at])?.filter(({ productId }) => figure(productId) === figure(line.productId));
    const unitCost = costWhenItCame(came ?? [], -quantity);
    return unitCost === undefined ? line : { ...line, unitCost };
  });
  return countedLines(order.items, priced);
}

/**
 * What a unit has cost of so many that are taken back: as in the delivery that brought just as many, else as in the latest.
 * Who takes back all of it leaves nothing to pay. Undefined where nothing is here.
 */
export function costWhenItCame(arrivals: readonly ReceivedItem[], quantity: number): number | undefined {
  if (quantity === quantityOf(arrivals)) return averageCost(arrivals);
  /** Of each delivery, the latest first. */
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
    const [count, cost] = [figure(receivedQty), figure(unitCost)];
    if (count < 0) takeBack(-count, cost);
    else here.unshift({ count, cost });
  }
  return takeBack(quantity);
}

function averageCost(arrivals: readonly ReceivedItem[]): number | undefined {
  const count = quantityOf(arrivals);
  const cost = sum(arrivals, ({ receivedQty, unitCost }) => figure(receivedQty) * figure(unitCost));
  return count > 0 ? cost / count : undefined;
}
