/*
 * Lists a month's received purchases as a table with a total. `PurchaseBookTab` loads the book for
 * the period, reports its data source to the parent, and passes the rows to `BookList`. The
 * columns are built from the loaded book because the footer needs its totals.
 */
import { useEffect } from 'react';
import { formatMoney } from '../../../domain/money.ts';
import { countOf } from '../../../domain/numbers.ts';
import type { PurchaseBook, PurchaseBookRow } from '../../../domain/reports/books.ts';
import { Badge, type Column, Loaded, look } from '../../ui/index.ts';
import { type BookProps, usePurchaseBook } from './api.ts';
import { BookList } from './bookList.tsx';

/** The purchases that the shop received in the month. */
export function PurchaseBookTab({ period, onSource }: BookProps) {
  const book = usePurchaseBook(period);
  // Undefined while the book loads. It is read from the query here because the `book` inside
  // `Loaded` is a different variable, the loaded data.
  const source = book.data?.dataSource;
  // Tells the parent after rendering, and again whenever the source or the callback changes.
  useEffect(() => onSource(source), [onSource, source]);
  return (
    <Loaded query={book} failed="Couldn't load the Purchase Book.">
      {(book) => (
        <BookList
          title="Purchase Book"
          note={`${period.from} to ${period.to} · ${countOf(book.rows.length, 'purchase')}`}
          help="Records what was received or incurred, not yet with supplier TIN / input-VAT detail."
          none="No received purchases in this period."
          foot="An order appears here when it is fully received or closed."
          rows={book.rows}
          rowKey={({ poId }) => poId}
          columns={columns(book)}
        />
      )}
    </Loaded>
  );
}

/**
 * The total comes from the book and is not summed from the rows, so filtering the rows here would
 * leave the footer unchanged.
 */
const columns = ({ totals }: PurchaseBook): Column<PurchaseBookRow>[] => [
  {
    name: 'Date',
    width: '7rem',
    phone: 'below',
    // Cuts the text and converts nothing: `2025-03-14T09:30` shows as `2025-03-14`, the day as
    // written, whatever the browser's time zone is.
    cell: ({ date }) => <span className="money text-ink-2">{date.slice(0, 10)}</span>,
    total: 'Total',
  },
  {
    name: 'PO No.',
    width: '10rem',
    phone: 'below',
    cell: ({ poNumber }) => <span className={look.reference}>{poNumber}</span>,
  },
  {
    name: 'Supplier',
    width: 'minmax(10rem, 1fr)',
    names: true,
    // A long name is cut off to keep the row on one line; the tooltip still gives it in full.
    cell: ({ supplier }) => (
      <span className="block truncate" title={supplier}>
        {supplier}
      </span>
    ),
  },
  {
    name: 'Type',
    width: '7rem',
    phone: 'below',
    cell: ({ isExpense }) => (
      <Badge tone={isExpense ? 'Amber' : 'Neutral'}>{isExpense ? 'Expense' : 'Inventory'}</Badge>
    ),
  },
  {
    name: 'Amount',
    width: '9rem',
    number: true,
    phone: 'amount',
    cell: ({ amount }) => <b className="font-semibold">{formatMoney(amount)}</b>,
    total: formatMoney(totals.amount),
  },
];
