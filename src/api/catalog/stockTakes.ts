/*
 * Serves stock takes from start to finish: a session is created, collects counts while it is open,
 * and is then committed or cancelled. Its counts sit in one JSON object keyed by product id, and
 * its status decides which steps are accepted. A commit compares the counts with the shelves,
 * updates the session and then books the differences. Reading a committed session goes the other
 * way and works out the expected stock from what was booked. The list and the detail route can
 * also draw on the store server for sessions that this device lacks.
 */
import { and, asc, count, desc, eq, getTableColumns, or, sql } from 'drizzle-orm';
import { categoriesTable, productsTable as p, stockTakeSessionsTable as t } from '../../database/schema/index.ts';
import { roundToStockStep } from '../../domain/catalog/stockAdjustments.ts';
import type {
  ListedStockTake,
  StockTakeDetail,
  StockTakeResult,
  StockTakeSession,
} from '../../domain/catalog/stockTakes.ts';
import { numberOrZero, withoutRoundingNoise } from '../../domain/numbers.ts';
import { belongsToAccount, findRow, updateRow } from '../frame/changes.ts';
import { isNumeric, knownChoice, optionalText } from '../frame/fields.ts';
import { requireRight } from '../frame/guards.ts';
import { type History, type HistoryRead, readHistory, withOlder } from '../frame/history.ts';
import { timeZoneOf } from '../frame/localDays.ts';
import { longRead, tillRead } from '../frame/longRead.ts';
import { insertOrCorrect } from '../frame/once.ts';
import { pathId, queryText, type RouteRequest } from '../frame/request.ts';
import { type RouteResponse, refuse } from '../frame/response.ts';
import { Router } from '../frame/router.ts';
import { shopTime } from '../frame/shopTime.ts';
import type { Work } from '../frame/work.ts';
import { requestedStockBranchId } from './branchStock.ts';
import {
  bookCounts,
  bookedDifferences,
  changedCountsSync,
  compareShelves,
  countsInParts,
  differenceTotals,
  markCorrected,
  PRODUCTS_TO_RECOUNT,
  shelvesWhenCounted,
} from './shelfCounts.ts';

/** Routes for stock takes, in which people count what really lies on the shelves. */
export const stockTakes = Router();

const managers = requireRight('manageCatalog');
const MOST = 200;

type Stored = typeof t.$inferSelect;

/**
 * Splits off the JSON column, so that `listed` can select all other columns and let SQLite work
 * out the two totals instead of sending the counts along.
 */
const { counts, ...facts } = getTableColumns(t);
const listed = {
  ...facts,
  countedItems: sql<number>`(SELECT count(*) FROM json_each(${counts}))`,
  toCountAgain: sql<number>`(SELECT count(*) FROM ${sql.raw(PRODUCTS_TO_RECOUNT)})`,
};

/** With `counts=total` the sessions come without their counts, which can be many megabytes. */
stockTakes.get('/', managers, longRead, async (req, res) => {
  const status = knownChoice(['open', 'committed', 'cancelled'])(req.query.status);
  const wanted = and(belongsToAccount(req, t), status && eq(t.status, status));
  // The id breaks ties between sessions that started at the same moment, which keeps the order and
  // the cut at the limit stable.
  const newest = [desc(t.startedAt), desc(t.id)];
  const counts = queryText(req, 'counts');
  // Without a status the list also includes finished sessions, so the server is skipped only when
  // open ones alone are wanted.
  const history = status === 'open' ? undefined : await askServer(req, res, '', { status, counts });
  if (counts === 'total') {
    // The limit bounds the local rows, but merging in the history can make the list longer again,
    // hence the second cut in the answer.
    const sessions = await req.db
      .select(listed)
      .from(t)
      .where(wanted)
      .orderBy(...newest)
      .limit(MOST);
    return res.json<ListedStockTake[]>(withOlder(sessions, history, 'startedAt').slice(0, MOST));
  }
  const sessions = await req.db
    .select()
    .from(t)
    .where(wanted)
    .orderBy(...newest)
    .limit(MOST);
  res.json<StockTakeSession[]>(withOlder(sessions, history, 'startedAt').slice(0, MOST));
});

/** Reads sessions from the store server, because a phone may lack old ones that are finished. */
function askServer(req: RouteRequest, res: RouteResponse, id: string, query?: HistoryRead['query']): Promise<History> {
  const tz = timeZoneOf(req);
  return readHistory(req, res, { path: `/api/sync/stock-take-sessions${id}`, query, tz });
}

