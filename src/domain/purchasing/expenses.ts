import type { RegisterExpenseRow } from '../register/register.ts';
import { plain } from '../search.ts';

export interface ExpenseFilter {
  search: string;
  /** Empty for all categories. */
  category: string;
  status: 'all' | 'confirmed' | 'unconfirmed';
}

export const ALL_EXPENSES: ExpenseFilter = { search: '', category: '', status: 'all' };

export const isFiltered = ({ search, category, status }: ExpenseFilter): boolean =>
  search.trim() !== '' || category !== '' || status !== 'all';

/**
 * The expenses that match a filter. Expenses that paid for a purchase order are left out, because they would be counted
 * twice: as an expense and as an order.
 */
export function listedExpenses(
  expenses: readonly RegisterExpenseRow[],
  { search, category, status }: ExpenseFilter,
): RegisterExpenseRow[] {
  const wanted = plain(search.trim());
  return expenses.filter(
    (expense) =>
      !expense.convertedToPoId &&
      !expense.poPaymentLink &&
      (!category || expense.category === category) &&
      (status === 'all' || expense.confirmed === (status === 'confirmed')) &&
      textOf(expense).includes(wanted),
  );
}

const textOf = ({ category, recipient, note, salesInvoiceNumber, cashierName }: RegisterExpenseRow): string =>
  plain([category, recipient, note, salesInvoiceNumber, cashierName].filter(Boolean).join(' '));
