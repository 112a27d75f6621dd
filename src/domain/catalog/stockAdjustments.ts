import { withoutNoise } from '../numbers.ts';
import type { ProductRecord } from './products.ts';

/** What is sold by weight also moves by weight, all else in whole pieces. */
export type Movable = Pick<ProductRecord, 'allowFraction'>;

/** A quantity in the steps in which the stock of a product moves: of goods sold whole in pieces, halves upward. */
export const inStockSteps = ({ allowFraction }: Movable, quantity: number): number =>
  (allowFraction ? withoutNoise(quantity) : Math.round(quantity)) || 0;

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
  /** The usual direction. */
  sign: 1 | -1;
  /** Nobody wanted it to go: it counts in Top Losses. */
  isLoss: boolean;
  hint: string;
}

/** The reasons that people give. The others are written by returns and transfers. */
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
export const LOSSES = LOSS_REASONS.join(' / ');

/** A movement of stock that is neither a sale nor a delivery. */
export interface StockAdjustment {
  id: number;
  syncId: string;
  orvekAccountId: number;
  productId: number;
  productSyncId: string | null;
  /** Null when the account had no branch. */
  branchId: number | null;
  /** What came in, or as a negative number what went out, `inStockSteps`. */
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
  /** "written_off": the supplier gave nothing for them. */
  byReason: Partial<Record<StockAdjustmentReason | 'written_off', number>>;
}

/** The costliest products, and what all of them come to. */
export interface SpoilageReport {
  withinDays: number;
  items: SpoilageRate[];
  /** Where it was asked for; not every server knows it. */
  total?: { products: number; value: number };
}