stockTakes.get('/:id', managers, tillRead, async (req, res) => {
  const id = pathId(req);
  const session = await findRow(req, t, id);
  if (!session) {
    // The 404 comes only after the store server has no data for the id either.
    return res.json<unknown>((await askServer(req, res, `/${id}`)).data ?? refuse(404, 'Session not found'));
  }
  // Stays undefined unless the session is committed. That switches off both the extra products in
  // the query and the calculation from booked differences.
  const booked = session.status === 'committed' ? await bookedDifferences(req, session) : undefined;
  // Besides the active products in scope, this loads those with a booked difference. A product
  // that was deactivated or moved to another category after the commit therefore still shows up.
  const products = await req.db
    .select({
      id: p.id,
      syncId: p.syncId,
      name: p.name,
      categoryId: p.categoryId,
      allowFraction: countsInParts,
      stock: p.stock,
      costPrice: p.costPrice,
    })
    .from(p)
    .where(or(inScope(req, session.categoryId), booked && and(belongsToAccount(req, p), isOneOf([...booked.keys()]))))
    .orderBy(asc(p.name));
  const shelfOf = await shelvesWhenCounted(req, session);
  // The commit marks the void counts. The store server adds marks later if a device has corrected the stock without
  // knowing of a count.
  const corrected = new Set(
    session.status === 'open'
      ? products.flatMap((product) => (shelfOf(product).isCorrected ? product.id : []))
      : (await req.sql.all(MARKED, [id])).map(([productId]) => Number(productId)),
  );
  res.json<StockTakeDetail>({
    session: { ...session, counts: markCorrected(session.counts, corrected) },
    products: products.map((product) => {
      // A product that nobody counted has no entry, so `qty` is undefined and the product shows
      // the stock from `shelfOf`. The same goes for sessions that are not committed and for
      // corrected counts.
      const { qty } = session.counts[product.id] ?? {};
      if (!booked || qty === undefined || corrected.has(product.id))
        return { ...product, stock: shelfOf(product).stock };
      // Shows the booked difference, even if the product was sold since, or is sold in whole pieces now.
      const { deltaQty = 0, costPrice = product.costPrice } = booked.get(product.id) ?? {};
      // A booked difference such as -0.25 proves that parts were counted at the time. Fractions
      // stay allowed then, because rounding the count to whole pieces would give a wrong expected
      // stock.
      const allowFraction = product.allowFraction || !Number.isInteger(deltaQty);
      // For goods in whole pieces, the booked difference was rounded, so the count is, too.
      const stock = roundToStockStep({ allowFraction }, qty) - deltaQty;
      // The expected stock is the count minus the difference: 8 counted with -2 booked gives 10.
      // Without a booked difference it equals the count. Subtracting floats can leave noise, as
      // 0.3 - 0.1 does, so that is removed.
      return { ...product, allowFraction, stock: String(withoutRoundingNoise(stock)), costPrice };
    }),
  });
});

/**
 * The shared fragment must already end in a WHERE condition, because another one is added here
 * with AND.
 */
const MARKED = `SELECT products.id FROM stock_take_sessions, ${PRODUCTS_TO_RECOUNT} AND stock_take_sessions.id = ?`;

/**
 * Binds all ids as a single JSON text, so a long list still needs only one SQL variable. An empty
 * list matches nothing.
 */
const isOneOf = (ids: number[]) => sql`${p.id} IN (SELECT value FROM json_each(${JSON.stringify(ids)}))`;

/**
 * A null category means the whole shop. The planned item count and the detail route share this
 * condition, so both mean the same products by a session's scope.
 */
const inScope = (work: Work, categoryId: number | null) =>
  and(belongsToAccount(work, p), p.active, categoryId === null ? undefined : eq(p.categoryId, categoryId));

async function readSession(req: RouteRequest): Promise<Stored> {
  if (Number.isNaN(Number.parseInt(req.params.id ?? '', 10))) refuse(400, 'Invalid id');
  return (await findRow(req, t, req.params.id)) ?? refuse(404, 'Session not found');
}

