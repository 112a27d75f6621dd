/*
 * Lists the stock takes, filtered by status, and leads to a single one or to the dialog that
 * starts a new one. The chosen status goes into the query, and the loaded sessions go to a table
 * that draws columns on a wide screen and a block per session on a phone. Both layouts use the
 * same components for progress, variance and the open button, so a change to one of these shows in
 * both. The branch column appears only if there is more than one branch.
 */
import { ClipboardList } from 'lucide-react';
import { useState } from 'react';
import { useLocation } from 'wouter';
import { type ListedStockTake, percentOf } from '../../../domain/catalog/stockTakes.ts';
import { formatDayAndTime } from '../../../domain/dates.ts';
import { formatMoney } from '../../../domain/money.ts';
import { countOf } from '../../../domain/numbers.ts';
import { Page } from '../../shell/page.tsx';
import { useBranches } from '../../store/api.ts';
import {
  Badge,
  Bar,
  Button,
  type Column,
  cx,
  Empty,
  Loaded,
  look,
  Notice,
  Select,
  Table,
  type Tone,
} from '../../ui/index.ts';
import { useStockTakes } from '../api.ts';
import { useCountedBranchName } from './countedBranch.ts';
import { StartStockTakeModal } from './startDialog.tsx';

type Status = ListedStockTake['status'];

export function StockTakeSessionList() {
  const [status, setStatus] = useState<Status | ''>('');
  // The empty string stands for "All Sessions" and becomes undefined here, so that no status is
  // passed on as a filter.
  const sessions = useStockTakes(status || undefined);
  const [isStarting, setStarting] = useState(false);
  const [, navigate] = useLocation();
  const { data: branches = [] } = useBranches();
  // Until the branches have loaded the list is empty, so the table starts without the branch
  // column and gains it afterwards.
  const columns = branches.length > 1 ? columnsWithBranch : columnsOfOne;
  // Counted only in the unfiltered list. With 3 open sessions among 10 this is 3, but once a
  // status is chosen it is 0 and the notice disappears, even for "Open". It is also 0 while the
  // sessions load.
  const open = (status === '' && sessions.data?.filter((session) => session.status === 'open').length) || 0;

  return (
    <Page className="wide:flex wide:h-full wide:min-h-128 wide:flex-col">
      <header className={look.pageHead}>
        <h1 className={cx(look.pageTitle, 'mr-auto phone:basis-3/4')}>Inventory Count</h1>
        <span role="status" className="money text-sm text-ink-2">
          {sessions.data && `${sessions.data.length} total`}
        </span>
        <Select
          aria-label="Status"
          className="w-40 phone:w-auto phone:min-w-0 phone:flex-1 phone:basis-36"
          options={[
            { value: '', label: 'All Sessions' },
            { value: 'open', label: 'Open' },
            { value: 'committed', label: 'Committed' },
            { value: 'cancelled', label: 'Cancelled' },
          ]}
          value={status}
          onChange={setStatus}
        />
        <Button kind="main" className="phone:px-3!" onClick={() => setStarting(true)}>
          + Start New Session
        </Button>
      </header>
      {open > 0 && (
        <Notice tone="Info" className="block!">
          <b className="font-semibold">{countOf(open, 'open session')}.</b> Open sessions stay open across PC reboots
          until committed or cancelled — pick up wherever you left off.
        </Notice>
      )}
      <Loaded query={sessions} failed="Couldn't load the counts">
        {(sessions) => (
          <Table
            label="Inventory counts"
            rows={sessions}
            rowKey={({ id }) => id}
            columns={columns}
            onOpen={({ id }) => navigate(`/stock-take/${id}`)}
            phone={(session) => <SessionBlock session={session} />}
            phoneHeight={96}
            empty={
              <Empty icon={ClipboardList} title="No inventory count sessions yet.">
                Click <b className="font-semibold">+ Start New Session</b> to begin a formal count.
              </Empty>
            }
          />
        )}
      </Loaded>
      {isStarting && <StartStockTakeModal onClose={() => setStarting(false)} />}
    </Page>
  );
}

/**
 * Typed as a record over every status, so a status added to the domain type doesn't compile until
 * it has a tone here and a bar colour below.
 */
const tones: Record<Status, Tone> = { open: 'Amber', committed: 'Good', cancelled: 'Neutral' };
const bars: Record<Status, string> = { open: 'bg-amber', committed: 'bg-good', cancelled: 'bg-ink-3' };

/**
 * The columns for a shop with one branch. The variant with branches is a copy with its column
 * inserted at index 1, so "Name" has to stay first for the branch to follow it. The cells refer to
 * components declared further down, which works because they run only when the table is drawn.
 */
