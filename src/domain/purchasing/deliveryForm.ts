import type { ProductRecord } from '../catalog/products.ts';
import { addDays, formatLocalDate, todayLocalDate } from '../dates.ts';
import { groupedBy } from '../groups.ts';
import { figure, sum } from '../numbers.ts';
import { costWhenItCame, linesAndArrivals, missingOf } from './arrivals.ts';
import { costShares } from './orderTotals.ts';
import type { PurchaseOrder, PurchaseOrderItem, ReceivedItem } from './purchaseOrders.ts';
import {
  arrivalCost,
  deliveredUnitCost,
  orderedLines,
  type PriceUpdate,
  pieceCost,
  piecesPerUnit,
} from './receiving.ts';
import { costToPrice, proposedPrice } from './sellingPrices.ts';

/** What is written down about a line while goods are being counted in. */
export interface DeliveryRow extends ReceivedItem {
  newPricePiece: number;
  newPriceWholesale: number;
  /** Of the new prices those that somebody has typed. */
  typedPrices?: Partial<Pick<DeliveryRow, 'newPricePiece' | 'newPriceWholesale'>>;
  emptiesReturned: number;
  isContainerDeposit: boolean;
}

type Products = ReadonlyMap<number, ProductRecord>;

type Order = Pick<PurchaseOrder, 'items' | 'receivedItems'>;

/**
 * A row for each ordered line, as if all that is missing had come, and for what is here without one. While the same goods
 * stand there, those that are missing are most likely these, only counted otherwise.
 */
export function deliveryRows(order: Order, products: Products): DeliveryRow[] {
  const lines = linesAndArrivals(order);
  const unordered = new Set(lines.slice(order.items.length).map(({ line }) => line.productId));
  const rows = lines.map(({ line: { quantity, ...line }, arrivals }) => {
    const product = products.get(line.productId);
    return {
      ...line,
      orderedQty: quantity,
      receivedQty: unordered.has(line.productId) ? 0 : missingOf(quantity, arrivals),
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
 * Where the cost went up, the new prices keep what was earned, until somebody types others; a product in several rows has
 * one price, by the dearest of them. Of what has come before, somebody has looked at the price already.
 */
function withPrices({ items, receivedItems }: Order, products: Products, rows: readonly DeliveryRow[]): DeliveryRow[] {
  const isPriced = new Set(receivedItems?.flatMap((line) => (figure(line.receivedQty) > 0 ? line.productId : [])));
  const costs = groupedBy(
    rows.map((row, at) => ({ ...row, ordered: pieceCost(items[at] ?? row), typed: pieceCost(row) })),
    ({ productId }) => productId,
  );
  return rows.map((row) => {
    const { productId, typedPrices } = row;
    const product = products.get(productId);
    const cost = isPriced.has(productId) ? 0 : costToPrice(costs.get(productId)!);
    return {
      ...row,
      newPricePiece: proposedPrice(product?.pricePiece ?? 0, product, cost),
      newPriceWholesale: proposedPrice(product?.priceWholesale ?? 0, product, cost),
      ...typedPrices,
    };
  });
}

/** The rows after a change to one of them. A product has one typed price and one date, in however many rows it stands. */
export function withRowChanged(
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

/** A row with so many received. What goes back does so at the price it came for, what comes again costs what was ordered. */
export function withQuantity(
  row: DeliveryRow,
  receivedQty: number,
  { unitCost: ordered }: Pick<PurchaseOrderItem, 'unitCost'>,
  arrivals: readonly ReceivedItem[],
): DeliveryRow {
  if (receivedQty < 0) return { ...row, receivedQty, unitCost: costWhenItCame(arrivals, -receivedQty) ?? ordered };
  return { ...row, receivedQty, unitCost: row.receivedQty < 0 ? ordered : row.unitCost };
}

function expiryOf(shelfLifeDays: number): string | null {
  if (!(shelfLifeDays > 0)) return null;
  const day = new Date();
  day.setDate(day.getDate() + shelfLifeDays);
  return formatLocalDate(day);
}

/** How many days later new goods may expire before somebody is asked about the old ones: bread comes daily. */
const SOON_AFTER = 7;

/**
 * The day on which the pieces that are left expire, where the new ones have another. A product has one date: a later one would
 * leave the old ones on the shelf unannounced, so theirs may stay.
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

/** What is sent of the rows: all that was ordered, and of the rest what somebody has put right. */
export function receivedLines({ items }: Order, rows: readonly DeliveryRow[], products: Products): ReceivedItem[] {
  return rows
    .filter(({ receivedQty, emptiesReturned }, at) => at < items.length || receivedQty || emptiesReturned)
    .map(({ typedPrices, keepsOldExpiry = true, ...row }) => ({
      ...row,
      ...(keepsOldExpiry && oldExpiry(row, products.get(row.productId))?.canStay && { keepsOldExpiry }),
    }));
}

/** Deposits count by what is not given back: below zero the supplier owes the shop. */
export function deliveryTotals(rows: readonly DeliveryRow[]): { goods: number; deposit: number } {
  return {
    goods: sum(
      rows.filter((row) => !row.isContainerDeposit),
      arrivalCost,
    ),
    deposit: sum(
      rows.filter((row) => row.isContainerDeposit),
      arrivalCost,
    ),
  };
}

/** How many products will cost something else, and why. */
export function costChanges(
  order: PurchaseOrder,
  rows: readonly DeliveryRow[],
  products: Products,
): { count: number; reason: string } {
  const shares = costShares(order);
  const ordered = orderedLines(order.items, rows);
  const { length: count } = rows.filter((row, at) => {
    if (!(row.receivedQty > 0)) return false;
    const cost = deliveredUnitCost(row, ordered[at], shares) / piecesPerUnit(row);
    return Math.abs(cost - (products.get(row.productId)?.costPrice ?? 0)) >= 0.01;
  });
  const causes = [shares.discount > 0 && 'supplier discount', shares.charges > 0 && 'extra charges'].filter(Boolean);
  return { count, reason: causes.join(' and ') || 'the new unit prices' };
}

/**
 * The new prices. One that was cleared stays as it is, and so does one that is as it was: somebody else may have changed
 * it while the goods were being counted.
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
