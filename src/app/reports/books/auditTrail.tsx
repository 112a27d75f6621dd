/*
 * Turns the audit log of the chosen period into a table. The component loads the entries through
 * `useAuditTrail` and passes them to `BookList` with the column definitions below, which decide
 * how each entry's action, entity and recorded values are worded. It takes just the period from
 * the book properties and never reports a data source.
 */
import { formatDateTime } from '../../../domain/dates.ts';
import { countOf } from '../../../domain/numbers.ts';
import type { AuditLogEntry } from '../../../domain/reports/auditTrail.ts';
import { Badge, type Column, Loaded, type Tone } from '../../ui/index.ts';
import { type BookProps, useAuditTrail } from './api.ts';
import { BookList } from './bookList.tsx';

/**
 * The `undefined` in the type makes callers handle an action that isn't listed here.
 */
const AUDIT_ACTION_BADGES: Readonly<Record<string, { label: string; tone: Tone } | undefined>> = {
  void: { label: 'Void', tone: 'Danger' },
  purge: { label: 'Purge', tone: 'Danger' },
  refund: { label: 'Refund', tone: 'Amber' },
  thirteenth_month_unfinalize: { label: '13th Mo. Reopened', tone: 'Amber' },
  reprint: { label: 'Reprint', tone: 'Info' },
  bir_settings_change: { label: 'BIR Settings', tone: 'Violet' },
  thirteenth_month_finalize: { label: '13th Mo. Finalized', tone: 'Good' },
};

/** The month's log of sensitive actions, such as voids, refunds, reprints and deleted data. */
export function AuditTrail({ period }: BookProps) {
  return (
    <Loaded query={useAuditTrail(period)} failed="Couldn't load the Audit Trail.">
      {(entries) => (
        <BookList
          title="Audit Trail"
          note={`${period.from} to ${period.to} · ${countOf(entries.length, 'entry', 'entries')}`}
          none="No audited activity in this period."
          rows={entries}
          rowKey={({ id }) => id}
          columns={columns}
        />
      )}
    </Loaded>
  );
}

/**
 * Defined after the component that uses it, which works because `AuditTrail` reads it when
 * rendering, after the module has been evaluated.
 */
const columns: Column<AuditLogEntry>[] = [
  {
    name: 'Date/Time',
    width: '12rem',
    phone: 'below',
    cell: ({ createdAt }) => <span className="money text-ink-2">{formatDateTime(createdAt)}</span>,
  },
  {
    name: 'User',
    width: 'minmax(7rem, 12rem)',
    names: true,
    cell: ({ userName }) => <span className="block truncate">{userName ?? '—'}</span>,
  },
  {
    name: 'Action',
    width: '10rem',
    phone: 'amount',
    cell: ({ action }) => {
      // An action without an entry above still gets a badge, with its raw name in a neutral tone.
      const { label, tone } = AUDIT_ACTION_BADGES[action] ?? { label: action, tone: 'Neutral' as const };
      return <Badge tone={tone}>{label}</Badge>;
    },
  },
  {
    name: 'Entity',
    width: 'minmax(8rem, 14rem)',
    phone: 'below',
    // A reference takes precedence over the id. Type "order" with reference "A12" and id 7 reads
    // "order A12", without the reference "order #7", and with neither just "order". Without a type
    // there is a dash, even if an id is present.
    cell: ({ entityType, entityId, reference }) => (
      <span className="block truncate text-ink-2">
        {entityType ? `${entityType}${reference ? ` ${reference}` : entityId ? ` #${entityId}` : ''}` : '—'}
      </span>
    ),
  },
  {
    name: 'Details',
    width: 'minmax(8rem, 1fr)',
    phone: 'line',
    // The cell shows the new value, or the old one if there is no new value, or `{}` if both are
    // missing. The tooltip holds both, so a shortened cell can still be read in full.
    cell: ({ beforeValue: before, afterValue: after }) => (
      <span
        className="block max-w-105 truncate font-mono text-xs text-ink-2 phone:whitespace-normal phone:wrap-anywhere"
        title={JSON.stringify({ before, after }, null, 2)}
      >
        {JSON.stringify(after ?? before ?? {})}
      </span>
    ),
  },
];
