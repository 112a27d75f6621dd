/** An order of goods from a supplier, or, with an `expenseCategory`, a bill. */
export interface PurchaseOrder {
  id: number;
  /** "PO-261223-0001" */
  poNumber: string;
  /** The branch whose stock gets the goods. */
  branchId: number | null;
  supplier: string;
  supplierContact: string | null;
  status: PurchaseOrderStatus;
  orderDate: string | null;
  expectedDeliveryDate: string | null;
  paymentStatus: PurchaseOrderPaymentStatus;
  /** "cash", "cheque", "online_transfer", "ewallet", "fund", or "mixed" for several. */
  paymentType: string | null;
  paymentReference: string | null;
  paymentSplits: PaymentSplit[];
  items: PurchaseOrderItem[];
  totalCost: number;
  /** A percentage or an amount, by `discountType`. */
  discountAmount: number;
  discountType: 'amount' | 'percent';
  /** Whether the discount lowers the cost of the goods. */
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
  /** The received lines of all deliveries, not sorted by time. */
  receivedItems: ReceivedItem[] | null;
  receivedAt: string | null;
  /** A delivery that waits for approval. */
  pendingReceiveItems: ReceivedItem[] | null;
  pendingReceiveByUserId: number | null;
  pendingReceiveByName: string | null;
  pendingReceiveAt: string | null;
  pendingReceiveNotes: string | null;
  createdAt: string;
  /** Only in GET responses. */
  lastPaidByName?: string | null;
  /** Payments that wait for approval. Only in GET responses, and not from older servers. */
  amountToApprove?: number;
}

/** The fields of an order in lists. The others are read when somebody opens the order. */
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
  /** Older servers do not send them. */
  paymentSplits?: PaymentSplit[];
}

/** An order as the form sends it. Absent fields are empty. */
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
  /** Identifies a new order, so that a retry does not add it twice. The screen generates this id. */
  syncId?: string;
}

/** A new bill, which brings no goods and can be paid in parts. */
export interface PayableExpenseForm {
  syncId?: string;
  amount: number;
  category: string;
  /** The person or company to pay. */
  payee?: string;
  supplierContact?: string;
  note?: string;
}

/** The request that turns an expense of a register into an order. `fundId` and `expenseTime` identify the expense. */
export interface ConversionForm extends Omit<PurchaseOrderForm, 'branchId' | 'syncId'> {
  /** The idempotency key, so that a retry converts the expense once. The screen generates the key. */
  requestId?: string;
  fundId: number;
  expenseTime: string;
}

/** A "draft" was paid from a register before its items were entered. An "expense" is a bill without goods. */
export type PurchaseOrderStatus =
  'draft' | 'pending' | 'ordered' | 'partially_received' | 'received' | 'cancelled' | 'expense';

/** Whether the status says that goods were received. */
export const isAnyReceived = (status?: PurchaseOrderStatus): boolean =>
  status === 'partially_received' || status === 'received';

/** Whether the status says that an order was completed or cancelled. */
export const isOrderOver = (status: PurchaseOrderStatus): boolean => status === 'received' || status === 'cancelled';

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
  /** In the unit of `orderMode`, like `unitCost`. */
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
  /** Whether the product keeps the expiry date of the old stock. */
  keepsOldExpiry?: boolean;
  /** New selling prices that were entered with the delivery. */
  newPricePiece?: number;
  newPriceWholesale?: number;
  emptiesReturned?: number;
  isContainerDeposit?: boolean;
  /**
   * The id of the line on all devices, set when the delivery is recorded. All lines of a delivery have the same
   * `receivedAt`.
   */
  id?: string;
  receivedAt?: string;
  /** The person who received the goods. */
  receivedByName?: string;
  /** Whether the product was deleted before the delivery. Such goods were not added to stock. */
  isDeleted?: boolean;
}

/** A payment to a supplier from the register. The goods are entered later. */
export interface PurchaseDraftForm {
  /** Identifies the draft, so that a retry does not add it twice. The screen generates this id. */
  syncId?: string;
  amount: number;
  supplier: string;
  supplierContact?: string;
  note?: string;
  paymentType: DraftPaymentType;
  /** Only for an online transfer. */
  referenceNumber?: string;
  ewalletAccountSyncId?: string;
}

export type DraftPaymentType = 'cash' | 'cheque' | 'online_transfer';
