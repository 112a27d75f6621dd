import { Landmark, X } from 'lucide-react';
import { useState } from 'react';
import { todayLocalDate } from '../../../domain/dates.ts';
import { formatMoney, formatSignedMoney } from '../../../domain/money.ts';
import { countOf } from '../../../domain/numbers.ts';
import { type ChosenPeriod, shortDayLabel } from '../../../domain/period.ts';
import {
  FUND_CATEGORIES,
  type FundCategory,
  type FundEntry,
  withBalances,
} from '../../../domain/register/storeFund.ts';
import { Page } from '../../shell/page.tsx';
import { refresh } from '../../shell/queries.ts';
import { SectionTour } from '../../shell/tours/sectionTour.tsx';
import {
  Badge,
  Button,
  type Column,
  ConfirmDialog,
  choicesOf,
  cx,
  Empty,
  Facts,
  Loaded,
  look,
  NotLoaded,
  Period,
  Select,
  Table,
  type Tone,
  usePeriodDays,
} from '../../ui/index.ts';
import { deleteFundEntry, useFundBalance, useFundEntries } from '../api.ts';
import { FundEntryModal } from './fundEntryDialog.tsx';
import { FUND_TOUR_STEPS } from './tour.ts';

type Row = FundEntry & { balance: number };

/** The store fund, the shop's cash outside of the registers: its balance and entries. */
export default function FundPage() {
  const [chosen, setChosen] = useState<ChosenPeriod>({ period: 'month', from: '', to: '' });
  const [category, setCategory] = useState<FundCategory | ''>('');
  const [isAdding, setIsAdding] = useState(false);
  const [deleting, setDeleting] = useState<FundEntry>();
  const { from, to } = usePeriodDays(chosen);
  const days = { from: from || todayLocalDate(), to: to || todayLocalDate() };
  const entries = useFundEntries({ ...days, category });

  return (
    <Page>
      <div className="space-y-3">
        <Balance />
        <div className="fund-controls flex flex-wrap items-center gap-x-6 gap-y-2 phone:gap-y-3">
          <Period
            options={['today', 'week', 'month', { value: 'custom', label: 'Custom…' }]}
            chosen={chosen}
            onChange={setChosen}
            joint="→"
            className="phone:w-full"
          />
          <div className="ml-auto flex gap-2 phone:w-full">
            <Select
              aria-label="Category"
              className="w-48 phone:w-auto phone:min-w-0 phone:flex-1"
              options={[{ value: '', label: 'All categories' }, ...categoryOptions]}
              value={category}
              onChange={setCategory}
            />
            <Button kind="main" onClick={() => setIsAdding(true)}>
              + Add Entry
            </Button>
          </div>
        </div>
      </div>
      <Loaded query={entries} failed="Couldn't load the entries of the fund">
        {(newestFirst) => (
          <>
            <p className="text-sm text-ink-2 tabular-nums">
              <Facts>
                {[
                  countOf(newestFirst.length, 'entry', 'entries'),
                  days.from === days.to ? days.from : `${days.from} – ${days.to}`,
                  ...(newestFirst.length > 0 ? ['Balance: these entries only'] : []),
                ].join(' · ')}
              </Facts>
            </p>
            <div data-card className={cx(look.card, 'fund-ledger overflow-clip')}>
              <Table
                label="Store fund"
                rows={withBalances(newestFirst)}
                rowKey={({ id }) => id}
                columns={columns(setDeleting)}
                phone={(entry) => <EntryBlock entry={entry} onDelete={setDeleting} />}
                phoneHeight={96}
                className="border-t-0!"
                empty={
                  <Empty icon={Landmark} title="No entries in this range.">
                    <Button className="mt-3" onClick={() => setIsAdding(true)}>
                      Add one
                    </Button>
                  </Empty>
                }
              />
            </div>
          </>
        )}
      </Loaded>
      <SectionTour
        sectionKey="fund"
        title="Fund"
        intro="This tracks your store's revolving cash float — the working cash that cycles between the owner, the register, and suppliers."
        steps={FUND_TOUR_STEPS}
      />
      {isAdding && <FundEntryModal onClose={() => setIsAdding(false)} />}
      {deleting && <DeleteEntry entry={deleting} onClose={() => setDeleting(undefined)} />}
    </Page>
  );
}

export const categoryOptions = choicesOf(FUND_CATEGORIES);

