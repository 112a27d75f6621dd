import { groupedBy } from '../groups.ts';
import { numberOrZero, withoutRoundingNoise } from '../numbers.ts';
import { landedUnitCost } from './orderTotals.ts';
import type { PurchaseOrderItem, ReceivedItem } from './purchaseOrders.ts';

/** The request that records a delivery. */
export interface ReceiveForm {
  /** The idempotency key, so that a retry records the delivery once. The screen generates the key. */
  requestId?: string;
  /**
   * How many received lines the order had when the form was opened. If it has more by now, somebody else may have
   * recorded the same delivery.
   */
  knownArrivals?: number;
  receivedItems: ReceivedItem[];
  /** New costs that replace the computed average. */
  costUpdates?: CostUpdate[];
  priceUpdates?: PriceUpdate[];
  /** `false` if more goods are expected. */
  markComplete?: boolean;
}

export interface CostUpdate {
  productId: number;
  newCostPrice: number;
}

export interface PriceUpdate {
  productId: number;
  newPricePiece?: number;
  newPriceWholesale?: number;
}

/** The number of pieces in one unit of a line. */
export function piecesPerUnit({ orderMode, packsPerUnit }: Pick<PurchaseOrderItem, 'orderMode' | 'packsPerUnit'>) {
  return orderMode === 'wholesale' ? Math.max(1, numberOrZero(packsPerUnit)) : 1;
}

/** The cost of one piece of a line. */
export const pieceCost = (line: Pick<PurchaseOrderItem, 'unitCost' | 'orderMode' | 'packsPerUnit'>): number =>
  numberOrZero(line.unitCost) / piecesPerUnit(line);

type Items = readonly PurchaseOrderItem[];

const isByTheCase = ({ orderMode }: { orderMode?: unknown }) => orderMode === 'wholesale';

/**
 * Finds the ordered line of each received one: the same product and `orderMode`. A received line without `orderMode`
 * matches one in pieces, or else any line of its product. If several lines match, they are taken in order.
 */
export function matchOrderedLines(
  items: Items,
  received: readonly Partial<ReceivedItem>[],
): (PurchaseOrderItem | undefined)[] {
  // Only the lines of received products are grouped, because the order form calls this for each product that is added.
  const products = new Set(received.map(({ productId }) => numberOrZero(productId)));
  const ofProducts = items.filter(({ productId }) => products.has(numberOrZero(productId)));
  const groups = groupedBy(ofProducts, (item) => `${numberOrZero(item.productId)} ${isByTheCase(item)}`);
  const taken = new Map<Items, number>();
  return received.map((line) => {
    const linesIn = (byTheCase: boolean) => groups.get(`${numberOrZero(line.productId)} ${byTheCase}`);
    const alike = linesIn(isByTheCase(line)) ?? (line.orderMode ? undefined : linesIn(true)) ?? [];
    const count = taken.get(alike) ?? 0;
    taken.set(alike, count + 1);
    return alike[count] ?? alike[0];
  });
}

/** Fills in the unit and cost of received lines. If a received line has none, they are taken from its ordered line. */
export function withUnitsAndCosts(items: Items, received: readonly ReceivedItem[]): ReceivedItem[] {
  const ordered = matchOrderedLines(items, received);
  return received.map((line, at) => {
    const { orderMode = 'retail', packsPerUnit, wholesaleUnit, unitCost = 0 } = ordered[at] ?? {};
    const priced = { ...line, unitCost: line.unitCost ?? unitCost };
    return line.orderMode ? priced : { ...priced, orderMode, packsPerUnit, wholesaleUnit };
  });
}

/** The received quantity of a line, less the empties that the driver took back. */
export function netQuantity({ receivedQty, emptiesReturned }: ReceivedItem, isContainerDeposit: boolean): number {
  return withoutRoundingNoise(numberOrZero(receivedQty) - (isContainerDeposit ? numberOrZero(emptiesReturned) : 0));
}

/** The amount owed to the supplier for a line of a delivery. */
export const receivedCost = (line: ReceivedItem): number =>
  netQuantity(line, line.isContainerDeposit === true) * numberOrZero(line.unitCost);

/**
 * The cost of a unit of a delivered line: its price on the bill, less its share of the discount, plus the share of the
 * charges on the ordered line. Do not start from the ordered price, because that is filled in with the average cost,
 * which already includes the charges of earlier orders.
 */
export function deliveredUnitCost(
  line: ReceivedItem,
  ordered: PurchaseOrderItem | undefined,
  { subtotal, discount, charges }: { subtotal: number; discount: number; charges: number },
): number {
  const price = numberOrZero(line.unitCost);
  const isSpread = subtotal > 0 && (discount > 0 || charges > 0);
  if (!isSpread || !ordered) return price;
  const added = landedUnitCost(ordered, subtotal, 0, charges) - numberOrZero(ordered.unitCost);
  return Math.max(0, price - (price * discount) / subtotal + added);
}

/** The average cost of a piece after a delivery is added to the stock. */
export function blendedCost(
  inStock: { pieces: number; cost: number },
  delivered: { pieces: number; cost: number },
): number {
  const before = Math.max(0, inStock.pieces);
  const total = before + delivered.pieces;
  const average = total > 0 ? (before * inStock.cost + delivered.pieces * delivered.cost) / total : delivered.cost;
  return average < 0 ? inStock.cost : average;
}
