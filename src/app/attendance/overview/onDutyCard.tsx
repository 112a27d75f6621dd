/*
 * Lists the open attendance records that the caller passes in, with the buttons that end them.
 * Clocking out acts at once, while closing a day first asks in a dialog, because it also locks the
 * day. Each change goes through `act` and then refreshes the attendance queries. The right to run
 * payroll decides whether closing a day and clocking in others are offered at all. Two pieces of
 * local state hold which dialog is open.
 */
import { useState } from 'react';
import type { AttendanceRecord } from '../../../domain/attendance/records.ts';
import { formatClockTime } from '../../../domain/dates.ts';
import { ROLE_ACCESS, type Role } from '../../../domain/people.ts';
import type { StaffUser } from '../../../domain/store/staff.ts';
import { useAuth } from '../../shell/auth.ts';
import { refresh } from '../../shell/queries.ts';
import { useUsers } from '../../store/api.ts';
import {
  Avatar,
  actionsColumn,
  Button,
  Card,
  type Column,
  ConfirmDialog,
  cx,
  Empty,
  Table,
  useIsMobileApp,
} from '../../ui/index.ts';
import { clockOut, closeDay, usePositions } from '../api.ts';
import { ElapsedSince, RoleBadge } from '../parts.tsx';
import { ClockInStaffModal } from '../records/clockInStaffDialog.tsx';
import type { TabProps } from '../tabs.ts';

/** The scheduled time of staff who were later than this is shown in red. */
const TOLERATED_MINUTES = 10;

/** The staff who are clocked in now. */
export function OnDutyCard({
  records,
  act,
  isBusy,
}: Pick<TabProps, 'act' | 'isBusy'> & {
  /** Undefined while they load. */
  records: readonly AttendanceRecord[] | undefined;
}) {
  const { may } = useAuth();
  // Only shortens the label of the Clock Out button.
  const isMobile = useIsMobileApp();
  // The list is empty while it loads. The rows still show names, because these come from the
  // records, and the roles follow later.
  const { data: staff = [] } = useUsers();
  // The dialog is mounted only while this is true, so each opening starts with empty fields and
  // the current time.
  const [clockingIn, setClockingIn] = useState(false);
  // The record whose day is about to be closed, or undefined while no question is open. The dialog
  // reads the name, the user and the day from it, so these stay the same if `records` is refreshed
  // meanwhile.
  const [closing, setClosing] = useState<AttendanceRecord>();

  // The actions stand apart from the other columns because they need the state and the props of
  // the card.
  const actions = actionsColumn<AttendanceRecord>({
    width: may('runPayroll') ? '13.5rem' : '7.5rem',
    // Close Day only stores the record, and the work starts once the dialog is confirmed. Clock
    // Out calls the server directly. The refresh is chained with `then`, so it runs only after the
    // clock-out has succeeded.
    cell: (record) => (
      <>
        {may('runPayroll') && (
          <Button
            kind="quiet"
            size="small"
            title="End their day at the scheduled time and lock it for payroll, without waiting for the shift to actually end."
            disabled={isBusy}
            onClick={() => setClosing(record)}
          >
            Close Day
          </Button>
        )}
        <Button
          size="small"
          disabled={isBusy}
          onClick={() => act(() => clockOut(record.id).then(() => refresh('attendance')), 'Failed to clock out')}
        >
          {isMobile ? 'Clock Out' : '⏹ Clock Out'}
        </Button>
      </>
    ),
  });

  // While `records` is undefined, `new Set(undefined)` is an empty set, so the clock-in dialog can
  // open before the rows have loaded and marks nobody as on duty.
  return (
    <Card
      title="On Duty Now"
      note="Live · refreshes 60s"
      className="flex flex-[1.45] flex-col"
      beside={
        may('runPayroll') && (
          <Button size="small" onClick={() => setClockingIn(true)}>
            + Clock In Staff
          </Button>
        )
      }
    >
      <Table
        label="On Duty Now"
        rows={records}
        rowKey={({ id }) => id}
        columns={[...useColumns(staff), actions]}
        tall
        phoneHeight={100}
        className="wide:max-h-96"
        empty={<Empty title="No one is currently on duty." />}
      />
      {clockingIn && (
        <ClockInStaffModal
          staff={staff}
          onDuty={new Set(records?.map(({ userId }) => userId))}
          onClose={() => setClockingIn(false)}
        />
      )}
      {closing && (
        <ConfirmDialog
          title={`Close ${closing.userName}'s day for payroll?`}
          act="Close Day"
          doing="Closing…"
          onConfirm={() =>
            act(
              () => closeDay(closing.userId, closing.dayBucket).then(() => refresh('attendance')),
              'Failed to close day',
            )
          }
          onClose={() => setClosing(undefined)}
        >
          This will end their shift at its scheduled time (not right now) and pay them for the full day. They won't be
          able to clock in again today unless you reopen it. If the day has two segments, only the current one is ended
          and paid. If the second one is still to come, add it with + Manual Entry.
        </ConfirmDialog>
      )}
    </Card>
  );
}

