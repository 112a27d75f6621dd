/*
 * Computes the income statement, the financial position and the trend of six months. The statement
 * joins three sources for one range: sales, expenses and payroll, where advances on pay are
 * counted apart from the salaries. The trend runs the same statement once per month, so a change
 * to the statement changes both. The position does not use the range: it looks at what is there
 * and owed, with `asOf` as the end for the money in the registers and the store fund.
 */
import { and, eq, inArray, isNull, ne, sql } from 'drizzle-orm';
import type { SQLiteColumn } from 'drizzle-orm/sqlite-core';
import {
  payPeriodAdjustmentsTable as a,
  revolvingFundEntriesTable as f,
  orderItemsTable as i,
  ordersTable as o,
  productsTable as p,
  purchaseOrdersTable as po,
} from '../../database/schema/index.ts';
import { calendarAt, startOfDay } from '../../domain/dates.ts';
import { sum } from '../../domain/numbers.ts';
import { lastRunningDay, periodEnd } from '../../domain/payroll/payPeriods.ts';
import type { PayrollItem } from '../../domain/payroll/payroll.ts';
import {
  type BooksReport,
  booksMonthRange,
  type FinancialPosition,
  type IncomeStatement,
  incomeStatement,
} from '../../domain/reports/books.ts';
import { branchPredicate } from '../frame/branchScope.ts';
import { belongsToAccount } from '../frame/changes.ts';
import { localDateString, parseLocalDayEnd, parseLocalDayStart } from '../frame/localDays.ts';
import { realCast } from '../frame/sql.ts';
import type { Work } from '../frame/work.ts';
import { computePayrollReport } from '../payroll/payrollReport.ts';
import { readExpenses } from '../register/entryReports.ts';
import { storeFundBalance } from '../register/storeFund.ts';
import {
  computeDepositLiability,
  computeExpectedCashEwallet,
  firstOpeningCash,
  outstandingReceivables,
} from './expectedMoney.ts';
import { costOfGoods, costReturned } from './productSales.ts';
import { type ReportRange, soldOrders } from './soldOrders.ts';

export async function computeBooksReport(
  work: Work,
  range: ReportRange,
  asOf?: string,
): Promise<Omit<BooksReport, 'dataSource'>> {
  const statement = await computeIncomeStatement(work, range);
  const { scope, tz } = range;
  return {
    incomeStatement: statement,
    financialPosition: await financialPosition(work, { scope, tz, to: asOf }),
    expenseMix: statement.expenseCategories,
    trend: await trend(work, range, asOf ? parseLocalDayEnd(asOf, tz) : new Date()),
  };
}

export async function computeIncomeStatement(work: Work, range: ReportRange): Promise<IncomeStatement> {
  const { scope, from, to, tz } = range;
  // Expenses are compared by moment, so the days become the start of the first and the end of the
  // last day in the shop's time zone. A missing bound stays open.
  const expenses = await readExpenses(work, scope, {
    from: from ? parseLocalDayStart(from, tz) : undefined,
    to: to ? parseLocalDayEnd(to, tz) : undefined,
  });
  return incomeStatement(await salesOf(work, range), expenses, await payrollOf(work, range));
}

async function salesOf(work: Work, range: ReportRange) {
  // `total` gives 0 if no order matches, where `sum` would give null.
  const total = (column: SQLiteColumn) => sql<number>`total(${realCast(column)})`;
  const sold = await work.db
    .select({
      revenue: total(o.total),
      discounts: total(o.discountTotal),
      refunds: total(o.refundedTotal),
      deposits: total(o.depositTotal),
    })
    .from(o)
    .where(soldOrders(work, range))
    .get();
  // The costs need their own query. Joined with its items, an order comes back once per line, so
  // an order of 95 with two lines would add 190 to the revenue above.
  const lines = await work.db
    .select({ cost: costOfGoods, costReturned })
    .from(o)
    .innerJoin(i, eq(i.orderId, o.id))
    .where(soldOrders(work, range))
    .get();
  return { ...sold!, ...lines! };
}

/**
 * What the payroll of a period costs. If its first or last day is missing, the current pay periods are used instead.
 */
async function payrollOf(work: Work, { from, to, tz, scope }: ReportRange) {
  // A bound can be a day or a moment. Payroll works with days, so a moment is turned into its day
  // in the shop's time zone.
  const requestedDay = (bound: string) =>
    bound.includes('T') ? localDateString(parseLocalDayStart(bound), tz) : bound;
  const isEverywhere = scope.mode === 'unrestricted' && scope.branchId === null;
  const range = from && to ? { from: requestedDay(from), to: requestedDay(to) } : undefined;
  const branches = isEverywhere ? undefined : scope;
  const { items } = await computePayrollReport(work, { range, branches, withDays: false });
  // `salary` is what is left after deductions, so advances have to be added back as a cost. Of a
  // pay of 800 with 500 advanced, 300 is payroll and 500 is advances.
  return {
    payroll: sum(items, ({ salary }) => salary),
    advances: await advancedOn(work, items, range?.to),
    payrollRunsUntil: lastRunningDay(items, range),
  };
}

