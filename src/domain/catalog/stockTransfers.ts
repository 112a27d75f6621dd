/** Goods on their way from one branch to another. */
export interface StockTransfer {
  id: number;
  fromBranchId: number;
  toBranchId: number;
  status: TransferStatus;
  /** "push" when the source offers, "request" when the destination asks. */
  direction: 'push' | 'request';
  items: StockTransferItem[];
  note: string | null;
  supplier: string | null;
  logisticsName: string | null;
  receivedContactName: string | null;
  assignedDispatcherId: number | null;
  assignedDispatcherName: string | null;
  assignedReceiverId: number | null;
  assignedReceiverName: string | null;
  /** Days, "2026-12-23". */
  plannedTransferDate: string | null;
  plannedReceiveDate: string | null;
  assignedDispatcherContact: string | null;
  assignedReceiverContact: string | null;
  logisticsContact: string | null;
  logisticsIdType: string | null;
  logisticsIdNumber: string | null;
  proposedBy: number | null;
  proposedByName: string | null;
  proposedAt: string | null;
  approvedBy: number | null;
  approvedByName: string | null;
  approvedAt: string | null;
  rejectedBy: number | null;
  rejectedByName: string | null;
  rejectedAt: string | null;
  rejectionReason: string | null;
  sentBy: number | null;
  sentByName: string | null;
  sentAt: string | null;
  receivedBy: number | null;
  receivedByName: string | null;
  receivedAt: string | null;
  createdAt: string;
  updatedAt: string;
}

export type TransferStatus = 'proposed' | 'approved' | 'rejected' | 'cancelled' | 'sent' | 'received';

export interface StockTransferItem {
  productId: number;
  productSyncId: string | null;
  productName: string;
  /** In pieces; what the source gives. */
  qtyRequested: number;
  /** In pieces; null until the receipt. */
  qtyReceived: number | null;
  unitCost: number;
  /** As typed, in the unit of `orderMode`. */
  enteredQty: number;
  orderMode: 'wholesale' | 'retail';
  packsPerUnit?: number;
  wholesaleUnit?: string;
}

/** Who carries the goods, and how they showed it. */
export interface TransporterForm {
  logisticsName?: string;
  logisticsContact?: string;
  logisticsIdType?: string;
  logisticsIdNumber?: string;
}

export interface TransferForm extends TransporterForm {
  fromBranchId: number;
  toBranchId: number;
  direction: StockTransfer['direction'];
  items: (Pick<StockTransferItem, 'productId' | 'qtyRequested'> & Partial<StockTransferItem>)[];
  logisticsName: string;
  note?: string;
  supplier?: string;
  assignedDispatcherId?: number | null;
  assignedDispatcherContact?: string;
  assignedReceiverId?: number | null;
  assignedReceiverContact?: string;
  plannedTransferDate?: string;
  plannedReceiveDate?: string;
}

export interface TransferReceiptForm {
  items?: { productId: number; qtyReceived: number }[];
  receivedContactName?: string;
}

/** Why a transfer can't be sent, line by line. */
export interface TransferShortage {
  productId: number;
  productName: string;
  requested: number;
  available: number;
}

export type DisallowedItem = Pick<StockTransferItem, 'productId' | 'productName'>;
