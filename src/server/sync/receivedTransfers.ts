import { branchOpId } from '../../api/catalog/branchStock.ts';
import {
  bookLostGoods,
  movementOf,
  storeTransferAdjustment,
  withLocalProductIds,
} from '../../api/catalog/stockTransfers.ts';
import { claimOnce } from '../../api/frame/once.ts';
import type { Body } from '../../api/frame/request.ts';
import { shopTime } from '../../api/frame/shopTime.ts';
import type { Work } from '../../api/frame/work.ts';
import { productsTable, stockTransfersTable as t } from '../../database/schema/index.ts';
import type { Arrival } from '../../database/sync/knownRows.ts';
import { type ChangeOutcome, findStoredRow, storeReceived } from './receivedRows.ts';
import { addLateStockChange } from './receivedStock.ts';
import { findRestored } from './restoredRecords.ts';

type Transfer = typeof t.$inferSelect;

/**
 * Stores a transfer between branches. Goods that got lost in transit leave the shop's stock, even if the device has an
 * older app version, which doesn't send that change.
 */
export async function storeTransfer(work: Work, record: Body, arrival: Arrival): Promise<ChangeOutcome> {
  const before = await findStoredRow(work, t, record, arrival);
  const taken = await storeReceived(work, t, record, arrival);
  const transfer = await findStoredRow(work, t, record, arrival);
  if (!transfer) return taken;
  const hasMissedSending = before && !hasLeft(before) && transfer.status === 'received';
  if (hasMissedSending || (arrival.keepsIds && taken.insertedId && hasLeft(transfer))) {
    await repeatLostMovements(work, transfer, record, arrival);
  } else if (record.status === 'received' && !arrival.keepsIds) {
    await bookLostGoods(work, transfer);
  }
  return taken;
}

const hasLeft = ({ status }: Transfer): boolean => status === 'sent' || status === 'received';

/**
 * Moves the goods of a transfer whose movements this server lost when it was restored from a backup. The device
 * that moved them may never connect again, so the transfer itself says what has moved. If that device does connect, its
 * movements have the same operation ids, and are applied once.
 */
async function repeatLostMovements(work: Work, transfer: Transfer, record: Body, arrival: Arrival): Promise<void> {
  const { status, sentAt, sentBy, sentByName, receivedAt, receivedBy, receivedByName, updatedAt } = transfer;
  const timeOf = (moment: Date | null) => Math.min(Number(moment ?? updatedAt), shopTime(work));
  const isReceived = status === 'received';
  const items = await withLocalProductIds(work, transfer.items);
  // If the phone restored the product in the same run, its shelves already include this movement, or the phone sends it
  // next. So the goods of these lines are not moved here.
  const restoredLines = new Set<number>();
  for (const [line, { productId }] of items.entries()) {
    const given = await findRestored(work, productsTable, productId, record, arrival);
    if (given?.isTogether) restoredLines.add(line);
  }
  for (const [line, item] of items.entries()) {
    if (item.isDeleted || restoredLines.has(line)) continue;
    const sent = { deltaQty: -item.qtyRequested, at: timeOf(sentAt), createdBy: sentBy, createdByName: sentByName };
    const arrived = {
      deltaQty: isReceived ? (item.qtyReceived ?? 0) : 0,
      at: timeOf(receivedAt),
      createdBy: receivedBy,
      createdByName: receivedByName,
    };
    for (const { deltaQty, at, ...by } of [sent, arrived]) {
      if (!deltaQty) continue;
      const { change, adjustment } = movementOf(transfer, item, { line, deltaQty });
      const opId = branchOpId(String(adjustment.syncId));
      if (!(await claimOnce(work, opId))) continue;
      await addLateStockChange(work, { ...change, origin: { opId, at } });
      await storeTransferAdjustment(work, { ...adjustment, ...by, createdAt: new Date(at) });
    }
  }
  if (isReceived) await bookLostGoods(work, { ...transfer, items }, restoredLines);
}
