/*
 * Shows the payroll of one pay period and lets people with the `runPayroll` right mark pay as paid
 * or not paid. One day, `asOf`, picks the period: changing it changes the query, and the first
 * loaded row then gives the days in the title and the base for the previous and next buttons. The
 * list passes paper requests up to the card, which loads a fresh report and opens it in a dialog.
 * A mark is changed either at once or after a question in a dialog, and both ways go through one
 * function that also refreshes the list.
 */
import { useState } from 'react';
import { addDays, todayLocalDate } from '../../domain/dates.ts';
import { type DataSource, isPartial } from '../../domain/deviceSync.ts';
import { formatMoney } from '../../domain/money.ts';
import { countOf } from '../../domain/numbers.ts';
import {
  earnedSincePaid,
  isRestDue,
  type ListedPayrollItem,
  type PayrollReport,
  previousPayrollDay,
} from '../../domain/payroll/payroll.ts';
import {
  openPeriodText,
  paidAmountText,
  payPeriodHistory,
  payPeriodShortLabel,
} from '../../domain/payroll/payrollTexts.ts';
import { type Days, monthDays } from '../../domain/period.ts';
import { usePositions } from '../attendance/api.ts';
import { monthlyPayrollReport } from '../print/monthlyPayrollReport.ts';
import { timeRecordPages } from '../print/timeRecord.ts';
import { useAuth } from '../shell/auth.ts';
import { refresh } from '../shell/queries.ts';
import { useAllStaff, useBranches, useChosenBranch, useSettings } from '../store/api.ts';
import {
  Badge,
  Button,
  Card,
  ConfirmDialog,
  Empty,
  ErrorLine,
  Loaded,
  Menu,
  MenuItem,
  Notice,
  Select,
  Table,
  toast,
  useAct,
  useIsTouchScreen,
} from '../ui/index.ts';
import { loadPayroll, markPayrollPaid, usePayroll } from './api.ts';
import { PaperDialog } from './paperDialog.tsx';
import { PayrollItemCard, payrollColumns } from './payrollRows.tsx';
import { PayslipModal, TimeRecordModal } from './payslipModal.tsx';

