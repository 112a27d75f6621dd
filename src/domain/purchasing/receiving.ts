import { figure, withoutNoise } from '../numbers.ts';
import { landedUnitCost } from './orderTotals.ts';
import type { PurchaseOrderItem, ReceivedItem } from './purchaseOrders.ts';

/** What is sent when goods have arrived. */
export interface ReceiveForm {
  /** Made by the screen: sent again after a lost answer, the delivery counts once. */
  requestId?: string;
  /** How many lines had come when the goods were counted: who counts the same delivery once more is told. */
  knownArrivals?: number;
  receivedItems: ReceivedItem[];
  /** In place of the average. */
  costUpdates?: CostUpdate[];
  priceUpdates?: PriceUpdate[];
  /** Unless it is false, nothing more is expected. */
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

/** Pieces in a unit of a line: a wholesale unit may hold several. */
export function piecesPerUnit({ orderMode, packsPerUnit }: Pick<PurchaseOrderItem, 'orderMode' | 'packsPerUnit'>) {
  return orderMode === 'wholesale' ? Math.max(1, figure(packsPerUnit)) : 1;
}

/** What a piece of a line costs. */
export const pieceCost = (line: Pick<PurchaseOrderItem, 'unitCost' | 'orderMode' | 'packsPerUnit'>): number =>
  figure(line.unitCost) / piecesPerUnit(line);

type Items = readonly PurchaseOrderItem[];

const isByTheCase = ({ orderMode }: { orderMode?: unknown }) => orderMode === 'wholesale';

/**
 * The ordered line that each received one belongs to: of the same product, counted in the same unit. A line that does not
 * say how it was counted belongs to one by the piece, and without such to any of its product. Of lines that are alike the
 * first one received belongs to the first one ordered.
 */
export function orderedLines(
  items: Items,
  received: readonly Partial<ReceivedItem>[],
): (PurchaseOrderItem | undefined)[] {
  const taken = new Set<PurchaseOrderItem>();
  return received.map((line) => {
    const ofProduct = items.filter(({ productId }) => figure(productId) === figure(line.productId));
    const ofUnit = ofProduct.filter((item) => isByTheCase(item) === isByTheCase(line));
    const alike = line.orderMode || ofUnit.length > 0 ? ofUnit : ofProduct;
    const ordered = alike.find((item) => !taken.has(item)) ?? alike[0];
    if (ordered) taken.add(ordered);
    return ordered;
  });
}

/** Received lines that all say how they were counted and what they cost: where nobody said it, as they were ordered. */
export function countedLines(items: Items, received: readonly ReceivedItem[]): ReceivedItem[] {
  const ordered = orderedLines(items, received);
  return received.map((line, at) => {
    const { orderMode = 'retail', packsPerUnit, wholesaleUnit, unitCost = 0 } = ordered[at] ?? {};
    const priced = { ...line, unitCost: line.unitCost ?? unitCost };
    return line.orderMode ? priced : { ...priced, orderMode, packsPerUnit, wholesaleUnit };
  });
}

/** What has come of a line, less the empties that went back with the driver. */
export function netQuantity({ receivedQty, emptiesReturned }: ReceivedItem, isContainerDeposit: boolean): number {
  return withoutNoise(figure(receivedQty) - (isContainerDeposit ? figure(emptiesReturned) : 0));
}

/** What the supplier is owed for a line of a delivery. */
export const arrivalCost = (line: ReceivedItem): number =>
  netQuantity(line, line.isContainerDeposit === true) * figure(line.unitCost);

/**
 * What a unit of a delivered line has cost: its price on the bill, less its share of the discount, and what the charges add
 * to a unit of the ordered line. The ordered price alone is no base: it is filled in with the average, which holds the
 * charges of earlier orders already.
 */
export function deliveredUnitCost(
  line: ReceivedItem,
  ordered: PurchaseOrderItem | undefined,
  { subtotal, discount, charges }: { subtotal: number; discount: number; charges: number },
): number {
  const price = figure(line.unitCost);
  const isSpread = subtotal > 0 && (discount > 0 || charges > 0);
  if (!isSpread || !ordered) return price;
  const added = landedUnitCost(ordered, subtotal, 0, charges) - figure(ordered.unitCost);
  return Math.max(0, price - (price * discount) / subtotal + added);
}

/** What a piece costs on average once others have joined those in stock. */
export function blendedCost(
  inStock: { pieces: number; cost: number },
  delivered: { pieces: number; cost: number },
): number {
  const before = Math.max(0, inStock.pieces);
  const total = before + delivered.pieces;
  const average = total > 0 ? (before * inStock.cost + delivered.pieces * delivered.cost) / total : delivered.cost;
  return average < 0 ? inStock.cost : average;
}
