/*
 * Reads the rows of two books, sales and purchases, for one period, and adds up their totals. Both
 * functions take the same path: a query limited to the account, the period and the branches in
 * scope, then rows dated in the time zone of the range, then sums over those rows in JavaScript,
 * so that the totals agree with the list. Neither looks at `cashierId`, so a range with a cashier
 * still gives the whole book. The caller has to add `dataSource`.
 */
import { and, asc, isNotNull, ne } from 'drizzle-orm';
import { ordersTable as o, purchaseOrdersTable as po } from '../../database/schema/index.ts';
import { sum } from '../../domain/numbers.ts';
import { bookedCost } from '../../domain/purchasing/receivedGoods.ts';
import type { PurchaseBook, SalesBook } from '../../domain/reports/books.ts';
import { branchPredicate, notOpenOrder } from '../frame/branchScope.ts';
import { belongsToAccount } from '../frame/changes.ts';
import { isDuring, localDateString } from '../frame/localDays.ts';
import { realCast } from '../frame/sql.ts';
import type { Work } from '../frame/work.ts';
import { withParsedDiscount } from '../purchasing/purchaseOrderRecords.ts';
import type { ReportRange } from './soldOrders.ts';

/**
 * The sales of a period at their original amounts, refunds not deducted, the oldest first. A voided sale is listed, but
 * not in the totals.
 */
export async function computeSalesBook(work: Work, range: ReportRange): Promise<Omit<SalesBook, 'dataSource'>> {
  // Doesn't use `soldOrders`, because that drops voided sales, which must stay in the list here.
  const sales = await work.db
    .select({
      orderId: o.id,
      at: o.createdAt,
      siNumber: o.siNumber,
      min: o.birMin,
      refNumber: o.refNumber,
      customerName: o.customerName,
      vatableSales: realCast(o.vatableSales),
      vatExemptSales: realCast(o.vatExemptSales),
      zeroRatedSales: realCast(o.zeroRatedSales),
      vatAmount: realCast(o.taxAmount),
      total: realCast(o.total),
      voidedAt: o.voidedAt,
    })
    .from(o)
    .where(
      and(
        belongsToAccount(work, o),
        notOpenOrder(o.status),
        isDuring(o.createdAt, range),
        branchPredicate(range.scope, o.branchId),
      ),
    )
    .orderBy(asc(o.createdAt));
  const rows = sales.map(({ at, voidedAt, ...sale }) => ({
    ...sale,
    date: localDateString(at, range.tz),
    voided: voidedAt !== null,
  }));
  // With one sale of 100 and a voided one of 50, `rows` has both, but the total is 100.
  const counted = rows.filter(({ voided }) => !voided);
  return {
    rows,
    totals: {
      vatableSales: sum(counted, (row) => row.vatableSales),
      vatExemptSales: sum(counted, (row) => row.vatExemptSales),
      zeroRatedSales: sum(counted, (row) => row.zeroRatedSales),
      vatAmount: sum(counted, (row) => row.vatAmount),
      total: sum(counted, (row) => row.total),
    },
  };
}

/**
 * Received purchase orders, the earliest first. Corrections in later months don't move an order to
 * another month.
 */
export async function computePurchaseBook(work: Work, range: ReportRange): Promise<Omit<PurchaseBook, 'dataSource'>> {
  // The day of receipt decides: an order made in January and received in February belongs to
  // February.
  const orders = await work.db
    .select()
    .from(po)
    .where(
      and(
        belongsToAccount(work, po),
        ne(po.status, 'cancelled'),
        isNotNull(po.receivedAt),
        isDuring(po.receivedAt, range),
        branchPredicate(range.scope, po.branchId),
      ),
    )
    .orderBy(asc(po.receivedAt));
  // The `!` on `receivedAt` relies on `isNotNull` in the query above. An expense category that is
  // null or empty makes `isExpense` false.
  const rows = orders.map((order) => ({
    poId: order.id,
    date: localDateString(order.receivedAt!, range.tz),
    poNumber: order.poNumber,
    supplier: order.supplier,
    isExpense: !!order.expenseCategory,
    amount: bookedCost(withParsedDiscount(order)),
  }));
  return { rows, totals: { amount: sum(rows, ({ amount }) => amount) } };
}
