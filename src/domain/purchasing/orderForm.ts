import type { PaymentSplit, PurchaseOrder, PurchaseOrderForm } from './purchaseOrders.ts';

/** An order in the editor. An empty text means no value. */
export interface OrderDraft
  extends Pick<
    PurchaseOrder,
    | 'supplier'
    | 'paymentStatus'
    | 'items'
    | 'discountAmount'
    | 'discountType'
    | 'discountPropagateToCost'
    | 'extraCharges'
    | 'extraChargesPropagateToCost'
  > {
  supplierContact: string;
  /** A day such as "2026-12-23", like `expectedDeliveryDate`. */
  orderDate: string;
  expectedDeliveryDate: string;
  /** If there are payment splits, `paymentStatus`, `paymentType` and `paymentReference` are ignored. */
  paymentSplits: PaymentSplit[];
  paymentType: string;
  paymentReference: string;
  notes: string;
}

export const BLANK_ORDER: OrderDraft = {
  supplier: '',
  supplierContact: '',
  orderDate: '',
  expectedDeliveryDate: '',
  paymentSplits: [],
  paymentStatus: 'not_paid',
  paymentType: '',
  paymentReference: '',
  notes: '',
  items: [],
  discountAmount: 0,
  discountType: 'amount',
  discountPropagateToCost: true,
  extraCharges: [],
  extraChargesPropagateToCost: true,
};

export function purchaseOrderToForm(order: PurchaseOrder): OrderDraft {
  return {
    supplier: order.supplier,
    supplierContact: order.supplierContact ?? '',
    orderDate: order.orderDate?.slice(0, 10) ?? '',
    expectedDeliveryDate: order.expectedDeliveryDate?.slice(0, 10) ?? '',
    paymentSplits: order.paymentSplits,
    paymentStatus: order.paymentStatus,
    paymentType: order.paymentType ?? '',
    paymentReference: order.paymentReference ?? '',
    notes: order.notes ?? '',
    items: order.items,
    discountAmount: order.discountAmount,
    discountType: order.discountType,
    discountPropagateToCost: order.discountPropagateToCost,
    extraCharges: order.extraCharges,
    extraChargesPropagateToCost: order.extraChargesPropagateToCost,
  };
}

/** The start of a day in UTC, so that every device reads the same day. */
const instantOf = (day: string) => (day ? `${day}T00:00:00.000Z` : undefined);

/** Sorts "Rice 2kg" before "rice 10kg". */
const byName = new Intl.Collator(undefined, { sensitivity: 'base', numeric: true });

/** Builds the request for an order. Empty fields are left out. */
export function purchaseOrderFormToPayload(draft: OrderDraft): PurchaseOrderForm {
  const { paymentSplits, paymentStatus, paymentType, paymentReference, ...rest } = draft;
  return {
    ...rest,
    ...(paymentSplits.length > 0
      ? { paymentSplits }
      : {
          paymentStatus,
          paymentType: paymentType || undefined,
          paymentReference: paymentReference || undefined,
        }),
    supplierContact: draft.supplierContact || undefined,
    notes: draft.notes || undefined,
    orderDate: instantOf(draft.orderDate),
    expectedDeliveryDate: instantOf(draft.expectedDeliveryDate),
    items: draft.items.toSorted((a, b) => byName.compare(a.productName, b.productName)),
    discountAmount: draft.discountAmount || undefined,
    extraCharges: draft.extraCharges.length > 0 ? draft.extraCharges : undefined,
  };
}
