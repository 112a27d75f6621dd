import { formatDateTime, formatPrintedDateTime } from '../../domain/dates.ts';
import { html } from '../../domain/html.ts';
import { groupedPesos } from '../../domain/money.ts';
import { countOf, sum } from '../../domain/numbers.ts';
import { daysText } from '../../domain/period.ts';
import type { DashboardOrder } from '../../domain/reports/dashboard.ts';
import type { TransactionFilter } from '../../domain/reports/transactions.ts';
import type { PaymentPart } from '../../domain/sales/orders.ts';
import { paymentMethodLabel } from '../../domain/sales/payments.ts';
import { amountPaidBy } from '../../domain/sales/refunds.ts';
import { a4Document, listTable } from './list.ts';
import { printedByText, type ReportHead, subtitleOf } from './reportHead.ts';

/** The sales that match the filters, with their payment methods. */
export function transactionsLedger(
  head: ReportHead,
  transactions: readonly DashboardOrder[],
  filter: TransactionFilter,
): string {
  const { shop, periodLabel, days } = head;
  const numbered = transactions.map((order, at) => ({ ...order, place: at + 1 }));
  const totals = paidBy(transactions);
  const grandTotal = sum(totals, ([, amount]) => amount);
  const body = html`
${
  transactions.length === 0
    ? html`<p class="note">No transactions match the current filter set.</p>`
    : html`${listTable(numbered, [
        { name: '#', number: true, cell: ({ place }) => place },
        { name: 'Ref', cell: ({ refNumber }) => refNumber || '—' },
        { name: 'Date / Time', cell: ({ createdAt }) => formatDateTime(createdAt) },
        { name: 'Cashier', cell: ({ cashierName }) => cashierName || '—' },
        { name: 'Customer', cell: ({ customerName }) => customerName || '—' },
        { name: 'Method', cell: (order) => paymentMethodLabel(order) },
        { name: 'Mode', cell: ({ priceMode }) => (priceMode === 'wholesale' ? 'Wholesale' : 'Retail') },
        { name: 'Total', number: true, cell: ({ total }) => groupedPesos(total) },
      ])}
<table class="totals">
${totals.map(([name, amount]) => amount > 0 && html`<tr><td>${name} subtotal</td><td class="n">${groupedPesos(amount)}</td></tr>`)}
<tr class="most"><td>GRAND TOTAL</td><td class="n">${groupedPesos(grandTotal)}</td></tr>
</table>`
}
<footer>Printed ${formatPrintedDateTime(Date.now())}${printedByText(head)} · Orvek POS</footer>`;
  const facts = [`${periodLabel} · ${daysText(days)}`, countOf(transactions.length, 'transaction'), filterText(filter)];
  return a4Document(
    {
      shop,
      under: subtitleOf(head),
      title: 'Transactions Ledger',
      fileName: `Transactions — ${shop} (${periodLabel})`,
      facts: facts.filter(Boolean),
    },
    body,
  );
}

/** The total of each payment method. A split payment is divided among its methods. */
function paidBy(transactions: readonly DashboardOrder[]): [name: string, amount: number][] {
  const of = (part: PaymentPart) => sum(transactions, (order) => amountPaidBy(order, part));
  const paid: Record<PaymentPart, [name: string, amount: number]> = {
    cash: ['Cash', of('cash')],
    ewallet: ['E-Wallet', of('ewallet')],
    credit: ['Credit', of('credit')],
  };
  return Object.values(paid);
}

function filterText({ search, cashier, day, method }: TransactionFilter): string {
  const parts = [
    search && `search: "${search}"`,
    cashier && `cashier: ${cashier}`,
    day && `date: ${day}`,
    method && `method: ${method}`,
  ].filter(Boolean);
  return parts.length > 0 ? `Filters — ${parts.join(' · ')}` : '';
}
