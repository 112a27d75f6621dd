import { and, eq, gte } from 'drizzle-orm';
import type { SQLiteTable } from 'drizzle-orm/sqlite-core';
import {
  applyBranchStockDelta,
  changeProductStock,
  createShelf,
  mainBranchId,
  STOCK_DELTA_REASONS,
  type StockChange,
  stockSum,
} from '../../api/catalog/branchStock.ts';
import { bookCounts, compareShelves, differenceTotals, markForRecount } from '../../api/catalog/shelfCounts.ts';
import { belongsToAccount, findRow, insertRow, updateRow } from '../../api/frame/changes.ts';
import { knownChoice } from '../../api/frame/fields.ts';
import { claimOnce } from '../../api/frame/once.ts';
import type { Body } from '../../api/frame/request.ts';
import { refuse } from '../../api/frame/response.ts';
import { shopTime } from '../../api/frame/shopTime.ts';
import type { Work } from '../../api/frame/work.ts';
import {
  branchesTable,
  productsTable,
  productBranchStockTable as shelves,
  stockAdjustmentsTable,
  stockTakeSessionsTable,
} from '../../database/schema/index.ts';
import { readRecordTime } from '../../database/sync/arrivingRows.ts';
import { type Arrival, findRowIds } from '../../database/sync/knownRows.ts';
import { roundToStockStep } from '../../domain/catalog/stockAdjustments.ts';
import {
  type ChangeOutcome,
  findStoredRow,
  noteDeletion,
  sendAgain,
  storeReceived,
  TOMBSTONED,
  wasDeleted,
} from './receivedRows.ts';
import { findRestored } from './restoredRecords.ts';

/** Applies a stock change that a device has sent. It is idempotent: a retry with the same `opId` adds nothing. */
export async function applyStockChange(
  work: Work,
  table: SQLiteTable,
  record: Body,
  arrival: Arrival,
): Promise<ChangeOutcome> {
  const { syncId, opId, delta, reason, at, lastCount, productSyncId, branchSyncId } = record;
  if (typeof opId !== 'string' || typeof delta !== 'number') refuse(400, 'A stock change needs an opId and a delta.');
  if (table !== productsTable && table !== shelves) refuse(400, 'This table has no stock.');
  const isOfBranch = table === shelves;
  const product = { syncId: isOfBranch ? productSyncId : syncId };
  const branch = { syncId: branchSyncId };
  const [productId] = await findRowIds(work.sql, productsTable, [product], arrival);
  const [branchHere] = isOfBranch ? await findRowIds(work.sql, branchesTable, [branch], arrival) : [];
  // The stock of a closed branch goes to the main one, as its sales do.
  const isClosed = isOfBranch && !branchHere && (await wasDeleted(work, branchesTable, branch));
  const branchId = branchHere ?? (isClosed ? await mainBranchId(work) : null);
  if (!productId || (isOfBranch && !branchId)) {
    const isGone = await wasDeleted(work, productsTable, product);
    return isGone ? { status: 'skipped', error: TOMBSTONED } : refuse(409, 'The product or its branch is not known.');
  }
  // Older app versions send the differences of a count as stock changes, too. This server computes the differences
  // itself, from the session of the count.
  if (reason === 'inventory_count') return { status: 'skipped' };
  const given = await findRestored(work, productsTable, productId, record, arrival);
  const isInGiven = given && !given.isOwn && given.holdsChange;
  if (!(await claimOnce(work, opId)) || isInGiven) {
    // A change from a closed branch keeps the time when it arrived, because no earlier count of the main branch
    // includes it.
    if (branchId && !isClosed && typeof at === 'number') {
      await backdateMovement(work, { productId, branchId }, { opId, at });
    }
    // The device may have added the change to stock that already included it, or to a shelf that is not here yet. So
    // the device gets the current stock.
    if (branchId) await createShelf(work, productId, branchId);
    await (branchId
      ? sendAgain(work, shelves, and(eq(shelves.productId, productId), eq(shelves.branchId, branchId)))
      : sendAgain(work, productsTable, eq(productsTable.id, productId)));
    return { status: 'skipped' };
  }
  const change: StockChange = {
    productId,
    branchId,
    delta,
    reason: knownChoice(STOCK_DELTA_REASONS)(reason) ?? 'sale',
  };
  if (!isOfBranch) {
    await changeProductStock(work, change);
    return { status: 'applied' };
  }
  const now = shopTime(work);
  // If the branch was closed, the main branch has taken over its stock, and no count there includes this change. So the
  // change gets the current time.
  const origin = { opId, at: typeof at === 'number' && !isClosed ? Math.min(at, now) : now };
  // Goods may be gone before somebody corrects the stock, so an earlier count may already include the correction. Only
  // counts up to `lastCount`, the last one that the device knew, don't.
  const since = typeof lastCount === 'number' && !isClosed ? Math.min(lastCount + 1, origin.at) : origin.at;
  // The phone that restored the product left this change out of it. So the change is added, even if the shelf was
  // counted since.
  if (given?.isOwn && origin.at <= given.restoredAt) {
    await applyBranchStockDelta(work, { ...change, origin });
    return { status: 'applied' };
  }
  const seenAt = await addLateStockChange(work, { ...change, origin }, since);
  if (seenAt && seenAt < origin.at) await doubtCount(work, productId, seenAt);
  return { status: 'applied' };
}

