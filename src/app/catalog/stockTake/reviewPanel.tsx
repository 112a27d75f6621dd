/*
 * Sums up a stock take before and after its commit: key figures, notices and a table of the
 * products whose count differs from the system stock. The rows are derived from the products and
 * the shared `SessionCounts` store. While the session is open and there are differences, a bar
 * below the table offers the commit. That takes two steps: first the unsaved counts are stored and
 * the session is read again, then a dialog asks for confirmation with the new figures.
 */
import { useState } from 'react';
import { stockText } from '../../../domain/catalog/stockSummary.ts';
import {
  type CountedProduct,
  type StockTakeDetail,
  type StockTakeProductRow,
  type StockTakeSession,
  varianceTotals,
} from '../../../domain/catalog/stockTakes.ts';
import { formatDateTime } from '../../../domain/dates.ts';
import { formatMoney } from '../../../domain/money.ts';
import { countOf, sum } from '../../../domain/numbers.ts';
import { refresh } from '../../shell/queries.ts';
import { Button, type Column, ConfirmDialog, cx, Empty, Figures, look, Notice, Table } from '../../ui/index.ts';
import { commitStockTake, STOCK_RESOURCES } from '../api.ts';
import { useCountedBranchName } from './countedBranch.ts';
import { COUNT_AGAIN, formatVariance } from './countTable.tsx';
import { SaveError } from './saveError.tsx';
import { type SessionCounts, useCountedProducts } from './sessionCounts.ts';

/** The differences that a commit will book, or has booked, the most expensive first. */
export function StockTakeReviewPanel(props: StockTakeDetail & { counts: SessionCounts }) {
  const { session, products, counts } = props;
  const counted = useCountedProducts(counts, products);
  const uncounted = products.length - counted.length;
  const isCommitted = session.status === 'committed';
  const totals = varianceTotals(session, counted);
  // `filter` makes a new array, so the sort doesn't reorder `counted`. The figures and the colours
  // below rely on there being no variance of 0 in it.
  const differences = counted.filter(({ variance }) => variance !== 0).sort((a, b) => b.impact - a.impact);
  // The gains are simply the rest: of 5 differences with 2 below zero, 3 are gains.
  const lost = differences.filter(({ variance }) => variance < 0).length;
  // A committed session takes its value from `varianceTotals`. Otherwise the impacts of the listed
  // rows are added up, so that 20 and 5 give 25.
  const value = isCommitted ? totals.value : sum(differences, ({ impact }) => impact);
  return (
    <>
      <Figures
        page
        className="shrink-0"
        figures={[
          ['Variance items', `${totals.items}`, undefined, cx(totals.items > 0 && 'text-danger')],
          ['Loss (− stock)', `${lost}`],
          ['Gain (+ stock)', `${differences.length - lost}`],
          ['Value impact', formatMoney(value)],
          ['Uncounted', `${uncounted}`, undefined, cx(uncounted > 0 && 'text-amber')],
        ]}
      />
      {isCommitted && <CommittedNote session={session} />}
      <CorrectedNote products={products.filter(({ id }) => counts.isCorrected(id))} />
      {session.status === 'open' && uncounted > 0 && (
        <Notice tone="Amber" className="block!">
          <b className="font-semibold">{countOf(uncounted, 'product')} uncounted.</b> Uncounted products are NOT touched
          by commit — their system stock stays as-is. Go back to <b className="font-semibold">1. Count</b> if any should
          be zero or entered.
        </Notice>
      )}
      <section
        data-card
        className={cx(
          look.card,
          'flex min-h-0 flex-col wide:overflow-clip phone:-mx-3 phone:rounded-none phone:border-x-0',
        )}
      >
        <Table
          label="Differences"
          rows={differences}
          rowKey={({ product }) => product.id}
          columns={columns}
          className="border-t-0!"
          empty={<Empty title={counted.length === 0 ? NOTHING_COUNTED : NOTHING_DIFFERS} />}
        />
        {session.status === 'open' && totals.items > 0 && <Commit session={session} counts={counts} {...totals} />}
      </section>
    </>
  );
}

function CorrectedNote({ products }: { products: StockTakeProductRow[] }) {
  if (products.length === 0) return null;
  // Names 10 products at most, so that a long list doesn't fill the screen. With 13 products,
  // `rest` is 3 and the note ends with a count of the others.
  const named = products.slice(0, 10).map(({ name }) => name);
  const rest = products.length - named.length;
  return (
    <Notice tone="Amber" className="block!">
      <b className="font-semibold">{COUNT_AGAIN}</b> {named.join(', ')}
      {rest > 0 && ` and ${countOf(rest, 'other')}`}
    </Notice>
  );
}

