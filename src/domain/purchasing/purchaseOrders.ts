/** What the shop owes a supplier: goods that were ordered, or, with an `expenseCategory`, a bill. */
export interface PurchaseOrder {
  id: number;
  /** "PO-261223-0001" */
  poNumber: string;
  /** Whose stock the goods raise. */
  branchId: number | null;
  supplier: string;
  supplierContact: string | null;
  status: PurchaseOrderStatus;
  orderDate: string | null;
  expectedDeliveryDate: string | null;
  paymentStatus: PurchaseOrderPaymentStatus;
  /** "cash", "cheque", "online_transfer", "ewallet", "fund", or "mixed" of several. */
  paymentType: string | null;
  paymentReference: string | null;
  paymentSplits: PaymentSplit[];
  items: PurchaseOrderItem[];
  totalCost: number;
  /** A percentage or an amount, by `discountType`. */
  discountAmount: number;
  discountType: 'amount' | 'percent';
  /** Whether the discount lowers what a piece has cost. */
  discountPropagateToCost: boolean;
  extraCharges: ExtraCharge[];
  extraChargesPropagateToCost: boolean;
  amountPaid: number;
  expenseCategory: string | null;
  notes: string | null;
  createdBy: number | null;
  createdByName: string | null;
  receivedBy: number | null;
  receivedByName: string | null;
  /** Of all deliveries, the latest last. */
  receivedItems: ReceivedItem[] | null;
  receivedAt: string | null;
  /** A delivery that waits for approval. */
  pendingReceiveItems: ReceivedItem[] | null;
  pendingReceiveByUserId: number | null;
  pendingReceiveByName: string | null;
  pendingReceiveAt: string | null;
  pendingReceiveNotes: string | null;
  createdAt: string;
  /** In the list only. */
  lastPaidByName?: string | null;
  /** What cashiers have paid and nobody has approved. In the list only; not every server sends it. */
  amountToApprove?: number;
}

/** What a list shows of each order. The rest is read when somebody opens one or does something with it. */
export const LISTED_FIELDS = [
  'id',
  'poNumber',
  'supplier',
  'supplierContact',
  'status',
  'orderDate',
  'expectedDeliveryDate',
  'paymentStatus',
  'totalCost',
  'amountPaid',
  'expenseCategory',
  'receivedByName',
  'receivedAt',
  'pendingReceiveItems',
  'pendingReceiveNotes',
  'createdAt',
] as const satisfies (keyof PurchaseOrder)[];

export interface ListedOrder
  extends Pick<PurchaseOrder, (typeof LISTED_FIELDS)[number] | 'lastPaidByName' | 'amountToApprove'> {
  itemCount: number;
  /** Not every server sends them. */
  paymentSplits?: PaymentSplit[];
}

/** An order as it is written down; what is left out is empty. */
export interface PurchaseOrderForm
  extends Pick<PurchaseOrder, 'supplier' | 'items'>,
    Partial<
      Pick<
        PurchaseOrder,
        | 'supplierContact'
        | 'orderDate'
        | 'expectedDeliveryDate'
        | 'branchId'
        | 'paymentSplits'
        | 'paymentStatus'
        | 'paymentType'
        | 'paymentReference'
        | 'notes'
        | 'discountAmount'
        | 'discountType'
        | 'discountPropagateToCost'
        | 'extraCharges'
        | 'extraChargesPropagateToCost'
      >
    > {
  /** Made by the screen: sent again after a lost answer, a new order is there once. */
  syncId?: string;
}

/** A bill that is paid in portions and brings no goods. */
export interface PayableExpenseForm {
  syncId?: string;
  amount: number;
  category: string;
  /** Who is paid. */
  payee?: string;
  supplierContact?: string;
  note?: string;
}

/** An expense of a register that becomes an order: it names the register and the time of the entry. */
export interface ConversionForm extends Omit<PurchaseOrderForm, 'branchId' | 'syncId'> {
  /** Made by the screen: sent again after a lost answer, the expense is converted once. */
  requestId?: string;
  fundId: number;
  expenseTime: string;
}

/** A "draft" was paid from a register before anybody knew its lines; an "expense" is a bill that brings no goods. */
export type PurchaseOrderStatus =
  'draft' | 'pending' | 'ordered' | 'partially_received' | 'received' | 'cancelled' | 'expense';

/** Some of its goods have come, or all. */
export const isDelivered = (status?: PurchaseOrderStatus): boolean =>
  status === 'partially_received' || status === 'received';

export type PurchaseOrderPaymentStatus = 'not_paid' | 'partial' | 'paid' | 'on_credit';

export interface PaymentSplit {
  type: string;
  amount: number;
  reference?: string;
}

export interface ExtraCharge {
  label: string;
  amount: number;
}

export interface PurchaseOrderItem {
  productId: number;
  productName: string;
  /** In the unit of `orderMode`, like the cost. */
  quantity: number;
  unitCost: number;
  orderMode: 'retail' | 'wholesale';
  packsPerUnit?: number;
  wholesaleUnit?: string;
}

export interface ReceivedItem extends Omit<PurchaseOrderItem, 'quantity'> {
  orderedQty: number;
  receivedQty: number;
  expiresAt: string | null;
  /** Older pieces are left: the product keeps their date. */
  keepsOldExpiry?: boolean;
  /** Selling prices that were proposed with the delivery. */
  newPricePiece?: number;
  newPriceWholesale?: number;
  emptiesReturned?: number;
  isContainerDeposit?: boolean;
  /** Given when it comes into stock: its name on all devices, and the time, which all lines of a delivery share. */
  id?: string;
  receivedAt?: string;
  /** Who has counted it in. */
  receivedByName?: string;
  /** The product had been deleted: these goods are in no stock. */
  isDeleted?: boolean;
}

/** A supplier paid from the register; what was bought is written down later. */
export interface PurchaseDraftForm {
  /** Made by the screen: sent again after a lost answer, the draft counts once. */
  syncId?: string;
  amount: number;
  supplier: string;
  supplierContact?: string;
  note?: string;
  paymentType: DraftPaymentType;
  /** Of an online transfer. */
  referenceNumber?: string;
  ewalletAccountSyncId?: string;
}

export type DraftPaymentType = 'cash' | 'cheque' | 'online_transfer';
