import { daysUntil } from '../../domain/dates.ts';
import { isFullyReceived, isReceivedByMistake, receivedQuantity } from '../../domain/purchasing/receivedGoods.ts';
import type { Work } from '../frame/work.ts';
import type { StoredPurchaseOrder } from './purchaseOrderRecords.ts';

// The day on which an order was received decides its month in the Purchase Book. It is the day on which the order was
// first complete: the last missing goods arrived or were removed from it, or it was closed without them. A correction
// within the same month may remove this day. Later ones don't, because the month may have been handed in to the tax
// office.

type Receipt = Pick<StoredPurchaseOrder, 'receivedAt' | 'receivedBy' | 'receivedByName'>;

export const NOT_RECEIVED: Receipt = { receivedAt: null, receivedBy: null, receivedByName: null };

/**
 * The fields of an order that is received now, by the person who asks. An order that already has a received day keeps
 * it.
 */
export function receivedNow({ session }: Work, { receivedAt, receivedBy, receivedByName }: Receipt): Receipt {
  return {
    receivedAt: receivedAt ?? new Date(),
    receivedBy: receivedBy ?? session.userId ?? null,
    receivedByName: receivedByName ?? session.userName ?? null,
  };
}

type Goods = Pick<StoredPurchaseOrder, 'items' | 'receivedItems'>;

/** The received day after a change to an order: now, if this change completes it. Otherwise empty. */
export function receivedIfComplete(work: Work, before: StoredPurchaseOrder, after: Goods): Partial<Receipt> {
  return before.status !== 'cancelled' && !isFullyReceived(before) && isFullyReceived(after)
    ? receivedNow(work, before)
    : {};
}

/**
 * The received day after a delivery, or after received goods were taken out again. An order may lose its received day
 * if goods are missing again on that day, or if none are left in the same month.
 */
export function receivedAfterDelivery(
  work: Work,
  before: StoredPurchaseOrder,
  receivedItems: StoredPurchaseOrder['receivedItems'],
): Partial<Receipt> {
  const after = { ...before, receivedItems };
  const isOfToday = !!before.receivedAt && daysUntil(before.receivedAt) === 0;
  const isTakenBack = receivedQuantity(receivedItems ?? []) < receivedQuantity(before.receivedItems ?? []);
  const isSlip = isReceivedByMistake(after) || (isOfToday && !isFullyReceived(after));
  return isTakenBack && isSlip ? NOT_RECEIVED : receivedIfComplete(work, before, after);
}

/**
 * The received day after the store server has merged the change of a device into an order.
 *
 * - A complete order keeps its day. An incomplete one may lose it, for example if the device has removed it.
 * - An order without a day gets that of the last delivery, if it is complete only with the changes of both sides.
 */
export function receivedAfterMerge(before: StoredPurchaseOrder, merged: StoredPurchaseOrder): Receipt {
  const isDone = merged.status === 'received' || isFullyReceived(merged);
  if (before.receivedAt) {
    const isTakenBack = !merged.receivedAt || isReceivedByMistake({ ...merged, receivedAt: before.receivedAt });
    return isDone || !isTakenBack ? before : NOT_RECEIVED;
  }
  if (!isDone) return NOT_RECEIVED;
  return !merged.receivedAt && isFullyReceived(merged) && !isFullyReceived(before) ? lastReceipt(merged) : merged;
}

function lastReceipt({ receivedItems }: Goods): Receipt {
  const { receivedAt = Date.now(), receivedByName = null } = receivedItems!.reduce((last, line) =>
    (line.receivedAt ?? '') > (last.receivedAt ?? '') ? line : last,
  );
  return { receivedAt: new Date(receivedAt), receivedBy: null, receivedByName };
}