/** The payroll of a period, with buttons to go to earlier ones. */
export function PayrollCard() {
  // A day within the wanted period, written year first. Undefined means the current period, and
  // then the "Past period" badge and the buttons that lead forward are left out.
  const [asOf, setAsOf] = useState<string>();
  // The paper and the report loaded for it share one state, so a dialog can't get the report of
  // another paper. A later reload of the list doesn't change an open paper.
  const [opened, setOpened] = useState<{ paper: Paper; report: PayrollReport }>();
  const { error, act } = useAct();
  const { branches, branch, choose, everyBranch } = useChosenBranch();
  const branchId = branch?.id;
  const payroll = usePayroll({ asOf, branchId });
  const items = payroll.data?.items ?? [];
  // This row stands for the whole list in the title, the period buttons and the history menu. It
  // is undefined while the payroll loads and if nobody is listed.
  const [first] = items;
  const shown = daysShown(first, asOf);
  // This is `false` as soon as somebody is listed. While the payroll is loading, the text is set
  // too, because `items` falls back to an empty list.
  const obstacle = items.length === 0 && 'No one to pay in this period';

  const { data: everybody = [] } = useAllStaff();
  // Without a chosen branch, everybody passes the filter. This keeps the staff in line with the
  // payroll query, which gets the same `branchId`.
  const staff = everybody.filter((person) => !branchId || person.branchId === branchId);
  // The "← Prev period" button and the list's notice about unpaid amounts both use this value.
  // They must keep sharing it, because the notice promises what that button opens.
  const before = previousPayrollDay(asOf ?? todayLocalDate(), { from: shown.from, items, staff });

  // Gets the day after the shown period and never opens a future one. If today is 2024-05-10 and
  // the period ends on 2024-05-15, the day is 2024-05-16, so `asOf` becomes undefined and the
  // current period is shown. Comparing the days as text works because the year comes first, then
  // the month, then the day.
  function goOn(day: string) {
    setAsOf(day >= todayLocalDate() ? undefined : day);
  }

  // Without a `userId`, the request covers the whole list, as the two buttons of the card need.
  // The rows pass one to get a paper for a single person. If loading fails or is refused,
  // `setOpened` isn't reached and no dialog opens.
  const open = (paper: Paper, userId?: number) =>
    act(async () => {
      // The period and branch must be the ones of the list, or the paper would disagree with the
      // screen. If the list itself was already partial, a partial report is let through, because
      // the card then shows the warning badge.
      const report = await loadPayroll({ asOf, branchId, userId });
      // If the connection was lost after the list was loaded, refuse to print less than the list shows.
      if (isPartial(report.dataSource) && !isPartial(payroll.data?.dataSource)) {
        throw new Error("This device doesn't have all records of this period, and the store server can't be reached.");
      }
      setOpened({ paper, report });
      return false;
    });

  return (
    <Card
      title="Payroll"
      note={first ? `${shown.from} – ${shown.to} · ${countOf(items.length, 'staff', 'staff')}` : 'Current Pay Period'}
      beside={
        <>
          {asOf && <Badge tone="Info">Past period</Badge>}
          {payroll.data && <Source dataSource={payroll.data.dataSource} />}
          <Button
            size="small"
            title="Print a money-free time record for every staff member"
            obstacle={obstacle}
            onClick={() => open('records')}
          >
            🖨 Print All Time Records
          </Button>
          <Button size="small" title="Go to the previous pay period" onClick={() => setAsOf(before)}>
            ← Prev period
          </Button>
          {asOf && (
            <>
              <Button size="small" title="Go to the next pay period" onClick={() => goOn(addDays(shown.to, 1))}>
                Next period →
              </Button>
              <Button size="small" onClick={() => setAsOf(undefined)}>
                Back to current
              </Button>
            </>
          )}
          {first && <PayPeriodHistoryMenu item={first} chosen={asOf} onChoose={setAsOf} />}
          {branches.length > 1 && (
            <Select
              aria-label="Branch"
              title="Filter payroll by branch"
              className="w-36 [&_select]:h-8! phone:[&_select]:h-10! finger:[&_select]:h-10!"
              options={[
                { value: '', label: everyBranch },
                ...branches.map(({ id, name }) => ({ value: String(id), label: name })),
              ]}
              value={String(branchId ?? '')}
              onChange={(id) => choose(id ? Number(id) : undefined)}
            />
          )}
          <Button
            size="small"
            title="Open the printable monthly attendance + payroll report"
            obstacle={obstacle}
            onClick={() => open('report')}
          >
            Monthly Report
          </Button>
          {!asOf && <span className="text-xs text-ink-3">Refreshes every 5 min</span>}
        </>
      }
    >
      {error && <ErrorLine className="px-4 pb-3 phone:px-3">{error}</ErrorLine>}
      <Loaded query={payroll} failed="Couldn't load the payroll">
        {({ items }) => <PayrollList items={items} before={before} onGoTo={setAsOf} onOpen={open} />}
      </Loaded>
      {opened && <OpenedPaper {...opened} onClose={() => setOpened(undefined)} />}
    </Card>
  );
}

/**
 * The days of the first person's pay period. They end with the payday, because `periodEndBucket` may be that person's
 * last day here. If the list is empty, they are the days of the month.
 */
function daysShown(first: ListedPayrollItem | undefined, asOf = todayLocalDate()): Days {
  // The next period is looked up from the day after `to`, so the end of this range also decides
  // where "Next period →" leads.
  if (first) return { from: first.periodStartBucket, to: first.payDateBucket };
  // `monthDays` gets the month counted from zero, so 2024-05-15 becomes year 2024 and month 4. A
  // missing `asOf` has already been replaced by today in the parameter list.
  const [year = 0, month = 1] = asOf.split('-').map(Number);
  return monthDays(year, month - 1);
}

/** A paper for one person or several. */
type Paper = 'payslip' | 'record' | 'records' | 'report';

/**
 * Chooses the dialog for a report that is already loaded. The monthly report takes the report as a
 * whole, while the other papers are built from one entry per person. The settings are undefined
 * until their query has data, and they are passed on like that.
 */
function OpenedPaper({ paper, report, onClose }: { paper: Paper; report: PayrollReport; onClose: () => void }) {
  const { data: settings } = useSettings();
  const positionOf = usePositionNames();
  const papers = report.items.map((item) => ({ item, settings, positionName: positionOf(item) }));
  if (paper === 'report') {
    const document = monthlyPayrollReport(report, settings);
    return <PaperDialog isWide title="Monthly Report" document={document} onClose={onClose} />;
  }
  if (paper === 'records') {
    const title = `Time Records — All Staff (${papers.length})`;
    return <PaperDialog title={title} document={timeRecordPages(papers)} onClose={onClose} />;
  }
  const Modal = paper === 'record' ? TimeRecordModal : PayslipModal;
  // These two papers are requested with a `userId`, so the first entry is the one wanted. An empty
  // report shows nothing.
  return papers[0] && <Modal {...papers[0]} onClose={onClose} />;
}

