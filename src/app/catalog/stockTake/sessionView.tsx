/*
 * Shows one stock take and switches between counting its products and reviewing the result. Once
 * the session has loaded, its products are sorted by name and a single SessionCounts is created
 * for it. The summary, the count table, the review panel and the cancel dialog all share that
 * object, so a number typed in one place counts in the others before it is saved.
 */
import { useMemo, useState } from 'react';
import { Link, useLocation } from 'wouter';
import {
  percentOf,
  type StockTakeDetail,
  type StockTakeSession,
  varianceTotals,
} from '../../../domain/catalog/stockTakes.ts';
import { formatDateTime } from '../../../domain/dates.ts';
import { formatMoney } from '../../../domain/money.ts';
import { compareNames } from '../../../domain/texts.ts';
import { printCountSheet } from '../../print/countSheet.ts';
import { Page } from '../../shell/page.tsx';
import { refresh } from '../../shell/queries.ts';
import { Bar, Button, ConfirmDialog, cx, ErrorLine, Loaded, Loading, look, Segments } from '../../ui/index.ts';
import { cancelStockTake, useStockTake } from '../api.ts';
import { useCountedBranchName } from './countedBranch.ts';
import { StockTakeCountTable } from './countTable.tsx';
import { StockTakeReviewPanel } from './reviewPanel.tsx';
import { type SessionCounts, useCountedProducts, useSessionCounts } from './sessionCounts.ts';

/**
 * The page passes the id as the key too, so another id mounts this view anew. That matters because
 * useSessionCounts creates its SessionCounts only once per mount, bound to the first id it gets.
 */
export function StockTakeSessionView({ id }: { id: number }) {
  const session = useStockTake(id);
  return (
    // The page is narrow enough for people to follow a row with their eyes.
    <Page className="max-w-5xl! wide:flex wide:h-full wide:min-h-128 wide:flex-col">
      <Loaded query={session} failed="Couldn't load this count" loading={<Loading rows={12} />}>
        {(detail) => <LoadedSession {...detail} />}
      </Loaded>
    </Page>
  );
}

/**
 * These values are also the labels on the toggle, so rewording a label means changing the
 * comparison in LoadedSession as well.
 */
type Phase = '1. Count' | '2. Review & Commit';

/**
 * Drawn only after the detail has loaded, so the hooks below have a session from their first call.
 */
function LoadedSession({ session, products: unordered }: StockTakeDetail) {
  // Sorts a copy, because the array belongs to the query's data. Remembering the result keeps the
  // same array between redraws, so the comparison in useCountedProducts isn't repeated without
  // need.
  const products = useMemo(() => unordered.toSorted(compareNames), [unordered]);
  const [phase, setPhase] = useState<Phase>('1. Count');
  // Held above the switch of phases, so unsaved counts survive when the table gives way to the
  // review panel. This component doesn't subscribe to changes, so typing doesn't redraw the
  // header.
  const counts = useSessionCounts(session);
  // Set from the result of each attempt to print, so the message disappears once a later attempt
  // succeeds.
  const [isBlocked, setBlocked] = useState(false);
  const [isCancelling, setCancelling] = useState(false);
  const isOpen = session.status === 'open';
  const branch = useCountedBranchName()(session);
  return (
    <>
      <header className={cx(look.pageHead, 'gap-y-2!')}>
        <SessionTitle session={session} />
        <div className="flex flex-wrap gap-2 self-end phone:w-full">
          {isOpen && (
            <>
              <Button
                title="Print a count sheet to walk the store with"
                className="px-3! phone:order-1 phone:h-11! phone:flex-1 phone:text-sm!"
                onClick={() => setBlocked(!printCountSheet(session, products, branch))}
              >
                🖨 Print Sheet
              </Button>
              <Button
                kind="dangerQuiet"
                className="px-3! phone:order-1 phone:h-11! phone:flex-1 phone:text-sm!"
                onClick={() => setCancelling(true)}
              >
                Cancel Session
              </Button>
            </>
          )}
          <StockTakePhaseToggle phase={phase} onChange={setPhase} />
        </div>
      </header>
      <Summary session={session} products={products} counts={counts} />
      {isBlocked && <ErrorLine>Pop-up blocked. Allow pop-ups for this site to print the count sheet.</ErrorLine>}
      {phase === '1. Count' ? (
        <StockTakeCountTable products={products} counts={counts} isOpen={isOpen} />
      ) : (
        <StockTakeReviewPanel session={session} products={products} counts={counts} />
      )}
      {isCancelling && <CancelSession id={session.id} counts={counts} onClose={() => setCancelling(false)} />}
    </>
  );
}

