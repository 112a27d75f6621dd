import type { PiecesToCome } from '../purchasing/receivedGoods.ts';

/** A product that expires soon, or has expired, even if it is out of stock. */
export interface ExpiringProduct {
  id: number;
  name: string;
  stock: number;
  shelfLifeDays: number | null;
  lastReceivedAt: string | null;
  expiresAt: string;
  /** Whole days until it expires. Negative after that. */
  daysRemaining: number;
  costPrice: number | null;
  categoryName: string | null;
}

/** The empty bottles and crates that go back to one supplier for their deposit. */
export interface EmptiesOnHandGroup {
  supplierId: number | null;
  supplierName: string | null;
  /** The number of container products of this supplier, including those without stock. */
  itemCount: number;
  totalEmpties: number;
  totalDepositValue: number;
  items: { id: number; name: string; stock: number; costPrice: number; depositValue: number }[];
}

/** A product to order now: it sells out soon, or its stock has reached the reorder point that somebody has set. */
export interface ReorderSuggestion {
  id: number;
  name: string;
  stock: number;
  costPrice: number | null;
  supplierId: number | null;
  supplierName: string | null;
  leadTimeDays: number;
  velocityPerDay: number;
  /** Null without net sales within `REORDER_VELOCITY_WINDOW_DAYS`. */
  daysOfStockLeft: number | null;
  /** The stock at which to reorder, if somebody has set it. Null to compute it from the sales. */
  reorderPoint: number | null;
  reorderTargetQty: number | null;
  /** Does not deduct `toCome`, because a forgotten order would hide an empty shelf. */
  suggestedQty: number;
  /** What open purchase orders of all branches still bring. Absent if that is nothing, and on older servers. */
  toCome?: PiecesToCome;
  usingManualThreshold: boolean;
  usingManualQty: boolean;
}
