import type { ProductRecord } from '../catalog/products.ts';
import { addDays, calendarAt, formatLocalDate, startOfDay, todayLocalDate } from '../dates.ts';
import { groupedBy } from '../groups.ts';
import { sum } from '../numbers.ts';
import { costShares } from './orderTotals.ts';
import type { PurchaseOrder, PurchaseOrderItem, ReceivedItem } from './purchaseOrders.ts';
import { costWhenReceived, linesWithDeliveries, missingQuantity, receivedPieces } from './receivedGoods.ts';
import {
  deliveredUnitCost,
  matchOrderedLines,
  type PriceUpdate,
  pieceCost,
  piecesPerUnit,
  receivedCost,
} from './receiving.ts';
import { costForNewPrices, proposedPrice } from './sellingPrices.ts';

/** A line in the form for receiving goods. */
export interface DeliveryRow extends ReceivedItem {
  newPricePiece: number;
  newPriceWholesale: number;
  /** The new prices that somebody has typed. A price that is missing here is a proposal. */
  typedPrices?: Partial<Pick<DeliveryRow, 'newPricePiece' | 'newPriceWholesale'>>;
  emptiesReturned: number;
  isContainerDeposit: boolean;
}

type Products = ReadonlyMap<number, ProductRecord>;

type Order = Pick<PurchaseOrder, 'items' | 'receivedItems'>;

/**
 * The rows of the form for receiving, one for each of `linesWithDeliveries`. Ordered lines are filled in with the
 * missing quantity. A line starts with 0 if a row without an ordered line has the same product, because its goods have
 * most likely been received in another unit.
 */
export function deliveryRows(order: Order, products: Products): DeliveryRow[] {
  const lines = linesWithDeliveries(order);
  const unordered = new Set(lines.slice(order.items.length).map(({ line }) => line.productId));
  const rows = lines.map(({ line: { quantity, ...line }, arrivals }) => {
    const product = products.get(line.productId);
    return {
      ...line,
      orderedQty: quantity,
      receivedQty: unordered.has(line.productId) ? 0 : missingQuantity(quantity, arrivals),
      expiresAt: expiryOf(product?.shelfLifeDays ?? 0),
      newPricePiece: 0,
      newPriceWholesale: 0,
      emptiesReturned: 0,
      isContainerDeposit: product?.isContainerDeposit === true,
    };
  });
  return withPrices(order, products, rows);
}

/**
 * Fills in the new selling prices. If `costForNewPrices` has risen, the proposed price keeps the markup, until somebody
 * types another price. A product in several rows has one price. Nothing is proposed for products of an earlier delivery
 * of this order, because their prices count as decided, unless all of it was taken out again.
 */
function withPrices({ items, receivedItems }: Order, products: Products, rows: readonly DeliveryRow[]): DeliveryRow[] {
  const cameBefore = groupedBy(receivedItems ?? [], ({ productId }) => productId);
  const costs = groupedBy(
    rows.map((row, at) => ({ ...row, ordered: pieceCost(items[at] ?? row), typed: pieceCost(row) })),
    ({ productId }) => productId,
  );
  return rows.map((row) => {
    const { productId, typedPrices } = row;
    const product = products.get(productId);
    const cost = receivedPieces(cameBefore.get(productId) ?? []) > 0 ? 0 : costForNewPrices(costs.get(productId)!);
    return {
      ...row,
      newPricePiece: proposedPrice(product?.pricePiece ?? 0, product, cost),
      newPriceWholesale: proposedPrice(product?.priceWholesale ?? 0, product, cost),
      ...typedPrices,
    };
  });
}

/** Changes one row. Rows with the same product share the typed price and the choice of the expiry date. */
export function changeDeliveryRow(
  order: Order,
  products: Products,
  rows: readonly DeliveryRow[],
  at: number,
  changes: Partial<DeliveryRow>,
): DeliveryRow[] {
  const changed = { ...rows[at]!, ...changes };
  const { productId, typedPrices, keepsOldExpiry } = changed;
  const alike = rows.map((row) => (row.productId === productId ? { ...row, typedPrices, keepsOldExpiry } : row));
  return withPrices(order, products, alike.with(at, changed));
}

/**
 * Sets the received quantity of a row. A negative quantity takes goods out again, at the price at which they were
 * received. When the quantity becomes positive again, the row gets the ordered price.
 */
