import { daysUntil } from '../../domain/dates.ts';
import { isReceiptSlip, isWhole, quantityOf } from '../../domain/purchasing/arrivals.ts';
import type { Work } from '../frame/work.ts';
import type { StoredPurchaseOrder } from './purchaseOrderRecords.ts';

// The day on which an order was received decides in which month of the Purchase Book it stands. It is that of the last missing
// goods, or of the close where these will not come, and no later click moves it: that month may have been handed in.

type Receipt = Pick<StoredPurchaseOrder, 'receivedAt' | 'receivedBy' | 'receivedByName'>;

export const NOT_RECEIVED: Receipt = { receivedAt: null, receivedBy: null, receivedByName: null };

/** Who has received an order, and when. One that has its day keeps it. */
export function receivedNow({ session }: Work, { receivedAt, receivedBy, receivedByName }: Receipt): Receipt {
  return {
    receivedAt: receivedAt ?? new Date(),
    receivedBy: receivedBy ?? session.userId ?? null,
    receivedByName: receivedByName ?? session.userName ?? null,
  };
}

type Goods = Pick<StoredPurchaseOrder, 'items' | 'receivedItems'>;

/** Received by a change after which nothing is missing any more. */
export function receivedOnceWhole(work: Work, before: StoredPurchaseOrder, after: Goods): Partial<Receipt> {
  return before.status !== 'cancelled' && !isWhole(before) && isWhole(after) ? receivedNow(work, before) : {};
}

/** The same of a delivery. What is taken back on the day on which it was counted in had never come, either. */
export function receivedByDelivery(
  work: Work,
  before: StoredPurchaseOrder,
  receivedItems: StoredPurchaseOrder['receivedItems'],
): Partial<Receipt> {
  const after = { ...before, receivedItems };
  const isOfToday = !!before.receivedAt && daysUntil(before.receivedAt) === 0;
  const isTakenBack = quantityOf(receivedItems ?? []) < quantityOf(before.receivedItems ?? []);
  const isSlip = isReceiptSlip(after) || (isOfToday && !isWhole(after));
  return isTakenBack && isSlip ? NOT_RECEIVED : receivedOnceWhole(work, before, after);
}

/**
 * After a change that a device has sent. Of what it has not heard of, such as the other half of the goods, it could not know
 * that nothing is missing any more; and a day that is here already stands, unless the device has taken it back, or both
 * together all of the goods.
 */
export function receivedByBoth(before: StoredPurchaseOrder, merged: StoredPurchaseOrder): Receipt {
  const isDone = merged.status === 'received' || isWhole(merged);
  if (before.receivedAt) {
    const isTakenBack = !merged.receivedAt || isReceiptSlip({ ...merged, receivedAt: before.receivedAt });
    return isDone || !isTakenBack ? before : NOT_RECEIVED;
  }
  if (!isDone) return NOT_RECEIVED;
  return !merged.receivedAt && isWhole(merged) && !isWhole(before) ? lastReceipt(merged) : merged;
}

function lastReceipt({ receivedItems }: Goods): Receipt {
  const { receivedAt = Date.now(), receivedByName = null } = receivedItems!.reduce((last, line) =>
    (line.receivedAt ?? '') > (last.receivedAt ?? '') ? line : last,
  );
  return { receivedAt: new Date(receivedAt), receivedBy: null, receivedByName };
}
