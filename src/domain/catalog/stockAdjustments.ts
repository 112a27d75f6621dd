export const STOCK_ADJUSTMENT_REASONS = [
  'stock_take',
  'spoilage',
  'damage',
  'expired',
  'theft',
  'internal_use',
  'giveaway',
  'correction',
  'supplier_return',
  'transfer_out',
  'transfer_in',
] as const;
export type StockAdjustmentReason = (typeof STOCK_ADJUSTMENT_REASONS)[number];

/** What is gone for good, without money or goods in return. */
export const LOSS_REASONS = ['spoilage', 'expired', 'damage', 'theft'] as const satisfies StockAdjustmentReason[];

/** A movement of stock that is neither a sale nor a delivery. */
export interface StockAdjustment {
  id: number;
  syncId: string;
  orvekAccountId: number;
  productId: number;
  productSyncId: string | null;
  /** Null when the account had no branch. */
  branchId: number | null;
  /** Whole pieces: those that came in, or as a negative number those that went out. */
  deltaQty: number;
  reason: StockAdjustmentReason;
  note: string | null;
  /** Decimal text. */
  costAtAdjustment: string | null;
  stockTakeSessionId: number | null;
  transferId: number | null;
  createdBy: number | null;
  createdByName: string | null;
  createdAt: string;
  updatedAt: string;
}

/** What one product cost the shop in pieces that nobody bought. */
export interface SpoilageRate {
  productId: number;
  productName: string;
  currentStock: number;
  totalLossQty: number;
  totalLossValue: number;
  adjustmentCount: number;
  byReason: Partial<Record<(typeof LOSS_REASONS)[number], number>>;
}
