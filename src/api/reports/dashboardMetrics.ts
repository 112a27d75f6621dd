/*
 * Gathers the figures of a period from sales, attendance records, debt payments and deposits, and
 * merges them into one object. `computeDashboardMetrics` awaits its reads one after another. The
 * database reduces the sales to one row each and then to groups by day, hour and cashier, which
 * `salesMetrics` combines with the labor cost by day. Hours are kept apart only if `firstHour`
 * finds that the period is a day or a shift.
 */
import { and, eq, gte, lte, type SQL, sql } from 'drizzle-orm';
import { attendanceRecordsTable as a, orderItemsTable as i, ordersTable as o } from '../../database/schema/index.ts';
import { hasPayRate, isOnPayroll } from '../../domain/payroll/payRecords.ts';
import {
  type DashboardMetrics,
  laborCostByDay,
  type SalesGroup,
  salesMetrics,
} from '../../domain/reports/dashboard.ts';
import { loadAssumedClockOut } from '../attendance/clocking.ts';
import { recordBranch } from '../attendance/recordBranch.ts';
import { branchPredicate } from '../frame/branchScope.ts';
import { belongsToAccount } from '../frame/changes.ts';
import { parseLocalDayStart } from '../frame/localDays.ts';
import { dayBucket, hourBucket, numCast } from '../frame/sql.ts';
import type { Work } from '../frame/work.ts';
import { listStaff } from '../payroll/payRecords.ts';
import {
  computeDepositLiability,
  computeExpectedCashEwallet,
  outstandingReceivables,
  readDebtPaymentTotals,
  revenuePaidBy,
} from './expectedMoney.ts';
import { costOfGoods, costReturned, topProducts } from './productSales.ts';
import { type ReportRange, soldOrders } from './soldOrders.ts';
import { recentOrders } from './transactions.ts';

/** The figures of a period. `orders: false` leaves out the list of its sales, which may be thousands long. */
export async function computeDashboardMetrics(
  work: Work,
  range: ReportRange,
  { orders = true } = {},
): Promise<DashboardMetrics> {
  // Read first, because the expected cash includes the debts paid in cash. Handing the totals on
  // saves `computeExpectedCashEwallet` from reading them again, and they are also part of the
  // answer.
  const payments = await readDebtPaymentTotals(work, range);
  const { ewalletByAccount, ...expected } = await computeExpectedCashEwallet(work, range, payments);
  const startHour = firstHour(range);
  return {
    ewalletByAccount,
    ...salesMetrics(await salesGroups(work, range, startHour !== undefined), await laborCosts(work, range), startHour),
    ...(await computeDepositLiability(work, range)),
    ...expected,
    ...payments,
    outstandingReceivables: await outstandingReceivables(work),
    topProducts: await topProducts(work, range),
    ...(orders && { recentOrders: await recentOrders(work, range) }),
  };
}

/** The hour at which a day or a shift begins; undefined for longer periods. */
function firstHour({ from, to, tz }: ReportRange): number | undefined {
  // One day has equal bounds, and a shift has two instants, known by their 'T'. A range over two
  // dates without a time, or one with an open end, gets no hour.
  if (!from || !to || !(from === to || (from.includes('T') && to.includes('T')))) return undefined;
  const hour = new Intl.DateTimeFormat('en-US', { timeZone: tz, hour: 'numeric', hourCycle: 'h23' });
  // The hour is that of the time zone of the shop, not of the server. The remainder turns a
  // midnight written as 24 into 0, so the result stays within 0 to 23.
  return Number(hour.format(parseLocalDayStart(from, tz))) % 24;
}

