/*
 * Checks the three papers made from dashboard data: the report on receipt paper, the monthly
 * report and the ledger of transactions. The tests build small reports from the shared head and
 * orders below, and look for texts either in the HTML itself or in the lines that readPaper
 * extracts from it. They cover limits, missing data, shop time and the arithmetic of totals.
 */
import { expect, test } from 'vitest';
import type { ClosingReport } from '../../domain/register/closingReport.ts';
import type { RegisterExpenseRow } from '../../domain/register/register.ts';
import { summarizeRemittances } from '../../domain/register/remittance.ts';
import { type DashboardOrder, NOTHING_SOLD } from '../../domain/reports/dashboard.ts';
import { EVERY_TRANSACTION } from '../../domain/reports/transactions.ts';
import { dashboardReport } from './dashboardReport.ts';
import { monthlyReport } from './monthlyReport.ts';
import type { ReportHead } from './reportHead.ts';
import { readPaper } from './testing.ts';
import { transactionsLedger } from './transactionsLedger.ts';

/**
 * The tag in the shop's name shows whether names are escaped, and the days span a leap February,
 * which the monthly report must list in full.
 */
const head: ReportHead = {
  shop: 'Mini <b>Mart',
  tin: null,
  branch: 'All branches',
  periodLabel: 'Today',
  days: { from: '2028-02-01', to: '2028-02-29' },
  printedBy: 'Dina',
};
/**
 * 06:47 in UTC is expected on paper as 14:47, because the shop's clock is eight hours ahead.
 */
const order = {
  refNumber: '280201-123456',
  paymentMethod: 'cash',
  cashierName: 'Ana Reyes',
  customerName: null,
  createdAt: '2028-02-01T06:47:00.000Z',
  total: 300,
} as DashboardOrder;
/**
 * The parts, 300 in cash and 200 on credit, add up to the total of 500.
 */
const split = { ...order, paymentMethod: 'split', total: 500, splitCashAmount: 300, splitCreditAmount: 200 } as const;
const nothingSent = summarizeRemittances([]);

test('the receipt-paper report lists the newest fifty sales and leaves out empty sections', () => {
  // A payment method outside the known ones, typed as object to get past the compiler. It must
  // still print, shortened to VOU.
  const ofBefore: object = { ...order, paymentMethod: 'voucher' };
  const transactions = Array<DashboardOrder>(60)
    .fill(order)
    .with(1, ofBefore as DashboardOrder);
  // Sixty sales go in, so the limit of fifty takes effect. The odd one sits at index 1 and stays
  // within it.
  const report = { head, metrics: NOTHING_SOLD, remittances: nothingSent, expenses: [], shortages: [], transactions };
  const lines = readPaper(dashboardReport(report));
  expect(lines[0]).toBe('Mini &lt;b&gt;Mart');
  for (const line of [
    'Cash Sales ₱0.00\u00a0 —',
    'Transactions (50)',
    '*02/01, 14:47 CSH Ana #123456 ₱300.00',
    '*02/01, 14:47 VOU Ana #123456 ₱300.00',
  ]) {
    expect(lines).toContain(line);
  }
  expect(lines).not.toContain('Remittance');
  expect(lines.filter((line) => line.includes('#123456'))).toHaveLength(50);
});

test('a report printed without the server says that data may be missing', () => {
  const part = { ...head, tin: '000-123', isPartial: true };
  const report = { head: part, metrics: NOTHING_SOLD, remittances: nothingSent, expenses: [], shortages: [] };
  // All three papers share this head, and each must carry the warning next to the branch.
  for (const paper of [
    dashboardReport({ ...report, transactions: [] }),
    monthlyReport(report),
    transactionsLedger(part, [], EVERY_TRANSACTION),
  ]) {
    expect(paper).toContain('All branches · Data may be incomplete');
  }
});

test('a shortage is listed on the day of the shop, not the day in UTC', () => {
  // Closed at 23:00 UTC on the 28th, which is 07:00 on the 29th in the shop. The date field says
  // the 28th, so the test fails if a paper prints that instead of the day of closedAt.
  const short = {
    userName: 'Ana',
    date: '2028-02-28',
    closedAt: '2028-02-28T23:00:00.000Z',
    snapshot: { variance: -5 },
  };
  const report = { head, metrics: NOTHING_SOLD, remittances: nothingSent, expenses: [], transactions: [] };
  const shortages = [short as ClosingReport];
  expect(readPaper(dashboardReport({ ...report, shortages }))).toContain('Ana 2028-02-29 -₱5.00');
  expect(monthlyReport({ ...report, shortages })).toContain('<td>2028-02-29</td>');
});

test('a split payment is divided between the subtotals of the ledger', () => {
  // Cash is 300 from the plain order plus 300 from the split one, credit is the other 200, and
  // together they make 800.
  const ledger = transactionsLedger(head, [order, split], { ...EVERY_TRANSACTION, cashier: 'Ana Reyes' });
  const lines = readPaper(ledger).join('\n');
  for (const text of [
    'Split (Cash+Credit)',
    'Cash subtotal ₱600.00',
    'Credit subtotal ₱200.00',
    'GRAND TOTAL ₱800.00',
  ]) {
    expect(lines).toContain(text);
  }
  expect(lines).not.toContain('E-Wallet subtotal');
  expect(lines).toContain('Filters — cashier: Ana Reyes');
  // An empty ledger has no grand total, not one of ₱0.00.
  expect(transactionsLedger(head, [], EVERY_TRANSACTION)).not.toContain('GRAND TOTAL');
});

test('the monthly report has every day and the result after expenses', () => {
  const day = { date: '2028-02-29', revenue: 500, cashRevenue: 500, ewalletRevenue: 0, orders: 2 };
  const dailyRevenue = [{ ...day, profit: 100, laborCost: 0, margin: 100 }];
  const metrics = { ...NOTHING_SOLD, totalRevenue: 500, grossProfit: 100, dailyRevenue };
  // Rent of 150 exceeds the gross profit of 100, so the net profit is -50 and printed in red.
  const expenses = [{ category: 'Rent', amount: 150, time: '2028-02-03T01:00:00.000Z' } as RegisterExpenseRow];
  const report = monthlyReport({ head, metrics, remittances: nothingSent, expenses, shortages: [] });
  // One weekday cell for each of the 29 days, although only one day had sales.
  expect(report.match(/<td>(Mon|Tue|Wed|Thu|Fri|Sat|Sun)<\/td>/g)).toHaveLength(29);
  expect(report).toContain('<td>Tue</td><td>29</td><td class="n">₱500.00</td>');
  expect(report).toContain('= Net Profit</small><b class="red">-₱50.00</b>');
  expect(report).toContain('No remittance activity this month.');

  // A text in place of the expense list means that the expenses are unknown here. The net profit
  // must then be a dash with that text, rather than a figure that ignores them.
  const unseen = monthlyReport({ head, metrics, remittances: nothingSent, expenses: 'see Books', shortages: [] });
  expect(unseen).toContain('= Net Profit</small><b class="">—</b><small>see Books</small>');
});
