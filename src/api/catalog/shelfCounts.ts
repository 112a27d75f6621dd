import { and, eq, inArray, sql } from 'drizzle-orm';
import {
  productsTable as p,
  productBranchStockTable as shelves,
  stockTakeSessionsTable,
  stockAdjustmentsTable as t,
} from '../../database/schema/index.ts';
import { type StockTakeCount, stockVariance } from '../../domain/catalog/stockTakes.ts';
import { numberOrZero, sum, withoutRoundingNoise } from '../../domain/numbers.ts';
import {
  announceTable,
  belongsToAccount,
  ensureSyncId,
  findRow,
  insertRows,
  type SyncOptions,
  updateRow,
} from '../frame/changes.ts';
import { isNumeric } from '../frame/fields.ts';
import type { Work } from '../frame/work.ts';
import { createShelf, stockSum, stockToCountAgainst } from './branchStock.ts';

// The shop sells, receives and sends goods while it counts. So a count is compared with what the shelf held when it was
// made: what it holds today, less what has moved since.

type StockTake = typeof stockTakeSessionsTable.$inferSelect;

/** The stock with which a count of a product is compared. */
interface ShelfWhenCounted {
  stock: string;
  /** Somebody has corrected the stock since, so the count is void. */
  isCorrected: boolean;
}

/**
 * Returns a function that gives the stock with which a product's count is compared: the stock at the time of the count,
 * or today's if the product is not counted yet.
 */
export async function shelvesWhenCounted(
  work: Work,
  { branchId, counts }: Pick<StockTake, 'branchId' | 'counts'>,
): Promise<(product: { id: number; stock: string }) => ShelfWhenCounted> {
  const stockOf = await stockToCountAgainst(work, branchId);
  const rows = await work.sql.all(SINCE_COUNTED, [work.orvekAccountId, JSON.stringify(counts), branchId]);
  const since = new Map(
    rows.map(([id, isOvertaken, isCorrected, moved]) => [id, { isOvertaken, isCorrected, moved: Number(moved) }]),
  );
  return (product) => {
    const { isOvertaken, isCorrected, moved = 0 } = since.get(product.id) ?? {};
    // The shelf was counted again later, so this older count must not change anything.
    if (isOvertaken) return { stock: String(counts[product.id]?.qty), isCorrected: false };
    const stock = stockOf(product);
    if (isCorrected || !moved) return { stock, isCorrected: !!isCorrected };
    return { stock: String(withoutRoundingNoise(numberOrZero(stock) - moved)), isCorrected: false };
  };
}

const SINCE_COUNTED = `
  WITH counted AS MATERIALIZED (SELECT CAST(key AS INTEGER) AS id, value ->> 'countedAt' AS at FROM json_each(?2))
  SELECT counted.id,
    (SELECT counted_at >= counted.at FROM product_branch_stock
     WHERE orvek_account_id = ?1 AND product_id = counted.id AND branch_id = ?3),
    max(is_correction), total(delta)
  FROM counted LEFT JOIN shelf_movements ON product_id = counted.id AND branch_id = ?3 AND moved_at > counted.at
  GROUP BY counted.id`;

/** Marks the counts of the corrected products as void, and removes the mark from all others. */
export function markCorrected(counts: StockTake['counts'], corrected: ReadonlySet<number>): StockTake['counts'] {
  const marked = Object.entries(counts).map(([id, { isCorrected: _, ...count }]): [string, StockTakeCount] => [
    id,
    corrected.has(Number(id)) ? { ...count, isCorrected: true } : count,
  ]);
  return Object.fromEntries(marked);
}

/**
 * SQL: the active products of a session whose counts are marked as void and that have no later committed count. With
 * `CROSS JOIN`, SQLite reads the counts once, and not again for each product.
 */
export const PRODUCTS_TO_RECOUNT = `
  json_each(stock_take_sessions.counts) AS count
  CROSS JOIN products ON products.id = CAST(count.key AS INTEGER)
    AND products.orvek_account_id = stock_take_sessions.orvek_account_id
  WHERE instr(stock_take_sessions.counts, 'isCorrected') AND count.value ->> 'isCorrected' AND products.active
    AND NOT EXISTS (
      SELECT 1 FROM product_branch_stock AS shelf
      WHERE shelf.orvek_account_id = products.orvek_account_id AND shelf.product_id = products.id
        AND shelf.branch_id = stock_take_sessions.branch_id AND shelf.counted_at > count.value ->> 'countedAt')`;

