import { withoutRoundingNoise } from '../numbers.ts';
import type { ProductRecord } from './products.ts';

export type FractionRule = Pick<ProductRecord, 'allowFraction'>;

/** Rounds a quantity to whole pieces, halves up, unless fractions are allowed. */
export const roundToStockStep = ({ allowFraction }: FractionRule, quantity: number): number =>
  (allowFraction ? withoutRoundingNoise(quantity) : Math.round(quantity)) || 0;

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

interface GivenReason {
  label: string;
  /** Whether the reason usually adds stock or removes it. */
  sign: 1 | -1;
  /** Whether the goods are a loss, which is listed under Top Losses. */
  isLoss: boolean;
  hint: string;
}

/** The reasons that people can choose. Returns and transfers write the others. */
const given: Record<Exclude<StockAdjustmentReason, 'supplier_return' | 'transfer_out' | 'transfer_in'>, GivenReason> = {
  spoilage: { label: 'Spoilage', sign: -1, isLoss: true, hint: 'Item went bad (food, moisture damage, etc.)' },
  expired: { label: 'Expired', sign: -1, isLoss: true, hint: 'Past expiry date, removed from shelf' },
  damage: { label: 'Damaged', sign: -1, isLoss: true, hint: 'Broken, dropped, dented' },
  theft: { label: 'Theft', sign: -1, isLoss: true, hint: 'Caught or reasonably suspected' },
  internal_use: {
    label: 'Internal use',
    sign: -1,
    isLoss: false,
    hint: 'Consumed by the store itself (cleaning supplies, etc.)',
  },
  giveaway: { label: 'Giveaway', sign: -1, isLoss: false, hint: 'Handed out as promo, sample, or apology' },
  correction: { label: 'Correction', sign: 1, isLoss: false, hint: 'Data-entry fix (cashier typed 12 instead of 1)' },
  stock_take: { label: 'Inventory count', sign: 1, isLoss: false, hint: 'Variance found during a manual count' },
};
export const STOCK_ADJUST_REASONS = (Object.keys(given) as (keyof typeof given)[]).map((code) => ({
  code,
  ...given[code],
}));
export const LOSS_REASONS = STOCK_ADJUST_REASONS.filter(({ isLoss }) => isLoss).map(({ code }) => code);
/** "spoilage / expired / damage / theft" */
export const LOSS_REASONS_TEXT = LOSS_REASONS.join(' / ');

/** A change of stock that is neither a sale nor a delivery. */
export interface StockAdjustment {
  id: number;
  syncId: string;
  orvekAccountId: number;
  productId: number;
  productSyncId: string | null;
  /** Null if the business had no branch yet. */
  branchId: number | null;
  /** The change of stock, in pieces. Negative for goods that left. */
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
  /** Identifies the adjustment, so that a retry does not add it twice. */
  syncId: string;
  productId: number;
  deltaQty: number;
  reason: StockAdjustmentReason;
  note?: string;
  /** If it is absent, the default branch is used. */
  branchId?: number;
}

/** The losses of one product. */
export interface ProductLosses {
  productId: number;
  productName: string;
  currentStock: number;
  totalLossQty: number;
  totalLossValue: number;
  adjustmentCount: number;
  /** The lost quantities by reason. "written_off" are claimed goods for which the supplier gave nothing. */
  byReason: Partial<Record<StockAdjustmentReason | 'written_off', number>>;
}

/** The products with the highest losses, and the total of all. */
export interface LossReport {
  withinDays: number;
  items: ProductLosses[];
  /** Only if it was requested. Older servers do not send it. */
  total?: { products: number; value: number };
}
