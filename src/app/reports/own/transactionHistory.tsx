import { useState } from 'react';
import { formatDateTime } from '../../../domain/dates.ts';
import { formatSignedMoney } from '../../../domain/money.ts';
import { nameInitials } from '../../../domain/people.ts';
import type { DashboardOrder } from '../../../domain/reports/dashboard.ts';
import { EVERY_TRANSACTION } from '../../../domain/reports/transactions.ts';
import { paymentMethodLabel } from '../../../domain/sales/payments.ts';
import { Badge, type Column, look } from '../../ui/index.ts';
import type { DashboardFilter } from '../api.ts';
import { ListSection, SectionFilter, SectionSearch } from '../listSection.tsx';
import { METHOD_OPTIONS, useTransactionList } from '../transactionList.ts';

/** The list of the user's own sales in the period. `count` is their number, which is known before the list loads. */
export function TransactionHistory({ period, count: sold }: { period: DashboardFilter; count: number | undefined }) {
  const [open, setOpen] = useState(false);
  const [filter, setFilter] = useState(EVERY_TRANSACTION);
  const { list } = useTransactionList({ period, filter, isOpen: open, sold });
  return (
    <ListSection
      section={{ open, onToggle: () => setOpen(!open) }}
      className="reports-history"
      title="Transaction History"
      {...list}
      filters={
        <>
          <SectionSearch
            label="Search ref, cashier…"
            value={filter.search}
            onChange={(search) => setFilter({ ...filter, search })}
          />
          <SectionFilter
            label="Method"
            all="All methods"
            options={METHOD_OPTIONS}
            value={filter.method}
            onChange={(method) => setFilter({ ...filter, method })}
          />
        </>
      }
      rowKey={({ id }) => id}
      columns={columns}
    />
  );
}

const columns: Column<DashboardOrder>[] = [
  {
    name: 'Ref #',
    width: 'minmax(12rem, 1fr)',
    names: true,
    cell: ({ refNumber }) => <span className={look.reference}>{refNumber}</span>,
  },
  {
    name: 'Date & Time',
    width: '12rem',
    phone: 'below',
    cell: ({ createdAt }) => <span className="money text-ink-2">{formatDateTime(createdAt)}</span>,
  },
  {
    name: 'Cashier',
    width: '5rem',
    phone: 'below',
    cell: ({ cashierName }) => <span title={cashierName ?? undefined}>{nameInitials(cashierName)}</span>,
  },
  {
    name: 'Method',
    width: 'minmax(9rem, 1fr)',
    phone: 'below',
    cell: (order) => (
      <Badge tone={order.paymentMethod === 'cash' ? 'Good' : 'Amber'}>{paymentMethodLabel(order)}</Badge>
    ),
  },
  {
    name: 'Total',
    width: '9rem',
    number: true,
    phone: 'amount',
    cell: ({ total }) => <b className="font-semibold">{formatSignedMoney(total)}</b>,
  },
];
