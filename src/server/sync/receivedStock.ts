import { and, eq, gte } from 'drizzle-orm';
import type { SQLiteTable } from 'drizzle-orm/sqlite-core';
import {
  applyBranchStockDelta,
  changeProductStock,
  mainBranchId,
  openShelf,
  STOCK_DELTA_REASONS,
  type StockChange,
  stockSum,
} from '../../api/catalog/branchStock.ts';
import { bookCounts, compareShelves, totalsOf } from '../../api/catalog/shelfCounts.ts';
import { findRow, insertRow, ofAccount, updateRow } from '../../api/frame/changes.ts';
import { known } from '../../api/frame/fields.ts';
import { isFirst } from '../../api/frame/once.ts';
import type { Body } from '../../api/frame/request.ts';
import { refuse } from '../../api/frame/response.ts';
import { shopTime } from '../../api/frame/shopTime.ts';
import type { Work } from '../../api/frame/work.ts';
import {
  branchesTable,
  stockTakeSessionsTable as counts,
  productsTable,
  productBranchStockTable as shelves,
  stockAdjustmentsTable,
} from '../../database/schema/index.ts';
import { timeIn } from '../../database/sync/arrivingRows.ts';
import { type Arrival, findRows } from '../../database/sync/knownRows.ts';
import { inStockSteps } from '../../domain/catalog/stockAdjustments.ts';
import { findGiven } from './givenRecords.ts';
import {
  findReceived,
  noteDeletion,
  sendAgain,
  storeReceived,
  type Taken,
  TOMBSTONED,
  wasDeleted,
} from './receivedRows.ts';

/** Adds what came in or went out on a device: once for ever, however often the device sends it. */
export async function moveStock(work: Work, table: SQLiteTable, record: Body, arrival: Arrival): Promise<Taken> {
  const { syncId, opId, delta, reason, at, lastCount, productSyncId, branchSyncId } = record;
  if (typeof opId !== 'string' || typeof delta !== 'number') refuse(400, 'A stock change needs an opId and a delta.');
  if (table !== productsTable && table !== shelves) refuse(400, 'This table has no stock.');
  const isOfBranch = table === shelves;
  const product = { syncId: isOfBranch ? productSyncId : syncId };
  const branch = { syncId: branchSyncId };
  const [productId] = await findRows(work.sql, productsTable, [product], arrival);
  const [branchHere] = isOfBranch ? await findRows(work.sql, branchesTable, [branch], arrival) : [];
  // As its sales do, the stock of a closed branch counts for the main one.
  const isClosed = isOfBranch && !branchHere && (await wasDeleted(work, branchesTable, branch));
  const branchId = branchHere ?? (isClosed ? await mainBranchId(work) : null);
  if (!productId || (isOfBranch && !branchId)) {
    const isGone = await wasDeleted(work, productsTable, product);
    return isGone ? { status: 'skipped', error: TOMBSTONED } : refuse(409, 'The product or its branch is not known.');
  }
  // Of a count the sessions tell.
  if (reason === 'inventory_count') return { status: 'skipped' };
  const given = await findGiven(work, productsTable, productId, record, arrival);
  const isInGiven = given && !given.isOwn && given.holdsChange;
  if (!(await isFirst(work, opId)) || isInGiven) {
    if (branchId && typeof at === 'number') await countFromFirst(work, { productId, branchId }, { opId, at });
    // Its device may have added it once more to what it was told, or to a shelf that nothing has come to here.
    if (branchId) await openShelf(work, productId, branchId);
    await (branchId
      ? sendAgain(work, shelves, and(eq(shelves.productId, productId), eq(shelves.branchId, branchId)))
      : sendAgain(work, productsTable, eq(productsTable.id, productId)));
    return { status: 'skipped' };
  }
  const change: StockChange = { productId, branchId, delta, reason: known(STOCK_DELTA_REASONS)(reason) ?? 'sale' };
  if (!isOfBranch) {
    await changeProductStock(work, change);
    return { status: 'applied' };
  }
  const now = shopTime(work);
  // No count of the branch that took over has seen it.
  const told = { opId, at: typeof at === 'number' && !isClosed ? Math.min(at, now) : now };
  // Of a correction nobody knows whether it was seen by a count that its device had not heard of.
  const since = typeof lastCount === 'number' && !isClosed ? Math.min(lastCount + 1, told.at) : told.at;
  // Who has given the product back has left this out, though the shelf was counted since.
  if (given?.isOwn && told.at <= given.givenAt) {
    await applyBranchStockDelta(work, { ...change, told });
    return { status: 'applied' };
  }
  const seenAt = await moveEarlier(work, { ...change, told }, since);
  if (seenAt && seenAt < told.at) await doubtCount(work, productId, seenAt);
  return { status: 'applied' };
}

/**
 * Two devices have taken in the same goods, or sent them off, and the first is heard of last: a count between the two has
 * seen it.
 */
async function countFromFirst(
  work: Work,
  { productId, branchId }: { productId: number; branchId: number },
  { opId, at }: { opId: string; at: number },
): Promise<void> {
  const { sql } = work;
  const later = 'SELECT delta, moved_at FROM shelf_movements WHERE sync_id = ? AND moved_at > ?';
  const [[delta, movedAt] = []] = await sql.all(later, [opId, at]);
  if (!delta) return;
  await sql.run('UPDATE shelf_movements SET moved_at = ? WHERE sync_id = ?', [at, opId]);
  const takeBack = `
    UPDATE product_branch_stock SET stock = ${stockSum('stock', '?1')}
    WHERE product_id = ?2 AND branch_id = ?3 AND counted_at >= ?4 AND counted_at < ?5`;
  const isCounted = await sql.run(takeBack, [-Number(delta), productId, branchId, at, movedAt]);
  if (isCounted) await seenByCount(work, { productId, branchId, delta: Number(delta) }, at);
}

