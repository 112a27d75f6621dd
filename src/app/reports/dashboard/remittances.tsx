/*
 * Shows the remittances of a period in a table that can be searched, filtered by direction and
 * platform, and corrected row by row. The query comes from the caller, and the filtering happens
 * here on the loaded rows. Pressing a row's button stores that row, which opens the edit or the
 * delete dialog. A deletion is sent first and the remittance queries are refreshed after it, so
 * the row then drops out of the list.
 */
import { useState } from 'react';
import { distinctTexts, matchesSearch } from '../../../domain/choices.ts';
import { formatShortDateTime } from '../../../domain/dates.ts';
import { formatMoney } from '../../../domain/money.ts';
import { countOf } from '../../../domain/numbers.ts';
import { daysText } from '../../../domain/period.ts';
import { hasMoved, type RemittanceTransaction } from '../../../domain/register/remittance.ts';
import { deleteRemittance } from '../../register/api.ts';
import { EarlierShift, RemittanceStatusBadge } from '../../register/remittance/parts.tsx';
import { refresh } from '../../shell/queries.ts';
import { actionsColumn, Badge, type Column, ConfirmDialog, latestOf, look } from '../../ui/index.ts';
import { type DashboardFilter, hasDays, type usePeriodRemittances } from '../api.ts';
import { EditAndDelete, ListSection, SectionFilter, SectionSearch, type SectionState } from '../listSection.tsx';
import { EditRemittance } from './editRemittance.tsx';

/** The remittances of the period, with buttons to correct them. */
export function Remittances({
  section,
  query,
  period,
}: {
  section: SectionState;
  query: ReturnType<typeof usePeriodRemittances>;
  /**
   * Used only for the days in the note and to reset the table. It doesn't drive the query, so the
   * caller must pass the same period that the query was made for.
   */
  period: DashboardFilter;
}) {
  const [search, setSearch] = useState('');
  // An empty text means no filter, here and for the platform, which is why the conditions below
  // test for it first.
  const [direction, setDirection] = useState('');
  // The choice as it was made, which may not apply to the current period. Use `platform` below for
  // filtering and display; this one is kept, so the choice takes effect again when a period has
  // that platform.
  const [chosenPlatform, setPlatform] = useState('');
  const [edited, setEdited] = useState<RemittanceTransaction>();
  const [deleted, setDeleted] = useState<RemittanceTransaction>();
  const all = query.data ?? [];
  // Taken from all rows, not from the filtered ones; otherwise choosing one platform would remove
  // the others from the list. With fewer than two platforms the filter isn't offered, and an
  // earlier choice is ignored.
  const platforms = distinctTexts(all.map(({ platform }) => platform));
  // Ignore a chosen platform that the current period doesn't have: the list would be empty for no visible reason.
  const platform = platforms.length > 1 && platforms.includes(chosenPlatform) ? chosenPlatform : '';
  // A row has to pass all three tests. The search covers both names whatever the direction,
  // although the table shows only one of them, so a match may come from a name that isn't visible.
  const remittances = all.filter(
    (each) =>
      (!direction || each.direction === direction) &&
      (!platform || each.platform === platform) &&
      matchesSearch(
        search,
        each.txnNumber,
        each.senderName,
        each.recipientName,
        each.referenceNumber,
        each.cashierName,
      ),
  );
  return (
    <>
      <ListSection
        section={section}
        title="💸 Remittances"
        note={
          <>
            {countOf(remittances.length, 'txn')}
            {remittances.length < all.length && ` of ${all.length}`}
            {hasDays(period) && <span className="ml-3 font-mono text-xs phone:ml-2">{daysText(period)}</span>}
          </>
        }
        filters={
          <>
            <SectionSearch label="Search name, ref, txn…" value={search} onChange={setSearch} />
            <SectionFilter
              label="Direction"
              all="All directions"
              options={[
                { value: 'send', label: 'Send' },
                { value: 'receive', label: 'Receive' },
              ]}
              value={direction}
              onChange={setDirection}
            />
            {platforms.length > 1 && (
              <SectionFilter
                label="Platform"
                all="All platforms"
                options={platforms}
                value={platform}
                onChange={setPlatform}
              />
            )}
          </>
        }
        query={query}
        rows={remittances}
        resetKey={[period, search, direction, platform]}
        empty={search || direction || platform ? 'No remittances match your filter' : 'No remittances in this period'}
        rowKey={({ id }) => id}
        columns={columns(setEdited, setDeleted)}
        phoneHeight={104}
      />
      {edited && <EditRemittance transaction={latestOf(edited, query.data)} onClose={() => setEdited(undefined)} />}
      {deleted && (
        <ConfirmDialog
          title="Delete Remittance?"
          act="Delete"
          doing="Deleting…"
          onConfirm={async () => {
            // The refresh waits for the deletion. The other way round, the list could be fetched
            // again while the transaction still exists, and would keep showing it. If the deletion
            // fails, the refresh is skipped.
            await deleteRemittance(deleted.id);
            await refresh('/api/remittance');
          }}
          onClose={() => setDeleted(undefined)}
        >
          <p className="mb-3">This permanently deletes the transaction. This action cannot be undone.</p>
          {hasMoved(deleted) && <EarlierShift remittance={deleted} />}
        </ConfirmDialog>
      )}
    </>
  );
}

