import { csvLine } from '../csv.ts';
import { calendarAt, formatLocalDate, startOfDay } from '../dates.ts';
import type { DataSource } from '../deviceSync.ts';
import { roundToHundredths } from '../numbers.ts';
import { shortDayLabel } from '../period.ts';
import { expensesByCategory } from '../register/tally.ts';
import { invoiceNumberText } from '../sales/invoices.ts';
import { type Expense, grossProfitOf, splitExpenses } from './profit.ts';

export interface CategoryAmount {
  category: string;
  amount: number;
}

/** The income statement of a period. */
export interface IncomeStatement {
  grossSales: number;
  discounts: number;
  refunds: number;
  /** Deposits paid back for bottles and crates. Older servers send neither this nor `stockBought`. */
  emptiesReturned?: number;
  netSales: number;
  /** The cost of goods sold, without returned goods. */
  cogs: number;
  grossProfit: number;
  /** Null if there were no sales. */
  grossMarginPct: number | null;
  payroll: number;
  /** The last day of a pay period that has not ended yet. Until then the payroll of these days may still change. */
  payrollRunsUntil?: string;
  /** Expenses by category, payroll included, the largest first. */
  expenseCategories: CategoryAmount[];
  totalOperatingExpenses: number;
  /** The money that registers paid for goods. It is not an expense, because the cost of goods sold includes it. */
  stockBought?: number;
  netIncome: number;
  netMarginPct: number | null;
}

/** What the business has and owes. */
export interface FinancialPosition {
  asOf: string;
  cashOnHand: number;
  ewalletOnHand: number;
  revolvingFundBalance: number;
  /** The value of active products in stock today, whatever branch is chosen. */
  inventoryValue: number;
  inventoryValueTenantWide: true;
  accountsReceivable: number;
  accountsReceivableTenantWide: true;
  accountsPayable: number;
  depositLiability: number;
  netPosition: number;
}

/** "as of 2026-12-24". For a past day, stock and debts are still those of today. */
export function positionDay({ asOf }: FinancialPosition): string {
  const day = formatLocalDate(asOf);
  return `as of ${day}${day < formatLocalDate() ? ' · stock and debts as of today' : ''}`;
}

export interface BooksReport {
  incomeStatement: IncomeStatement;
  financialPosition: FinancialPosition;
  expenseMix: CategoryAmount[];
  /** Six whole months, the oldest first. The last one includes `financialPosition.asOf`. `month` is "2026-12". */
  trend: ({ month: string } & Pick<IncomeStatement, 'netIncome' | 'netSales' | 'totalOperatingExpenses'>)[];
  dataSource: DataSource;
}

export interface SalesBook {
  rows: SalesBookRow[];
  /** The totals without voided sales. */
  totals: SalesBookAmounts;
  dataSource: DataSource;
}

export interface SalesBookRow extends SalesBookAmounts {
  orderId: number;
  date: string;
  siNumber: number | null;
  /**
   * The identification number of the machine that issued the invoice. Each machine has its own invoice numbers. Older
   * servers don't send this field.
   */
  min?: string | null;
  refNumber: string;
  customerName: string | null;
  voided: boolean;
}

interface SalesBookAmounts {
  vatableSales: number;
  vatExemptSales: number;
  zeroRatedSales: number;
  vatAmount: number;
  total: number;
}

export interface PurchaseBook {
  rows: PurchaseBookRow[];
  totals: { amount: number };
  dataSource: DataSource;
}

export interface PurchaseBookRow {
  poId: number;
  date: string;
  poNumber: string;
  supplier: string;
  isExpense: boolean;
  amount: number;
}

interface Sold {
  revenue: number;
  discounts: number;
  refunds: number;
  /** Deposits paid back for empties: negative, and already included in `revenue`. */
  deposits: number;
  cost: number;
  costReturned: number;
}

interface Payroll {
  /** The net pay of the staff. */
  payroll: number;
  /** Cash advances. They are deducted from the net pay, but the shop has spent them, too. */
  advances: number;
  payrollRunsUntil?: string;
}

