import type { StockAdjustment } from './stockAdjustments.ts';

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

export interface StockTakeCount {
  qty: number;
  countedAt: number;
  countedBy: number | null;
  countedByName: string | null;
}

export interface StockTakeProductRow {
  id: number;
  syncId: string | null;
  name: string;
  categoryId: number | null;
  /** Decimal text: what the count is compared with. */
  stock: string;
  costPrice: string;
}

export interface StockTakeDetail {
  session: StockTakeSession;
  products: StockTakeProductRow[];
}

export interface StockTakeForm {
  name: string;
  notes?: string;
  categoryId?: number | null;
  branchId?: number | null;
}

export interface StockTakeCountsForm {
  /** Quantities by product id. */
  counts: Record<string, number>;
  /** Products whose count was cleared. */
  removed?: number[];
}

export interface StockTakeResult {
  session: StockTakeSession;
  adjustments: StockAdjustment[];
}

/** Whole pieces by which the shelf differs from the books; halves upward. */
export const stockVariance = (counted: number, stock: number): number => Math.round(counted - stock) || 0;
