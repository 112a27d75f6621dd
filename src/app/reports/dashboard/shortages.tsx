/*
 * Lists the closing reports that are short of cash and lets the user propose a deduction or settle
 * one. The parent owns the filter and the reports, while this component keeps only which dialog is
 * open. A button in a row calls back through `columns` with its report and the wanted act, and
 * that opens the matching dialog. Settling changes the report on the server and then refreshes the
 * closing reports, from which the list gets its new state.
 */
import { useState } from 'react';
import { distinctTexts } from '../../../domain/choices.ts';
import { formatShortDateTime } from '../../../domain/dates.ts';
import { formatMoney, formatSignedMoney } from '../../../domain/money.ts';
import { deductionOfShortage, type ShortageDeduction } from '../../../domain/payroll/shortageDeductions.ts';
import { type ClosingReport, closingDay, toOwnCloseFields } from '../../../domain/register/closingReport.ts';
import { useActiveShortageDeductions } from '../../payroll/api.ts';
import { ListedShortage, ShortageFacts, useCurrentShortage } from '../../payroll/shortageFacts.tsx';
import { ProposeDeduction, ShortageProposal, shortageText } from '../../payroll/shortageProposal.tsx';
import { settleClosingReportShort, type useClosingReports } from '../../register/api.ts';
import { refresh } from '../../shell/queries.ts';
import { actionsColumn, Badge, Button, type Column, ConfirmDialog, MobileDatePicker } from '../../ui/index.ts';
import { ListSection, SectionFilter, type SectionState } from '../listSection.tsx';

/**
 * Both fields are always texts, and an empty one filters nothing.
 */
export interface ShortageFilter {
  cashier: string;
  day: string;
}

/**
 * A report must pass both tests. An empty `cashier` skips the first, and an empty `day` passes the
 * second by itself, because every text starts with the empty text. Names are compared exactly,
 * including case.
 */
export const filteredShortages = (shortages: readonly ClosingReport[], { cashier, day }: ShortageFilter) =>
  shortages.filter((report) => (!cashier || report.userName === cashier) && closingDay(report).startsWith(day));

/** Registers that closed with too little cash, whatever period is chosen, until the shortage is settled. */
export function CashShortages({
  section,
  query,
  shortages,
  filter,
  onFilter,
}: {
  section: SectionState;
  query: ReturnType<typeof useClosingReports>;
  /**
   * The shortages before filtering. The note counts against them and the cashier options come from
   * them, so choosing one cashier doesn't take the others out of the choice.
   */
  shortages: readonly ClosingReport[];
  filter: ShortageFilter;
  onFilter: (filter: ShortageFilter) => void;
}) {
  // An empty list stands in until the deductions arrive, so the rows can be drawn without waiting
  // for them.
  const { data: deductions = [] } = useActiveShortageDeductions();
  // One value holds the report and the act together, so the two dialogs can't be open at once.
  // Undefined closes whichever is open.
  const [asked, setAsked] = useState<{ report: ClosingReport; act: 'propose' | 'settle' }>();
  // If 2 of 5 shortages match, the badge reads "2 of 5 outstanding". If all match, it reads "5
  // outstanding". The infinite page size below puts all matches on one page.
  const listed = filteredShortages(shortages, filter);
  // Hands over all reports of the query and not just the short ones. The name cell and the action
  // buttons both use this lookup, so they agree on whether a row has a deduction.
  const deductionOf = (report: ClosingReport) => deductionOfShortage(report, query.data ?? [], deductions);
  return (
    <>
      <ListSection
        section={section}
        title="⚠ Cash Shortages"
        className="dash-cash-shortages"
        note={
          shortages.length > 0 ? (
            <Badge tone="Danger">
              {listed.length}
              {listed.length < shortages.length && ` of ${shortages.length}`} outstanding
            </Badge>
          ) : (
            <span className="text-good">✓ All clear</span>
          )
        }
        filters={
          <>
            <SectionFilter
              label="Cashier"
              all="All users"
              options={distinctTexts(shortages.map(({ userName }) => userName))}
              value={filter.cashier}
              onChange={(cashier) => onFilter({ ...filter, cashier })}
            />
            <MobileDatePicker
              label="Day"
              value={filter.day}
              onChange={(day) => onFilter({ ...filter, day })}
              className="wide:h-9!"
            />
          </>
        }
        query={query}
        rows={listed}
        resetKey={filter}
        pageSize={Number.POSITIVE_INFINITY}
        empty="No outstanding cash shortages. Great job! 🎉"
        rowKey={({ id }) => id}
        rowClass={() => 'bg-danger-soft/40'}
        columns={columns(deductionOf, (report, act) => setAsked({ report, act }))}
        wraps
        phoneHeight={112}
      />
      {asked?.act === 'propose' && <ProposeDeduction report={asked.report} onClose={() => setAsked(undefined)} />}
      {asked?.act === 'settle' && <SettleDialog report={asked.report} onClose={() => setAsked(undefined)} />}
    </>
  );
}

