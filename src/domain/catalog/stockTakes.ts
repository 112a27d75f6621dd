import { figure, sum } from '../numbers.ts';
import { inStockSteps, type Movable, type StockAdjustment } from './stockAdjustments.ts';

/** One count of the shelves, of the whole shop or of a category. */
export interface StockTakeSession {
  id: number;
  syncId: string;
  orvekAccountId: number;
  name: string;
  notes: string | null;
  status: 'open' | 'committed' | 'cancelled';
  branchId: number | null;
  /** Null for everything that is sold. */
  categoryId: number | null;
  categorySyncId: string | null;
  /** By product id. */
  counts: Record<string, StockTakeCount>;
  plannedItemCount: number;
  committedVarianceCount: number | null;
  /** Decimal text: losses and gains at cost, both added. */
  committedVarianceValue: string | null;
  startedBy: number | null;
  startedByName: string | null;
  startedAt: string;
  committedAt: string | null;
  committedBy: number | null;
  committedByName: string | null;
  cancelledAt: string | null;
  cancelledBy: number | null;
  cancelledByName: string | null;
  createdAt: string;
  updatedAt: string;
}

/** As the list of all sessions has it. */
export interface ListedStockTake extends Omit<StockTakeSession, 'counts'> {
  countedItems: number;
  /** Of a committed one: products whose stock was corrected after their count, and that nobody has counted since. */
  toCountAgain: number;
}

export interface StockTakeCount {
  qty: number;
  countedAt: number;
  countedBy: number | null;
  countedByName: string | null;
  /**
   * Somebody has corrected the stock by hand since. What they meant, the count may have seen or not: it changes nothing,
   * and the product is to be counted again.
   */
  isCorrected?: true;
}

export interface StockTakeProductRow {
  id: number;
  syncId: string | null;
  name: string;
  categoryId: number | null;
  allowFraction: boolean;
  /** Decimal text: what the count is compared with. */
  stock: string;
  costPrice: string;
}

export interface StockTakeDetail {
  session: StockTakeSession;
  products: StockTakeProductRow[];
}

export interface StockTakeForm {
  /** Names the new session: sent twice, it is one. */
  syncId?: string;
  name: string;
  notes?: string;
  categoryId?: number | null;
  branchId?: number | null;
}

export interface StockTakeCountsForm {
  /** Quantities by product id. */
  counts: Record<string, number>;
  /** How many milliseconds ago each was counted: without a connection they wait, and the shop sells meanwhile. */
  countedAgo?: Record<string, number>;
  /** Products whose count was cleared. */
  removed?: number[];
}

/** All counts of a session, of which the answer to a save tells only those that were saved. */
export function withSaved(
  counts: StockTakeSession['counts'],
  saved: StockTakeSession['counts'],
  removed: readonly number[] = [],
): StockTakeSession['counts'] {
  const all = { ...counts, ...saved };
  for (const id of removed) delete all[id];
  return all;
}

export interface StockTakeResult {
  session: StockTakeSession;
  adjustments: StockAdjustment[];
}

/** By how much the shelf differs from the books. */
export const stockVariance = (product: Movable & { stock: string }, counted: number): number =>
  inStockSteps(product, counted - figure(product.stock));

/** A counted product beside the books. */
export interface CountedProduct {
  product: StockTakeProductRow;
  counted: number;
  variance: number;
  /** What the difference is worth at cost, lost or gained. */
  impact: number;
}

/** The products that were counted; those that were not stay as they are. */
export function compareCounts(
  products: readonly StockTakeProductRow[],
  countOf: (productId: number) => number | undefined,
): CountedProduct[] {
  return products.flatMap((product) => {
    const counted = countOf(product.id);
    if (counted === undefined) return [];
    const variance = stockVariance(product, counted);
    const worth = Math.abs(variance) * (Number(product.costPrice) || 0);
    // A part of a kilo rarely costs whole centavos, and the sums are to agree.
    const impact = product.allowFraction ? Math.round(worth * 100) / 100 : worth;
    return [{ product, counted, variance, impact }];
  });
}

/** The differences that a commit writes, or has written, and what they are worth together, each to the centavo. */
export function varianceTotals(
  { status, committedVarianceCount, committedVarianceValue }: StockTakeSession,
  counted: readonly CountedProduct[],
): { items: number; value: number } {
  // The stock of today says nothing about a count that is closed.
  if (status === 'committed') return { items: committedVarianceCount ?? 0, value: Number(committedVarianceValue) };
  const differences = counted.filter(({ variance }) => variance !== 0);
  return { items: differences.length, value: sum(differences, ({ impact }) => Math.round(impact * 100)) / 100 };
}

export const percentOf = (part: number, whole: number): number => (whole ? Math.round((part / whole) * 100) : 0);
