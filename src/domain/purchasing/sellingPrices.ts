import type { ProductRecord } from '../catalog/products.ts';

// When a delivery asks for new selling prices. The average cost alone can't tell: it follows the supplier's price slowly, and
// stays below one with a standing discount, so that each delivery would raise the prices once more.

type Costs = Pick<ProductRecord, 'costPrice' | 'pricedCost'>;

/** Of a piece that comes: as it was ordered, and as whoever counts it in has typed it. */
export interface ComingCost {
  ordered: number;
  typed: number;
}

/** Prices that differ by less are the same. */
const SAME = 0.005;

/** The highest cost of a piece that the present prices are good for. */
export const coveredCost = ({ costPrice, pricedCost }: Costs): number => Math.max(costPrice, pricedCost ?? 0);

export function hasCostRisen(product: Costs | undefined, cost: number): boolean {
  const covered = product ? coveredCost(product) : 0;
  return covered > 0 && cost > covered + SAME;
}

/** The cost that new prices are proposed for, by the dearest line: a slip in the order is put right by what is typed. */
export const costToPrice = (costs: readonly ComingCost[]): number =>
  Math.max(0, ...costs.map(({ ordered, typed }) => Math.min(ordered, typed)));

/** The price with the markup of the present one where the cost went up, else the present one. */
export function proposedPrice(price: number, product: Costs | undefined, cost: number): number {
  if (!product || !hasCostRisen(product, cost)) return price;
  return Math.round((price * cost * 100) / coveredCost(product)) / 100;
}

/** Whether a typed price keeps the markup after a higher cost, or is the present one. */
export function priceState(
  typed: number,
  price: number,
  product: Costs | undefined,
  cost: number,
): 'kept' | 'unchanged' | 'new' {
  if (!product || Math.abs(typed - proposedPrice(price, product, cost)) > SAME) return 'new';
  return hasCostRisen(product, cost) ? 'kept' : 'unchanged';
}

/** "+30% markup"; nothing for goods without a cost. */
export function markupText(price: number, cost: number): string {
  if (!(cost > 0)) return '';
  const markup = ((price - cost) / cost) * 100;
  return `${markup >= 0 ? '+' : ''}${Math.round(markup)}% markup`;
}

/**
 * Which cost the prices of a product are for after a delivery. Who leaves them has seen that they are good for it; those of
 * a first delivery were good for the average, unless that is a slip and above the price. For the rest of an order nobody was
 * asked, whatever it costs. What is taken back was a slip where it cost more than the price; else an earlier delivery may
 * have decided that.
 */
export function pricedCostAfter(
  { costPrice, pricedCost, pricePiece }: Costs & Pick<ProductRecord, 'pricePiece'>,
  came: readonly ComingCost[],
  { isNewPrice, isRest, isGone }: { isNewPrice: boolean; isRest: boolean; isGone: boolean },
): number | null {
  if (came.length === 0) return isNewPrice || (isGone && Number(pricedCost) > pricePiece) ? null : pricedCost;
  if (isNewPrice) return Math.max(...came.map(({ typed }) => typed));
  if (isRest && pricedCost !== null) return pricedCost;
  return Math.max(pricedCost ?? Math.min(costPrice, pricePiece), costToPrice(came));
}
