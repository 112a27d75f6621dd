import { and, asc, desc, eq, getTableName, inArray } from 'drizzle-orm';
import type { Row } from '../../database/database.ts';
import { reserveRowIds } from '../../database/rowIds.ts';
import {
  branchesTable,
  productsTable,
  productBranchStockTable as shelvesTable,
  usersTable,
} from '../../database/schema/index.ts';
import { withoutRoundingNoise } from '../../domain/numbers.ts';
import { deviceBranchId } from '../frame/branchScope.ts';
import { announceTable, belongsToAccount, enqueueOutbox, ensureSyncId, findRow, newSyncId } from '../frame/changes.ts';
import { isNumeric } from '../frame/fields.ts';
import { claimOnce } from '../frame/once.ts';
import type { RouteRequest } from '../frame/request.ts';
import { refuse } from '../frame/response.ts';
import { shopTime } from '../frame/shopTime.ts';
import type { Work } from '../frame/work.ts';

// Stock is stored twice: the total of the account on the product, and that of a branch in a row of its own, the shelf.
// A phone sends sales and deliveries as amounts to add, not as a new total, so that what two of them sold at the same
// time adds up. Changes of a shelf, except by a count, are stored with their time, because a count is compared with
// what was there when it was made.

export const STOCK_DELTA_REASONS = [
  'sale',
  'refund',
  'void',
  'po_receive',
  'manual_edit',
  'adjustment',
  'supplier_return',
  'return_replacement',
  'transfer_out',
  'transfer_in',
] as const;
export type StockDeltaReason = (typeof STOCK_DELTA_REASONS)[number];

/**
 * Whether somebody corrected the stock by hand. An earlier open count becomes void, because nobody knows whether it
 * already included the corrected goods.
 */
const isCorrection = (reason: StockDeltaReason): boolean =>
  reason === 'adjustment' || reason === 'manual_edit' || reason === 'supplier_return';

/**
 * Whether a delivery takes out more than it brings. An open count becomes void, because it may already have shown that
 * these goods were missing. For committed counts see `doubtCounts`.
 */
const isTakenBack = ({ reason, delta }: StockChange): boolean => reason === 'po_receive' && delta < 0;

export interface StockChange {
  productId: number;
  /** Null changes only the total of the account, for example for goods that got lost between two branches. */
  branchId: number | null;
  /** Pieces that come in; those that go out are negative. */
  delta: number;
  reason: StockDeltaReason;
  /**
   * The operation id. Two devices that make the same change separately use the same one, so that each ignores the
   * other's change. `changeProductStock` doesn't check whether this device has made the change before: the caller must.
   */
  opId?: string;
  /** For a change from another device: its operation id, and its time by the clock of the store server. */
  origin?: { opId: string; at: number };
}

/** Takes out what was sold, in pieces. */
export function deductProductStock(
  work: Work,
  { quantity, ...sold }: Omit<StockChange, 'delta'> & { quantity: number },
): Promise<void> {
  return changeProductStock(work, { ...sold, delta: -quantity });
}

/** Changes a product's stock, both the total and that of the branch, and queues the change for other devices. */
export async function changeProductStock(work: Work, change: StockChange): Promise<void> {
  const delta = pieces(change.delta);
  if (!delta) return;
  const { productId, reason, opId } = change;
  const [product] = await work.sql.all(ADD_TO_PRODUCT, [delta, Date.now(), work.orvekAccountId, productId]);
  if (!product) return;
  const syncId = await ensureSyncId(work, productsTable, { id: productId, syncId: text(product[0]) });
  // Records the operation id, so that the same change has no effect if another device sends it later.
  if (opId) await claimOnce(work, opId);
  await enqueueDelta(work, productsTable, syncId, { opId: opId ?? newSyncId(), delta, reason });
  await applyBranchStockDelta(work, change);
}

/** Rounds a quantity. A value that is not a finite number becomes 0 and changes nothing. */
const pieces = (delta: number): number => (Number.isFinite(delta) ? withoutRoundingNoise(delta) : 0);

