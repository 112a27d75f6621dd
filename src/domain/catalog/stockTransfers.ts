import { sum, withoutRoundingNoise } from '../numbers.ts';
import type { ProductRecord } from './products.ts';

/** A transfer of goods from one branch to another. */
export interface StockTransfer {
  id: number;
  fromBranchId: number;
  toBranchId: number;
  status: TransferStatus;
  /** "push" if the source branch offers the goods, "request" if the destination asks for them. */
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
  /** A day such as "2026-12-23", like `plannedReceiveDate`. */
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
  /** The pieces that the source branch gives. */
  qtyRequested: number;
  /** The received pieces. Null until the goods arrive. */
  qtyReceived: number | null;
  unitCost: number;
  /** The typed quantity, in the unit of `orderMode`. */
  enteredQty: number;
  orderMode: 'wholesale' | 'retail';
  packsPerUnit?: number;
  wholesaleUnit?: string;
  /** Whether the product was deleted before the goods were sent or received. Its pieces are not part of any stock. */
  isDeleted?: boolean;
}

/** The person who transports the goods, and the ID card that they showed. */
export interface TransporterForm {
  logisticsName?: string;
  logisticsContact?: string;
  logisticsIdType?: string;
  logisticsIdNumber?: string;
}

export interface TransferForm extends TransporterForm {
  /** Identifies the new transfer, so that a retry does not add it twice. */
  syncId?: string;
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

/** A product of which the source branch has too little for the transfer. */
export interface TransferShortage {
  productId: number;
  productName: string;
  requested: number;
  available: number;
}

export type DisallowedItem = Pick<StockTransferItem, 'productId' | 'productName'>;

/** The ID cards that a transporter can show. */
export const logisticsIdTypes = [
  "Driver's License",
  'Passport',
  'National ID',
  'Postal ID',
  'UMID',
  'SSS ID',
  'PRC ID',
  "Voter's ID",
  'Company ID',
  'Other',
] as const;

/** "2 cases (48 units)" if wholesale units were requested, else the number of pieces. */
export function formatTransferQty(item: StockTransferItem): string {
  const { orderMode, packsPerUnit = 1, enteredQty, wholesaleUnit, qtyRequested } = item;
  if (orderMode !== 'wholesale' || packsPerUnit <= 1 || !enteredQty) return String(qtyRequested);
  return `${enteredQty} ${wholesaleUnit || 'case'}${enteredQty === 1 ? '' : 's'} (${qtyRequested} units)`;
}

/** The requested pieces of all items. */
export const transferTotalUnits = ({ items }: Pick<StockTransfer, 'items'>): number =>
  withoutRoundingNoise(sum(items, ({ qtyRequested }) => qtyRequested || 0));

/** The value of all requested pieces at cost. */
export const transferTotalValue = ({ items }: Pick<StockTransfer, 'items'>): number =>
  sum(items, ({ qtyRequested, unitCost }) => (qtyRequested || 0) * (unitCost || 0));

/** An item in the form for a new transfer. `qty` is in pieces, or in wholesale units of `packsPerUnit` pieces. */
export interface TransferDraftItem
  extends Pick<
    StockTransferItem,
    'productId' | 'productName' | 'unitCost' | 'orderMode' | 'packsPerUnit' | 'wholesaleUnit'
  > {
  qty: number;
}

export const piecesOfDraftItem = ({ qty, orderMode, packsPerUnit = 1 }: TransferDraftItem): number =>
  withoutRoundingNoise(orderMode === 'wholesale' ? qty * packsPerUnit : qty);

/** Adds a product to the items. If it is there already, its quantity rises by 1. */
export function addProductToTransfer(
  items: readonly TransferDraftItem[],
  { id, name, costPrice, packsPerUnit, wholesaleUnit }: ProductRecord,
): TransferDraftItem[] {
  if (items.some(({ productId }) => productId === id)) {
    return items.map((item) => (item.productId === id ? { ...item, qty: withoutRoundingNoise(item.qty + 1) } : item));
  }
  const unit = packsPerUnit > 1 && { packsPerUnit, wholesaleUnit };
  return [...items, { productId: id, productName: name, qty: 1, unitCost: costPrice, orderMode: 'retail', ...unit }];
}

/** Lists the products because of which the server refused a transfer. Undefined if the refusal has another reason. */
export function refusedProducts(refusal: unknown): string | undefined {
  const { shortages, disallowedItems }: { shortages?: TransferShortage[]; disallowedItems?: DisallowedItem[] } =
    Object(refusal);
  if (shortages?.length) {
    const lines = shortages.map(
      ({ productName, requested, available }) => `• ${productName}: need ${requested}, only ${available} at source`,
    );
    return ['Not enough stock at the source branch:', ...lines].join('\n');
  }
  if (disallowedItems?.length) {
    const lines = disallowedItems.map(({ productName }) => `• ${productName}`);
    return ['Not available for sale at the destination branch:', ...lines].join('\n');
  }
}

/**
 * The received quantities by product. A product with several lines is sent once, and the server divides it among them.
 */
export function receivedByProduct(
  items: readonly StockTransferItem[],
  quantities: readonly number[],
): NonNullable<TransferReceiptForm['items']> {
  const arrived = new Map<number, number>();
  for (const [at, { productId }] of items.entries()) {
    arrived.set(productId, withoutRoundingNoise((arrived.get(productId) ?? 0) + (quantities[at] ?? 0)));
  }
  return [...arrived].map(([productId, qtyReceived]) => ({ productId, qtyReceived }));
}

/**
 * The goods that were sent but not received, by product, the largest quantity first. Deleted products are left out,
 * because they have no stock.
 */
export function missingOnArrival(
  items: readonly StockTransferItem[],
  quantities: readonly number[],
): (Pick<StockTransferItem, 'productId' | 'productName'> & { quantity: number })[] {
  const known = items.filter(({ isDeleted }) => !isDeleted);
  const missing = receivedByProduct(items, quantities).flatMap(({ productId, qtyReceived }) => {
    const ofProduct = known.filter((item) => item.productId === productId);
    const quantity = withoutRoundingNoise(transferTotalUnits({ items: ofProduct }) - qtyReceived);
    return quantity > 0 ? { productId, productName: ofProduct[0]!.productName, quantity } : [];
  });
  return missing.sort((one, other) => other.quantity - one.quantity);
}