/**
 * Shown if no product has a count. The table is just as empty if all counts match, so the panel
 * looks at `counted` to choose between the two texts.
 */
const NOTHING_COUNTED = 'No counts entered yet. Go to the Count tab to start.';
const NOTHING_DIFFERS = 'No variance — all counted products match system stock. Nothing to commit.';

/**
 * The date and the name are left out separately if they are missing. Without both, the note reads
 * "Committed."
 */
function CommittedNote({ session: { committedAt, committedByName } }: { session: StockTakeSession }) {
  return (
    <Notice tone="Good" className="block!">
      <b className="font-semibold">Committed</b>
      {committedAt && ` on ${formatDateTime(committedAt)}`}
      {committedByName && ` by ${committedByName}`}.
    </Notice>
  );
}

/**
 * Nothing here depends on the session or the store, so one array serves all renders.
 */
const columns: Column<CountedProduct>[] = [
  {
    name: 'Product',
    width: 'minmax(12rem, 1fr)',
    names: true,
    className: 'font-medium',
    cell: ({ product }) => product.name,
  },
  {
    name: 'System',
    width: '6rem',
    number: true,
    phone: 'named',
    cell: ({ product }) => <span className="text-ink-2">{stockText(Number(product.stock))}</span>,
  },
  { name: 'Counted', width: '6rem', number: true, phone: 'named', cell: ({ counted }) => String(counted) },
  {
    name: 'Variance',
    width: '6rem',
    number: true,
    phone: 'below',
    // Two colours are enough, because rows without a variance were filtered out before.
    cell: ({ variance }) => (
      <b className={cx('font-semibold', variance > 0 ? 'text-amber' : 'text-danger')}>{formatVariance(variance)}</b>
    ),
  },
  {
    name: 'Cost',
    width: '7rem',
    number: true,
    phone: 'named',
    cell: ({ product }) => formatMoney(product.costPrice),
  },
  {
    name: 'Impact',
    width: '8rem',
    number: true,
    phone: 'amount',
    className: 'font-semibold',
    cell: ({ impact }) => formatMoney(impact),
  },
];

/**
 * `items` and `value` are props, not copies taken at the click. If the session is read again, the
 * button and an open dialog show the new figures.
 */
function Commit({
  session,
  counts,
  items,
  value,
}: {
  session: StockTakeSession;
  counts: SessionCounts;
  items: number;
  value: number;
}) {
  // The hook returns a function, which is called at once. In a shop with one branch the result is
  // undefined, and the question leaves out " of " and the name.
  const branch = useCountedBranchName()(session);
  const [isAsking, setAsking] = useState(false);
  const [isPreparing, setPreparing] = useState(false);

  /** Saves the unsaved counts and reads the session again, so that the question has the latest figures. */
  async function ask() {
    setPreparing(true);
    try {
      // Save first, then read. The other way round, the session would come back without the counts
      // typed last. If either step fails, the dialog stays closed.
      await counts.flush();
      await refresh('stockTakeSession');
      setAsking(true);
    } catch {
      // `SaveError` shows the reason.
    }
    // Runs after a failure too, because the `catch` swallows the error. Otherwise the button would
    // stay busy and nobody could try again.
    setPreparing(false);
  }

  return (
    <div className="flex flex-wrap items-center justify-end gap-3 border-t border-line px-4 py-3 phone:sticky phone:bottom-0 phone:z-10 phone:bg-surface phone:px-3">
      <SaveError counts={counts} />
      <Button kind="main" size="large" className="phone:w-full" busy={isPreparing && 'Saving counts…'} onClick={ask}>
        {`Commit ${countOf(items, 'adjustment')}`}
      </Button>
      {isAsking && (
        <ConfirmDialog
          harmless
          title={`Commit ${items} variance adjustment(s) totalling ${formatMoney(value)}?`}
          act="Commit"
          doing="Committing…"
          onConfirm={async () => {
            // The refresh follows the commit, so that it reads the new status and the new stock.
            // Once the session is no longer open, the panel stops rendering this component, and
            // the dialog goes with it.
            await commitStockTake(session.id);
            await refresh('stockTakeSession', ...STOCK_RESOURCES);
          }}
          onClose={() => setAsking(false)}
        >
          This writes the audit trail and updates stock
          {branch && ' of '}
          {branch && <b className="font-semibold">{branch}</b>}.
        </ConfirmDialog>
      )}
    </div>
  );
}