export function incomeStatement(sold: Sold, expenses: readonly Expense[], pay: Payroll): IncomeStatement {
  const { revenue, discounts, refunds, deposits } = sold;
  const { netSales, costOfGoods: cogs, grossProfit } = grossProfitOf(sold);
  const { running, stock } = splitExpenses(expenses);
  const { payroll, advances, payrollRunsUntil } = pay;
  const expenseCategories = [
    ...expensesByCategory(running.entries),
    ...(payroll > 0 ? [{ category: 'Payroll', amount: payroll }] : []),
    ...(advances > 0 ? [{ category: 'Cash advances on pay', amount: advances }] : []),
  ];
  const totalOperatingExpenses = running.total + payroll + advances;
  const netIncome = grossProfit - totalOperatingExpenses;
  const ofSales = (amount: number) => (netSales > 0 ? (amount / netSales) * 100 : null);
  return {
    grossSales: revenue + discounts - deposits,
    discounts,
    refunds,
    emptiesReturned: Math.abs(deposits),
    netSales,
    cogs,
    grossProfit,
    grossMarginPct: ofSales(grossProfit),
    payroll,
    payrollRunsUntil,
    expenseCategories: expenseCategories.sort((one, other) => other.amount - one.amount),
    totalOperatingExpenses,
    stockBought: stock.total,
    netIncome,
    netMarginPct: ofSales(netIncome),
  };
}

/** The note below the expenses if their payroll may still change. */
export const runningPayrollText = ({ payrollRunsUntil: until }: IncomeStatement): string | undefined =>
  until && `Payroll is not complete yet: a pay period runs until ${shortDayLabel(until)}.`;

/** The note below the income statement, because a later refund can still change a finished month. */
export const REFUND_MONTH_NOTE = 'Refunds count in the month of the sale, even if they are made later.';

const money = (amount: number): string => roundToHundredths(amount).toFixed(2);
const percent = (share: number | null): string => share?.toFixed(1) ?? '';

/** Writes the income statement as CSV. `period` is its heading, such as "2026-12-01 to 2026-12-31". */
export function incomeStatementCsv(statement: IncomeStatement, period: string): string {
  return [
    csvLine('Books — Income Statement', period),
    '',
    csvLine('Gross Sales', money(statement.grossSales)),
    csvLine('Less: Discounts', money(statement.discounts)),
    csvLine('Less: Refunds', money(statement.refunds)),
    csvLine('Net Sales', money(statement.netSales)),
    csvLine('Less: Cost of Goods Sold', money(statement.cogs)),
    csvLine('Gross Profit', money(statement.grossProfit)),
    csvLine('Gross Margin %', percent(statement.grossMarginPct)),
    '',
    'Operating Expenses',
    ...statement.expenseCategories.map(({ category, amount }) => csvLine(`  ${category}`, money(amount))),
    csvLine('Total Operating Expenses', money(statement.totalOperatingExpenses)),
    '',
    csvLine('Net Income', money(statement.netIncome)),
    csvLine('Net Margin %', percent(statement.netMarginPct)),
  ].join('\n');
}

const amountsOf = ({ vatableSales, vatExemptSales, zeroRatedSales, vatAmount, total }: SalesBookAmounts) =>
  [vatableSales, vatExemptSales, zeroRatedSales, vatAmount, total].map(money);

export function salesBookCsv({ rows, totals }: Omit<SalesBook, 'dataSource'>, period: string): string {
  return [
    csvLine('Sales Book', period),
    '',
    'Date,SI No.,Ref No.,Customer,VATable Sales,VAT-Exempt Sales,Zero-Rated Sales,VAT,Total,Voided,MIN',
    ...rows.map((row) =>
      csvLine(
        row.date,
        row.siNumber && invoiceNumberText(row.siNumber),
        row.refNumber,
        row.customerName,
        ...amountsOf(row),
        row.voided ? 'VOID' : '',
        // The word "MIN" makes the cell a text, because spreadsheets round numbers with so many digits.
        row.min && `MIN ${row.min}`,
      ),
    ),
    '',
    csvLine('TOTAL', '', '', '', ...amountsOf(totals), '', ''),
  ].join('\n');
}

export function purchaseBookCsv({ rows, totals }: Omit<PurchaseBook, 'dataSource'>, period: string): string {
  return [
    csvLine('Purchase Book', period),
    '',
    'Date,PO No.,Supplier,Type,Amount',
    ...rows.map(({ date, poNumber, supplier, isExpense, amount }) =>
      csvLine(date, poNumber, supplier, isExpense ? 'Expense' : 'Inventory', money(amount)),
    ),
    '',
    csvLine('TOTAL', '', '', '', money(totals.amount)),
  ].join('\n');
}

/** The first and last day of a calendar month. The current month ends today. */
export function booksMonthRange(month: Date, now = new Date()): { from: string; to: string } {
  const { year, month: month0 } = calendarAt(month);
  const today = calendarAt(now);
  const isNow = year === today.year && month0 === today.month;
  return {
    from: formatLocalDate(startOfDay(year, month0, 1)),
    to: formatLocalDate(isNow ? now : startOfDay(year, month0 + 1, 0)),
  };
}