type Act = (transaction: RemittanceTransaction) => void;

/**
 * Rebuilt with the callbacks that store the pressed row. Platform, name and cashier fall back to a
 * dash when they are empty.
 */
const columns = (onEdit: Act, onDelete: Act): Column<RemittanceTransaction>[] => [
  {
    name: 'Date & Time',
    width: '9.5rem',
    phone: 'below',
    cell: ({ createdAt }) => <span className="money text-ink-2">{formatShortDateTime(createdAt)}</span>,
  },
  {
    name: 'Txn #',
    width: '9.75rem',
    phone: 'below',
    cell: ({ txnNumber }) => <span className={look.reference}>{txnNumber}</span>,
  },
  {
    name: 'Direction',
    width: '6rem',
    phone: 'below',
    cell: ({ direction }) =>
      direction === 'send' ? <Badge tone="Danger">▲ Send</Badge> : <Badge tone="Accent">▼ Receive</Badge>,
  },
  { name: 'Platform', width: 'minmax(5.5rem, 0.6fr)', phone: 'below', cell: ({ platform }) => platform || '—' },
  {
    name: 'Sender / Recipient',
    width: 'minmax(8rem, 1fr)',
    names: true,
    // Shows the person at the far end: the recipient when money is sent, the sender when it is
    // received. A sending from Ana to Ben is listed under Ben.
    cell: ({ direction, senderName, recipientName }) => (direction === 'send' ? recipientName : senderName) || '—',
  },
  { name: 'Amount', width: '7rem', number: true, phone: 'amount', cell: ({ amount }) => formatMoney(amount) },
  {
    name: 'Fee',
    width: '5.5rem',
    number: true,
    phone: 'named',
    className: 'in-[tbody]:text-amber',
    cell: ({ serviceFee }) => formatMoney(serviceFee),
  },
  {
    name: 'Payment',
    width: '6rem',
    phone: 'below',
    className: 'wide:pl-3',
    // The payment method is shown only for a remittance that `hasMoved` accepts; the others show
    // their status in its place. After that check, whatever isn't cash counts as E-Wallet.
    cell: (transaction) =>
      !hasMoved(transaction) ? (
        <RemittanceStatusBadge {...transaction} />
      ) : transaction.customerPaymentMethod === 'cash' ? (
        <Badge tone="Good">Cash</Badge>
      ) : (
        <Badge tone="Amber">E-Wallet</Badge>
      ),
  },
  { name: 'Cashier', width: 'minmax(6.5rem, 0.7fr)', phone: 'below', cell: ({ cashierName }) => cashierName || '—' },
  actionsColumn({
    width: '6rem',
    cell: (transaction) => (
      <EditAndDelete onEdit={() => onEdit(transaction)} onDelete={() => onDelete(transaction)} deleteLabel="Del" />
    ),
  }),
];
