import { and, count, desc, eq, isNull, or, type SQL, sql } from 'drizzle-orm';
import { jsonObject } from '../../database/json.ts';
import { ordersTable as t } from '../../database/schema/index.ts';
import { isPartial } from '../../domain/deviceSync.ts';
import {
  ORDERS_PER_PAGE,
  type Order,
  type OrderPage,
  type OrderSummary,
  parseSaleNumber,
} from '../../domain/sales/orders.ts';
import { BRANCH_DENIED, branchPredicate, notOpenOrder, requestedBranchScope } from '../frame/branchScope.ts';
import { belongsToAccount } from '../frame/changes.ts';
import { BEGINNING, type History, readHistory } from '../frame/history.ts';
import { isDuring, type Period, timeZoneOf } from '../frame/localDays.ts';
import { longRead, longReadUnless } from '../frame/longRead.ts';
import { queryText, type RouteRequest } from '../frame/request.ts';
import { JsonText, refuse } from '../frame/response.ts';
import { Router } from '../frame/router.ts';
import { realCast } from '../frame/sql.ts';
import type { Work } from '../frame/work.ts';
import { orderRecord } from './orderRecords.ts';

/** Routes that list sales by day, cashier, branch and till, the newest first. */
export const orderLists = Router();

orderLists.get('/', longRead, async (req, res) => {
  const { where, history } = await chosenOrders(req);
  const { data } = await readHistory(req, res, { ...history, path: '/api/sync/orders' });
  if (data !== undefined) return res.json<unknown>(data);
  const rows = await req.db.select().from(t).where(where).orderBy(desc(t.createdAt), desc(t.id));
  res.json<Order[]>(rows.map((order) => orderRecord(order)));
});

/** Sales by page, with a search, because years of sales would be too much for one answer. */
orderLists.get('/page', longReadUnless(isOfOneDay), async (req, res) => {
  const { where, history } = await chosenOrders(req);
  const [search, before, beforeId] = ['search', 'before', 'beforeId'].map((name) => queryText(req, name));
  const found = and(where, search ? mentions(search) : undefined);
  const query = { ...history.query, search, before, beforeId };
  // For a single sale, a phone asks the store server only if it doesn't have the sale itself, because one that was just
  // made may not have reached the server. If the phone has the sale but it belongs to another branch than requested,
  // the server wouldn't return it either.
  const isOne = search !== undefined && parseSaleNumber(search) !== undefined;
  const since = isOne ? undefined : history.since;
  const isAtHand = isOne && req.host.fetchHistory && (await hasSale(req, search, history));
  const { data, dataSource }: History = isAtHand
    ? { dataSource: 'local' }
    : await readHistory(req, res, { ...history, since, query, path: '/api/sync/orders/page' });
  if (data !== undefined) return res.json<unknown>(data);
  const older = before ? sql`(${t.createdAt}, ${t.id}) < (${Date.parse(before)}, ${Number(beforeId)})` : undefined;
  const rows = await req.db
    .select({ record: jsonObject(summary) })
    .from(t)
    .where(and(found, older))
    .orderBy(desc(t.createdAt), desc(t.id))
    .limit(ORDERS_PER_PAGE);
  const isAll = !older && rows.length < ORDERS_PER_PAGE;
  const total = isAll ? rows.length : older ? null : await countOrders(req, found);
  const orders = `[${rows.map(({ record }) => record)}]`;
  res.json<OrderPage>(new JsonText(`{"orders":${orders},"total":${total},"isPartial":${isPartial(dataSource)}}`));
});

const summary = {
  id: t.id,
  refNumber: t.refNumber,
  createdAt: t.createdAt,
  cashierName: t.cashierName,
  total: realCast(t.total),
  paymentMethod: t.paymentMethod,
  ewalletProvider: t.ewalletProvider,
  splitCashAmount: realCast(t.splitCashAmount),
  splitEwalletAmount: realCast(t.splitEwalletAmount),
  splitCreditAmount: realCast(t.splitCreditAmount),
  refundStatus: t.refundStatus,
  refundedTotal: realCast(t.refundedTotal),
  voidedAt: t.voidedAt,
} satisfies Record<keyof OrderSummary, unknown>;

function isOfOneDay(req: RouteRequest): boolean {
  const day = queryText(req, 'from');
  return !!day && day === queryText(req, 'to');
}

async function hasSale(work: Work, number: string, { query, tz }: { query: Omit<Period, 'tz'>; tz: string }) {
  return (
    (await countOrders(
      work,
      and(belongsToAccount(work, t), isDuring(t.createdAt, { ...query, tz }), mentions(number)),
    )) > 0
  );
}

async function countOrders(work: Work, where: SQL | undefined): Promise<number> {
  return (await work.db.select({ found: count() }).from(t).where(where).get())!.found;
}

/** Reads the filters for a list of sales. */
async function chosenOrders(req: RouteRequest) {
  const scope = await requestedBranchScope(req);
  if (scope.mode === 'deny') refuse(403, BRANCH_DENIED);
  const tz = timeZoneOf(req);
  const [from, to, cashierId, deviceId] = ['from', 'to', 'cashierId', 'deviceId'].map((key) => queryText(req, key));
  return {
    where: and(
      belongsToAccount(req, t),
      notOpenOrder(t.status),
      isDuring(t.createdAt, { from, to, tz }),
      cashierId ? eq(t.cashierId, Number.parseInt(cashierId, 10)) : undefined,
      branchPredicate(scope, t.branchId),
      // Older sales have no device id and belong to all tills.
      deviceId ? or(eq(t.deviceId, deviceId), isNull(t.deviceId)) : undefined,
    ),
    history: { scope, tz, query: { from, to, cashierId, deviceId }, since: from ?? BEGINNING },
  };
}

function mentions(text: string): SQL | undefined {
  const searched = [t.refNumber, t.cashierName, t.paymentMethod];
  return or(...searched.map((column) => sql`instr(lower(${column}), lower(${text}))`));
}