function SessionTitle({ session }: { session: StockTakeSession }) {
  const { name, status, startedAt, startedByName } = session;
  const branch = useCountedBranchName()(session);
  return (
    <div className="mr-auto min-w-0 phone:w-full">
      <Link href="/stock-take" className={cx(look.link, 'phone:-my-1 phone:inline-block')}>
        ← All sessions
      </Link>
      <h1 className={cx(look.pageTitle, 'wrap-anywhere')}>{name}</h1>
      <p className="text-sm text-ink-2">
        Status: <b className={cx('font-semibold', status === 'open' ? 'text-amber' : 'text-ink')}>{status}</b> · Started{' '}
        {formatDateTime(startedAt)}
        {startedByName && ` by ${startedByName}`}
        {branch && ` · ${branch}`}
      </p>
    </div>
  );
}

function StockTakePhaseToggle({ phase, onChange }: { phase: Phase; onChange: (phase: Phase) => void }) {
  return (
    <Segments
      label="Phase"
      options={['1. Count', '2. Review & Commit']}
      chosen={phase}
      onChange={onChange}
      className="phone:w-full"
    />
  );
}

/** The progress of the count and the value of its differences. */
function Summary({ session, products, counts }: StockTakeDetail & { counts: SessionCounts }) {
  // Subscribes this component to every change of the counts. The comparison is deferred, so the
  // figures may briefly lag behind the keys.
  const counted = useCountedProducts(counts, products);
  const { items, value } = varianceTotals(session, counted);
  // Both callers pass whether their figure is above 0, so a difference of 0 keeps the normal
  // colour.
  const figure = (isLoss: boolean) => cx('money font-semibold', isLoss && 'text-danger');
  // With 30 of 40 products counted the bar's share is 0.75. A session without products would give
  // 0 / 0, which is NaN, so `||` makes it 0.
  return (
    <div className="flex flex-wrap items-center gap-x-6 gap-y-1 text-sm phone:gap-x-4">
      <span className="flex items-center gap-3 phone:w-full">
        <span role="status" className="money">
          Progress:{' '}
          <b className="font-semibold">
            {counted.length}/{products.length}
          </b>{' '}
          ({percentOf(counted.length, products.length)}%)
        </span>
        <Bar share={counted.length / products.length || 0} className="w-24 phone:flex-1" />
      </span>
      <span>
        Variance items: <b className={figure(items > 0)}>{items}</b>
      </span>
      <span>
        Variance value: <b className={figure(value > 0)}>{formatMoney(value)}</b>
      </span>
      {session.status === 'open' && <span className={look.hint}>On shelf and in storeroom? Enter the sum.</span>}
      {session.notes && <span className="min-w-0 text-ink-2 wrap-anywhere">Notes: {session.notes}</span>}
    </div>
  );
}

/**
 * Asks before cancelling, and saves what was typed first, so that the cancelled session keeps it.
 */
function CancelSession({ id, counts, onClose }: { id: number; counts: SessionCounts; onClose: () => void }) {
  const [, navigate] = useLocation();
  return (
    <ConfirmDialog
      title="Cancel this inventory count session?"
      act="Cancel Session"
      doing="Cancelling…"
      cancel="Keep It"
      onConfirm={async () => {
        // Has to come before the cancellation: as soon as a session is read that isn't open,
        // SessionCounts drops its unsaved counts. If this save fails, the error stops the function
        // here and the session isn't cancelled.
        await counts.flush();
        await cancelStockTake(id);
        // Both queries contain the status. The refresh isn't awaited, so the list opens without
        // waiting for it.
        void refresh('stockTakeSessions', 'stockTakeSession');
        navigate('/stock-take');
      }}
      onClose={onClose}
    >
      Counts will be preserved on the row but no adjustments will be applied.
    </ConfirmDialog>
  );
}
