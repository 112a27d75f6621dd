/*
 * Holds what lists of expenses share: bars for the spending by category, and a set of table
 * columns. The columns are an object, so a list can take single ones by key or all of them with
 * `Object.values`, which keeps the order written here.
 */
import { formatShortDateTime } from '../../domain/dates.ts';
import { formatMoney } from '../../domain/money.ts';
import type { RegisterExpenseRow } from '../../domain/register/register.ts';
import { expensesByCategory } from '../../domain/register/tally.ts';
import { Bar, type Column, cx, look } from '../ui/index.ts';
import { EmptyCell } from './listSection.tsx';

/** What was spent on each category, the most first. */
export function ExpenseCategoryBars({ expenses }: { expenses: readonly RegisterExpenseRow[] }) {
  // Must come sorted with the largest amount first, because the next line takes its scale from the
  // first entry alone.
  const byCategory = expensesByCategory(expenses);
  // The largest category fills its bar and the others are measured against it: 800, 400 and 200
  // give shares of 1, 0.5 and 0.25. If the largest is 0, the fallback of 1 gives 0 and not NaN.
  const most = byCategory[0]?.amount || 1;
  return (
    <div className="border-t border-line px-4 py-3 text-sm phone:px-3">
      <div className="grid grid-cols-[auto_minmax(0,1fr)_auto] items-center gap-x-4 gap-y-1.5">
        {byCategory.map(({ category, amount }) => (
          <div key={category} className="contents">
            <span className="max-w-48 truncate text-ink-2 phone:max-w-28" title={category}>
              {category}
            </span>
            <Bar share={amount / most} tone="bg-danger" />
            <span className="money text-right font-medium">−{formatMoney(amount)}</span>
          </div>
        ))}
      </div>
    </div>
  );
}

/** The columns that lists of expenses share, in this order. */
export const expenseColumns = {
  time: {
    name: 'Date & Time',
    width: '10rem',
    phone: 'below',
    cell: ({ time }) => <span className="money text-ink-2">{formatShortDateTime(time)}</span>,
  },
  category: {
    name: 'Category',
    width: 'minmax(8rem, 0.6fr)',
    names: true,
    className: 'font-semibold',
    cell: (row) => row.category,
  },
  invoice: {
    name: 'SI #',
    // This width fits the number of a purchase order, "PO-261224-0001", which is shown here if the expense paid for
    // one.
    width: '9rem',
    phone: 'named',
    // The text "0" counts as a number and is shown, only fainter. Null and an empty text give the
    // dash.
    cell: ({ salesInvoiceNumber: number }) => (
      <span
        className={cx(look.reference, 'wide:block wide:truncate', number === '0' && 'text-ink-3!')}
        title={number ?? undefined}
      >
        {number || '—'}
      </span>
    ),
  },
  note: {
    name: 'Note',
    width: 'minmax(10rem, 2fr)',
    phone: 'below',
    className: 'phone:w-full',
    cell: ({ note }) => note || <EmptyCell />,
  },
  amount: {
    name: 'Amount',
    width: '8rem',
    number: true,
    phone: 'amount',
    className: 'font-medium in-[tbody]:text-danger',
    // The minus is only text put in front, so `amount` is expected to be positive.
    cell: ({ amount }) => `−${formatMoney(amount)}`,
  },
} satisfies Record<string, Column<RegisterExpenseRow>>;
