/** A product whose stock on hand expires soon, or has expired. */
export interface ExpiringProduct {
  id: number;
  name: string;
  stock: number;
  shelfLifeDays: number | null;
  lastReceivedAt: string | null;
  expiresAt: string;
  /** Whole days; below zero once expired. */
  daysRemaining: number;
  costPrice: number | null;
  categoryName: string | null;
}

/** The bottles and crates that one supplier owes their deposit for. */
export interface EmptiesOnHandGroup {
  supplierId: number | null;
  supplierName: string | null;
  /** All kinds of containers of this supplier, on hand or not. */
  itemCount: number;
  totalEmpties: number;
  totalDepositValue: number;
  items: { id: number; name: string; stock: number; costPrice: number; depositValue: number }[];
}

/** What runs out before the next delivery could be here. */
export interface ReorderSuggestion {
  id: number;
  name: string;
  stock: number;
  costPrice: number | null;
  supplierId: number | null;
  supplierName: string | null;
  leadTimeDays: number;
  velocityPerDay: number;
  /** Null when nothing was sold. */
  daysOfStockLeft: number | null;
  /** Set by hand; null to work it out from the sales. */
  reorderPoint: number | null;
  reorderTargetQty: number | null;
  suggestedQty: number;
  usingManualThreshold: boolean;
  usingManualQty: boolean;
}
