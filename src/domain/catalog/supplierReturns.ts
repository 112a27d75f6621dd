import { groupedBy } from '../groups.ts';
import type { FractionRule } from './stockAdjustments.ts';

export const CLAIM_TYPES = ['return', 'bad_order'] as const;
export const CLAIM_REASONS = ['expired', 'damaged', 'defective', 'other'] as const;
export const CLAIM_SETTLEMENTS = ['replaced', 'refunded', 'written_off'] as const;

/** "bad_order": defective goods that wait for the supplier. "return": goods that the supplier took at once. */
export type ClaimType = (typeof CLAIM_TYPES)[number];
export type ClaimReason = (typeof CLAIM_REASONS)[number];
export type ClaimSettlement = (typeof CLAIM_SETTLEMENTS)[number];

export const CLAIM_TYPE_LABELS: Record<ClaimType, string> = { bad_order: 'Bad Order', return: 'Return' };

/** Goods that go back to their supplier, and what the shop gets for them. */
export interface SupplierReturn {
  id: number;
  syncId: string;
  orvekAccountId: number;
  productId: number;
  productSyncId: string | null;
  branchId: number | null;
  productName: string;
  quantity: number;
  /** Decimal text, like all amounts of this record. */
  unitCost: string | null;
  totalValue: string | null;
  supplierId: number | null;
  supplierSyncId: string | null;
  supplierName: string | null;
  type: ClaimType;
  reason: ClaimReason;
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
  /** Identifies the claim, so that a retry does not add it twice. */
  syncId?: string;
  notes?: string;
  branchId?: number;
}

export interface ClaimSettlementForm {
  action: ClaimSettlement;
  replacedQty?: number;
  refundAmount?: number;
  notes?: string;
}

/**
 * The stock rule for a replacement. Its quantity may have decimals if the product is sold by weight, or if the returned
 * quantity had decimals.
 */
export const replacementStockRule = (
  { quantity }: Pick<SupplierReturn, 'quantity'>,
  product: FractionRule | undefined,
): FractionRule => ({
  allowFraction: !!product?.allowFraction || !Number.isInteger(quantity),
});

/** The part of the printed bad-order form for one supplier. */
export interface BadOrderFormGroup {
  supplierName: string;
  items: BadOrderFormItem[];
}

export interface BadOrderFormItem extends Pick<SupplierReturn, 'productName' | 'type' | 'reason' | 'quantity'> {
  unitCost: number | null;
  totalValue: number | null;
  notes?: string | null;
}

/** Shown in place of a supplier name for goods without a supplier. */
export const NO_SUPPLIER = '—';

/** Groups claims by supplier, in the order of the list. */
export function badOrderFormGroups(claims: readonly SupplierReturn[]): BadOrderFormGroup[] {
  const groups = groupedBy(claims, ({ supplierName }) => supplierName ?? NO_SUPPLIER);
  return [...groups].map(([supplierName, ofSupplier]) => ({ supplierName, items: ofSupplier.map(badOrderFormItem) }));
}

function badOrderFormItem(claim: SupplierReturn): BadOrderFormItem {
  const { productName, type, reason, quantity, unitCost, totalValue, notes } = claim;
  const amount = (text: string | null) => (text === null ? null : Number(text));
  return { productName, type, reason, quantity, unitCost: amount(unitCost), totalValue: amount(totalValue), notes };
}

/** The amount that the supplier owes for an item. Undefined if its cost is unknown. */
export function claimedValue({ totalValue, unitCost, quantity }: BadOrderFormItem): number | undefined {
  return totalValue ?? (unitCost === null ? undefined : unitCost * quantity);
}