/** Changes the stock of a branch, but not the total of the account, for example for a transfer between branches. */
export async function applyBranchStockDelta(work: Work, change: StockChange): Promise<void> {
  const delta = pieces(change.delta);
  const { productId, branchId, reason, opId, origin } = change;
  if (!delta || !branchId) return;
  const place = [work.orvekAccountId, productId, branchId];
  const [shelf] = await work.sql.all(ADD_TO_SHELF, [delta, Date.now(), ...place]);
  const [id, syncId, productSyncId, branchSyncId, countedAt] = shelf ?? (await openChangedShelf(work, change, place));
  if (!id) return;
  const name = opId && branchOpId(opId);
  if (name) await claimOnce(work, name);
  const moved = origin ?? { opId: name ?? newSyncId(), at: shopTime(work) };
  const isDoubtful = isCorrection(reason) || isTakenBack(change);
  await work.sql.run(KEEP_MOVEMENT, [moved.opId, ...place, delta, moved.at, Number(isDoubtful)]);
  const shelfSyncId = await ensureSyncId(work, shelvesTable, { id: Number(id), syncId: text(syncId) });
  const lastCount = isCorrection(reason) ? Number(countedAt) : undefined;
  const names = { productSyncId, branchSyncId };
  await enqueueDelta(work, shelvesTable, shelfSyncId, { ...moved, delta, reason, lastCount, ...names });
}

/** The operation id for the part of a change that belongs to the branch. */
export const branchOpId = (opId: string): string => `${opId} at its branch`;

/** The sum of the account's stored shelf movements whose operation ids begin with `opId`. */
export async function stockBookedBy({ sql, orvekAccountId }: Work, opId: string): Promise<number> {
  const text = 'SELECT total(delta) FROM shelf_movements WHERE sync_id BETWEEN ? AND ? AND orvek_account_id = ?';
  const [movements] = await sql.all(text, [opId, `${opId}~`, orvekAccountId]);
  return withoutRoundingNoise(Number(movements?.[0]));
}

/** Creates the missing shelf of a branch. It begins with the stock that is neither at another branch nor in transit. */
export function createShelf(work: Work, productId: number, branchId: number): Promise<Row> {
  return insertShelf(work, UNPLACED, 0, [work.orvekAccountId, productId, branchId]);
}

/**
 * Creates the missing shelf for a change that is being booked. A sale or delivery is already in the product's total,
 * which the opening stock is derived from; a transfer isn't, so its amount is added. A shelf that begins with an
 * incoming transfer starts at 0.
 */
function openChangedShelf(work: Work, { delta, reason }: StockChange, place: number[]): Promise<Row> {
  const isReceipt = reason === 'transfer_in';
  const added = isReceipt || reason === 'transfer_out' ? delta : 0;
  return insertShelf(work, isReceipt ? '0' : UNPLACED, added, place);
}

async function insertShelf(work: Work, stock: string, added: number, place: number[]): Promise<Row> {
  const id = await reserveRowIds(work.sql, getTableName(shelvesTable), work.host.deviceNumber);
  const [shelf] = await work.sql.all(openingShelf(stock), [added, Date.now(), ...place, id, newSyncId()]);
  return shelf ?? [];
}

/**
 * Moves the stock of branches that are about to close to another branch. The store server does this itself when it
 * learns of the closing. So a phone queues no stock change, because the server would then add the same stock twice.
 */
export async function takeOverStock(work: Work, closedIds: readonly number[], branchId: number): Promise<void> {
  // One by one, because the store server learns of each closing separately. A phone and the server must give the
  // movements the same names.
  for (const closedId of closedIds) await takeOverShelves(work, closedId, branchId);
  announceTable(work, shelvesTable);
}

async function takeOverShelves(work: Work, closedId: number, branchId: number): Promise<void> {
  const closed = [work.orvekAccountId, closedId];
  const products = await work.sql.all(
    'DELETE FROM product_branch_stock WHERE orvek_account_id = ? AND branch_id = ? RETURNING product_id',
    closed,
  );
  for (const [productId] of products) {
    const place = [work.orvekAccountId, Number(productId), branchId];
    const [[before] = []] = await work.sql.all(STOCK_OF_SHELF, place);
    if (before === undefined) await createShelf(work, Number(productId), branchId);
    else await work.sql.all(FILL_SHELF, [0, Date.now(), ...place]);
    const [[after] = []] = await work.sql.all(STOCK_OF_SHELF, place);
    const name = `taken over ${closedId} ${productId}`;
    const moved = withoutRoundingNoise(Number(after) - Number(before ?? 0));
    if (moved) await work.sql.run(KEEP_MOVEMENT, [name, ...place, moved, shopTime(work), 0]);
  }
}

