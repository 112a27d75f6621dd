import { formatPrintedDateTime } from '../../domain/dates.ts';
import { html, type Markup } from '../../domain/html.ts';
import { formatMoney, formatSignedMoney } from '../../domain/money.ts';
import { countOf } from '../../domain/numbers.ts';
import type { RegisterExpenseRow } from '../../domain/register/register.ts';
import type { DashboardMetrics } from '../../domain/reports/dashboard.ts';
import type { DataOrReason } from '../../domain/reports/orReason.ts';
import type { PaidPart } from '../../domain/sales/orders.ts';
import { receiptExpensesHtml } from './expenseRows.ts';
import {
  receiptDividerRowHtml,
  receiptHeadingRowHtml,
  receiptLineHtml,
  rollDocument,
  receiptRowHtml as row,
} from './paper.ts';

export interface SalesReportData {
  metrics: DashboardMetrics;
  expenses: DataOrReason<readonly RegisterExpenseRow[]>;
}

const MOST_PRODUCTS = 8;

/** The sales of a cashier in a period, for the till's receipt paper. */
export function salesReport(
  shop: { storeName: string; storeTin: string },
  periodLabel: string,
  { metrics, expenses }: SalesReportData,
): string {
  const { creditRevenue, creditOrders, utangPaymentsTotal, outstandingReceivables, topProducts } = metrics;
  const paid: Record<PaidPart, Markup> = {
    cash: row('Cash Sales', formatMoney(metrics.cashRevenue)),
    ewallet: row('E-Wallet Sales', formatMoney(metrics.ewalletRevenue)),
  };
  const body = html`
<h1>${shop.storeName}</h1>
${shop.storeTin && html`<p>${shop.storeTin}</p>`}
<p class="title">SALES REPORT</p>
<p>${periodLabel}</p>
<table>
${receiptDividerRowHtml()}
${row('Total Revenue', formatMoney(metrics.totalRevenue), 'strong')}
${row('Gross Profit', formatSignedMoney(metrics.grossProfit), 'strong')}
${row('Total Orders', String(metrics.totalOrders))}
${Object.values(paid)}
${
  (creditRevenue !== 0 || utangPaymentsTotal !== 0 || outstandingReceivables !== 0) &&
  html`${section('Customer Credit')}
${creditRevenue !== 0 && row('Sales on Credit', formatMoney(creditRevenue))}
${creditOrders > 0 && receiptLineHtml(`(${countOf(creditOrders, 'order')})`)}
${utangPaymentsTotal !== 0 && row('Credit Payments Received', formatMoney(utangPaymentsTotal))}
${outstandingReceivables !== 0 && row('Outstanding Receivables', formatMoney(outstandingReceivables), 'strong')}`
}
${receiptExpensesHtml(expenses, (amount) => `-${formatMoney(amount)}`)}
${
  topProducts.length > 0 &&
  html`${section('Top Products')}
${topProducts
  .slice(0, MOST_PRODUCTS)
  .map(({ productName, totalQty, totalRevenue }, at) =>
    row(html`${at + 1}. ${productName}`, `${totalQty} pcs / ${formatMoney(totalRevenue)}`, 'long'),
  )}`
}
${receiptDividerRowHtml()}
</table>
<p>${formatPrintedDateTime(Date.now())}</p>`;
  return rollDocument('Sales Report', body);
}

const section = (title: string) => html`${receiptDividerRowHtml()}${receiptHeadingRowHtml(title)}`;
