import { and, asc, count, desc, eq, getTableColumns, inArray, sql } from 'drizzle-orm';
import { categoriesTable, productsTable as p, stockTakeSessionsTable as t } from '../../database/schema/index.ts';
import {
  type ListedStockTake,
  type StockTakeCount,
  type StockTakeDetail,
  type StockTakeResult,
  type StockTakeSession,
  stockVariance,
} from '../../domain/catalog/stockTakes.ts';
import { withoutNoise } from '../../domain/numbers.ts';
import { findRow, findSent, insertRow, ofAccount, type Travel, updateRow } from '../frame/changes.ts';
import { isNumeric, known, optionalText } from '../frame/fields.ts';
import { requireRole } from '../frame/guards.ts';
import { longRead } from '../frame/longRead.ts';
import type { RouteRequest } from '../frame/request.ts';
import { refuse } from '../frame/response.ts';
import { Router } from '../frame/router.ts';
import type { Work } from '../frame/work.ts';
import { requestedStockBranchId, stockAtBranch } from './branchStock.ts';
import { adjustStock } from './stockAdjustments.ts';

/** Counts of what really lies on the shelves. */
export const stockTakes = Router();

const managers = requireRole('manager', 'admin');
const MOST = 200;

type Stored = typeof t.$inferSelect;

const { counts, ...facts } = getTableColumns(t);
const listed = { ...facts, countedItems: sql<number>`(SELECT count(*) FROM json_each(${counts}))` };

/** With `counts=total` a session says how many they are: all counts of some years are many megabytes. */
stockTakes.get('/', managers, longRead, async (req, res) => {
  const status = known(['open', 'committed', 'cancelled'])(req.query.status);
  const wanted = and(ofAccount(req, t), status && eq(t.status, status));
  const newest = [desc(t.startedAt), desc(t.id)];
  if (req.query.counts === 'total') {
    const sessions = await req.db
      .select(listed)
      .from(t)
      .where(wanted)
      .orderBy(...newest)
      .limit(MOST);
    return res.json<ListedStockTake[]>(sessions);
  }
  const sessions = await req.db
    .select()
    .from(t)
    .where(wanted)
    .orderBy(...newest)
    .limit(MOST);
  res.json<StockTakeSession[]>(sessions);
});

stockTakes.get('/:id', managers, longRead, async (req, res) => {
  const session = await readSession(req);
  const products = await req.db
    .select({
      id: p.id,
      syncId: p.syncId,
      name: p.name,
      categoryId: p.categoryId,
      stock: p.stock,
      costPrice: p.costPrice,
    })
    .from(p)
    .where(inScope(req, session.categoryId))
    .orderBy(asc(p.name));
  const stockOf = await stockWhenCounted(req, session);
  res.json<StockTakeDetail>({
    session,
    products: products.map((product) => ({ ...product, stock: stockOf(product) })),
  });
});

const inScope = (work: Work, categoryId: number | null) =>
  and(ofAccount(work, p), p.active, categoryId === null ? undefined : eq(p.categoryId, categoryId));

async function readSession(req: RouteRequest): Promise<Stored> {
  if (Number.isNaN(Number.parseInt(req.params.id ?? '', 10))) refuse(400, 'Invalid id');
  return (await findRow(req, t, req.params.id)) ?? refuse(404, 'Session not found');
}

stockTakes.post('/', managers, async (req, res) => {
  const name = optionalText(req.body.name) ?? refuse(400, 'name is required');
  if (name.length > 200) refuse(400, 'name too long');
  const branchId = await requestedStockBranchId(req, req.body.branchId);
  const category = isNumeric(req.body.categoryId)
    ? ((await findRow(req, categoriesTable, Number(req.body.categoryId))) ?? refuse(400, 'category not found'))
    : undefined;
  const planned = await req.db
    .select({ products: count() })
    .from(p)
    .where(inScope(req, category?.id ?? null))
    .get();
  const syncId = optionalText(req.body.syncId) ?? undefined;
  const sent = await findSent(req, t, syncId);
  const named = {
    name,
    notes: optionalText(req.body.notes),
    branchId,
    categoryId: category?.id,
    categorySyncId: category?.syncId,
    plannedItemCount: planned!.products,
    startedBy: req.session.userId,
    startedByName: req.session.userName,
  };
  // What was corrected between two tries counts as well.
  const session =
    (sent && (await updateRow(req, t, sent.id, named))) ?? (await insertRow(req, t, { ...named, syncId }));
  res.status(201).json<StockTakeSession>(session);
});

stockTakes.put('/:id/counts', managers, async (req, res) => {
  const { counts, removed } = req.body;
  if (!counts || typeof counts !== 'object') refuse(400, 'counts object required');
  const session = await readSession(req);
  if (session.status !== 'open') refuse(409, `Session is ${session.status}; cannot update counts.`);
  const merged = { ...session.counts };
  for (const [key, quantity] of Object.entries(counts as object)) {
    const id = Number.parseInt(key, 10);
    if (!Number.isNaN(id) && isNumeric(quantity)) merged[id] = countOf(req, Number(quantity));
  }
  for (const id of Array.isArray(removed) ? removed : []) delete merged[String(id)];
  res.json<StockTakeSession>((await updateRow(req, t, session.id, { counts: merged }, onlyNewCounts))!);
});

