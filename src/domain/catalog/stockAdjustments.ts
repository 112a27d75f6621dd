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

/** The reasons that people give, the others are written by returns and transfers. Each has its usual direction. */
export const STOCK_ADJUST_REASONS = [
  { code: 'spoilage', label: 'Spoilage', sign: -1, hint: 'Item went bad (food, moisture damage, etc.)' },
  { code: 'expired', label: 'Expired', sign: -1, hint: 'Past expiry date, removed from shelf' },
  { code: 'damage', label: 'Damaged', sign: -1, hint: 'Broken, dropped, dented' },
  { code: 'theft', label: 'Theft', sign: -1, hint: 'Caught or reasonably suspected' },
  {
    code: 'internal_use',
    label: 'Internal use',
    sign: -1,
    hint: 'Consumed by the store itself (cleaning supplies, etc.)',
  },
  { code: 'giveaway', label: 'Giveaway', sign: -1, hint: 'Handed out as promo, sample, or apology' },
  { code: 'correction', label: 'Correction', sign: 1, hint: 'Data-entry fix (cashier typed 12 instead of 1)' },
  { code: 'stock_take', label: 'Inventory count', sign: 1, hint: 'Variance found during a manual count' },
] as const satisfies { code: StockAdjustmentReason; label: string; sign: 1 | -1; hint: string }[];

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

export interface StockAdjustmentForm {
  /** Names the movement: sent twice, it is one. */
  syncId: string;
  productId: number;
  deltaQty: number;
  reason: StockAdjustmentReason;
  note?: string;
  /** Without one it is the shop's default branch. */
  branchId?: number;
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
