/*
 * Shows the attendance log with its filters, and lets people correct, close, reopen or delete
 * entries. The server narrows the records by days, person and status; the text search then runs in
 * the browser. What is left is grouped by person and day and flattened into table lines, with
 * extra lines for expanded days. Filters and expanded keys belong to the page and change through
 * `onLog`, while the record being edited or deleted is local. After a successful clock-out,
 * reopening or deletion the `attendance` query is refreshed.
 */
import { useMemo, useState } from 'react';
import {
  groupAttendanceByDay,
  hasSeveralShifts,
  type LogLine,
  logLines,
  searchAttendance,
} from '../../../domain/attendance/log.ts';
import type { AttendanceRecord } from '../../../domain/attendance/records.ts';
import { countOf } from '../../../domain/numbers.ts';
import { useAuth } from '../../shell/auth.ts';
import { refresh } from '../../shell/queries.ts';
import { useUsers } from '../../store/api.ts';
import {
  Card,
  ConfirmDialog,
  cx,
  Empty,
  Loaded,
  latestOf,
  SearchField,
  Select,
  Table,
  useIsMobileApp,
} from '../../ui/index.ts';
import { clockOut, deleteAttendance, reopenDay, useAttendance } from '../api.ts';
import { StaffSelect } from '../parts.tsx';
import { EditAttendanceModal } from '../records/editAttendanceDialog.tsx';
import type { TabProps } from '../tabs.ts';
import { deletionQuestion, logColumns, PhoneLogLine } from './logLine.tsx';

/** The time records of the period, grouped by person and day. */
export function AttendanceLog({ days, log, onLog, act, isBusy }: TabProps) {
  const { may } = useAuth();
  const isMobile = useIsMobileApp();
  const { data: staff = [] } = useUsers();
  // Holds the record as it was when clicked. The dialog gets it through `latestOf` together with
  // the loaded records, so a refetch in the meantime can be taken into account.
  const [editing, setEditing] = useState<AttendanceRecord>();
  // Keeps the whole line, not just its record, because `deletionQuestion` words its question from
  // the line.
  const [deleting, setDeleting] = useState<LogLine>();
  const { userId, status, search, expanded } = log;
  // `search` is left out on purpose: it isn't part of the request, so typing doesn't fetch
  // anything.
  const records = useAttendance({ ...days, userId, status });
  // The dependency is `records.data` itself. The `?? []` fallback is a new array each time and
  // would defeat the memo if it were listed instead.
  const found = useMemo(() => searchAttendance(records.data ?? [], search), [records.data, search]);
  const groups = useMemo(() => groupAttendanceByDay(found), [found]);
  // An open end shows as "…", so a range with only a start reads like "2024-03-01 → …".
  const period = `${days.from || '…'} → ${days.to || '…'}`;
  // Separate from the grouping, so expanding a day rebuilds the lines without searching and
  // grouping again.
  const lines = useMemo(() => logLines(groups, expanded), [groups, expanded]);

  // One set of handlers serves both the table columns and the phone layout, so the two can't drift
  // apart.
  const actions = {
    mayCorrect: may('runPayroll'),
    isBusy,
    // Undefined until the users have loaded, or if the person is no longer in the list.
    roleOf: (id: number) => staff.find((person) => person.id === id)?.role,
    isExpanded: ({ key }: LogLine) => expanded.has(key),
    onToggle({ key }: LogLine) {
      const others = [...expanded].filter((other) => other !== key);
      // Builds a new set because the old one is React state: changing it in place would keep its
      // identity, and `lines` would not be worked out again. With a and b expanded, toggling a
      // leaves b, and toggling c gives a, b and c.
      onLog({ expanded: new Set(expanded.has(key) ? others : [...others, key]) });
    },
    // The refresh is chained, so it runs only after the server has accepted the clock-out. A
    // failure goes to the page's shared `act` with this message.
    onClockOut: ({ record }: LogLine) =>
      act(() => clockOut(record.id).then(() => refresh('attendance')), 'Failed to clock out'),
    // Reopens by person and day, not by record id, so it applies to the whole day even if the line
    // stands for one of several shifts.
    onReopen: ({ record }: LogLine) =>
      act(() => reopenDay(record.userId, record.dayBucket).then(() => refresh('attendance'))),
    onEdit: ({ record }: LogLine) => setEditing(record),
    onDelete: setDeleting,
  };

  // The note counts the records that match the search, not the lines drawn, since one line can
  // stand for several shifts. Only a day's main line with more than one shift can be opened, and
  // not in the mobile app. Deletion returns its promise to `ConfirmDialog` instead of using `act`,
  // so the dialog can follow its progress.
  return (
    <Card
      title="Attendance Log"
      note={records.data ? `${countOf(found.length, 'record')} · ${period}` : period}
      className="att-log-card"
      beside={
        <>
          <SearchField
            aria-label="Search staff and notes"
            placeholder="Search staff / notes…"
            className="w-52"
            value={search}
            onChange={(search) => onLog({ search })}
          />
          <StaffSelect
            aria-label="Staff"
            className="w-40"
            none="All staff"
            staff={staff}
            labelOf={({ fullName, username }) => fullName || username}
            chosen={userId}
            onChange={(userId) => onLog({ userId })}
          />
          <Select
            aria-label="Status"
            className="w-34"
            options={[
              { value: '', label: 'All status' },
              { value: 'open', label: 'Open only' },
              { value: 'closed', label: 'Closed only' },
            ]}
            value={status ?? ''}
            onChange={(status) => onLog({ status: status || undefined })}
          />
        </>
      }
    >
      <Loaded query={records} failed="Couldn't load the attendance log">
        {() => (
          <Table
            label="Attendance Log"
            rows={lines}
            rowKey={({ key }) => key}
            columns={logColumns(actions)}
            phone={(line) => <PhoneLogLine line={line} {...actions} />}
            phoneHeight={110}
            rowClass={(line) => cx(line.shift ? 'bg-surface-2' : line.isOpen && 'bg-amber-soft/35')}
            canOpen={({ day, shift }) => !isMobile && !shift && hasSeveralShifts(day)}
            isOpen={actions.isExpanded}
            onOpen={actions.onToggle}
            searchedFor={search}
            className="wide:max-h-[calc(100dvh-14rem)]"
            empty={<Empty title="No records in this window. Try a wider date range or different staff filter." />}
          />
        )}
      </Loaded>
      {editing && (
        <EditAttendanceModal record={latestOf(editing, records.data)} onClose={() => setEditing(undefined)} />
      )}
      {deleting && (
        <ConfirmDialog
          title={deletionQuestion(deleting)}
          act="Delete"
          doing="Deleting…"
          onConfirm={() => deleteAttendance(deleting.record.id).then(() => refresh('attendance'))}
          onClose={() => setDeleting(undefined)}
        />
      )}
    </Card>
  );
}