stockTakes.post('/', managers, async (req, res) => {
  const name = optionalText(req.body.name) ?? refuse(400, 'name is required');
  if (name.length > 200) refuse(400, 'name too long');
  const branchId = await requestedStockBranchId(req, req.body.branchId);
  // A missing or non-numeric category starts a session for the whole shop, whereas a numeric one
  // that cannot be found is refused.
  const category = isNumeric(req.body.categoryId)
    ? ((await findRow(req, categoriesTable, Number(req.body.categoryId))) ?? refuse(400, 'category not found'))
    : undefined;
  // Counted once at the start and stored, so products added later do not change the planned
  // number.
  const planned = await req.db
    .select({ products: count() })
    .from(p)
    .where(inScope(req, category?.id ?? null))
    .get();
  const session = await insertOrCorrect(req, t, req.body.syncId, {
    name,
    notes: optionalText(req.body.notes),
    branchId,
    categoryId: category?.id ?? null,
    categorySyncId: category?.syncId ?? null,
    plannedItemCount: planned!.products,
    startedBy: req.session.userId,
    startedByName: req.session.userName,
  });
  res.status(201).json<StockTakeSession>(session);
});

/**
 * With `counts=saved` the answer has only the counts of the products in this request, because all counts of a large
 * shop are megabytes.
 */
stockTakes.put('/:id/counts', managers, async (req, res) => {
  const { counts, countedAgo, removed } = req.body;
  if (!counts || typeof counts !== 'object') refuse(400, 'counts object required');
  const session = await readSession(req);
  if (session.status !== 'open') refuse(409, `Session is ${session.status}; cannot update counts.`);
  // Starts from the stored counts, so products that the request does not mention keep theirs.
  const merged = { ...session.counts };
  for (const [key, quantity] of Object.entries(counts as object)) {
    const id = Number.parseInt(key, 10);
    // Unusable entries are skipped, so one bad value does not lose the rest of the request.
    if (Number.isNaN(id) || !isNumeric(quantity)) continue;
    // The age is in milliseconds, like the shop time it is subtracted from. A negative one becomes
    // 0, so that no count lies in the future. With a shop time of 10000 and an age of 4000, the
    // count dates from 6000, and a stored count from 8000 wins over it.
    const ago = Math.max(numberOrZero(Object(countedAgo)[key]), 0);
    const countedAt = shopTime(req) - ago;
    // Somebody may have counted the product again since. The later count stays.
    if (ago && (merged[id]?.countedAt ?? 0) > countedAt) continue;
    merged[id] = { qty: Number(quantity), countedAt, ...counter(req) };
  }
  // Runs after the merge, so a product that is both counted and removed in one request ends up
  // without a count.
  for (const id of Array.isArray(removed) ? removed : []) delete merged[String(id)];
  const saved = (await updateRow(req, t, session.id, { counts: merged }, changedCountsSync))!;
  if (queryText(req, 'counts') !== 'saved') return res.json<StockTakeSession>(saved);
  // Reads from the merged counts, not from the request. Where a later count was kept, the caller
  // gets that one back, and removed products are absent.
  const asked = Object.keys(counts).flatMap((id) => (merged[id] ? [[id, merged[id]]] : []));
  res.json<StockTakeSession>({ ...saved, counts: Object.fromEntries(asked) });
});

/**
 * Uses null because JSON drops undefined values, and the keys would be missing from the stored
 * counts.
 */
const counter = ({ session }: RouteRequest) => ({
  countedBy: session.userId ?? null,
  countedByName: session.userName ?? null,
});

stockTakes.post('/:id/commit', managers, async (req, res) => {
  const session = await readSession(req);
  if (session.status !== 'open') refuse(409, `Session is already ${session.status}.`);
  if (Object.keys(session.counts).length === 0) refuse(400, 'Session has no counts to commit.');
  // `counted` goes into the totals and the booking, while `counts` replaces the session's own
  // counts.
  const { counted, counts } = await compareShelves(req, session);
  // The session is queued before its differences, so that the store server can tell which of them it has already booked
  // itself.
  const committed = await updateRow(req, t, session.id, {
    status: 'committed',
    counts,
    committedAt: new Date(shopTime(req)),
    committedBy: req.session.userId,
    committedByName: req.session.userName,
    ...differenceTotals(counted),
  });
  const adjustments = await bookCounts(req, committed!, counted);
  res.json<StockTakeResult>({ session: committed!, adjustments });
});

stockTakes.post('/:id/cancel', managers, async (req, res) => {
  const session = await readSession(req);
  // Until the commit no count has touched the stock, so cancelling changes the session alone and
  // has nothing to undo.
  if (session.status === 'committed') refuse(409, 'Cannot cancel a committed session.');
  const cancelled = await updateRow(req, t, session.id, {
    status: 'cancelled',
    cancelledAt: new Date(),
    cancelledBy: req.session.userId,
    cancelledByName: req.session.userName,
  });
  res.json<StockTakeSession>(cancelled!);
});
