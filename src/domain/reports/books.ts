import { csvLine } from '../csv.ts';
import { addDays, formatLocalDate } from '../dates.ts';
import type { DataSource } from '../deviceSync.ts';
import { hundredths } from '../numbers.ts';
import { shortDayLabel } from '../period.ts';
import { expensesByCategory } from '../register/tally.ts';
import { invoiceNumberText } from '../sales/invoices.ts';
import { type Expense, earnedBy, spentOn } from './profit.ts';

export interface CategoryAmount {
  category: string;
  amount: number;
}

/** What a period earned, by the money that moved. */
export interface IncomeStatement {
  grossSales: number;
  discounts: number;
  refunds: number;
  /** What customers got back for bottles and crates; absent in answers of an older server, as is the stock below. */
  emptiesReturned?: number;
  netSales: number;
  /** Without what came back into stock. */
  cogs: number;
  grossProfit: number;
  /** Null without sales. */
  grossMarginPct: number | null;
  payroll: number;
  /** The last day of a pay period that still runs: until then people may earn more for these days. */
  payrollRunsUntil?: string;
  /** Payroll among them; the largest first. */
  expenseCategories: CategoryAmount[];
  totalOperatingExpenses: number;
  /** What registers have paid for goods: no expense, for it is in the cost of what is sold. */
  stockBought?: number;
  netIncome: number;
  netMarginPct: number | null;
}

/** What the business holds and owes at the end of a day. */
export interface FinancialPosition {
  asOf: string;
  cashOnHand: number;
  ewalletOnHand: number;
  revolvingFundBalance: number;
  /** Of today, and of the whole shop whatever the branch. */
  inventoryValue: number;
  inventoryValueTenantWide: true;
  accountsReceivable: number;
  accountsReceivableTenantWide: true;
  accountsPayable: number;
  depositLiability: number;
  netPosition: number;
}

/** "as of 2026-12-24". Only money is known for a past day. */
export function positionDay({ asOf }: FinancialPosition): string {
  const day = formatLocalDate(asOf);
  return `as of ${day}${day < formatLocalDate() ? ' · stock and debts as of today' : ''}`;
}

export interface BooksReport {
  incomeStatement: IncomeStatement;
  financialPosition: FinancialPosition;
  expenseMix: CategoryAmount[];
  /** Six whole months, the oldest first: "2026-12". */
  trend: ({ month: string } & Pick<IncomeStatement, 'netIncome' | 'netSales' | 'totalOperatingExpenses'>)[];
  dataSource: DataSource;
}

export interface SalesBook {
  rows: SalesBookRow[];
  /** Without the voided sales. */
  totals: SalesBookAmounts;
  dataSource: DataSource;
}

export interface SalesBookRow extends SalesBookAmounts {
  orderId: number;
  date: string;
  siNumber: number | null;
  /** The machine that gave the number: each has numbers of its own. An older server doesn't send it. */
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
  /** For empties taken back, below zero and in the revenue already. */
  deposits: number;
  cost: number;
  costReturned: number;
}

interface Payroll {
  /** What people take home. */
  payroll: number;
  /** What they got of it before, in cash: taken off their pay, and spent all the same. */
  advances: number;
  payrollRunsUntil?: string;
}

export function incomeStatement(sold: Sold, expenses: readonly Expense[], pay: Payroll): IncomeStatement {
  const { revenue, discounts, refunds, deposits } = sold;
  const { netSales, costOfGoods: cogs, grossProfit } = earnedBy(sold);
  const { running, stock } = spentOn(expenses);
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

/** Said below the expenses of days whose pay may still grow. */
export const runningPayrollText = ({ payrollRunsUntil: until }: IncomeStatement): string | undefined =>
  until &&
  `Payroll is not complete before ${shortDayLabel(addDays(until, 1))}: a pay period until ${shortDayLabel(until)} still runs.`;

/** Stands below the income statement: a month that was handed in may still change. */
export const REFUNDS_COUNT = 'Refunds count in the month of the sale, whenever the goods come back.';

const money = (amount: number): string => hundredths(amount).toFixed(2);
const percent = (share: number | null): string => share?.toFixed(1) ?? '';

/** `period` is "2026-12-01 to 2026-12-31". */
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
        // In words, for spreadsheets round a number of so many digits.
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

/** The days of a calendar month; those of this one end today. */
export function booksMonthRange(month: Date, now = new Date()): { from: string; to: string } {
  const [year, month0] = [month.getFullYear(), month.getMonth()];
  const isNow = year === now.getFullYear() && month0 === now.getMonth();
  return {
    from: formatLocalDate(new Date(year, month0, 1)),
    to: formatLocalDate(isNow ? now : new Date(year, month0 + 1, 0)),
  };
}
