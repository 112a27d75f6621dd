/*
 * Lists the latest register closes with filters, and lets the user view or reprint one. The caller
 * supplies the query; `ClosingReports` filters the loaded reports in the page and keeps the viewed
 * one in its state, which opens the dialog. Cells read most amounts through `toOwnCloseFields`,
 * because snapshots differ in shape and some lack certain fields. E-wallet amounts appear as a
 * second line under the cash amounts.
 */
import { lazy, useState } from 'react';
import { distinctTexts, matchesSearch } from '../../../domain/choices.ts';
import { formatPlusMinus, formatSignedMoney, toCentavos } from '../../../domain/money.ts';
import {
  CLOSING_REPORTS_LISTED,
  type ClosingReport,
  closingDay,
  ewalletVariance,
  toOwnCloseFields,
} from '../../../domain/register/closingReport.ts';
import type { PaidPart } from '../../../domain/sales/orders.ts';
import type { useClosingReports } from '../../register/api.ts';
import { usePrintStored } from '../../register/reports/printStored.ts';
import { fetchUntilThere } from '../../shell/missedScripts.ts';
import { LoadedOnOpen } from '../../shell/notThereYet.tsx';
import { actionsColumn, Button, type Column, cx, MobileDatePicker } from '../../ui/index.ts';
import { ListSection, SectionFilter, SectionSearch, type SectionState } from '../listSection.tsx';
import { closingTimeText } from './shortages.tsx';

/**
 * The dialog's script is requested when a report is first viewed, not with the list. The component
 * is created once, outside of render, because a new one in each render would lose the dialog's
 * state.
 */
const ClosingReportDialog = lazy(() => fetchUntilThere(() => import('../../register/reports/closingReportDialog.tsx')));

const REPORTS_PER_PAGE = 10;

/** The latest closes of the registers, whatever period is chosen. */
export function ClosingReports({
  section,
  query,
}: {
  section: SectionState;
  /**
   * The caller runs the query and passes its result in; this component never starts a request for
   * the list itself.
   */
  query: ReturnType<typeof useClosingReports>;
}) {
  const [search, setSearch] = useState('');
  const [cashier, setCashier] = useState('');
  const [day, setDay] = useState('');
  // Holds the report itself and not its id, so the open dialog doesn't depend on the report still
  // being in the filtered list.
  const [viewed, setViewed] = useState<ClosingReport>();
  const close = () => setViewed(undefined);
  const printStored = usePrintStored();
  // Also the source of the cashier choices, so that narrowing the list doesn't remove the other
  // names from the dropdown.
  const all = query.data ?? [];
  const reports = all.filter((report) => {
    const [name, closed] = [report.userName, closingDay(report)];
    // A report must pass all three filters, and an unset one lets everything through: any text
    // starts with the empty `day`, and an empty `cashier` skips the comparison.
    return matchesSearch(search, name, closed) && (!cashier || name === cashier) && closed.startsWith(day);
  });
  // The server sends only the latest reports, so a search doesn't find older ones.
  const isCutOff = all.length === CLOSING_REPORTS_LISTED;
  // With 40 reports loaded and 3 matches this gives "3 of 40", or "3 of the latest 40" if 40 is
  // also the limit of the list. When the filters hide nothing, it is just the number. The word
  // after it goes by the number loaded, not by the matches.
  const count =
    reports.length < all.length ? `${reports.length} of ${isCutOff ? 'the latest ' : ''}${all.length}` : all.length;
  // `wraps` must be true whenever a row in the list has a second line for e-wallets, so its two
  // conditions mirror those in `Variance` and `Expected`. A new reason for a second line belongs
  // there, too.
  return (
    <>
      <ListSection
        section={section}
        title="Closing Reports"
        note={`${count} ${all.length === 1 ? 'session' : 'sessions'}`}
        filters={
          <>
            <SectionSearch label="Search cashier…" value={search} onChange={setSearch} />
            <SectionFilter
              label="Cashier"
              all="All users"
              options={distinctTexts(all.map(({ userName }) => userName))}
              value={cashier}
              onChange={setCashier}
            />
            <MobileDatePicker label="Day" value={day} onChange={setDay} className="wide:h-9!" />
          </>
        }
        query={query}
        rows={reports}
        resetKey={[search, cashier, day]}
        pageSize={REPORTS_PER_PAGE}
        empty={
          all.length > 0
            ? 'No reports match your search'
            : 'No closing reports yet. Close a register session to generate one.'
        }
        rowKey={({ id }) => id}
        columns={columns(setViewed, printStored)}
        wraps={reports.some(({ snapshot }) => ewalletVariance(snapshot) !== 0 || uncountedEwallet(snapshot) !== 0)}
        phoneHeight={132}
      />
      {viewed && (
        <LoadedOnOpen onClose={close}>
          <ClosingReportDialog report={viewed} onClose={close} />
        </LoadedOnOpen>
      )}
    </>
  );
}

/**
 * Builds a money column for one field of the snapshot. `more` is spread last, so it can replace
 * any default, even the cell, as the Expected Cash column does.
 */
