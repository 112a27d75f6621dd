/*
 * Lists stored Z-readings and lets the user print one again. `ZReadings` loads them without a
 * period and gets a print function from `usePrintStored`, which it passes through `columns` to the
 * button of each row. The button prints the report text saved with the reading, not one rebuilt
 * from the figures in the row.
 */
import { formatDateTime } from '../../../domain/dates.ts';
import { formatMoney } from '../../../domain/money.ts';
import { countOf } from '../../../domain/numbers.ts';
import { type ZReading, zNumberText } from '../../../domain/register/zReading.ts';
import { usePrintStored } from '../../register/reports/printStored.ts';
import { Button, type Column, cx, Loaded } from '../../ui/index.ts';
import { useZReadings } from './api.ts';
import { BookList } from './bookList.tsx';

/** The latest Z-readings, whatever the chosen month is. The tax office asks for them. */
export function ZReadings() {
  // Called here because a hook may not be called from a cell or a click handler; the function it
  // returns may.
  const printStored = usePrintStored();
  // `useZReadings` is called inside the JSX, but still once in each render and under no condition,
  // as hooks require. The note says "most recent first", yet nothing is sorted here: the rows keep
  // the order in which they were loaded.
  return (
    <Loaded query={useZReadings()} failed="Couldn't load Z-Readings.">
      {(readings) => (
        <BookList
          title="Z-Readings"
          note={`${countOf(readings.length, 'reading')}, most recent first`}
          none='No Z-readings recorded yet. To make one, press "Register Open" on the Sell screen, then "Z-Report (optional)".'
          rows={readings}
          rowKey={({ id }) => id}
          columns={columns(printStored)}
        />
      )}
    </Loaded>
  );
}

/**
 * A function and not a constant, because the last column needs the print function, which exists
 * only while the component renders.
 */
const columns = (printStored: (htmlReport: string) => void): Column<ZReading>[] => [
  {
    name: 'Closed',
    width: '12rem',
    names: true,
    cell: ({ closedAt }) => <span className="money">{formatDateTime(closedAt)}</span>,
  },
  {
    name: 'Z No.',
    width: '6rem',
    phone: 'below',
    cell: ({ zNumber }) => <span className="money text-ink-2">{zNumberText(zNumber)}</span>,
  },
  {
    name: 'Cashier',
    width: 'minmax(8rem, 1fr)',
    phone: 'below',
    cell: ({ userName }) => <span className="block truncate">{userName}</span>,
  },
  {
    name: 'Gross Sales',
    width: '8rem',
    number: true,
    phone: 'named',
    cell: ({ grossSales }) => formatMoney(grossSales),
  },
  {
    name: 'Voids',
    width: '9rem',
    number: true,
    phone: 'named',
    // The count decides whether there is text, and the amount decides the colour. Two voids of 150
    // in total show the amount in red with "(2)" after it; with no voids there is a grey dash.
    // Voids that total 0 would still be listed with their count, but in grey.
    cell: ({ voidsTotal, voidCount }) => (
      <span className={cx(voidsTotal > 0 ? 'text-danger' : 'text-ink-3')}>
        {voidCount > 0 ? `${formatMoney(voidsTotal)} (${voidCount})` : '—'}
      </span>
    ),
  },
  {
    name: 'Refunds',
    width: '8rem',
    number: true,
    phone: 'named',
    // A dash stands for no refunds, so that days with refunds are easy to spot.
    cell: ({ refundsTotal }) => (refundsTotal > 0 ? formatMoney(refundsTotal) : <span className="text-ink-3">—</span>),
  },
  {
    name: 'Net Sales',
    width: '8rem',
    number: true,
    phone: 'amount',
    cell: ({ netSales }) => <b className="font-semibold">{formatMoney(netSales)}</b>,
  },
  {
    name: 'Reprint',
    head: '',
    width: '6.5rem',
    phone: 'line',
    // `htmlReport` is handed over as stored, so changes to the columns above don't alter what is
    // printed.
    cell: ({ htmlReport }) => (
      <Button kind="quiet" size="row" onClick={() => printStored(htmlReport)}>
        🖨 Reprint
      </Button>
    ),
  },
];
