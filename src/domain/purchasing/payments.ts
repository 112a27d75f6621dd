import { sum } from '../numbers.ts';
import type { PaymentSplit, PurchaseOrder } from './purchaseOrders.ts';

/** Money that went to a supplier, for an order or a bill. */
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
  /** The expense in the payer's register; null when the store fund paid. */
  adjustmentLinkId: string | null;
  /** What waits for approval is not paid yet. Null as well counts as approved. */
  status: 'pending' | 'approved' | 'rejected' | null;
  approvedByName: string | null;
  approvedAt: string | null;
  createdAt: string;
}

export interface ListedPayment extends PurchaseOrderPayment {
  /** Whether the register that paid is still open, and so expects the money of a rejected payment. */
  isFromOpenRegister: boolean;
}

/** Voiding it changes no drawer that somebody still counts, and paying again from today's would leave that one over. */
export const isFromClosedDrawer = ({ method, adjustmentLinkId, isFromOpenRegister }: ListedPayment): boolean =>
  method === 'cash' && adjustmentLinkId !== null && !isFromOpenRegister;

/** From the drawer or the e-wallet of the payer's open register, or from the store fund. */
export type PaymentSource = 'cash' | 'ewallet' | 'fund';

export interface PaymentForm {
  /** Made by the screen: sent again after a lost answer, the payment counts once. */
  syncId?: string;
  amount: number;
  method: PaymentSource;
  /** Of those that the payer's register holds; the only one when absent. */
  ewalletAccountSyncId?: string;
  reference?: string;
  note?: string;
}

/** What is recorded and what it has made of the order. */
export interface PaymentResult {
  payment: PurchaseOrderPayment;
  purchaseOrder: PurchaseOrder;
}

/** With whether an expense was taken out of a register again. */
export interface RejectedPayment {
  payment: PurchaseOrderPayment;
  reversedCashAdjustment: boolean;
}

export interface VoidedPayment {
  purchaseOrder: PurchaseOrder;
  reversedCashAdjustment: boolean;
}

/** Amounts that differ by less than this are the same. */
export const TOLERANCE = 0.005;

export const isCovered = (total: number, paid: number): boolean => paid + TOLERANCE >= total;

export function nextPaymentStatus(total: number, paid: number): 'not_paid' | 'partial' | 'paid' {
  if (paid <= 0) return 'not_paid';
  return isCovered(total, paid) ? 'paid' : 'partial';
}

export function paymentCounts({
  status,
  deletedAt,
}: {
  status: PurchaseOrderPayment['status'];
  deletedAt: unknown;
}): boolean {
  return !deletedAt && (status === null || status === 'approved');
}

/** How an order says that it is paid, from the parts that were written down. */
export function splitLabels(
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
