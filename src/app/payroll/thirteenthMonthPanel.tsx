/*
 * Shows the 13th month pay of a chosen year and lets somebody who may run payroll finalize it. The
 * card holds the year and loads its report, `Estimate` works out the totals and warnings from it,
 * and `FinalizeDialog` turns the estimate into payouts. `History` lists the finalized years and
 * can remove such a record. Nothing is updated locally after a change: each action waits for its
 * request and then refreshes the queries, and the new report decides what is shown.
 */
import { useState } from 'react';
import { calendarAt, formatDay } from '../../domain/dates.ts';
import { isPartial } from '../../domain/deviceSync.ts';
import { formatMoney } from '../../domain/money.ts';
import { countOf, sum } from '../../domain/numbers.ts';
import {
  earnedSincePayout,
  type ItemWithPayout,
  payoutDate,
  payoutOf,
  type ThirteenthMonthEstimate,
  type ThirteenthMonthRun,
} from '../../domain/payroll/thirteenthMonth.ts';
import type { PosSettings } from '../../domain/store/settings.ts';
import { useAuth } from '../shell/auth.ts';
import { refresh } from '../shell/queries.ts';
import { useSettings } from '../store/api.ts';
import {
  actionsColumn,
  Badge,
  Button,
  Card,
  type Column,
  ConfirmDialog,
  Empty,
  ErrorLine,
  Loaded,
  look,
  Notice,
  Select,
  Table,
  useAct,
} from '../ui/index.ts';
import {
  deleteThirteenthMonthRun,
  exportThirteenthMonth,
  finalizeThirteenthMonth,
  usePayroll,
  useThirteenthMonth,
  useThirteenthMonthRuns,
} from './api.ts';

/**
 * The 13th month pay: a twelfth of the basic salary in the year, and its payout. It is shown only if it is switched on
 * in the settings.
 */
export function ThirteenthMonthPanel() {
  const { may } = useAuth();
  const { data: settings } = useSettings();
  // While the settings are still loading, they are undefined and nothing is shown. The card is
  // mounted only after these checks, so it can rely on having settings and doesn't request a
  // report for nothing.
  return may('manageStaff') && settings?.thirteenthMonthPayEnabled && <ThirteenthMonthCard settings={settings} />;
}

/**
 * Defined once outside the components, because the cells depend on nothing but their row. `Status`
 * is a function declaration further down, which is hoisted and so can be used here already.
 */
const COLUMNS: readonly Column<ItemWithPayout>[] = [
  { name: 'Employee', width: 'minmax(10rem, 2fr)', names: true, cell: ({ userName }) => userName },
  {
    name: 'Basic Salary Earned',
    width: '11rem',
    number: true,
    phone: 'named',
    cell: ({ totalBasicSalaryEarned }) => formatMoney(totalBasicSalaryEarned),
  },
  {
    name: '13th Month Pay',
    width: '10rem',
    number: true,
    phone: 'amount',
    className: 'font-semibold',
    // `payoutOf` is also what the total sums up, so the column and the total follow the same rule.
    cell: (item) => formatMoney(payoutOf(item)),
  },
  {
    name: 'Status',
    width: '17rem',
    phone: 'below',
    className: 'wide:pl-4',
    cell: Status,
  },
];

/**
 * Eligibility is checked first, so somebody who isn't eligible is never shown as pending or
 * finalized.
 */
function Status(item: ItemWithPayout) {
  if (!item.eligible) return 'not eligible';
  if (!item.alreadyFinalized) return 'pending';
  // Somebody can earn more after the year was finalized. That rest is shown beside the badge only
  // if it is above zero.
  const more = earnedSincePayout(item);
  return (
    <>
      <Badge tone="Good">Finalized</Badge>
      {more > 0 && ` ${formatMoney(more)} more to pay`}
    </>
  );
}

/**
 * Export and History act on their own: the export uses the chosen year, while the history covers
 * all runs. The history is mounted only while it is open, so its list isn't requested before.
 */