/**
 * Marks a product for a new count if somebody has counted it between these times and found pieces missing. Call it for
 * goods that were received and taken out again: the missing pieces may be the same ones, and were then deducted twice.
 */
export async function markForRecountIfShort(
  work: Work,
  { productId, branchId }: { productId: number; branchId: number },
  from: number,
  to: number,
): Promise<void> {
  const countedAt = `$."${productId}".countedAt`;
  const sessions = await work.sql.all(MISSED, [work.orvekAccountId, productId, branchId, countedAt, from, to]);
  for (const [id] of sessions) {
    await markForRecount(work, (await findRow(work, stockTakeSessionsTable, Number(id)))!, productId);
  }
}

const MISSED = `
  SELECT session.id FROM stock_adjustments AS difference
  JOIN stock_take_sessions AS session ON session.id = difference.stock_take_session_id
  WHERE difference.orvek_account_id = ?1 AND difference.product_id = ?2 AND difference.branch_id = ?3
    AND session.committed_at >= ?5 AND session.counts ->> ?4 BETWEEN ?5 AND ?6
  GROUP BY session.id HAVING sum(difference.delta_qty) < 0`;

/** Marks a committed count of a product as void, so that somebody counts the product again. */
export async function markForRecount(work: Work, { id, counts }: StockTake, productId: number): Promise<void> {
  const marked = { ...counts, [productId]: { ...counts[productId]!, isCorrected: true as const } };
  await updateRow(work, stockTakeSessionsTable, id, { counts: marked }, changedCountsSync);
}

/**
 * Sends a session to the store server without its counts, because `changes` has the changed ones. All counts of a large
 * shop are megabytes.
 */
export const changedCountsSync: SyncOptions<typeof stockTakeSessionsTable> = {
  payload: ({ counts, ...session }) => session,
};

/** A counted product. `deltaQty` is what the count adds to its booked stock. */
export interface CountedShelf {
  id: number;
  syncId: string | null;
  costPrice: string;
  countedAt: number;
  deltaQty: number;
}

/**
 * Compares counts of a session with the booked stock, in the order of the products. Void counts get a mark, and are not
 * in `counted`.
 */
export async function compareShelves(
  work: Work,
  session: StockTake,
  counts: StockTake['counts'] = session.counts,
): Promise<{ counted: CountedShelf[]; counts: StockTake['counts'] }> {
  const shelfOf = await shelvesWhenCounted(work, session);
  const ids = Object.keys(counts).filter((id) => isNumeric(id) && isNumeric(counts[id]?.qty));
  const counted: CountedShelf[] = [];
  const corrected = new Set<number>();
  for (const product of await readProducts(work, ids.map(Number))) {
    const { stock, isCorrected } = shelfOf(product);
    if (isCorrected) {
      corrected.add(product.id);
      continue;
    }
    const { qty, countedAt } = counts[product.id]!;
    const { id, syncId, costPrice } = product;
    const deltaQty = stockVariance({ ...product, stock }, Number(qty));
    counted.push({ id, syncId, costPrice, countedAt: numberOrZero(countedAt), deltaQty });
  }
  return { counted, counts: markCorrected(counts, corrected) };
}

/**
 * SQL: whether a count may correct parts of a piece. Goods that are sold in half or quarter packs may have 12.5 pieces,
 * and differences in whole pieces would never correct the rest.
 */
export const countsInParts = sql<boolean>`(${p.allowFraction} OR ${p.allowHalfPack} OR ${p.allowQuarterPack})`.mapWith(
  p.allowFraction,
);

/** Reads products in batches, because a statement can have only so many parameters. */
async function readProducts(work: Work, ids: number[]) {
  const products = [];
  for (let at = 0; at < ids.length; at += 500) {
    const rows = await work.db
      .select({ id: p.id, syncId: p.syncId, stock: p.stock, costPrice: p.costPrice, allowFraction: countsInParts })
      .from(p)
      .where(and(belongsToAccount(work, p), inArray(p.id, ids.slice(at, at + 500))));
    products.push(...rows);
  }
  return products.sort((a, b) => a.id - b.id);
}

/**
 * The number of differences of a count, and their value at cost. Losses and gains are added up, not set off against
 * each other.
 */
