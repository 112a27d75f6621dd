/*
 * Lists the prepaid loads of a period, read-only, with a search by phone number or cashier. The
 * rows are fetched here and filtered in the browser, and the note above the table counts and sums
 * just those that match.
 */
import { useState } from 'react';
import { matchesSearch } from '../../../domain/choices.ts';
import { formatShortDateTime } from '../../../domain/dates.ts';
import { formatMoney } from '../../../domain/money.ts';
import { countOf, sum } from '../../../domain/numbers.ts';
import { keyOfEntry, type PrepaidLoadRow } from '../../../domain/register/register.ts';
import { Badge, type Column } from '../../ui/index.ts';
import { type DashboardFilter, usePrepaidLoads } from '../api.ts';
import { ListSection, SectionSearch, type SectionState } from '../listSection.tsx';

export function PrepaidLoads({ section, period }: { section: SectionState; period: DashboardFilter }) {
  const query = usePrepaidLoads(period);
  const [search, setSearch] = useState('');
  // Empty until the query has data, so the counts below work from the first render on.
  const all = query.data ?? [];
  // Kept apart from `all` because the note compares the two: "of 12" appears only when the search
  // hides some of the 12 loads. The sum covers the matching loads only, and vanishes when there
  // are none.
  const loads = all.filter(({ phone, cashierName }) => matchesSearch(search, phone, cashierName));
  return (
    <ListSection
      section={section}
      title="📱 Prepaid Load"
      note={
        <>
          {countOf(loads.length, 'txn')}
          {loads.length < all.length && ` of ${all.length}`}
          {loads.length > 0 && (
            <>
              {' · '}
              <b className="font-semibold text-amber">{formatMoney(sum(loads, ({ amount }) => amount))}</b>
            </>
          )}
        </>
      }
      filters={<SectionSearch label="Search phone, cashier…" value={search} onChange={setSearch} />}
      query={query}
      rows={loads}
      resetKey={[period, search]}
      empty={search ? 'No transactions match your search' : 'No prepaid load transactions in this period'}
      rowKey={keyOfEntry}
      columns={columns}
      phoneHeight={62}
    />
  );
}

/**
 * A constant rather than a function as in the lists with edit buttons: no cell here needs a
 * callback, so the same array serves each render.
 */
const columns: Column<PrepaidLoadRow>[] = [
  {
    name: 'Date & Time',
    width: '10rem',
    phone: 'below',
    cell: ({ time }) => <span className="money text-ink-2">{formatShortDateTime(time)}</span>,
  },
  {
    name: 'Phone Number',
    width: 'minmax(9rem, 1fr)',
    names: true,
    cell: ({ phone }) => <span className="font-mono">{phone}</span>,
  },
  {
    name: 'Customer Paid',
    width: '8rem',
    number: true,
    phone: 'amount',
    className: 'font-medium in-[tbody]:text-amber',
    cell: ({ amount }) => formatMoney(amount),
  },
  {
    name: 'Payment',
    width: 'minmax(7rem, 0.7fr)',
    phone: 'below',
    className: 'wide:pl-6',
    // Anything other than cash is shown as E-Wallet, so a further payment method would need its
    // own case here.
    cell: ({ paymentMethod }) =>
      paymentMethod === 'cash' ? <Badge tone="Good">Cash</Badge> : <Badge tone="Amber">E-Wallet</Badge>,
  },
  { name: 'Cashier', width: 'minmax(8rem, 1fr)', phone: 'below', cell: ({ cashierName }) => cashierName || '—' },
  {
    name: 'Device',
    width: '6rem',
    phone: 'below',
    // The first 8 characters are enough to tell devices apart at a glance: "a1b2c3d4-e5f6" shows
    // as A1B2C3D4. A missing id skips the whole chain and gives the dash.
    cell: ({ deviceId }) => (
      <span className="font-mono text-xs text-ink-2">{deviceId?.slice(0, 8).toUpperCase() ?? '—'}</span>
    ),
  },
];