/**
 * Moves a stock change back to the time at which it first happened. Two devices may receive or send the same goods, and
 * the first of them may connect last. A count between the two already includes the change.
 */
async function backdateMovement(
  work: Work,
  { productId, branchId }: { productId: number; branchId: number },
  { opId, at }: { opId: string; at: number },
): Promise<void> {
  const { sql, orvekAccountId } = work;
  const movement = 'sync_id = ? AND orvek_account_id = ?';
  const later = `SELECT delta, moved_at FROM shelf_movements WHERE ${movement} AND moved_at > ?`;
  const [[delta, movedAt] = []] = await sql.all(later, [opId, orvekAccountId, at]);
  if (!delta) return;
  await sql.run(`UPDATE shelf_movements SET moved_at = ? WHERE ${movement}`, [at, opId, orvekAccountId]);
  const takeBack = `
    UPDATE product_branch_stock SET stock = ${stockSum('stock', '?1')}
    WHERE product_id = ?2 AND branch_id = ?3 AND counted_at >= ?4 AND counted_at < ?5`;
  const isCounted = await sql.run(takeBack, [-Number(delta), productId, branchId, at, movedAt]);
  if (isCounted) await bookAsCounted(work, { productId, branchId, delta: Number(delta) }, at);
}

/**
 * Adds a stock change to a shelf as of the time when it happened (`origin.at`). If the shelf was counted since then, or
 * since the time `since`, the count already includes the change, and the shelf stays as it was counted. Returns the
 * time of that count.
 */
export async function addLateStockChange(
  work: Work,
  change: StockChange & Required<Pick<StockChange, 'origin'>>,
  since = change.origin.at,
): Promise<number | undefined> {
  const seenAt = await bookAsCounted(work, change, since);
  if (!seenAt) await applyBranchStockDelta(work, change);
  return seenAt;
}

/**
 * Books a stock change that a device reports only after the shelf was counted. The count is taken to have booked it as
 * a difference. So the shelf stays as it was counted, and that difference is undone in the stock of the whole shop.
 * Returns the time of the count. Without such a count nothing changes.
 */
async function bookAsCounted(
  work: Work,
  { productId, branchId, delta }: Pick<StockChange, 'productId' | 'branchId' | 'delta'>,
  since: number,
): Promise<number | undefined> {
  // The new `updated_at` makes the next pull send the shelf to the device, which has changed its own copy.
  const [shelf] = await work.sql.all(
    `UPDATE product_branch_stock SET updated_at = updated_at + 1
     WHERE orvek_account_id = ? AND product_id = ? AND branch_id = ? AND counted_at >= ? RETURNING counted_at`,
    [work.orvekAccountId, productId, branchId, since],
  );
  if (!shelf) return undefined;
  await changeProductStock(work, { productId, branchId: null, delta: -delta, reason: 'adjustment' });
  const product = await findRow(work, productsTable, productId);
  const deltaQty = product && roundToStockStep(product, -delta);
  if (deltaQty) {
    await insertRow(work, stockAdjustmentsTable, {
      productId,
      productSyncId: product.syncId,
      branchId,
      deltaQty,
      reason: 'stock_take',
      note: 'Reported by a phone after the count',
      costAtAdjustment: product.costPrice,
    });
  }
  return Number(shelf[0]);
}

/** Marks a product in the sessions of its last count, so that somebody counts it again. */
async function doubtCount(work: Work, productId: number, countedAt: number): Promise<void> {
  const committedSince = and(
    eq(stockTakeSessionsTable.status, 'committed'),
    gte(stockTakeSessionsTable.committedAt, new Date(countedAt)),
  );
  const sessions = await work.db
    .select()
    .from(stockTakeSessionsTable)
    .where(and(belongsToAccount(work, stockTakeSessionsTable), committedSince));
  for (const session of sessions) {
    if (session.counts[productId]?.countedAt === countedAt) await markForRecount(work, session, productId);
  }
}