// A sale runs these statements for each line with a product. They add up the stock in the database, to millionths of a
// piece, and keep it as decimal text: "12", never "12.0".
export const stockSum = (stock: string, delta: string) =>
  `rtrim(rtrim(printf('%.6f', round(CAST(${stock} AS REAL) + ${delta}, 6) + 0.0), '0'), '.')`;
const sum = (stock: string) => stockSum(stock, '?1');
const ADD_TO_PRODUCT = `
  UPDATE products SET stock = ${sum('stock')}, updated_at = max(?2, updated_at + 1)
  WHERE orvek_account_id = ?3 AND id = ?4 RETURNING sync_id`;
const changingShelf = (stock: string) => `
  UPDATE product_branch_stock SET stock = ${sum(stock)}, updated_at = max(?2, updated_at + 1)
  WHERE orvek_account_id = ?3 AND product_id = ?4 AND branch_id = ?5
  RETURNING id, sync_id, product_sync_id, branch_sync_id, counted_at`;
const ADD_TO_SHELF = changingShelf('stock');
const KEEP_MOVEMENT = `
  INSERT INTO shelf_movements (sync_id, orvek_account_id, product_id, branch_id, delta, moved_at, is_correction)
  VALUES (?, ?, ?, ?, ?, ?, ?) ON CONFLICT DO NOTHING`;

/**
 * SQL: whether a stock adjustment belongs to a transfer that is in transit. Goods that got lost on the way leave the
 * account's stock when the transfer is received.
 */
const IS_IN_TRANSIT = `transfer_id IS NOT NULL
  AND (SELECT status FROM stock_transfers WHERE id = transfer_id) = 'sent'`;
/** SQL: the stock of product ?4 that is neither at a branch other than ?5 nor in transit. */
const UNPLACED = `(
  SELECT CAST(stock AS REAL)
    - (SELECT total(CAST(stock AS REAL)) FROM product_branch_stock WHERE product_id = ?4 AND branch_id <> ?5)
    + (SELECT total(delta_qty) FROM stock_adjustments
       WHERE orvek_account_id = ?3 AND product_id = ?4 AND ${IS_IN_TRANSIT})
  FROM products WHERE id = ?4)`;
const STOCK_OF_SHELF = `
  SELECT CAST(stock AS REAL) FROM product_branch_stock
  WHERE orvek_account_id = ? AND product_id = ? AND branch_id = ?`;
const FILL_SHELF = changingShelf(UNPLACED);
const openingShelf = (stock: string) => `
  INSERT INTO product_branch_stock
    (id, sync_id, orvek_account_id, product_id, product_sync_id, branch_id, branch_sync_id, stock, created_at, updated_at)
  SELECT ?6, ?7, ?3, p.id, p.sync_id, b.id, b.sync_id, ${sum(stock)}, ?2, ?2
  FROM products p JOIN branches b ON b.orvek_account_id = ?3 AND b.id = ?5
  WHERE p.orvek_account_id = ?3 AND p.id = ?4
  ON CONFLICT DO NOTHING RETURNING id, sync_id, product_sync_id, branch_sync_id, counted_at`;

const text = (value: unknown): string | null => (typeof value === 'string' ? value : null);

async function enqueueDelta(
  work: Work,
  table: typeof productsTable | typeof shelvesTable,
  syncId: string,
  movement: {
    opId: string;
    delta: number;
    reason: StockDeltaReason;
    at?: number;
    /** For a correction: the time of the last committed count of this shelf that the device knows. */
    lastCount?: number;
    productSyncId?: unknown;
    branchSyncId?: unknown;
  },
): Promise<void> {
  await enqueueOutbox(work, {
    syncId,
    tableName: getTableName(table),
    op: 'stock_delta',
    payload: movement,
    orvekAccountId: work.orvekAccountId,
  });
  announceTable(work, shelvesTable);
}