function ThirteenthMonthCard({ settings }: { settings: PosSettings }) {
  const { may } = useAuth();
  const thisYear = calendarAt().year;
  const [year, setYear] = useState(thisYear);
  const [showsHistory, setShowsHistory] = useState(false);
  const report = useThirteenthMonth(year);
  const { isBusy, error, act } = useAct();
  // This year and the five before it: in 2026 the list runs from 2026 down to 2021. The options
  // are text, so `onChange` turns the choice back into a number.
  const years = Array.from({ length: 6 }, (_, back) => String(thisYear - back));
  return (
    <Card
      title="13th Month Pay"
      beside={
        <>
          <Select
            aria-label="Year"
            className="w-28"
            options={years}
            value={String(year)}
            onChange={(y) => setYear(+y)}
          />
          <Button busy={isBusy && 'Exporting…'} onClick={() => act(() => exportThirteenthMonth(year))}>
            Export CSV
          </Button>
          {may('runPayroll') && (
            <Button aria-expanded={showsHistory} onClick={() => setShowsHistory(!showsHistory)}>
              History
            </Button>
          )}
        </>
      }
    >
      <p className="px-4 pb-3 text-sm text-ink-2 phone:px-3">
        Total basic salary earned this year ÷ 12, per PD 851. Runs a live estimate any time — nothing is paid until you
        Finalize. Pay periods not marked as paid are computed with today's rates and schedules: compare them with what
        you paid.
      </p>
      {error && <ErrorLine className="px-4 pb-3 phone:px-3">{error}</ErrorLine>}
      <Loaded query={report} failed="Couldn't load the 13th month" loading={<Computing />}>
        {(report) => <Estimate report={report} settings={settings} />}
      </Loaded>
      {showsHistory && <History />}
    </Card>
  );
}

const Computing = () => (
  <p role="status" className="px-4 pb-4 text-sm text-ink-3 phone:px-3">
    Computing…
  </p>
);

/**
 * Ineligible people stay in the table in a paler color, but the count, the total and the dialog
 * use `eligible` only.
 */
function Estimate({ report, settings }: { report: ThirteenthMonthEstimate; settings: PosSettings }) {
  const { may } = useAuth();
  // This is also reset during rendering, further down. React allows that for a component's own
  // state, and the check of `finalizing` itself keeps it from repeating without end.
  const [finalizing, setFinalizing] = useState(false);
  // `enteredLate` can be absent from a report. It then counts as 0, which hides the notice about
  // employees who were added during the year.
  const { year, items, periodsStillOpen: open, enteredLate = 0, dataSource } = report;
  const eligible = items.filter((item) => item.eligible);
  const total = formatMoney(sum(eligible, payoutOf));
  // `every` is true for an empty list, so without the check of the length a year with no eligible
  // employees would count as finalized.
  const isFinalized = eligible.length > 0 && eligible.every(({ alreadyFinalized }) => alreadyFinalized);
  // Close the dialog once nobody is left to pay. Somebody else may have finalized the year, or the response to this
  // dialog's own request was lost.
  if (finalizing && isFinalized) setFinalizing(false);
  // The notices about open periods and late entries are advice for before the payout, so they go
  // away once the year is finalized. The notice about partial data stays, because it puts the
  // shown figures themselves in doubt.
  return (
    <>
      {isPartial(dataSource) && (
        <div className="px-4 pb-3 phone:px-3">
          <Notice tone="Amber">
            This device doesn't have all records of the year, and the store server couldn't be reached. The totals below
            may be too low.
          </Notice>
        </div>
      )}
      {open > 0 && !isFinalized && (
        <div className="px-4 pb-3 phone:px-3">
          <Notice tone="Amber">
            {countOf(open, 'pay period')} in {year} {open === 1 ? "hasn't" : "haven't"} closed yet — totals below may
            still increase once they do.
          </Notice>
        </div>
      )}
      {enteredLate > 0 && !isFinalized && (
        <div className="px-4 pb-3 phone:px-3">
          <Notice tone="Amber">
            Only pay recorded in Orvek is included. {countOf(enteredLate, 'employee')}{' '}
            {enteredLate === 1 ? 'was' : 'were'} added during {year}. If they already worked for you before that, add
            1/12 of what they earned earlier in {year} under Pay Adjustments above.
          </Notice>
        </div>
      )}
      <Table
        label="13th Month Pay"
        rows={items}
        rowKey={({ userId }) => userId}
        columns={COLUMNS}
        rowClass={({ eligible }) => (eligible ? undefined : 'text-ink-3')}
        empty={<Empty title={`No eligible employees found for ${year}.`} />}
      />
      {eligible.length > 0 && (
        <div className="flex flex-wrap items-center justify-between gap-3 border-t border-line px-4 py-3 phone:px-3">
          <span className="money font-medium">
            {countOf(eligible.length, 'eligible employee')} · total payout {total}
          </span>
          {isFinalized ? (
            <span className={look.hint}>Already finalized for {year}.</span>
          ) : (
            may('runPayroll') && (
              <Button kind="main" onClick={() => setFinalizing(true)}>
                Finalize &amp; Pay
              </Button>
            )
          )}
        </div>
      )}
      {finalizing && (
        <FinalizeDialog
          year={year}
          eligible={eligible}
          total={total}
          day={payoutDate(year, settings)}
          onClose={() => setFinalizing(false)}
        />
      )}
    </>
  );
}

/**
 * Gets the total as finished text from `Estimate`, so the button, the explanation and the table's
 * footer name the same amount.
 */
