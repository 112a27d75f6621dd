/*
 * Lists sales for the dashboard, either all of a period or those that match filters, page by page.
 * Conditions are built up from `soldOrders`, and both exported functions end in `readOrders`,
 * which sets the columns and the order. A search takes an extra query first: `mentions` reads the
 * names in the sales that are left and turns the matching ones into a condition.
 */
import { and, count, desc, eq, or, type SQL, sql } from 'drizzle-orm';
import { ordersTable as o } from '../../database/schema/index.ts';
import { matchesSearch } from '../../domain/choices.ts';
import type { DashboardOrder } from '../../domain/reports/dashboard.ts';
import type { TransactionFilter, TransactionPage } from '../../domain/reports/transactions.ts';
import { isDuring } from '../frame/localDays.ts';
import { realCast } from '../frame/sql.ts';
import type { Work } from '../frame/work.ts';
import { type ReportRange, soldOrders } from './soldOrders.ts';

/** The sales of a period, the newest first. */
export const recentOrders = (work: Work, range: ReportRange): Promise<DashboardOrder[]> =>
  readOrders(work, soldOrders(work, range));

/**
 * Finds the sales that match the filters: all of them, or `most` after the first `skip`. If none are left there, it
 * returns the last page.
 */
export async function findTransactions(
  work: Work,
  range: ReportRange,
  filter: Partial<TransactionFilter>,
  { skip = 0, most }: { skip?: number; most?: number },
): Promise<TransactionPage> {
  const { search, cashier, day, method } = filter;
  // `and` skips undefined, so an empty filter sets no condition. `day` narrows the range and
  // doesn't replace it: a day outside it finds nothing.
  const isLeft = and(
    soldOrders(work, range),
    method ? eq(o.paymentMethod, method) : undefined,
    cashier ? eq(o.cashierName, cashier) : undefined,
    day ? isDuring(o.createdAt, { from: day, to: day, tz: range.tz }) : undefined,
  );
  const where = search ? and(isLeft, await mentions(work, isLeft, search)) : isLeft;
  // Without `most`, `skip` is ignored too, and the total is simply the length of the list.
  if (!most) {
    const orders = await readOrders(work, where);
    return { orders, total: orders.length };
  }
  const { total } = (await work.db.select({ total: count() }).from(o).where(where).get())!;
  // With 45 sales and `most` 20, the last page starts at 40, so a `skip` of 60 becomes 40. With 40
  // sales it starts at 20, because `total - 1` avoids an empty page at the end. Without sales it
  // is 0.
  const lastPage = Math.floor(Math.max(0, total - 1) / most) * most;
  return { orders: await readOrders(work, where, most, Math.min(skip, lastPage)), total };
}

/** Compares names in JavaScript, because for SQLite "ñ" and "Ñ" are different letters. */
async function mentions(work: Work, where: SQL | undefined, search: string): Promise<SQL | undefined> {
  const people = await work.db
    .selectDistinct({ cashier: o.cashierName, customer: o.customerName })
    .from(o)
    .where(where);
  const found = people
    .flatMap(({ cashier, customer }) => [cashier, customer])
    .filter((name) => name && matchesSearch(search, name));
  // Passes the names as one JSON parameter, however many there are. If no name matches, the list
  // is empty and only the reference number can match.
  const names = sql`(SELECT value FROM json_each(${JSON.stringify([...new Set(found)])}))`;
  return or(
    sql`instr(lower(${o.refNumber}), ${search.trim().toLowerCase()})`,
    sql`${o.cashierName} IN ${names}`,
    sql`${o.customerName} IN ${names}`,
  );
}

/**
 * A limit of -1 means no limit in SQLite. The id settles the order of sales with the same time, so
 * that none is repeated or missed between pages.
 */
async function readOrders(work: Work, where: SQL | undefined, limit = -1, offset = 0): Promise<DashboardOrder[]> {
  const orders = await work.db
    .select(listed)
    .from(o)
    .where(where)
    .orderBy(desc(o.createdAt), desc(o.id))
    .limit(limit)
    .offset(offset);
  return orders.map((order) => ({ ...order, createdAt: order.createdAt.toISOString() }));
}

/**
 * The same SQL as `realCast`, but typed so that callers must expect null, such as for a sale
 * without cash.
 */
const orNull = (column: typeof o.cashReceived) => sql<number | null>`${realCast(column)}`;

const listed = {
  id: o.id,
  refNumber: o.refNumber,
  status: o.status,
  total: realCast(o.total),
  subtotal: realCast(o.subtotal),
  discountTotal: realCast(o.discountTotal),
  discountPct: realCast(o.discountPct),
  taxAmount: realCast(o.taxAmount),
  paymentMethod: o.paymentMethod,
  cashReceived: orNull(o.cashReceived),
  changeDue: orNull(o.changeDue),
  ewalletProvider: o.ewalletProvider,
  ewalletRef: o.ewalletRef,
  cashierId: o.cashierId,
  cashierName: o.cashierName,
  priceMode: o.priceMode,
  customerName: o.customerName,
  note: o.note,
  createdAt: o.createdAt,
  refundStatus: o.refundStatus,
  refundedTotal: realCast(o.refundedTotal),
  splitCashAmount: orNull(o.splitCashAmount),
  splitEwalletAmount: orNull(o.splitEwalletAmount),
  splitCreditAmount: orNull(o.splitCreditAmount),
};
