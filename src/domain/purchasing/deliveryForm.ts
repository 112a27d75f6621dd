import type { ProductRecord } from '../catalog/products.ts';
import { formatLocalDate } from '../dates.ts';
import { figure, sum } from '../numbers.ts';
import { arrivalsByLine, costWhenItCame, missingOf } from './arrivals.ts';
import { costShares, landedUnitCost } from './orderTotals.ts';
import type { PurchaseOrder, PurchaseOrderItem, ReceivedItem } from './purchaseOrders.ts';
import { arrivalCost, orderedLines, type PriceUpdate, piecesPerUnit } from './receiving.ts';

/** What is written down about a line while goods are being counted in. */
export interface DeliveryRow extends ReceivedItem {
  newPricePiece: number;
  newPriceWholesale: number;
  emptiesReturned: number;
  isContainerDeposit: boolean;
}

type Products = ReadonlyMap<number, ProductRecord>;

/**
 * A row for each ordered line, as if all that is missing had come. Where the cost went up, the new prices keep what was
 * earned; a product in several rows has one price, by the dearest of them. Of what has come before, somebody has looked at
 * the price already.
 */
export function deliveryRows(order: Pick<PurchaseOrder, 'items' | 'receivedItems'>, products: Products): DeliveryRow[] {
  const { items } = order;
  const arrivals = arrivalsByLine(order);
  const isPriced = new Set(
    order.receivedItems?.flatMap((line) => (figure(line.receivedQty) > 0 ? line.productId : [])),
  );
  return items.map(({ quantity, ...line }, at) => {
    const { productId } = line;
    const product = products.get(productId);
    const costs = items.filter((item) => item.productId === productId).map(pieceCost);
    const cost = isPriced.has(productId) ? 0 : Math.max(...costs);
    return {
      ...line,
      orderedQty: quantity,
      receivedQty: missingOf(quantity, arrivals[at]!),
      expiresAt: expiryOf(product?.shelfLifeDays ?? 0),
      newPricePiece: proposedPrice(product?.pricePiece, product, cost),
      newPriceWholesale: proposedPrice(product?.priceWholesale, product, cost),
      emptiesReturned: 0,
      isContainerDeposit: product?.isContainerDeposit === true,
    };
  });
}

/** The rows after a change to one of them. A new price is that of the product, in however many rows it stands. */
export function withRowChanged(rows: readonly DeliveryRow[], at: number, changes: Partial<DeliveryRow>): DeliveryRow[] {
  const changed = { ...rows[at]!, ...changes };
  const { productId, newPricePiece, newPriceWholesale } = changed;
  return rows
    .map((row) => (row.productId === productId ? { ...row, newPricePiece, newPriceWholesale } : row))
    .with(at, changed);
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

/** What a piece of a line costs. */
export const pieceCost = (line: Pick<PurchaseOrderItem, 'unitCost' | 'orderMode' | 'packsPerUnit'>): number =>
  figure(line.unitCost) / piecesPerUnit(line);

/** Prices that differ by less are the same. */
const SAME = 0.005;

export const hasCostRisen = (product: Pick<ProductRecord, 'costPrice'> | undefined, cost: number): boolean =>
  !!product && product.costPrice > 0 && cost > product.costPrice + SAME;

/** The price with the markup of the present one. */
const keepingMarkup = (price: number, { costPrice }: ProductRecord, cost: number): number =>
  Math.round((price * cost * 100) / costPrice) / 100;

function proposedPrice(price: number | undefined, product: ProductRecord | undefined, cost: number): number {
  if (!product || !price) return price ?? 0;
  return hasCostRisen(product, cost) ? keepingMarkup(price, product, cost) : price;
}

/** Whether a typed price keeps the markup after a higher cost, or is the present one. */
export function priceState(
  typed: number,
  price: number,
  product: ProductRecord | undefined,
  cost: number,
): 'kept' | 'unchanged' | 'new' {
  if (!product) return 'new';
  if (hasCostRisen(product, cost)) {
    return Math.abs(typed - keepingMarkup(price, product, cost)) <= SAME ? 'kept' : 'new';
  }
  return Math.abs(typed - price) <= SAME ? 'unchanged' : 'new';
}

/** "+30% markup"; nothing for goods without a cost. */
export function markupText(price: number, cost: number): string {
  if (!(cost > 0)) return '';
  const markup = ((price - cost) / cost) * 100;
  return `${markup >= 0 ? '+' : ''}${Math.round(markup)}% markup`;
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
  const { subtotal, discount, charges } = costShares(order);
  const ordered = orderedLines(order.items, rows);
  const { length: count } = rows.filter(({ productId, receivedQty }, at) => {
    const line = ordered[at];
    if (!line || !(receivedQty > 0)) return false;
    const cost = landedUnitCost(line, subtotal, discount, charges) / piecesPerUnit(line);
    return Math.abs(cost - (products.get(productId)?.costPrice ?? 0)) >= 0.01;
  });
  const causes = [discount > 0 && 'supplier discount', charges > 0 && 'extra charges'].filter(Boolean);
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