/** The change itself tells them. With all others each time, a day of counting on a phone would not fit into its outbox. */
const onlyNewCounts: Travel<typeof t> = { payload: ({ counts, ...session }) => session };

function countOf({ session }: RouteRequest, qty: number): StockTakeCount {
  return {
    qty,
    countedAt: Date.now(),
    countedBy: session.userId ?? null,
    countedByName: session.userName ?? null,
  };
}

stockTakes.post('/:id/commit', managers, async (req, res) => {
  const session = await readSession(req);
  if (session.status !== 'open') refuse(409, `Session is already ${session.status}.`);
  const counts = new Map(
    Object.entries(session.counts)
      .map(([id, entry]) => [Number.parseInt(id, 10), entry?.qty] as const)
      .filter(([id]) => !Number.isNaN(id)),
  );
  if (counts.size === 0) refuse(400, 'Session has no counts to commit.');

  let value = 0;
  const adjustments = [];
  const stockOf = await stockWhenCounted(req, session);
  for (const product of await readCounted(req, [...counts.keys()])) {
    const counted = counts.get(product.id);
    const stock = Number(stockOf(product));
    const deltaQty = isNumeric(counted) && Number.isFinite(stock) ? stockVariance(Number(counted), stock) : 0;
    if (!deltaQty) continue;
    value += Math.round(Math.abs(deltaQty) * (Number(product.costPrice) || 0) * 100);
    // Where two devices commit before they hear of each other it is the same adjustment, and counts once.
    const syncId = `${session.syncId} ${product.id}`;
    const movement = { syncId, deltaQty, reason: 'stock_take', stockTakeSessionId: session.id } as const;
    adjustments.push(await adjustStock(req, product, session.branchId, movement, 'inventory_count'));
  }
  const committed = await updateRow(req, t, session.id, {
    status: 'committed',
    committedAt: new Date(),
    committedBy: req.session.userId,
    committedByName: req.session.userName,
    committedVarianceCount: adjustments.length,
    committedVarianceValue: (value / 100).toFixed(2),
  });
  res.json<StockTakeResult>({ session: committed!, adjustments });
});

/** The shop sells while it counts: what was sold of a product after somebody has counted it is no difference. */
async function stockWhenCounted(work: Work, { branchId, counts }: Stored) {
  const stockOf = await stockAtBranch(work, branchId);
  const rows = await work.sql.all(SOLD_SINCE_COUNTED, [work.orvekAccountId, JSON.stringify(counts), branchId]);
  const sold = new Map(rows.map(([id, pieces]) => [id, Number(pieces)]));
  return (product: { id: number; stock: string }) => {
    const pieces = sold.get(product.id);
    return pieces ? String(withoutNoise(Number(stockOf(product)) + pieces)) : stockOf(product);
  };
}

const SOLD_SINCE_COUNTED = `
  WITH counted AS MATERIALIZED (SELECT CAST(key AS INTEGER) AS id, value ->> 'countedAt' AS at FROM json_each(?2))
  SELECT counted.id, total((CAST(line.quantity AS REAL) - line.refunded_qty)
    * CASE line.price_type WHEN 'wholesale' THEN max(line.packs_per_unit, 1) ELSE 1 END)
  FROM orders sale
  JOIN order_items line ON line.order_id = sale.id
  JOIN counted ON counted.id = line.product_id AND counted.at < sale.created_at
  WHERE sale.orvek_account_id = ?1 AND sale.created_at > (SELECT min(at) FROM counted)
    AND sale.voided_at IS NULL AND (?3 IS NULL OR sale.branch_id = ?3)
  GROUP BY counted.id`;

/** A few hundred at a time: a statement takes only so many values. */
async function readCounted(work: Work, ids: number[]) {
  const products = [];
  for (let at = 0; at < ids.length; at += 500) {
    const rows = await work.db
      .select({ id: p.id, syncId: p.syncId, stock: p.stock, costPrice: p.costPrice })
      .from(p)
      .where(and(ofAccount(work, p), inArray(p.id, ids.slice(at, at + 500))));
    products.push(...rows);
  }
  return products.sort((a, b) => a.id - b.id);
}

stockTakes.post('/:id/cancel', managers, async (req, res) => {
  const session = await readSession(req);
  if (session.status === 'committed') refuse(409, 'Cannot cancel a committed session.');
  const cancelled = await updateRow(req, t, session.id, {
    status: 'cancelled',
    cancelledAt: new Date(),
    cancelledBy: req.session.userId,
    cancelledByName: req.session.userName,
  });
  res.json<StockTakeSession>(cancelled!);
});