function Balance() {
  const { data, error, refetch } = useFundBalance();
  const isOverdrawn = data !== undefined && data.balance < 0;
  return (
    <div className="fund-balance">
      <h1 className="text-xs font-semibold text-ink-2">REVOLVING FUND · CURRENT BALANCE</h1>
      <div className={cx('money text-3xl font-semibold', isOverdrawn ? 'text-danger' : 'text-good')}>
        {data ? formatSignedMoney(data.balance) : '—'}
      </div>
      {error && !data ? (
        <NotLoaded line title="Couldn't load the balance." error={error} again={refetch} />
      ) : (
        <p className="text-sm text-ink-2">
          {isOverdrawn
            ? 'All-time net · fund is overdrawn — replenishment needed'
            : data
              ? 'All-time net · fund is healthy'
              : 'All-time net'}
        </p>
      )}
    </div>
  );
}

const tones: Record<FundCategory, Tone> = {
  replenishment: 'Good',
  pay_in: 'Info',
  po_payment: 'Violet',
  cash_advance: 'Amber',
  expense: 'Danger',
  other: 'Neutral',
};

function Category({ entry: { category, sourceType } }: { entry: FundEntry }) {
  return (
    <>
      <Badge tone={tones[category]}>{FUND_CATEGORIES[category] ?? category}</Badge>
      {sourceType && <span className="ml-2 text-xs text-ink-3">auto</span>}
    </>
  );
}

function DeleteButton({ onClick }: { onClick: () => void }) {
  return (
    <Button
      kind="quiet"
      size="row"
      className={cx('w-8 px-0! text-ink-3', look.rowDelete)}
      title="Delete entry"
      aria-label="Delete entry"
      onClick={onClick}
    >
      <X className="size-4" />
    </Button>
  );
}

const columns = (onDelete: (entry: FundEntry) => void): Column<Row>[] => [
  { name: 'Date', width: '5rem', cell: ({ date }) => <span className="money text-ink-2">{shortDayLabel(date)}</span> },
  { name: 'Category', width: '13rem', cell: (entry) => <Category entry={entry} /> },
  {
    name: 'Description',
    width: 'minmax(10rem, 1fr)',
    names: true,
    cell: ({ description }) => (
      <span className="block truncate font-normal" title={description ?? undefined}>
        {description || '—'}
      </span>
    ),
  },
  {
    name: 'Cash In',
    width: '9rem',
    number: true,
    cell: ({ type, amount }) => type === 'in' && <span className="font-medium text-good">{formatMoney(amount)}</span>,
  },
  {
    name: 'Cash Out',
    width: '9rem',
    number: true,
    cell: ({ type, amount }) => type !== 'in' && <span className="font-medium text-danger">{formatMoney(amount)}</span>,
  },
  {
    name: 'Balance',
    width: '9rem',
    number: true,
    cell: ({ balance }) => <span className={cx(balance < 0 && 'text-danger')}>{formatSignedMoney(balance)}</span>,
  },
  {
    name: 'Delete',
    head: <span className="sr-only">Delete</span>,
    width: '2rem',
    cell: (entry) => <DeleteButton onClick={() => onDelete(entry)} />,
  },
];

/** An entry in the list on the phone. */
function EntryBlock({ entry, onDelete }: { entry: Row; onDelete: (entry: FundEntry) => void }) {
  const { date, description, type, amount, balance } = entry;
  return (
    <div className="w-full">
      <div className="flex items-center gap-2">
        <span className="money text-ink-2">{shortDayLabel(date)}</span>
        <span className="flex-1">
          <Category entry={entry} />
        </span>
        <DeleteButton onClick={() => onDelete(entry)} />
      </div>
      {description && <p className="wrap-anywhere">{description}</p>}
      <div className="money flex items-baseline justify-between">
        <span className={cx('text-base font-medium', type === 'in' ? 'text-good' : 'text-danger')}>
          {type === 'in' ? '+' : '−'}
          {formatMoney(amount)}
        </span>
        <span className={cx('text-sm', balance < 0 ? 'text-danger' : 'text-ink-2')}>
          Balance: {formatSignedMoney(balance)}
        </span>
      </div>
    </div>
  );
}

function DeleteEntry({ entry, onClose }: { entry: FundEntry; onClose: () => void }) {
  const { id, date, category, amount, sourceType } = entry;
  return (
    <ConfirmDialog
      title="Delete this entry?"
      act="Delete"
      doing="Deleting…"
      onConfirm={async () => {
        await deleteFundEntry(id);
        await refresh('fund');
      }}
      onClose={onClose}
    >
      <p className="money font-medium text-ink">
        {shortDayLabel(date)} · {FUND_CATEGORIES[category] ?? category} · {formatMoney(amount)}
      </p>
      {sourceType && <p className="mt-1">This was auto-posted. Deleting it will affect the fund balance.</p>}
    </ConfirmDialog>
  );
}