/**
 * This is a hook, since it loads the positions. The card must therefore call it on every render,
 * not behind a condition or after an early return.
 */
function useColumns(staff: readonly StaffUser[]): Column<AttendanceRecord>[] {
  const { data: positions = [] } = usePositions();
  // Indexes the staff by id once per render, so that a row finds its person without searching the
  // list.
  const people = new Map(staff.map((person) => [person.id, person]));
  return [
    {
      name: 'Staff',
      width: 'minmax(10rem, 1fr)',
      names: true,
      // The name comes from the record itself. A person who isn't in the staff list, or not yet,
      // gets an avatar and a name without the second line.
      cell: ({ userId, userName }) => {
        const person = people.get(userId);
        // Undefined while the positions load or if the person has none. Nothing is then drawn
        // after the role.
        const position = positions.find(({ id }) => id === person?.positionId)?.name;
        return (
          <span className="flex min-w-0 items-center gap-2.5">
            <Avatar name={userName} />
            <span className="min-w-0">
              <span className="block truncate font-medium">{userName}</span>
              {person && (
                <span className="flex items-center gap-1.5 text-xs font-normal text-ink-2">
                  <RoleBadge role={person.role} /> {!isNamedLike(person.role, position) && position}
                </span>
              )}
            </span>
          </span>
        );
      },
    },
    {
      name: 'Clock In',
      width: '10rem',
      phone: 'below',
      className: 'money',
      // `due` is shown only if the record has a scheduled time. A missing `lateBy` becomes NaN or
      // 0 through `Number`, and neither is above the limit, so the time stays grey. Being 10
      // minutes late is still grey, and 11 is red.
      cell: ({ clockIn, due, lateBy }) => (
        <>
          <span className="text-sm font-medium text-ink">{formatClockTime(clockIn)}</span>{' '}
          {due && (
            <span
              className={cx('text-sm', Number(lateBy) > TOLERATED_MINUTES ? 'font-medium text-danger' : 'text-ink-3')}
            >
              (sched {due})
            </span>
          )}
        </>
      ),
    },
    {
      name: 'Elapsed',
      width: '4.5rem',
      number: true,
      phone: 'amount',
      // Counts from the clock-in and updates by itself, without new records. A clock-in that lies
      // ahead of the current time counts as zero.
      cell: ({ clockIn }) => (
        <b className="text-base font-semibold">
          <ElapsedSince time={clockIn} />
        </b>
      ),
    },
  ];
}

/** Whether the position only repeats the role: "cashier Cashier" reads like a mistake. */
const isNamedLike = (role: Role, position?: string) =>
  position?.toLowerCase() === ROLE_ACCESS[role].label.toLowerCase();
