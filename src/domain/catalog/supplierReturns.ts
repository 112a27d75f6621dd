export const CLAIM_TYPES = ['return', 'bad_order'] as const;
export const CLAIM_REASONS = ['expired', 'damaged', 'defective', 'other'] as const;
export const CLAIM_SETTLEMENTS = ['replaced', 'refunded', 'written_off'] as const;

export type ClaimSettlement = (typeof CLAIM_SETTLEMENTS)[number];

/** Goods that went back to their supplier, and what the shop got for them. */
export interface SupplierReturn {
  id: number;
  syncId: string;
  orvekAccountId: number;
  productId: number;
  productSyncId: string | null;
  branchId: number | null;
  productName: string;
  quantity: number;
  /** Decimal text, as all amounts here. */
  unitCost: string | null;
  totalValue: string | null;
  supplierId: number | null;
  supplierSyncId: string | null;
  supplierName: string | null;
  type: (typeof CLAIM_TYPES)[number];
  reason: (typeof CLAIM_REASONS)[number];
  notes: string | null;
  stockAdjustmentId: number | null;
  status: 'pending' | ClaimSettlement;
  refundAmount: string | null;
  replacedQty: number | null;
  settlementNotes: string | null;
  settledAt: string | null;
  settledBy: number | null;
  settledByName: string | null;
  createdBy: number | null;
  createdByName: string | null;
  createdAt: string;
  updatedAt: string;
}

export interface SupplierReturnForm extends Pick<SupplierReturn, 'productId' | 'quantity' | 'type' | 'reason'> {
  notes?: string;
  branchId?: number;
}

export interface ClaimSettlementForm {
  action: ClaimSettlement;
  replacedQty?: number;
  refundAmount?: number;
  notes?: string;
}