function FinalizeDialog({
  year,
  eligible,
  total,
  day,
  onClose,
}: {
  year: number;
  eligible: readonly ItemWithPayout[];
  total: string;
  day: string;
  onClose: () => void;
}) {
  // Reads the payroll as of the payout day, because the payout entry is dated into that period.
  const { data: payroll } = usePayroll({ asOf: day });
  // Undefined until the payroll has loaded. `late` is then empty, and the notice appears as soon
  // as the data is there.
  const paid = payroll?.items.filter((item) => item.paid).map(({ userId }) => userId);
  // People whose pay for that period was already given. The new entry would come too late for that
  // pay, so the dialog names them to be paid separately.
  const late = eligible.filter(({ userId }) => paid?.includes(userId));
  return (
    <ConfirmDialog
      title={`Finalize ${year} 13th Month Pay`}
      act={`Confirm — ${total}`}
      doing="Finalizing…"
      harmless
      onConfirm={async () => {
        // The order matters: a refresh before the request is done would fetch the old state. If
        // finalizing fails, the refresh is skipped. The payout becomes a pay adjustment, so those
        // lists are refreshed along with the report and the runs.
        await finalizeThirteenthMonth(year);
        await refresh('thirteenth-month', 'thirteenth-month-runs', 'pay-period-adjustments', 'attendance');
      }}
      onClose={onClose}
    >
      This creates a payout entry for {countOf(eligible.length, 'employee')}, totaling {total}, dated into{' '}
      {payoutDayText(day, year)} — it appears on each employee's payslip like any other pay adjustment. This cannot be
      undone from here; reversing a payout means deleting it from Pay Adjustments above. Everybody gets the full amount:
      if somebody was already given a part, in June or when they left, deduct it there, too.
      {late.length > 0 && (
        <Notice tone="Amber" className="mt-3">
          {`Already paid for this period: ${late.map(({ userName }) => userName).join(', ')}. Give them their 13th month pay separately.`}
        </Notice>
      )}
    </ConfirmDialog>
  );
}

/** A day as "12/24", or "1/8/2027" if it is in another year. */
function payoutDayText(day: string, year: number): string {
  // Turning the parts into numbers drops leading zeros: "2027-01-08" becomes 2027, 1 and 8, which
  // gives "1/8/2027" for the year 2026 and "1/8" for 2027.
  const [ofYear, month, date] = day.split('-').map(Number);
  return ofYear === year ? `${month}/${date}` : `${month}/${date}/${ofYear}`;
}

/**
 * Lists the finalized years with the person who locked them. Removing a run makes a new list and a
 * new report load, so the estimate above follows.
 */
function History() {
  const runs = useThirteenthMonthRuns();
  // Holds the whole run and not just a flag, because the dialog needs its year for the title and
  // its id for the request.
  const [undoing, setUndoing] = useState<ThirteenthMonthRun>();
  const columns: Column<ThirteenthMonthRun>[] = [
    { name: 'Year', width: '5rem', names: true, className: 'money', cell: ({ year }) => year },
    {
      name: 'Locked',
      width: 'minmax(12rem, 1fr)',
      phone: 'below',
      // An empty name shows a dash, just like a missing one.
      cell: ({ lockedAt, lockedByName }) => `${formatDay(lockedAt)} · ${lockedByName || '—'}`,
    },
    { name: 'Employees', width: '6rem', number: true, phone: 'named', cell: ({ itemCount }) => itemCount },
    {
      name: 'Total',
      width: '9rem',
      number: true,
      phone: 'amount',
      cell: ({ totalPayout }) => formatMoney(totalPayout),
    },
    actionsColumn({
      width: '7rem',
      phone: 'amount',
      cell: (run) => (
        <Button kind="quiet" size="small" className={look.rowDelete} onClick={() => setUndoing(run)}>
          Un-finalize
        </Button>
      ),
    }),
  ];
  return (
    <section className="border-t border-line">
      <h3 className="px-4 py-2.5 text-sm font-semibold phone:px-3">History</h3>
      <Loaded query={runs} failed="Couldn't load the history">
        {(runs) => (
          <Table
            label="History"
            rows={runs}
            rowKey={({ id }) => id}
            columns={columns}
            empty={<Empty title="No finalized years yet." />}
          />
        )}
      </Loaded>
      {undoing && (
        <ConfirmDialog
          title={`Un-finalize ${undoing.year}?`}
          act="Un-finalize"
          onConfirm={async () => {
            await deleteThirteenthMonthRun(undoing.id);
            // Fewer lists than after finalizing, because the payouts stay among the pay
            // adjustments and only the record of the run is gone.
            await refresh('thirteenth-month', 'thirteenth-month-runs');
          }}
          onClose={() => setUndoing(undefined)}
        >
          This removes the audit record only — any payout already generated stays on employees' payslips unless you
          delete it separately from Pay Adjustments.
        </ConfirmDialog>
      )}
    </section>
  );
}
