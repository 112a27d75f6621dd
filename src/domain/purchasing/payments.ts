import { sum } from '../numbers.ts';
import type { PaymentSplit, PurchaseOrder } from './purchaseOrders.ts';

/** A payment to a supplier, for an order or a bill. */
export interface PurchaseOrderPayment {
  id: number;
  poId: number;
  amount: number;
  method: PaymentSource;
  reference: string | null;
  note: string | null;
  paidByUserId: number | null;
  paidByName: string | null;
  paidAt: string;
  /** The id of the expense in the payer's register. Null if the store fund paid. */
  adjustmentLinkId: string | null;
  /** A pending payment does not count as paid yet. Null means approved, as in older records. */
  status: 'pending' | 'approved' | 'rejected' | null;
  approvedByName: string | null;
  approvedAt: string | null;
  createdAt: string;
}

export interface ListedPayment extends PurchaseOrderPayment {
  /**
   * Whether the register that paid is still open. If so, the money of a rejected payment must go back into this
   * register.
   */
  isFromOpenRegister: boolean;
}

/**
 * Whether a payment came from a drawer that is closed now. Voiding such a payment changes no open drawer. A corrected
 * payment must come from the store fund, because the money did not leave today's drawer.
 */
export const isFromClosedDrawer = ({ method, adjustmentLinkId, isFromOpenRegister }: ListedPayment): boolean =>
  method === 'cash' && adjustmentLinkId !== null && !isFromOpenRegister;

/** Where the money comes from: the drawer or the e-wallet of the payer's open register, or the store fund. */
export type PaymentSource = 'cash' | 'ewallet' | 'fund';

export interface PaymentForm {
  /** Identifies the payment, so that a retry records it once. The screen generates this id. */
  syncId?: string;
  amount: number;
  method: PaymentSource;
  /** For an e-wallet payment: one of the accounts of the payer's register. */
  ewalletAccountSyncId?: string;
  reference?: string;
  note?: string;
}

/** The recorded payment, and the order after it. */
export interface PaymentResult {
  payment: PurchaseOrderPayment;
  purchaseOrder: PurchaseOrder;
}

/** A rejected payment, and whether its expense was removed from the register. */
export interface RejectedPayment {
  payment: PurchaseOrderPayment;
  reversedCashAdjustment: boolean;
}

export interface VoidedPayment {
  purchaseOrder: PurchaseOrder;
  reversedCashAdjustment: boolean;
}

/** Amounts that differ by less than this are taken as equal. */
export const TOLERANCE = 0.005;

export const isCovered = (total: number, paid: number): boolean => paid + TOLERANCE >= total;

export function nextPaymentStatus(total: number, paid: number): 'not_paid' | 'partial' | 'paid' {
  if (paid <= 0) return 'not_paid';
  return isCovered(total, paid) ? 'paid' : 'partial';
}

/** Whether a payment is part of the paid amount of its order: it is approved and not deleted. */
export function paymentCounts({
  status,
  deletedAt,
}: {
  status: PurchaseOrderPayment['status'];
  deletedAt: unknown;
}): boolean {
  return !deletedAt && (status === null || status === 'approved');
}

/** The payment fields of an order, computed from its payment splits. */
export function paymentFieldsOf(
  splits: readonly PaymentSplit[],
  totalCost: number,
): Pick<PurchaseOrder, 'paymentStatus' | 'paymentType' | 'paymentReference'> {
  const types = new Set(splits.map(({ type }) => type));
  return {
    paymentStatus: nextPaymentStatus(
      totalCost,
      sum(splits, ({ amount }) => amount),
    ),
    paymentType: types.size > 1 ? 'mixed' : (splits[0]?.type ?? null),
    paymentReference: (splits.length === 1 && splits[0]!.reference) || null,
  };
}