/**
 * Changes the shelf of a branch as of an earlier time, unless it was counted since then, or since the time that is given.
 * Gives the time of that count.
 */
export async function moveEarlier(
  work: Work,
  change: StockChange & Required<Pick<StockChange, 'told'>>,
  since = change.told.at,
): Promise<number | undefined> {
  const seenAt = await seenByCount(work, change, since);
  if (!seenAt) await applyBranchStockDelta(work, change);
  return seenAt;
}

/**
 * Goods that had moved before a count, of which a device tells after it: the count has seen that, and has taken it for a
 * difference. The shelf stays as it was counted, and the account gets back what it has been told twice. Gives the time of
 * the count, if there was one since.
 */
async function seenByCount(
  work: Work,
  { productId, branchId, delta }: Pick<StockChange, 'productId' | 'branchId' | 'delta'>,
  since: number,
): Promise<number | undefined> {
  // The device has changed its shelf, and has to hear how it stands.
  const [shelf] = await work.sql.all(
    `UPDATE product_branch_stock SET updated_at = updated_at + 1
     WHERE orvek_account_id = ? AND product_id = ? AND branch_id = ? AND counted_at >= ? RETURNING counted_at`,
    [work.orvekAccountId, productId, branchId, since],
  );
  if (!shelf) return undefined;
  await changeProductStock(work, { productId, branchId: null, delta: -delta, reason: 'adjustment' });
  const product = await findRow(work, productsTable, productId);
  const deltaQty = product && inStockSteps(product, -delta);
  if (deltaQty) {
    await insertRow(work, stockAdjustmentsTable, {
      productId,
      productSyncId: product.syncId,
      branchId,
      deltaQty,
      reason: 'stock_take',
      note: 'Known only after the count',
      costAtAdjustment: product.costPrice,
    });
  }
  return Number(shelf[0]);
}

/** Lets the session of a count say that the product is to be counted again. */
async function doubtCount(work: Work, productId: number, countedAt: number): Promise<void> {
  const committedSince = and(eq(counts.status, 'committed'), gte(counts.committedAt, new Date(countedAt)));
  const sessions = await work.db
    .select()
    .from(counts)
    .where(and(ofAccount(work, counts), committedSince));
  for (const session of sessions) {
    const count = session.counts[productId];
    if (count?.countedAt !== countedAt) continue;
    const marked = { ...session.counts, [productId]: { ...count, isCorrected: true as const } };
    await updateRow(work, counts, session.id, { counts: marked });
  }
}

/** A device whose date is ahead may count in days to come: nobody could count that shelf again before. */
export function countedByNow(work: Work, record: Body): Body {
  const now = shopTime(work);
  const isToCome = (key: string, value: unknown) => key === 'countedAt' && (timeIn(value) ?? 0) > now;
  return JSON.parse(JSON.stringify(record), (key, value) => (isToCome(key, value) ? now : value));
}

/**
 * A session with what a device has counted. Its differences are worked out here once it is committed: a device does not
 * know what others have sold.
 */
export async function storeStockTake(work: Work, sent: Body, arrival: Arrival): Promise<Taken> {
  const record = countedByNow(work, sent);
  const find = () => findReceived(work, counts, record, arrival);
  const before = await find();
  // The goods of a closed branch are elsewhere, and what was booked stays.
  const isTooLate =
    (record.branchId && (await wasDeleted(work, branchesTable, { id: record.branchId }))) ||
    (before?.status === 'committed' && record.status === 'cancelled');
  if (isTooLate) {
    if (before) await sendAgain(work, counts, eq(counts.id, before.id));
    else await noteDeletion(work, counts, record);
    return { status: 'skipped' };
  }
  const taken = await storeReceived(work, counts, record, arrival);
  const session = await find();
  if (session?.status === 'committed') await bookReceived(work, session, before);
  return taken;
}

type StockTake = typeof counts.$inferSelect;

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
    .where(eq(t.stockTakeSessionId, session.id));
  await updateRow(work, counts, session.id, { counts: { ...session.counts, ...compared }, ...totalsOf(differences) });
}

/** What a device has taken for a difference may be none: it hears what was booked, and how the shelf stands. */
export async function storeAdjustment(work: Work, record: Body, arrival: Arrival): Promise<Taken> {
  const t = stockAdjustmentsTable;
  if (await isUnmoved(work, record, arrival)) return { status: 'skipped' };
  if (!record.stockTakeSessionId) return storeReceived(work, t, record, arrival);
  const [id] = await findRows(work.sql, t, [record], arrival);
  if (id) await sendAgain(work, t, eq(t.id, id));
  else await noteDeletion(work, t, record);
  const [productId] = await findRows(work.sql, productsTable, [{ syncId: record.productSyncId }], arrival);
  if (productId) {
    await sendAgain(work, productsTable, eq(productsTable.id, productId));
    await sendAgain(work, shelves, eq(shelves.productId, productId));
  }
  return { status: 'skipped' };
}

/**
 * What a transfer has moved comes back with its goods. A phone with an older page tells of it also where the shelves here
 * know nothing of it: it is kept when they move once more.
 */
async function isUnmoved(work: Work, record: Body, arrival: Arrival): Promise<boolean> {
  if (!record.transferId || !arrival.keepsIds) return false;
  const name = { id: record.productId, syncId: record.productSyncId };
  const [productId = 0] = await findRows(work.sql, productsTable, [name], arrival);
  const given = await findGiven(work, productsTable, productId, record, arrival);
  return !given?.isTogether;
}
