/*
 * Draws the header above the attendance tabs: the period picker, the exports, the time clock and
 * the manual entry. The period and the exported range belong to the page and come in as props; a
 * new choice goes back through `onPeriod`. Exports run through the `act` that the page passes in,
 * so they share its error line with the tabs. Which controls appear depends on the role, and only
 * the two dialogs keep state of their own.
 */
import { useState } from 'react';
import type { AttendancePeriod } from '../../domain/attendance/log.ts';
import { may, type Role } from '../../domain/people.ts';
import { type ChosenPeriod, type Days, formatDateRange } from '../../domain/period.ts';
import { useUsers } from '../store/api.ts';
import { Button, cx, Dialog, look, Period } from '../ui/index.ts';
import { exportAttendance, exportTimeRecords } from './api.ts';
import { ManualEntryModal } from './records/manualEntryDialog.tsx';
import type { TabProps } from './tabs.ts';
import { useRecentScans } from './timeClock/api.ts';
import { TimeClockPanel } from './timeClock/timeClockPanel.tsx';

/** The buttons that all tabs share, and the period of the log, the estimated payroll and the exported files. */
export function AttendanceHead({
  role,
  period,
  onPeriod,
  payPeriod,
  exported,
  act,
}: {
  role: Role;
  period: ChosenPeriod<AttendancePeriod>;
  onPeriod: (period: ChosenPeriod<AttendancePeriod>) => void;
  /**
   * Undefined when no pay period can be worked out. The header then leaves out the dates and
   * explains the reason in the tooltip of the Pay Period button.
   */
  payPeriod: Days | undefined;
  /** The days and the person that the exported files cover. */
  exported: Days & { userId: number | null };
  /**
   * The exports hand their work to this as a function, so it starts inside `act` and not before
   * it.
   */
  act: TabProps['act'];
}) {
  // Stays undefined without a pay period. Both the tooltip and the text beside the picker test
  // this value, so they agree.
  const payPeriodText = payPeriod && formatDateRange(payPeriod.from, payPeriod.to);
  // Without a chosen person the dates span the pay periods of several people, who may be paid on
  // different schedules, so the tooltip says so. With `userId` 7 the suffix is empty and only that
  // person's dates are shown.
  const ofAll = exported.userId === null ? " — spans every staff member's own current period" : '';
  return (
    <header className={cx(look.pageHead, 'phone:gap-y-2')}>
      <h1 className={cx(look.pageTitle, 'phone:w-full')}>Attendance</h1>
      {may(role, 'seePay') && (
        <Period
          // The fields for custom dates appear below the row, so that its buttons don't move.
          className="att-pills wide:contents wide:*:not-first:order-last"
          options={[
            'today',
            'week',
            'month',
            {
              value: 'payperiod',
              label: 'Pay Period',
              title: payPeriodText ? payPeriodText + ofAll : 'No active staff with a configured pay schedule',
            },
            { value: 'custom', label: 'Custom…' },
          ]}
          joint="→"
          chosen={period}
          onChange={onPeriod}
        />
      )}
      {period.period === 'payperiod' && payPeriodText && (
        <span className="text-sm text-ink-2 wide:order-last">{payPeriodText}</span>
      )}
      <div className="att-actions ml-auto flex gap-1.5 *:px-3! phone:ml-0 phone:w-full phone:*:h-11! phone:*:flex-1 phone:*:px-0.5! phone:*:text-xs! phone:*:leading-4! phone:*:text-balance phone:*:whitespace-normal!">
        <TimeClock />
        {may(role, 'seeBooks') && (
          <>
            <Button onClick={() => act(() => exportAttendance(exported))}>↓ Export CSV</Button>
            <Button
              title="Scheduled vs actual times, status, late/undertime per day — no salary figures"
              onClick={() => act(() => exportTimeRecords(exported))}
            >
              ↓ Export Time Records
            </Button>
          </>
        )}
        {may(role, 'runPayroll') && <ManualEntry />}
      </div>
    </header>
  );
}

/** The button of the time clock. It is hidden if the time clock can't be reached. */
function TimeClock() {
  // Called before the early return below, as is `useState`, because React needs the same hooks in
  // the same order on each render.
  const recent = useRecentScans(60_000);
  const [open, setOpen] = useState(false);
  // The button is missing while the first answer is on its way, and also after a failed refetch,
  // when React Query still holds older data; hence both tests. An open dialog disappears with it,
  // but `open` keeps its value, so the dialog returns once the scans load again.
  if (!recent.data || recent.error) return null;
  return (
    <>
      <Button title="Time Clock — scan a staff badge to clock in/out" onClick={() => setOpen(true)}>
        📷 Time Clock
      </Button>
      {open && (
        <Dialog
          title={<span className="sr-only">Time Clock</span>}
          onClose={() => setOpen(false)}
          foot={
            <Button size="large" onClick={() => setOpen(false)}>
              Close
            </Button>
          }
        >
          <TimeClockPanel className="border-0! p-0!" />
        </Dialog>
      )}
    </>
  );
}

/**
 * Rendered only for roles that may run payroll. The dialog is mounted only while open, so closing
 * it discards what was typed and the next entry starts empty. Until the users have loaded, the
 * dialog gets an empty staff list.
 */
function ManualEntry() {
  const [open, setOpen] = useState(false);
  const { data: staff = [] } = useUsers();
  return (
    <>
      <Button onClick={() => setOpen(true)}>+ Manual Entry</Button>
      {open && <ManualEntryModal staff={staff} onClose={() => setOpen(false)} />}
    </>
  );
}
