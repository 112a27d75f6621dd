import { html, type Markup } from '../../domain/html.ts';
import type { RegisterExpenseRow } from '../../domain/register/register.ts';
import { expensesByCategory } from '../../domain/register/tally.ts';
import type { DataOrReason } from '../../domain/reports/orReason.ts';
import { STOCK_BOUGHT, splitExpenses } from '../../domain/reports/profit.ts';
import { receiptDividerRowHtml, receiptHeadingRowHtml, receiptLineHtml, receiptRowHtml as row } from './paper.ts';

/** The expenses of registers by category, for receipt paper. Payments for stock are listed separately. */
export function receiptExpensesHtml(
  expenses: DataOrReason<readonly RegisterExpenseRow[]>,
  taken: (amount: number) => string | Markup,
) {
  const section = (title: string) => html`${receiptDividerRowHtml()}${receiptHeadingRowHtml(title)}`;
  if (typeof expenses === 'string') return html`${section('Expenses')}${receiptLineHtml(`— ${expenses}`)}`;
  const { running, stock } = splitExpenses(expenses);
  return (
    expenses.length > 0 &&
    html`
${section(`Expenses (${running.entries.length})`)}
${expensesByCategory(running.entries).map(({ category, amount }) => row(category, taken(amount)))}
${receiptDividerRowHtml()}
${row('Total Expenses', taken(running.total), 'strong')}
${stock.total > 0 && row(STOCK_BOUGHT, taken(stock.total), 'long')}`
  );
}