/** The branch for a change of stock: the one in the request, else the default one (`resolveDefaultBranchId`). */
export async function requestedStockBranchId(req: RouteRequest, requested: unknown): Promise<number | null> {
  if (!isNumeric(requested)) return resolveDefaultBranchId(req);
  const branch = await findRow(req, branchesTable, Number(requested));
  return branch?.id ?? refuse(400, INVALID_BRANCH);
}

export const INVALID_BRANCH = 'Invalid branchId for this tenant.';

/** The branch for a request that names none: that of the device, else that of the person, else the main one. */
export async function resolveDefaultBranchId(req: RouteRequest): Promise<number | null> {
  return (await deviceBranchId(req)) ?? (await personsBranchId(req)) ?? mainBranchId(req);
}

async function personsBranchId(work: Work): Promise<number | null> {
  return (await findRow(work, usersTable, work.session.userId))?.branchId ?? null;
}

/** The main branch, else the oldest one. It takes over the stock of branches that close without a merge. */
export async function mainBranchId(work: Work): Promise<number | null> {
  const t = branchesTable;
  const branch = await work.db
    .select({ id: t.id })
    .from(t)
    .where(belongsToAccount(work, t))
    .orderBy(desc(t.isMain), asc(t.id))
    .limit(1)
    .get();
  return branch?.id ?? null;
}

/** What each branch holds of a product. Branches without a shelf are left out. */
export async function getBranchStockAllBranches(
  work: Work,
  productId: number,
): Promise<{ branchId: number; stock: number }[]> {
  const t = shelvesTable;
  const shelves = await work.db
    .select({ branchId: t.branchId, stock: t.stock })
    .from(t)
    .where(and(belongsToAccount(work, t), eq(t.productId, productId)))
    .orderBy(asc(t.id));
  return shelves.map(({ branchId, stock }) => ({ branchId, stock: Number(stock) || 0 }));
}

/** What a branch holds of some products. Products without a shelf there are left out. */
export async function branchStockOf(work: Work, branchId: number, productIds: number[]): Promise<Map<number, number>> {
  const t = shelvesTable;
  const shelves = await work.db
    .select({ productId: t.productId, stock: t.stock })
    .from(t)
    .where(and(belongsToAccount(work, t), eq(t.branchId, branchId), inArray(t.productId, productIds)));
  return new Map(shelves.map(({ productId, stock }) => [productId, Number(stock) || 0]));
}

/**
 * Returns a function that gives a product's current stock at this branch. While the account has only one branch, that
 * is the product's total.
 */
export async function stockToCountAgainst(
  work: Work,
  branchId: number | null,
): Promise<(product: { id: number; stock: string }) => string> {
  const branches = await work.db
    .select({ id: branchesTable.id })
    .from(branchesTable)
    .where(belongsToAccount(work, branchesTable));
  if (branchId === null || branches.length < 2) return ({ stock }) => stock;
  const rows = await work.sql.all(PLACED, [work.orvekAccountId, branchId]);
  const shelves = new Map(rows.map(([id, own, elsewhere]) => [id, { own, elsewhere: Number(elsewhere) }]));
  // Without a shelf of its own, the branch has what is neither at another branch nor in transit.
  return ({ id, stock }) => {
    const { own = null, elsewhere = 0 } = shelves.get(id) ?? {};
    return own === null ? String(withoutRoundingNoise(Number(stock) - elsewhere)) : String(own);
  };
}

const PLACED = `
  SELECT product_id, max(own), total(elsewhere) FROM (
    SELECT product_id, iif(branch_id = ?2, stock, NULL) AS own, iif(branch_id = ?2, 0, CAST(stock AS REAL)) AS elsewhere
    FROM product_branch_stock WHERE orvek_account_id = ?1
    UNION ALL SELECT product_id, NULL, -delta_qty FROM stock_adjustments
    WHERE orvek_account_id = ?1 AND ${IS_IN_TRANSIT}
  ) GROUP BY product_id`;
