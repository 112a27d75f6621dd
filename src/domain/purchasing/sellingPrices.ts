import type { ProductRecord } from '../catalog/products.ts';

// These functions decide when a delivery asks for new selling prices. They don't compare the new cost with the average
// cost alone. The average follows the supplier's price slowly, and regular discounts can keep it lower. Later
// deliveries would then propose to raise the prices again.

type Costs = Pick<ProductRecord, 'costPrice' | 'pricedCost'>;

/** The cost of a delivered piece: as ordered, and as typed when it was received. */
export interface ComingCost {
  ordered: number;
  typed: number;
}

/** Prices that differ by less than this are taken as equal. */
const SAME = 0.005;

/** The highest cost of a piece for which the current prices were set. */
export const coveredCost = ({ costPrice, pricedCost }: Costs): number => Math.max(costPrice, pricedCost ?? 0);

export function hasCostRisen(product: Costs | undefined, cost: number): boolean {
  const covered = product ? coveredCost(product) : 0;
  return covered > 0 && cost > covered + SAME;
}

/**
 * The cost for which new prices are proposed: that of the dearest line. The lower of ordered and typed cost applies, to
 * ignore typing mistakes.
 */
export const costForNewPrices = (costs: readonly ComingCost[]): number =>
  Math.max(0, ...costs.map(({ ordered, typed }) => Math.min(ordered, typed)));

/**
 * Proposes a selling price. If the cost has risen, it keeps the markup of the current price; else it is the current
 * price.
 */
export function proposedPrice(price: number, product: Costs | undefined, cost: number): number {
  if (!product || !hasCostRisen(product, cost)) return price;
  return Math.round((price * cost * 100) / coveredCost(product)) / 100;
}

/**
 * Compares a typed price with the proposed one: "kept" if it keeps the markup after a higher cost, "unchanged" if it is
 * the current price.
 */
export function priceState(
  typed: number,
  price: number,
  product: Costs | undefined,
  cost: number,
): 'kept' | 'unchanged' | 'new' {
  if (!product || Math.abs(typed - proposedPrice(price, product, cost)) > SAME) return 'new';
  return hasCostRisen(product, cost) ? 'kept' : 'unchanged';
}

/** "+30% markup". Empty for goods without a cost. */
export function markupText(price: number, cost: number): string {
  if (!(cost > 0)) return '';
  const markup = ((price - cost) / cost) * 100;
  return `${markup >= 0 ? '+' : ''}${Math.round(markup)}% markup`;
}

/**
 * The cost for which the prices of a product are set after a delivery (`pricedCost`).
 *
 * - New prices were set for the cost of this delivery. If it only took goods out, that cost is unknown (null).
 * - Unchanged prices are good for `costForNewPrices`, too.
 * - Without an earlier decision, the old prices count as set for the average cost, unless that was above the price.
 * - For the rest of an ordered quantity (`isRest`), the form proposes no prices. Unchanged ones keep a known cost.
 * - If all goods were taken out again (`isGone`) and the cost was above the price, that cost was a typing mistake and
 *   is forgotten.
 */
export function pricedCostAfter(
  { costPrice, pricedCost, pricePiece }: Costs & Pick<ProductRecord, 'pricePiece'>,
  came: readonly ComingCost[],
  { isNewPrice, isRest, isGone }: { isNewPrice: boolean; isRest: boolean; isGone: boolean },
): number | null {
  if (came.length === 0) return isNewPrice || (isGone && Number(pricedCost) > pricePiece) ? null : pricedCost;
  if (isNewPrice) return Math.max(...came.map(({ typed }) => typed));
  if (isRest && pricedCost !== null) return pricedCost;
  return Math.max(pricedCost ?? Math.min(costPrice, pricePiece), costForNewPrices(came));
}