/**
 * Replaces count times in the future by the current time. A device whose clock jumps ahead may send them. Until they
 * have passed, other counts of that shelf would seem older.
 */
export function clampCountTimes(work: Work, record: Body): Body {
  const now = shopTime(work);
  const isToCome = (key: string, value: unknown) => key === 'countedAt' && (readRecordTime(value) ?? 0) > now;
  return JSON.parse(JSON.stringify(record), (key, value) => (isToCome(key, value) ? now : value));
}

/**
 * Stores a stock take with the counts of a device. When it is committed, its differences are worked out here, because a
 * device doesn't know what others have sold.
 */
export async function storeStockTake(work: Work, sent: Body, arrival: Arrival): Promise<ChangeOutcome> {
  const record = clampCountTimes(work, sent);
  const find = () => findStoredRow(work, stockTakeSessionsTable, record, arrival);
  const before = await find();
  // The goods of a closed branch are elsewhere, and a committed count can't be cancelled.
  const isTooLate =
    (record.branchId && (await wasDeleted(work, branchesTable, { id: record.branchId }))) ||
    (before?.status === 'committed' && record.status === 'cancelled');
  if (isTooLate) {
    if (before) await sendAgain(work, stockTakeSessionsTable, eq(stockTakeSessionsTable.id, before.id));
    else await noteDeletion(work, stockTakeSessionsTable, record);
    return { status: 'skipped' };
  }
  const taken = await storeReceived(work, stockTakeSessionsTable, record, arrival);
  const session = await find();
  if (session?.status === 'committed') await bookReceived(work, session, before);
  return taken;
}

type StockTake = typeof stockTakeSessionsTable.$inferSelect;

async function bookReceived(work: Work, session: StockTake, before: StockTake | undefined): Promise<void> {
  const booked = before?.status === 'committed' ? before.counts : {};
  const isNew = ([id, { countedAt }]: [string, { countedAt: number }]) => booked[id]?.countedAt !== countedAt;
  const added = Object.fromEntries(Object.entries(session.counts).filter(isNew));
  const { counted, counts: compared } = await compareShelves(work, session, added);
  await bookCounts(work, session, counted);
  const t = stockAdjustmentsTable;
  const differences = await work.db
    .select({ deltaQty: t.deltaQty, costPrice: t.costAtAdjustment })
    .from(t)
    .where(and(belongsToAccount(work, t), eq(t.stockTakeSessionId, session.id)));
  await updateRow(work, stockTakeSessionsTable, session.id, {
    counts: { ...session.counts, ...compared },
    ...differenceTotals(differences),
  });
}

/**
 * Stores a stock adjustment. The differences of a count are worked out by this server, so those of a device are
 * dropped. The device gets what was booked, and the current stock.
 */
export async function storeAdjustment(work: Work, record: Body, arrival: Arrival): Promise<ChangeOutcome> {
  const t = stockAdjustmentsTable;
  if (await isUnmoved(work, record, arrival)) return { status: 'skipped' };
  if (!record.stockTakeSessionId) return storeReceived(work, t, record, arrival);
  const [id] = await findRowIds(work.sql, t, [record], arrival);
  if (id) await sendAgain(work, t, eq(t.id, id));
  else await noteDeletion(work, t, record);
  const [productId] = await findRowIds(work.sql, productsTable, [{ syncId: record.productSyncId }], arrival);
  if (productId) {
    await sendAgain(work, productsTable, eq(productsTable.id, productId));
    await sendAgain(work, shelves, eq(shelves.productId, productId));
  }
  return { status: 'skipped' };
}

/**
 * Whether a phone restores a movement of a transfer, but not together with its product. The shelves here don't include
 * such a movement: it is booked when the transfer itself is restored, or the goods are sent once more. It comes from
 * older app versions, or from a phone that restores at the same time as another one.
 */
async function isUnmoved(work: Work, record: Body, arrival: Arrival): Promise<boolean> {
  if (!record.transferId || !arrival.keepsIds) return false;
  const ref = { id: record.productId, syncId: record.productSyncId };
  const [productId = 0] = await findRowIds(work.sql, productsTable, [ref], arrival);
  const given = await findRestored(work, productsTable, productId, record, arrival);
  return !given?.isTogether;
}