export function setReceivedQuantity(
  row: DeliveryRow,
  receivedQty: number,
  { unitCost: ordered }: Pick<PurchaseOrderItem, 'unitCost'>,
  arrivals: readonly ReceivedItem[],
): DeliveryRow {
  if (receivedQty < 0) return { ...row, receivedQty, unitCost: costWhenReceived(arrivals, -receivedQty) ?? ordered };
  return { ...row, receivedQty, unitCost: row.receivedQty < 0 ? ordered : row.unitCost };
}

function expiryOf(shelfLifeDays: number): string | null {
  if (!(shelfLifeDays > 0)) return null;
  const { year, month, day } = calendarAt();
  return formatLocalDate(startOfDay(year, month, day + shelfLifeDays));
}

/**
 * The form asks about the old goods if the new ones expire more than this many days later. A smaller difference is
 * usual, for example with daily bread.
 */
const SOON_AFTER = 7;

/**
 * The expiry date of the old stock, unless the new goods have the same. A product has only one expiry date. If
 * `canStay`, the form offers to keep the old one, so that people are warned about the old stock.
 */
export function oldExpiry(
  { receivedQty, expiresAt }: DeliveryRow,
  product: ProductRecord | undefined,
): { day: string; isPast: boolean; canStay: boolean } | undefined {
  const day = product?.expiresAt && product.stock > 0 ? formatLocalDate(product.expiresAt) : null;
  if (!day || day === expiresAt) return undefined;
  const [isComing, isPast] = [receivedQty > 0, day < todayLocalDate()];
  const isMuchLater = !!expiresAt && expiresAt > addDays(day, SOON_AFTER);
  return { day, isPast: isComing && isPast, canStay: isComing && !isPast && isMuchLater };
}

/** The lines to send: all ordered ones, and others only if they have a quantity or returned empties. */
export function receivedLines({ items }: Order, rows: readonly DeliveryRow[], products: Products): ReceivedItem[] {
  return rows
    .filter(({ receivedQty, emptiesReturned }, at) => at < items.length || receivedQty || emptiesReturned)
    .map(({ typedPrices, keepsOldExpiry = true, ...row }) => ({
      ...row,
      ...(keepsOldExpiry && oldExpiry(row, products.get(row.productId))?.canStay && { keepsOldExpiry }),
    }));
}

/**
 * The cost of a delivery, goods and deposits apart. Returned empties lower the deposit. A negative deposit is owed by
 * the supplier.
 */
export function deliveryTotals(rows: readonly DeliveryRow[]): { goods: number; deposit: number } {
  return {
    goods: sum(
      rows.filter((row) => !row.isContainerDeposit),
      receivedCost,
    ),
    deposit: sum(
      rows.filter((row) => row.isContainerDeposit),
      receivedCost,
    ),
  };
}

/** How many rows of a delivery change the cost of their product, and why. */
export function costChanges(
  order: PurchaseOrder,
  rows: readonly DeliveryRow[],
  products: Products,
): { count: number; reason: string } {
  const shares = costShares(order);
  const ordered = matchOrderedLines(order.items, rows);
  const { length: count } = rows.filter((row, at) => {
    if (!(row.receivedQty > 0)) return false;
    const cost = deliveredUnitCost(row, ordered[at], shares) / piecesPerUnit(row);
    return Math.abs(cost - (products.get(row.productId)?.costPrice ?? 0)) >= 0.01;
  });
  const causes = [shares.discount > 0 && 'supplier discount', shares.charges > 0 && 'extra charges'].filter(Boolean);
  return { count, reason: causes.join(' and ') || 'the new unit prices' };
}

/**
 * The new selling prices to send. Cleared and unchanged prices are left out, because somebody else may have changed
 * them in the meantime.
 */
export function priceUpdates(rows: readonly DeliveryRow[], products: Products): PriceUpdate[] | undefined {
  const ifNew = (price: number, before = 0) => (price > 0 && price !== before ? price : undefined);
  const updates = rows
    .map(({ productId, newPricePiece, newPriceWholesale }) => ({
      productId,
      newPricePiece: ifNew(newPricePiece, products.get(productId)?.pricePiece),
      newPriceWholesale: ifNew(newPriceWholesale, products.get(productId)?.priceWholesale),
    }))
    .filter(({ newPricePiece, newPriceWholesale }) => newPricePiece || newPriceWholesale);
  return updates.length > 0 ? updates : undefined;
}