const amount = (
  name: string,
  field: 'totalSales' | 'cashSales' | 'ewalletSales' | 'expectedCash' | 'actualCash',
  more: Partial<Column<ClosingReport>> = {},
): Column<ClosingReport> => ({
  name,
  width: 'minmax(6.5rem, 0.8fr)',
  number: true,
  phone: 'named',
  cell({ snapshot }) {
    // A field that the snapshot doesn't have gives a dash, while an amount of 0 is printed as
    // money.
    const amount = toOwnCloseFields(snapshot)[field];
    return amount === undefined ? '—' : formatSignedMoney(amount);
  },
  ...more,
});

/**
 * Typed as a `Record` over `PaidPart`, so a new kind of payment is a type error until it has a
 * column. The order here is the order in the table.
 */
const paidColumns: Record<PaidPart, Column<ClosingReport>> = {
  cash: amount('Cash', 'cashSales'),
  ewallet: amount('E-Wallet', 'ewalletSales', { className: 'in-[tbody]:text-amber' }),
};

/**
 * Takes both actions as parameters because they belong to the component's state and hooks, which
 * code outside of it can't reach.
 */
const columns = (
  onView: (report: ClosingReport) => void,
  printStored: (htmlReport: string) => void,
): Column<ClosingReport>[] => [
  {
    name: 'Date',
    width: '9.5rem',
    phone: 'below',
    cell: (report) => <span className="money text-ink-2">{closingTimeText(report)}</span>,
  },
  { name: 'Cashier', width: 'minmax(7rem, 1fr)', names: true, cell: ({ userName }) => userName },
  amount('Total Sales', 'totalSales', { phone: 'amount', className: 'font-semibold in-[tbody]:text-good' }),
  ...Object.values(paidColumns),
  amount('Expected Cash', 'expectedCash', { cell: ({ snapshot }) => <Expected snapshot={snapshot} /> }),
  amount('Actual Cash', 'actualCash'),
  {
    name: 'Variance',
    width: 'minmax(7rem, 0.8fr)',
    number: true,
    phone: 'named',
    cell: ({ snapshot }) => <Variance snapshot={snapshot} />,
  },
  {
    name: 'Orders',
    width: '3.5rem',
    number: true,
    phone: 'named',
    // `??` keeps a count of 0; only a missing count becomes a dash.
    cell: ({ snapshot }) => toOwnCloseFields(snapshot).totalOrderCount ?? '—',
  },
  actionsColumn({
    width: '11rem',
    phone: 'line',
    // Reprint is offered only if a report was stored with the close. View is there for every row.
    cell: (report) => (
      <>
        <Button kind="quiet" size="row" onClick={() => onView(report)}>
          👁 View
        </Button>
        {report.htmlReport && (
          <Button kind="quiet" size="row" onClick={() => printStored(report.htmlReport)}>
            🖨 Reprint
          </Button>
        )}
      </>
    ),
  }),
];

/** The expected cash. After an override close, also the expected e-wallet money. */
function Expected({ snapshot }: Pick<ClosingReport, 'snapshot'>) {
  const { expectedCash } = toOwnCloseFields(snapshot);
  // Shown even when the cash amount is missing and a dash stands above it.
  const ewallet = uncountedEwallet(snapshot);
  return (
    <>
      {expectedCash === undefined ? '—' : formatSignedMoney(expectedCash)}
      {ewallet !== 0 && <OfEwallet>{formatSignedMoney(ewallet)}</OfEwallet>}
    </>
  );
}

/**
 * A `reason` in the snapshot marks an override close. Other closes give 0, and so does an override
 * close without an expected e-wallet amount, and 0 means that no second line is drawn.
 */
const uncountedEwallet = (snapshot: ClosingReport['snapshot']): number =>
  'reason' in snapshot ? toCentavos(snapshot.expected?.ewallet ?? 0) / 100 : 0;

/** The variance of the cash. If the e-wallets have a variance, too, it is shown below. */
function Variance({ snapshot }: Pick<ClosingReport, 'snapshot'>) {
  const { variance } = toOwnCloseFields(snapshot);
  // Without a cash variance there is just the dash, and the e-wallet line is left out, too.
  if (variance === undefined) return '—';
  // Each line gets its own colour: cash short by 20 is red even if the e-wallet line under it is
  // over and green.
  const ewallet = ewalletVariance(snapshot);
  return (
    <>
      <span className={toneOf(variance)}>{formatPlusMinus(variance)}</span>
      {ewallet !== 0 && <OfEwallet className={toneOf(ewallet)}>{formatPlusMinus(ewallet)}</OfEwallet>}
    </>
  );
}

/**
 * A block, so it starts a line of its own under the cash amount. The inner span gives the money
 * style to the amount and not to the label.
 */
function OfEwallet({ className, children }: { className?: string; children: string }) {
  return (
    <span className={cx('block text-xs whitespace-normal', className)}>
      E-Wallet <span className="money">{children}</span>
    </span>
  );
}

/**
 * Zero is neutral here, because a register that balances is neither short nor over.
 */
const toneOf = (variance: number) => (variance < 0 ? 'text-danger' : variance > 0 ? 'text-good' : 'text-ink-3');