/** Reads the sales and their lines once, in groups from which `salesMetrics` adds up its figures. */
async function salesGroups(work: Work, range: ReportRange, byHour: boolean): Promise<SalesGroup[]> {
  // The inner query makes one row of each sale. The join repeats a sale for each of its lines, so
  // adding up `o.total` directly would count a sale of 100 with three lines as 300. A sale without
  // lines stays, with line totals of 0. Without `byHour`, all hours are 0, so the outer query
  // makes no groups by hour.
  const order = work.db
    .select({
      day: dayBucket(o.createdAt).as('day'),
      hour: (byHour ? hourBucket(o.createdAt) : sql<number>`0`).as('hour'),
      cashierId: sql<number | null>`${o.cashierId}`.as('cashier'),
      cashierName: sql<string | null>`${o.cashierName}`.as('cashier_named'),
      revenue: numCast(o.total).as('revenue'),
      cash: revenuePaidBy('cash').as('cash'),
      ewallet: revenuePaidBy('ewallet').as('ewallet'),
      credit: revenuePaidBy('credit').as('credit'),
      isCredit: sql<number>`(${o.paymentMethod} = 'credit' OR ${revenuePaidBy('credit')} > 0)`.as('is_credit'),
      discounts: numCast(o.discountTotal).as('discounts'),
      refunds: numCast(o.refundedTotal).as('refunds'),
      tax: numCast(o.taxAmount).as('tax'),
      deposits: numCast(o.depositTotal).as('deposits'),
      cost: costOfGoods.as('cost'),
      costReturned: costReturned.as('cost_returned'),
      lineTotals: sql<number>`total(${i.subtotal})`.as('line_totals'),
    })
    .from(o)
    .leftJoin(i, eq(i.orderId, o.id))
    .where(soldOrders(work, range))
    // In the order of the index, so that the sales need not be sorted.
    .groupBy(o.createdAt, o.id)
    .as('sold');
  // SQLite's `total` gives 0 where `sum` would give null, so a group without values still has
  // numbers.
  const total = (column: SQL.Aliased<unknown>) => sql<number>`total(${column})`;
  // The grouping names its columns by position: day, hour, cashier id and name. These must stay
  // the first four selected, in step with the numbers in `groupBy`. A cashier whose sales carry
  // two different names forms two groups.
  return work.db
    .select({
      day: order.day,
      hour: order.hour,
      cashierId: order.cashierId,
      cashierName: order.cashierName,
      orders: sql<number>`count(*)`,
      revenue: total(order.revenue),
      cash: total(order.cash),
      ewallet: total(order.ewallet),
      credit: total(order.credit),
      creditOrders: total(order.isCredit),
      discounts: total(order.discounts),
      refunds: total(order.refunds),
      tax: total(order.tax),
      deposits: total(order.deposits),
      cost: total(order.cost),
      costReturned: total(order.costReturned),
      lineTotals: total(order.lineTotals),
    })
    .from(order)
    .groupBy(sql`1, 2, 3, 4`);
}

/**
 * The estimated cost of staff by day. It is right only for whole days, because days are compared as text. The report on
 * a shift, which begins with an instant, doesn't show it.
 */
async function laborCosts(work: Work, { from, to, scope }: ReportRange): Promise<Map<string, number>> {
  // Filtered before the map is built, because the map takes `payType` as present and turns the
  // rate into a number.
  const staff = (await listStaff(work)).filter((person) => isOnPayroll(person) && hasPayRate(person));
  const pay = new Map(
    staff.map((person) => [person.id, { ...person, type: person.payType!, rate: Number(person.payRate) }]),
  );
  // With nobody to pay, there is no cost, and the attendance records need not be read.
  if (pay.size === 0) return new Map();
  // Both bounds are inclusive, and a missing one leaves that side open. The cashier of the range
  // plays no part, so the cost covers the staff of the whole scope.
  const records = await work.db
    .select({
      userId: a.userId,
      day: a.dayBucket,
      clockIn: a.clockIn,
      clockOut: a.clockOut,
      durationMinutes: a.durationMinutes,
    })
    .from(a)
    .where(
      and(
        belongsToAccount(work, a),
        from ? gte(a.dayBucket, from) : undefined,
        to ? lte(a.dayBucket, to) : undefined,
        branchPredicate(scope, recordBranch),
      ),
    );
  // Records are completed in place before the cost is computed. They may belong to people who are
  // not in `pay`, for whom the lookup gives undefined.
  for (const record of records) {
    // Only a missing clock-out is replaced. If none can be assumed, it stays null, and
    // `laborCostByDay` gets the record that way, along with the current time.
    if (!record.clockOut)
      record.clockOut = (await loadAssumedClockOut(work, pay.get(record.userId), record.clockIn)) ?? null;
  }
  return laborCostByDay(records, pay, new Date());
}