/**
 * How much of the deductions from these payslips the store fund has paid out as advances. An advance whose entry in the
 * store fund was deleted is left out, because nobody got cash from there.
 */
async function advancedOn(work: Work, items: readonly PayrollItem[], until?: string): Promise<number> {
  const ids = items.flatMap(({ periodAdjustments }) => periodAdjustments.map(({ id }) => id));
  // Without deductions there is nothing to look up.
  if (ids.length === 0) return 0;
  // The entry in the store fund points to its deduction by sync id. A deduction without such an
  // entry, like a penalty, paid out no cash and finds no match.
  const paidOut = await work.db
    .select({ id: a.id })
    .from(a)
    .innerJoin(f, and(eq(f.sourceRef, a.syncId), belongsToAccount(work, f), isNull(f.deletedAt)))
    .where(and(belongsToAccount(work, a), inArray(a.id, ids)));
  const isAdvance = new Set(paidOut.map(({ id }) => id));
  return sum(items, ({ periodAdjustments, paySchedule, notDeducted }) => {
    const advances = periodAdjustments.filter(({ id }) => isAdvance.has(id));
    const amount = sum(advances, (advance) => advance.amount);
    // If the pay period goes on after `until`, only the part of the advance that was deducted until then is included.
    // The report on the later days has their pay in full.
    const goesOn = advances.some(({ effectiveDate }) => until && periodEnd(paySchedule, effectiveDate) > until);
    // `notDeducted` is the part of the deductions that the pay could not cover. With 800 earned by
    // 31 October and 2000 advanced, it is 1200, so October has 800. It can include other
    // deductions too and be higher than the advances, so the result stops at 0.
    return goesOn ? Math.max(0, amount - notDeducted) : amount;
  });
}

async function financialPosition(work: Work, range: ReportRange): Promise<FinancialPosition> {
  const { scope, to } = range;
  const { expectedCash, openingCash, expectedEwallet: ewalletOnHand } = await computeExpectedCashEwallet(work, range);
  // The cash of a closed shift is opened again with the next one, so adding up opening amounts
  // would count it twice. They are taken out and replaced by the first one of each register: 4897
  // - 4897 + 2347 = 2347.
  const cashOnHand = expectedCash - openingCash + (await firstOpeningCash(work, range));
  const { depositLiability } = await computeDepositLiability(work, range);
  const revolvingFundBalance = await storeFundBalance(work, range.to);
  // Debts of customers and the stock below are read for the whole account, without branch or day.
  // The two `TenantWide` fields tell the reader so.
  const accountsReceivable = await outstandingReceivables(work);
  const stock = await work.db
    .select({ value: sql<number>`total(${p.stock} * ${p.costPrice})` })
    .from(p)
    .where(and(belongsToAccount(work, p), eq(p.active, true)))
    .get();
  // An order paid in part counts with its rest: 300 - 100 = 200. Unlike the stock, this follows
  // the chosen branches.
  const owed = await work.db
    .select({ amount: sql<number>`total(${po.totalCost} - ${po.amountPaid})` })
    .from(po)
    .where(
      and(
        belongsToAccount(work, po),
        ne(po.status, 'cancelled'),
        ne(po.paymentStatus, 'paid'),
        branchPredicate(scope, po.branchId),
      ),
    )
    .get();
  // Both queries only add up, so they return one row even if nothing matches, with 0 in it.
  const [inventoryValue, accountsPayable] = [stock!.value, owed!.amount];
  return {
    asOf: to ?? new Date().toISOString(),
    cashOnHand,
    ewalletOnHand,
    revolvingFundBalance,
    inventoryValue,
    inventoryValueTenantWide: true,
    accountsReceivable,
    accountsReceivableTenantWide: true,
    accountsPayable,
    depositLiability,
    netPosition:
      cashOnHand +
      ewalletOnHand +
      revolvingFundBalance +
      inventoryValue +
      accountsReceivable -
      accountsPayable -
      depositLiability,
  };
}

async function trend(work: Work, range: ReportRange, last: Date): Promise<BooksReport['trend']> {
  const { year, month } = calendarAt(last);
  const months: BooksReport['trend'] = [];
  for (let ago = 5; ago >= 0; ago--) {
    // Counts down from 5, so the oldest month comes first. In January `month - ago` lies before
    // the first month, so `startOfDay` has to carry it into the previous year.
    const days = booksMonthRange(startOfDay(year, month - ago, 1));
    // `days` comes after `range` to replace its bounds, while the time zone and the branches stay.
    const { netIncome, netSales, totalOperatingExpenses } = await computeIncomeStatement(work, { ...range, ...days });
    months.push({ month: days.from.slice(0, 7), netIncome, netSales, totalOperatingExpenses });
  }
  return months;
}
