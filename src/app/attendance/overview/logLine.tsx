/*
 * Draws the lines of the attendance log, as table columns for wide screens and as a block for the
 * phone. A line without `shift` stands for a whole day, and a line with one stands for a single
 * shift of that day. Both layouts share the same parts for the person, the duration and the
 * buttons, so the rules on who may do what are kept in one place. Nothing is stored here: the
 * caller knows which days are expanded and carries out each action through the callbacks.
 */
import { hasSeveralShifts, type LogLine } from '../../../domain/attendance/log.ts';
import { isFinalDay } from '../../../domain/attendance/records.ts';
import { formatClockTime, formatMinutesHM } from '../../../domain/dates.ts';
import type { Role } from '../../../domain/people.ts';
import { shortDayLabel } from '../../../domain/period.ts';
import { Avatar, actionsColumn, Badge, Button, type Column, look } from '../../ui/index.ts';
import { ElapsedSince, RoleBadge } from '../parts.tsx';

interface LineActions {
  /**
   * Without it, no button that changes a record is drawn.
   */
  mayCorrect: boolean;
  /**
   * Disables Reopen and Close while an action runs. Edit and Del stay enabled.
   */
  isBusy: boolean;
  /**
   * May return undefined, for which the role badge shows a dash.
   */
  roleOf: (userId: number) => Role | undefined;
  /** Whether the shifts of a day are shown. */
  isExpanded: (line: LogLine) => boolean;
  /**
   * Called by the button of the phone layout. The table columns only show whether a day is
   * expanded.
   */
  onToggle: (line: LogLine) => void;
  /** Ends an open shift now. */
  onClockOut: (line: LogLine) => void;
  /** Reopens a day that was closed for payroll. */
  onReopen: (line: LogLine) => void;
  /**
   * Can receive the line of a day with several shifts. The button then promises to edit the first
   * shift.
   */
  onEdit: (line: LogLine) => void;
  /**
   * Not offered on the line of a day with several shifts, so a click deletes one record and not an
   * ambiguous group.
   */
  onDelete: (line: LogLine) => void;
}

/** The question before a time record is deleted. */
export function deletionQuestion({ day, shift }: LogLine): string {
  // A shift line gives "Delete shift 2 for …", a day line "Delete attendance record for …".
  const what = shift ? `shift ${shift}` : 'attendance record';
  return `Delete ${what} for ${day.userName} on ${shortDayLabel(day.dayBucket)}?`;
}

export function logColumns(actions: LineActions): Column<LogLine>[] {
  // Wraps a cell so that it stays blank on shift lines: the result is then `false`, which React
  // doesn't draw. Date, role and status thus appear once per day instead of being repeated under
  // it.
  const ofDay = (cell: Column<LogLine>['cell']) => (line: LogLine) => !line.shift && cell(line);
  return [
    {
      name: 'Shifts',
      head: <span className="sr-only">Shifts</span>,
      width: '1rem',
      className: 'text-ink-3',
      cell: ofDay((line) => hasSeveralShifts(line.day) && (actions.isExpanded(line) ? '▾' : '▸')),
    },
    {
      name: 'Date',
      width: '3.5rem',
      className: 'money text-ink-2',
      cell: ofDay(({ day }) => shortDayLabel(day.dayBucket)),
    },
    {
      name: 'Staff',
      width: 'minmax(11.5rem, 1.6fr)',
      names: true,
      // A shift line is indented in place of the avatar and name, so it reads as part of the day
      // above it.
      cell: (line) =>
        line.shift ? <span className="pl-9 text-ink-2">shift {line.shift}</span> : <Person line={line} />,
    },
    { name: 'Role', width: '5.5rem', cell: ofDay(({ day }) => <RoleBadge role={actions.roleOf(day.userId)} />) },
    { name: 'Clock In', width: '3.75rem', className: 'money font-medium', cell: ({ from }) => formatClockTime(from) },
    {
      name: 'Clock Out',
      width: '7.5rem',
      className: 'money',
      // A line without an end is a shift that is still running.
      cell: ({ until }) => (until ? formatClockTime(until) : <span className="text-ink-3">— still on duty —</span>),
    },
    { name: 'Duration', width: '3.75rem', number: true, cell: (line) => <Duration line={line} /> },
    {
      name: 'Status',
      width: '5rem',
      className: 'pl-2',
      cell: ofDay(({ isOpen }) =>
        isOpen ? <Badge tone="Amber">⚠ open</Badge> : <span className="text-ink-2">completed</span>,
      ),
    },
    {
      name: 'Notes',
      width: 'minmax(4rem, 1fr)',
      className: 'truncate text-ink-2',
      // `||` gives the dash for empty notes as well as for missing ones.
      cell: ({ notes }) => <span title={notes ?? undefined}>{notes || '—'}</span>,
    },
    actionsColumn({
      width: '10rem',
      // The hint to expand is left out where a closed day can get a Reopen button, which needs the
      // room in this narrow column.
      cell: (line) => (
        <>
          <Actions line={line} {...actions} />
          {!line.shift && hasSeveralShifts(line.day) && !(actions.mayCorrect && line.record.dayClosed) && (
            <span className="px-2 text-xs text-ink-3">
              {actions.isExpanded(line) ? 'click to collapse' : 'click to expand'}
            </span>
          )}
        </>
      ),
    }),
  ];
}

