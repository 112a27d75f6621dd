/*
 * Lists a month's sales with their invoice numbers and VAT amounts, voided ones included.
 * `SalesBookTab` loads the book, reports its data source to the parent and fades voided rows.
 * `columns` looks at the rows before it builds the table, because one column and the label of the
 * total depend on what the month contains.
 */
import { useEffect } from 'react';
import { formatMoney } from '../../../domain/money.ts';
import { countOf } from '../../../domain/numbers.ts';
import type { SalesBook, SalesBookRow } from '../../../domain/reports/books.ts';
import { invoiceNumberText } from '../../../domain/sales/invoices.ts';
import { Badge, type Column, Loaded, look } from '../../ui/index.ts';
import { type BookProps, useSalesBook } from './api.ts';
import { BookList } from './bookList.tsx';

/** The sales of a month with invoice number and VAT. */
export function SalesBookTab({ period, onSource }: BookProps) {
  const book = useSalesBook(period);
  const source = book.data?.dataSource;
  // Tells the parent after rendering, first with undefined while the book loads and then with the
  // source.
  useEffect(() => onSource(source), [onSource, source]);
  return (
    <Loaded query={book} failed="Couldn't load the Sales Book.">
      {(book) => (
        <BookList
          title="Sales Book"
          note={`${period.from} to ${period.to} · ${countOf(book.rows.length, 'sale')} · refunds not deducted`}
          none="No completed sales in this period."
          rows={book.rows}
          rowKey={({ orderId }) => orderId}
          rowClass={({ voided }) => (voided ? 'opacity-60' : undefined)}
          columns={columns(book)}
        />
      )}
    </Loaded>
  );
}

function columns({ rows, totals }: SalesBook): Column<SalesBookRow>[] {
  // Builds one tax column. `field` must be a key of `totals` and is also read from each row, so
  // the cells and the footer of a column can't get mixed up. An amount of zero is greyed out,
  // which makes the few filled cells of a row stand out.
  const amount = (name: string, field: keyof typeof totals): Column<SalesBookRow> => ({
    name,
    width: 'minmax(6.25rem, 8rem)',
    number: true,
    phone: 'named',
    cell: (row) => <span className={row[field] ? undefined : 'text-ink-3'}>{formatMoney(row[field])}</span>,
    total: formatMoney(totals[field]),
  });
  // Joins the table further down only if at least one row has a `min`. In such a table, rows where
  // it is null show a dash.
  const min: Column<SalesBookRow> = {
    name: 'MIN',
    width: '9rem',
    phone: 'named',
    spare: true,
    cell: ({ min }) => <span className="money text-xs text-ink-2">{min ?? '—'}</span>,
  };
  // Voided sales stay visible in the list, so the footer's label says that they are not in the
  // total. Without any voided sale the label is plain "Total".
  const hasVoided = rows.some(({ voided }) => voided);
  return [
    {
      name: 'Date',
      width: '6rem',
      phone: 'below',
      // Keeps the first ten characters, the day as written, with no time zone conversion.
      cell: ({ date }) => <span className="money text-ink-2">{date.slice(0, 10)}</span>,
      total: hasVoided ? 'Total (excl. voided)' : 'Total',
    },
    {
      name: 'SI No.',
      width: '6.5rem',
      phone: 'named',
      // Compares with null and not for truthiness, so that a number 0 would still be printed as a
      // number.
      cell: ({ siNumber }) => <span className="money">{siNumber === null ? '—' : invoiceNumberText(siNumber)}</span>,
    },
    ...(rows.some(({ min }) => min) ? [min] : []),
    {
      name: 'Ref No.',
      width: '10.25rem',
      phone: 'below',
      cell: ({ refNumber }) => <span className={look.reference}>{refNumber}</span>,
    },
    {
      name: 'Customer',
      width: 'minmax(7rem, 1fr)',
      names: true,
      // A sale without a customer name is shown as a grey "Walk-in" and gets no tooltip.
      cell: ({ customerName }) => (
        <span className={customerName ? 'block truncate' : 'text-ink-3'} title={customerName ?? undefined}>
          {customerName ?? 'Walk-in'}
        </span>
      ),
    },
    amount('VATable Sales', 'vatableSales'),
    amount('VAT-Exempt', 'vatExemptSales'),
    amount('Zero-Rated', 'zeroRatedSales'),
    amount('VAT', 'vatAmount'),
    {
      name: 'Total',
      width: 'minmax(6.5rem, 8rem)',
      number: true,
      phone: 'amount',
      cell: ({ total }) => <b className="font-semibold">{formatMoney(total)}</b>,
      total: formatMoney(totals.total),
    },
    {
      name: 'Status',
      head: '',
      width: '4rem',
      phone: 'below',
      // Gives `false` for a normal sale, which React renders as an empty cell.
      cell: ({ voided }) => voided && <Badge tone="Danger">Voided</Badge>,
    },
  ];
}
