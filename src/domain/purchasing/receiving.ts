import { figure, withoutNoise } from '../numbers.ts';
import { landedUnitCost } from './orderTotals.ts';
import type { PurchaseOrder, PurchaseOrderItem, ReceivedItem } from './purchaseOrders.ts';

/** What is sent when goods have arrived. */
export interface ReceiveForm {
  /** Made by the screen: sent again after a lost answer, the delivery counts once. */
  requestId?: string;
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

/** Goods that an order has promised, by product and unit. */
export function orderedLine(order: Pick<PurchaseOrder, 'items'>, line: Pick<ReceivedItem, 'productId' | 'orderMode'>) {
  const isWholesale = (mode: unknown) => mode === 'wholesale';
  return order.items.find(
    ({ productId, orderMode }) =>
      productId === line.productId && isWholesale(orderMode) === isWholesale(line.orderMode),
  );
}

/** What has come of a line, less the empties that went back with the driver. */
export function netQuantity({ receivedQty, emptiesReturned }: ReceivedItem, isContainerDeposit: boolean): number {
  return withoutNoise(figure(receivedQty) - (isContainerDeposit ? figure(emptiesReturned) : 0));
}

/** What a unit of a delivered line has cost, once the discount and the charges of the order are spread over its goods. */
export function deliveredUnitCost(
  line: ReceivedItem,
  order: Pick<PurchaseOrder, 'items'>,
  { subtotal, discount, charges }: { subtotal: number; discount: number; charges: number },
): number {
  const ordered = subtotal > 0 && (discount > 0 || charges > 0) ? orderedLine(order, line) : undefined;
  if (!ordered || ordered.unitCost == null) return figure(line.unitCost);
  return landedUnitCost(ordered, subtotal, discount, charges);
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