/**
 * Used for day lines only. The badge counts the segments if there are several.
 */
function Person({ line: { day } }: { line: LogLine }) {
  return (
    <span className="flex min-w-0 items-center gap-2">
      <Avatar name={day.userName} className="wide:size-7!" />
      <span className="truncate font-medium" title={day.userName}>
        {day.userName}
      </span>
      {hasSeveralShifts(day) && (
        <Badge title="This day has multiple clock segments. Click to expand." className="shrink-0">
          {day.segments.length} shifts
        </Badge>
      )}
    </span>
  );
}

/**
 * An open line has no final length, so it counts up from its start. A finished line without
 * `minutes` is shown as zero.
 */
const Duration = ({ line: { isOpen, from, minutes } }: { line: LogLine }) =>
  isOpen ? <ElapsedSince time={from} /> : formatMinutesHM(minutes ?? 0);

/**
 * Chooses the buttons of a line in the order final day, permission, then state. With two shifts in
 * a day, the day line offers Edit and perhaps Reopen, while each shift line offers Edit, Del and,
 * if it is open, Close. A day with one shift has no shift lines to expand, so its own line offers
 * all of them.
 */
function Actions({
  line,
  mayCorrect,
  isBusy,
  onClockOut,
  onReopen,
  onEdit,
  onDelete,
}: LineActions & { line: LogLine }) {
  const { day, shift, record, isOpen } = line;
  // True for a day line that stands for several records. Close and Del would be ambiguous there.
  const isWhole = !shift && hasSeveralShifts(day);
  // Tested before `mayCorrect`, so in the table the badge is also seen by users who can't edit.
  // The line of a day with several shifts stays blank, and its shift lines carry the badge.
  if (isFinalDay(record.dayBucket)) {
    return !isWhole && <Badge title="Older than 3 months — finalised, no further edits.">FINAL</Badge>;
  }
  if (!mayCorrect) return null;
  // `as const` keeps the two values as literal types, which a spread into the props of Button
  // needs.
  const button = { kind: 'quiet', size: 'row' } as const;
  return (
    <>
      {!shift && record.dayClosed && (
        <Button
          {...button}
          title="This day is closed for payroll. Reopen it to let them clock in again."
          disabled={isBusy}
          onClick={() => onReopen(line)}
        >
          Reopen
        </Button>
      )}
      {!isWhole && isOpen && (
        <Button {...button} title="Close this open shift now" disabled={isBusy} onClick={() => onClockOut(line)}>
          Close
        </Button>
      )}
      <Button
        {...button}
        title={isWhole ? 'Edit the first shift — expand the row to edit a specific shift instead' : undefined}
        onClick={() => onEdit(line)}
      >
        Edit{isWhole && <span className="-ml-1 wide:hidden">first shift</span>}
      </Button>
      {!isWhole && (
        <Button {...button} className={look.rowDelete} onClick={() => onDelete(line)}>
          Del
        </Button>
      )}
    </>
  );
}

/** A line of the attendance log as the phone shows it. */
export function PhoneLogLine({ line, ...actions }: LineActions & { line: LogLine }) {
  // A day line starts with the person, role and state. A shift line leaves these out and puts
  // "Shift 2" where the date would be.
  const { day, shift, from, until, isOpen, notes } = line;
  const isExpanded = actions.isExpanded(line);
  return (
    <div className="text-sm">
      {!shift && (
        <div className="mb-1 flex items-center gap-2">
          <Person line={line} />
          <RoleBadge role={actions.roleOf(day.userId)} />
          <Badge tone={isOpen ? 'Amber' : 'Neutral'} className="ml-auto">
            {isOpen ? 'open' : 'done'}
          </Badge>
        </div>
      )}
      <div className="money flex items-center gap-2">
        <span className="text-ink-2">{shift ? `Shift ${shift}` : `${shortDayLabel(day.dayBucket)} ·`}</span>
        <span className="font-medium">{formatClockTime(from)}</span>
        <span>→ {until ? formatClockTime(until) : 'on duty'}</span>
        <span className="ml-auto font-medium">
          <Duration line={line} />
        </span>
      </div>
      {notes && <p className="text-ink-2">{notes}</p>}
      {!shift && hasSeveralShifts(day) && (
        <Button size="small" className="mt-2 w-full" aria-expanded={isExpanded} onClick={() => actions.onToggle(line)}>
          {isExpanded ? '▾ hide shifts' : `▸ show ${day.segments.length} shifts`}
        </Button>
      )}
      {actions.mayCorrect && (
        <div className="-mr-2 -mb-1.5 flex justify-end">
          <Actions line={line} {...actions} />
        </div>
      )}
    </div>
  );
}