export function differenceTotals(differences: readonly { deltaQty: number; costPrice: string | null }[]) {
  const value = sum(differences, ({ deltaQty, costPrice }) =>
    Math.round(Math.abs(deltaQty) * numberOrZero(costPrice) * 100),
  );
  return {
    committedVarianceCount: differences.filter(({ deltaQty }) => deltaQty).length,
    committedVarianceValue: (value / 100).toFixed(2),
  };
}

/**
 * Corrects the stock by the differences of a count, and stores each one as an adjustment. A phone queues no stock
 * change for this: it sends the counts, and the store server works out the differences again, because a phone may not
 * know what others have sold.
 */
export async function bookCounts(
  work: Work,
  { id: stockTakeSessionId, syncId, branchId }: StockTake,
  counted: readonly CountedShelf[],
): Promise<(typeof t.$inferSelect)[]> {
  await openShelves(work, branchId, counted);
  const found = JSON.stringify(counted.map(({ id, countedAt, deltaQty }) => [id, countedAt, deltaQty]));
  await work.sql.run(PUT_SHELVES_RIGHT, [found, Date.now(), work.orvekAccountId, branchId]);
  await work.sql.run(PUT_PRODUCTS_RIGHT, [found, Date.now(), work.orvekAccountId]);
  announceTable(work, shelves);
  const { userId: createdBy, userName: createdByName } = work.session;
  const why = { reason: 'stock_take', branchId, stockTakeSessionId, createdBy, createdByName } as const;
  const adjustments = [];
  for (const product of counted.filter(({ deltaQty }) => deltaQty)) {
    const { id: productId, costPrice: costAtAdjustment, countedAt, deltaQty } = product;
    const productSyncId = await ensureSyncId(work, p, product);
    const name = `${syncId} ${productId} ${countedAt}`;
    adjustments.push({ ...why, syncId: name, productId, productSyncId, deltaQty, costAtAdjustment });
  }
  return insertRows(work, t, adjustments);
}

/** The differences that the commit of a session has booked, by product, with the cost of a piece at that time. */
export async function bookedDifferences(
  work: Work,
  { id, counts }: Pick<StockTake, 'id' | 'counts'>,
): Promise<Map<number, { deltaQty: number; costPrice: string }>> {
  const rows = await work.sql.all(BOOKED, [work.orvekAccountId, JSON.stringify(counts), id]);
  return new Map(
    rows.map(([id, deltaQty, cost]) => [Number(id), { deltaQty: Number(deltaQty), costPrice: String(cost) }]),
  );
}

const BOOKED = `
  SELECT product_id, sum(delta_qty), coalesce(max(cost_at_adjustment), '0') FROM stock_adjustments
  WHERE orvek_account_id = ?1 AND product_id IN (SELECT CAST(key AS INTEGER) FROM json_each(?2))
    AND stock_take_session_id = ?3
  GROUP BY product_id`;

async function openShelves(work: Work, branchId: number | null, counted: readonly CountedShelf[]): Promise<void> {
  if (branchId === null) return;
  const known = await work.db
    .select({ productId: shelves.productId })
    .from(shelves)
    .where(and(belongsToAccount(work, shelves), eq(shelves.branchId, branchId)));
  const open = new Set(known.map(({ productId }) => productId));
  for (const { id } of counted) if (!open.has(id)) await createShelf(work, id, branchId);
}

const COUNTED = `
  WITH counted AS MATERIALIZED (SELECT value ->> 0 AS id, value ->> 1 AS at, value ->> 2 AS delta FROM json_each(?1))`;
const PUT_SHELVES_RIGHT = `${COUNTED}
  UPDATE product_branch_stock AS shelf SET stock = ${stockSum('shelf.stock', 'counted.delta')},
    counted_at = max(coalesce(counted_at, 0), counted.at), updated_at = max(?2, updated_at + 1)
  FROM counted WHERE shelf.orvek_account_id = ?3 AND shelf.product_id = counted.id AND shelf.branch_id = ?4`;
const PUT_PRODUCTS_RIGHT = `${COUNTED}
  UPDATE products AS p SET stock = ${stockSum('p.stock', 'counted.delta')}, updated_at = max(?2, updated_at + 1)
  FROM counted WHERE p.orvek_account_id = ?3 AND p.id = counted.id AND counted.delta <> 0`;