/** Says "Settle" and not "Mark Paid" if later corrections show that no money is missing. */
function SettleButton({ report, onClick }: { report: ClosingReport; onClick: () => void }) {
  // A row shows this button only under a condition, and hooks must not run conditionally, so the
  // hook needs a component of its own.
  const { missing } = useCurrentShortage(report);
  return (
    <Button kind="quiet" size="row" onClick={onClick}>
      {missing > 0 ? '✓ Mark Paid' : '✓ Settle'}
    </Button>
  );
}

/**
 * Chooses its words by the same test as `SettleButton`, so the dialog asks for what the button
 * offered. The act is the same in both wordings.
 */
function SettleDialog({ report, onClose }: { report: ClosingReport; onClose: () => void }) {
  const { missing } = useCurrentShortage(report);
  const shortage = `${shortageText(report)} shortage for ${report.userName}`;
  return (
    <ConfirmDialog
      harmless
      title={missing > 0 ? `Mark ${shortage} as paid?` : `Settle ${shortage}?`}
      act={missing > 0 ? 'Mark Paid' : 'Settle'}
      doing="Settling…"
      onConfirm={async () => {
        // The order matters: refreshing first would fetch the report while it is still unsettled.
        // If settling fails, the refresh is skipped and the error passes to the dialog through the
        // rejected promise.
        await settleClosingReportShort(report.id);
        await refresh('/api/closing-reports');
      }}
      onClose={onClose}
    >
      <ShortageFacts report={report} />
    </ConfirmDialog>
  );
}

/**
 * A function and not a constant, because the cells need the deductions and the callback of the
 * current render.
 */
function columns(
  deductionOf: (report: ClosingReport) => ShortageDeduction | undefined,
  onAsk: (report: ClosingReport, act: 'propose' | 'settle') => void,
): Column<ClosingReport>[] {
  return [
    {
      name: 'Date',
      width: '10rem',
      phone: 'below',
      cell: (report) => <span className="money text-ink-2">{closingTimeText(report)}</span>,
    },
    {
      name: 'Cashier',
      width: 'minmax(9rem, 1fr)',
      names: true,
      cell: (report) => (
        <>
          <span className="font-semibold">{report.userName}</span>
          <ListedShortage report={report} deduction={deductionOf(report)} />
        </>
      ),
    },
    {
      name: 'Expected',
      width: '7rem',
      number: true,
      phone: 'named',
      // Uses the signed formatter, unlike the actual cash below, so an expected amount under zero
      // keeps its sign.
      cell: ({ snapshot }) => formatSignedMoney(toOwnCloseFields(snapshot).expectedCash),
    },
    {
      name: 'Actual',
      width: '7rem',
      number: true,
      phone: 'named',
      cell: ({ snapshot }) => formatMoney(toOwnCloseFields(snapshot).actualCash),
    },
    {
      name: 'Short By',
      width: '7rem',
      number: true,
      phone: 'amount',
      className: 'font-semibold in-[tbody]:text-danger',
      cell: shortageText,
    },
    actionsColumn({
      width: '16.5rem',
      phone: 'line',
      // The settle button goes away as soon as a deduction exists, so the same shortage isn't also
      // settled by hand. `ShortageProposal` stays in both cases and is given the deduction.
      cell: (report) => {
        const deduction = deductionOf(report);
        return (
          <>
            <ShortageProposal
              kind="quiet"
              size="row"
              report={report}
              deduction={deduction}
              onPropose={() => onAsk(report, 'propose')}
            />
            {!deduction && <SettleButton report={report} onClick={() => onAsk(report, 'settle')} />}
          </>
        );
      },
    }),
  ];
}

/**
 * A report without a closing time falls back to its plain `date`, which is shown unformatted.
 */
export const closingTimeText = ({ closedAt, date }: ClosingReport): string =>
  closedAt ? formatShortDateTime(closedAt) : date;
