import { count, desc, type SQL, sql } from 'drizzle-orm';
import type { SQLiteColumn } from 'drizzle-orm/sqlite-core';
import { ordersTable as o } from '../../database/schema/index.ts';
import { buildReportTable, ORDER_GROUPS, type ReportSums, type ReportTable } from '../../domain/reports/reportTable.ts';
import { PAYMENT_PARTS, SPLIT_AMOUNTS } from '../../domain/sales/orders.ts';
import { realCast } from '../frame/sql.ts';
import type { Work } from '../frame/work.ts';
import { type ReportRange, soldOrders } from './soldOrders.ts';

/** The sales report: `most` sales one by one, the newest first, or sums by a `group`. */
export async function salesReport(work: Work, range: ReportRange, group: string, most = -1): Promise<ReportTable> {
  const sold = soldOrders(work, range);
  const grouping = ORDER_GROUPS.find(({ value }) => value === group);
  const inCommon = grouping && commonFacts[grouping.value];
  const sums = await work.db
    .select({ ...facts, ...totals })
    .from(o)
    .where(sold)
    .groupBy(...(inCommon ?? []));
  const newest = inCommon
    ? []
    : await work.db.select(facts).from(o).where(sold).orderBy(desc(o.createdAt), desc(o.id)).limit(most);
  const asSent = <Sale extends { createdAt: Date }>(sale: Sale) => ({
    ...sale,
    createdAt: sale.createdAt.toISOString(),
  });
  // SQL gives one row of sums even for a period without sales.
  const groups = sums.filter(({ orders }) => orders > 0);
  return buildReportTable('sales', group, newest.map(asSent), groups.map(asSent));
}

const facts = {
  refNumber: o.refNumber,
  createdAt: o.createdAt,
  cashierName: o.cashierName,
  customerName: o.customerName,
  priceMode: o.priceMode,
  note: o.note,
  paymentMethod: o.paymentMethod,
  ewalletProvider: o.ewalletProvider,
  splitCashAmount: realCast(o.splitCashAmount),
  splitEwalletAmount: realCast(o.splitEwalletAmount),
  splitCreditAmount: realCast(o.splitCreditAmount),
  subtotal: realCast(o.subtotal),
  discountTotal: realCast(o.discountTotal),
  total: realCast(o.total),
  refundedTotal: realCast(o.refundedTotal),
  orders: sql<number>`1`,
};

const total = (column: SQLiteColumn) => sql<number>`total(${realCast(column)})`;
/** SQL: the sums of a group. SQLite takes the `facts` next to them from any one sale of the group. */
const totals: Record<keyof ReportSums, SQL<number>> = {
  orders: count(),
  subtotal: total(o.subtotal),
  discountTotal: total(o.discountTotal),
  total: total(o.total),
  refundedTotal: total(o.refundedTotal),
};

const isPaid = (part: SQLiteColumn) => sql`${realCast(part)} <> 0`;
const hour = sql`${o.createdAt} / 3600000`;
/**
 * SQL: the columns to group by. All sales of such a group belong to the same line of the report, so the facts of any
 * one of them will do.
 */
const commonFacts: Record<(typeof ORDER_GROUPS)[number]['value'], SQL[]> = {
  day: [hour],
  hour: [hour],
  weekday: [hour],
  cashier: [sql`${o.cashierName}`],
  method: [
    sql`${o.paymentMethod}`,
    sql`${o.ewalletProvider}`,
    ...PAYMENT_PARTS.map((part) => isPaid(o[SPLIT_AMOUNTS[part]])),
  ],
};