const columnsOfOne: Column<ListedStockTake>[] = [
  { name: 'Name', width: 'minmax(12rem, 2fr)', names: true, className: 'font-semibold', cell: ({ name }) => name },
  { name: 'Status', width: '6rem', cell: ({ status }) => <Badge tone={tones[status]}>{status}</Badge> },
  {
    name: 'Started',
    width: '9rem',
    cell: ({ startedAt }) => <span className="money text-ink-2">{formatDayAndTime(startedAt)}</span>,
  },
  { name: 'Cashier', width: 'minmax(6rem, 1fr)', cell: ({ startedByName }) => startedByName || '—' },
  { name: 'Progress', width: '15rem', cell: (session) => <Progress session={session} /> },
  { name: 'Variance', width: '11rem', number: true, cell: (session) => <Variance session={session} /> },
  {
    name: 'Open',
    head: <span className="sr-only">Open</span>,
    width: '7rem',
    className: 'text-right',
    cell: (session) => <OpenButton session={session} />,
  },
];

/**
 * The columns for a shop with several branches. They include the branch, because counts of different branches often
 * have the same name.
 */
const columnsWithBranch: Column<ListedStockTake>[] = columnsOfOne.toSpliced(1, 0, {
  name: 'Branch',
  width: 'minmax(6rem, 1fr)',
  cell: (session) => <BranchName session={session} />,
});

/**
 * A component instead of a plain cell function, because it calls a hook, and hooks may run only
 * while a component or another hook renders. A session without a branch name gets a dash.
 */
const BranchName = ({ session }: { session: ListedStockTake }) => useCountedBranchName()(session) ?? '—';

/**
 * Shows how much of the plan is counted. If products have to be counted again, their number
 * replaces the bar, because a bar that looks nearly full would hide the work that is left.
 */
function Progress({ session: { status, countedItems, plannedItemCount, toCountAgain } }: { session: ListedStockTake }) {
  // With 30 of 40 items counted the bar's share is 0.75. With nothing planned, 0 / 0 is NaN, which
  // `||` turns into an empty bar. For closed sessions a phone leaves the bar out.
  return (
    <span className="flex items-center gap-3">
      {!toCountAgain && (
        <Bar
          share={countedItems / plannedItemCount || 0}
          tone={bars[status]}
          className={cx('h-1.5! w-24', status !== 'open' && 'phone:hidden')}
        />
      )}
      <span className="money">
        {countedItems}/{plannedItemCount} ({percentOf(countedItems, plannedItemCount)}%)
      </span>
      {toCountAgain > 0 && <span className="font-medium text-amber">{toCountAgain} to count again</span>}
    </span>
  );
}

/**
 * Shows the differences that were recorded when the session was committed. Any other status gets a
 * dash, whatever the fields contain.
 */
function Variance({ session }: { session: ListedStockTake }) {
  const items = session.committedVarianceCount ?? 0;
  // A null becomes 0 and undefined becomes NaN. Neither is greater than 0, so the amount in
  // brackets is left out and only the number of items remains.
  const value = Number(session.committedVarianceValue);
  if (session.status !== 'committed') return '—';
  return (
    <>
      <span className={cx(items > 0 && 'font-medium text-danger')}>{countOf(items, 'item')}</span>
      {value > 0 && <span className="text-ink-2"> ({formatMoney(value)})</span>}
    </>
  );
}

/**
 * Leads to the same address as opening the row. The label for screen readers contains the
 * session's name, because otherwise all these buttons would sound alike in a list.
 */
function OpenButton({ session: { id, name, status } }: { session: ListedStockTake }) {
  const [, navigate] = useLocation();
  const isOpen = status === 'open';
  return (
    <Button
      kind={isOpen ? 'soft' : 'quiet'}
      size="row"
      aria-label={`${isOpen ? 'Continue' : 'View'} ${name}`}
      onClick={() => navigate(`/stock-take/${id}`)}
    >
      {isOpen ? 'Continue →' : 'View →'}
    </Button>
  );
}

/** A stock take in the list on a phone. */
function SessionBlock({ session }: { session: ListedStockTake }) {
  const { name, status, startedAt, startedByName } = session;
  const isOpen = status === 'open';
  // May be missing, like the cashier's name. The line below filters out empty parts before joining
  // them, so no separator is left without text.
  const branch = useCountedBranchName()(session);
  // Built once and placed in one of two cells. In a closed session it stands beside the date, and
  // the variance takes the place beside the progress. In an open session the date fills the whole
  // row and the button stands beside the progress.
  const opens = (
    <span className="-mb-1 text-right">
      <OpenButton session={session} />
    </span>
  );
  // The children fill two columns in their order in the code, so adding, removing or moving one
  // shifts all that follow. That is why a closed session that isn't committed still gets an empty
  // last cell.
  return (
    <div className="grid w-full grid-cols-[minmax(0,1fr)_auto] items-center gap-x-3">
      <span className="text-base font-semibold wrap-anywhere">{name}</span>
      <span className="self-start pt-0.5 text-right">
        <Badge tone={tones[status]}>{status}</Badge>
      </span>
      <span className={cx('money text-xs text-ink-2', isOpen && 'col-span-full')}>
        {[branch, formatDayAndTime(startedAt), startedByName].filter(Boolean).join(' · ')}
      </span>
      {!isOpen && opens}
      <Progress session={session} />
      {isOpen ? (
        opens
      ) : (
        <span className="money text-right">{status === 'committed' && <Variance session={session} />}</span>
      )}
    </div>
  );
}