/** Returns a function for the name of a person's position. It also knows former staff. */
function usePositionNames() {
  const { data: staff = [] } = useAllStaff();
  const { data: positions = [] } = usePositions();
  // Goes from the `userId` to the staff record and from its `positionId` to the position. The name
  // is undefined while either list is loading, or if the person or the position isn't found.
  return ({ userId }: ListedPayrollItem) => {
    const person = staff.find(({ id }) => id === userId);
    return positions.find(({ id }) => id === person?.positionId)?.name;
  };
}

/**
 * Tells where the numbers came from, if that matters to the reader. Cloud data gets a neutral
 * badge, partial data an amber warning, and any other source no badge.
 */
function Source({ dataSource }: { dataSource: DataSource }) {
  if (dataSource === 'cloud') {
    return (
      <Badge title="This period isn't fully synced to this device yet, so these numbers were fetched live from the cloud.">
        ☁ From cloud
      </Badge>
    );
  }
  return (
    isPartial(dataSource) && (
      <Badge
        tone="Amber"
        title="This period isn't fully synced to this device, and the cloud couldn't be reached to fetch the rest — some staff here may be missing days worked and pay."
      >
        ⚠ Data may be incomplete
      </Badge>
    )
  );
}

function PayPeriodHistoryMenu({
  item,
  chosen,
  onChoose,
}: {
  item: ListedPayrollItem;
  chosen?: string;
  onChoose: (day: string) => void;
}) {
  // The entries follow the pay schedule of the one person passed in, so people on another schedule
  // may have other periods. Each `probe` is a day that becomes the new `asOf`, and the entry whose
  // probe equals the chosen day is checked.
  return (
    <Menu
      className="max-h-72 overflow-y-auto"
      trigger={
        <Button size="small" title="Jump to a specific pay period">
          History ▾
        </Button>
      }
    >
      {payPeriodHistory(item.paySchedule, item.periodStartBucket).map(({ probe, label }) => (
        <MenuItem key={probe} checked={probe === chosen} onSelect={() => onChoose(probe)}>
          {label}
        </MenuItem>
      ))}
    </Menu>
  );
}

/**
 * Shows the rows and handles every change of a paid mark. A click on a checkbox sets one of three
 * states: `settling` and `unmarking` open a dialog that asks first, and `marking` accompanies a
 * change that is sent at once.
 */
