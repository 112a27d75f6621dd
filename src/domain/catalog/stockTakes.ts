import { numberOrZero, sum } from '../numbers.ts';
import { type FractionRule, roundToStockStep, type StockAdjustment } from './stockAdjustments.ts';

/** A stock take: a count of what one branch holds, in one category or in all. */
export interface StockTakeSession {
  id: number;
  syncId: string;
  orvekAccountId: number;
  name: string;
  notes: string | null;
  status: 'open' | 'committed' | 'cancelled';
  branchId: number | null;
  /** Null for all categories. */
  categoryId: number | null;
  categorySyncId: string | null;
  /** The counts by product id. */
  counts: Record<string, StockTakeCount>;
  plannedItemCount: number;
  committedVarianceCount: number | null;
  /** The value of all differences at cost. Losses and gains both raise it. Decimal text. */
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

/** A stock take in the list of sessions. */
export interface ListedStockTake extends Omit<StockTakeSession, 'counts'> {
  countedItems: number;
  /**
   * The number of products that must be counted again, because their stock was corrected after the count. 0 while the
   * stock take is open.
   */
  toCountAgain: number;
}

export interface StockTakeCount {
  qty: number;
  countedAt: number;
  countedBy: number | null;
  countedByName: string | null;
  /**
   * Marks a doubtful count: the stock was corrected after it, and nobody can tell whether it already includes the
   * correction.
   */
  isCorrected?: true;
}

export interface StockTakeProductRow {
  id: number;
  syncId: string | null;
  name: string;
  categoryId: number | null;
  allowFraction: boolean;
  /** The stock that the count is compared with. Decimal text. */
  stock: string;
  costPrice: string;
}

export interface StockTakeDetail {
  session: StockTakeSession;
  products: StockTakeProductRow[];
}

export interface StockTakeForm {
  /** Identifies the new session, so that a retry does not start it twice. */
  syncId?: string;
  name: string;
  notes?: string;
  categoryId?: number | null;
  branchId?: number | null;
}

export interface StockTakeCountsForm {
  /** Quantities by product id. */
  counts: Record<string, number>;
  /**
   * How many milliseconds ago each product was counted. Counts may wait for a connection, and the shop sells meanwhile.
   */
  countedAgo?: Record<string, number>;
  /** Products whose count was cleared. */
  removed?: number[];
}

/** Merges the counts that a save returned into all counts of the session. The response has only the saved ones. */
export function applySavedCounts(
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

/** The counted quantity less the recorded stock. Negative if goods are missing. */
export const stockVariance = (product: FractionRule & { stock: string }, counted: number): number =>
  roundToStockStep(product, counted - numberOrZero(product.stock));

/** A counted product, compared with its recorded stock. */
export interface CountedProduct {
  product: StockTakeProductRow;
  counted: number;
  variance: number;
  /** The value of the difference at cost, positive for losses and gains. */
  impact: number;
}

/** Compares the counted products with their recorded stock. Products without a count are left out. */
export function compareCounts(
  products: readonly StockTakeProductRow[],
  countOf: (productId: number) => number | undefined,
): CountedProduct[] {
  return products.flatMap((product) => {
    const counted = countOf(product.id);
    if (counted === undefined) return [];
    const variance = stockVariance(product, counted);
    const worth = Math.abs(variance) * (Number(product.costPrice) || 0);
    // A part of a kilo rarely costs whole centavos.
    const impact = product.allowFraction ? Math.round(worth * 100) / 100 : worth;
    return [{ product, counted, variance, impact }];
  });
}

/** The number of differences that a commit writes or has written, and their total value. */
export function varianceTotals(
  { status, committedVarianceCount, committedVarianceValue }: StockTakeSession,
  counted: readonly CountedProduct[],
): { items: number; value: number } {
  // Use the stored figures of a committed count, because the stock has changed since.
  if (status === 'committed') return { items: committedVarianceCount ?? 0, value: Number(committedVarianceValue) };
  const differences = counted.filter(({ variance }) => variance !== 0);
  return { items: differences.length, value: sum(differences, ({ impact }) => Math.round(impact * 100)) / 100 };
}

export const percentOf = (part: number, whole: number): number => (whole ? Math.round((part / whole) * 100) : 0);