function PayrollList({
  items,
  before,
  onGoTo,
  onOpen,
}: {
  items: ListedPayrollItem[];
  /** The day that "← Prev period" opens. */
  before: string;
  onGoTo: (day: string) => void;
  onOpen: (paper: Paper, userId: number) => void;
}) {
  const { may } = useAuth();
  const { data: branches = [] } = useBranches();
  const { error, act } = useAct();
  // Set only while a change without a dialog is running. It flips the tick of this row early and
  // disables the checkboxes of all rows.
  const [marking, setMarking] = useState<ListedPayrollItem>();
  const [unmarking, setUnmarking] = useState<ListedPayrollItem>();
  const [settling, setSettling] = useState<ListedPayrollItem>();
  const byFinger = useIsTouchScreen();

  // Refresh the list after a refusal, too, because somebody else may have marked the pay.
  const mark = (item: ListedPayrollItem) =>
    markPayrollPaid(item, !item.paid || isRestDue(item)).finally(() => refresh('attendance'));

  // Decides whether a click needs a question first. The new state isn't chosen here: `mark` sends
  // "paid" for an unpaid item or one with a rest due, and "not paid" otherwise. Its `finally`
  // passes a refusal on, so the caller still learns of it.
  async function markPaid(item: ListedPayrollItem) {
    // This test must come first. An item with a rest due may already be marked as paid, and would
    // otherwise lead to the question about removing the mark.
    if (isRestDue(item)) return setSettling(item);
    // The last day still belongs to the period: with an end of 2024-05-15, this is false on the
    // 15th and true from the 16th.
    const isOver = item.periodEndBucket < todayLocalDate();
    // Ask first if removing the mark would lose the amount that was really paid.
    if (item.paid && (isOver || paidAmountText(item))) return setUnmarking(item);
    setMarking(item);
    // `item` is still the object from before the change, so `item.paid` tells what the mark was.
    // The toast therefore appears only if pay was newly marked while its period is still running.
    await act(async () => {
      await mark(item);
      if (item.paid || isOver) return;
      toast(openPeriodText(item.periodEndBucket));
    });
    // Without this, all checkboxes would stay disabled. It is reached only if `act` resolves, so
    // `act` must not reject when the change is refused.
    setMarking(undefined);
  }

  // The table columns and the phone card get the same object, so both offer the same actions.
  // Handlers left undefined here are how the rows learn that somebody may only read.
  const row = {
    branchOf: branches.length > 1 ? branchNames(branches) : undefined,
    onMarkPaid: may('runPayroll') ? markPaid : undefined,
    onShowUnpaid: may('runPayroll')
      ? ({ unpaidBefore }: ListedPayrollItem) => unpaidBefore && onGoTo(unpaidBefore.periodEndBucket)
      : undefined,
    marking,
    onPayslip: ({ userId }: ListedPayrollItem) => onOpen('payslip', userId),
    onTimeRecord: ({ userId }: ListedPayrollItem) => onOpen('record', userId),
  };
  // The empty array makes `flatMap` drop people without an unpaid period. An empty result would
  // also pass the `every` test, so the notice checks the length as well. If `before` is
  // 2024-05-15, an unpaid period from the 1st to the 15th passes, but one from the 6th to the 12th
  // fails and hides the notice.
  const unpaid = items.flatMap(({ unpaidBefore }) => unpaidBefore ?? []);
  // The notice below is right only if "← Prev period" opens every unpaid period. People with other pay intervals may
  // have theirs on other days.
  const isFoundBefore = unpaid.every((pay) => pay.periodStartBucket <= before && before <= pay.periodEndBucket);
  // Both dialogs call `mark` directly and hand its promise to `ConfirmDialog`, so `marking` stays
  // unset during those changes. The row key contains the start of the period, so the same person
  // has another key in another period.
  return (
    <>
      {error && <ErrorLine className="px-4 pb-3 phone:px-3">{error}</ErrorLine>}
      {unpaid.length > 0 && isFoundBefore && may('runPayroll') && (
        <Notice tone="Amber" className="mx-4 mb-3 phone:mx-3">
          If you have already paid the unpaid amounts, press ← Prev period and mark them as paid there.
        </Notice>
      )}
      <Table
        label="Payroll"
        rows={items}
        rowKey={({ userId, periodStartBucket }) => `${userId} ${periodStartBucket}`}
        columns={payrollColumns(row, items, byFinger)}
        tall
        wraps={unpaid.length > 0}
        phone={(item) => <PayrollItemCard item={item} {...row} />}
        phoneHeight={150}
        rowClass={({ paid }) => (paid ? undefined : 'bg-amber-soft/35')}
        empty={
          <Empty title="No staff configured yet">
            {may('runPayroll') ? (
              <p>
                Configure a staff member's Pay Type, Pay Rate, and Pay Schedule in{' '}
                <b className="font-semibold">Settings → Users</b> to see their salary computed here.
              </p>
            ) : (
              <p>An admin sets each person's Pay Type, Pay Rate, and Pay Schedule.</p>
            )}
          </Empty>
        }
      />
      {settling && (
        <ConfirmDialog
          harmless
          title={`Was ${settling.userName} paid the rest?`}
          act="Mark as paid"
          onConfirm={() => mark(settling)}
          onClose={() => setSettling(undefined)}
        >
          {settling.forgottenClockOuts > 0 && 'A clock-out may be missing. If so, correct the time first. '}
          {formatMoney(earnedSincePaid(settling))} of {payPeriodShortLabel(settling)} was still unpaid. If this period
          was marked as paid by mistake, mark the rest as paid too, then mark it as not paid.
        </ConfirmDialog>
      )}
      {unmarking && (
        <ConfirmDialog
          title={`Mark ${unmarking.userName} as not paid?`}
          act="Mark as not paid"
          onConfirm={() => mark(unmarking)}
          onClose={() => setUnmarking(undefined)}
        >
          The pay for {payPeriodShortLabel(unmarking)} will be computed again at today's rate, even if you mark it as
          paid again.
          {paidAmountText(unmarking) && ` The note "${paidAmountText(unmarking)}" will be removed too.`}
        </ConfirmDialog>
      )}
    </>
  );
}

/**
 * Takes the branches first and returns the function that the rows call. A person without a branch
 * is told apart from one whose branch isn't in the list.
 */
const branchNames =
  (branches: readonly { id: number; name: string }[]) =>
  ({ branchId }: ListedPayrollItem): string =>
    branchId === null ? 'No branch' : (branches.find(({ id }) => id === branchId)?.name ?? 'Unknown branch');
