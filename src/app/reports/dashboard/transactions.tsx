/*
 * Shows the sales of a period as a table whose rows unfold to the whole order, and prints them.
 * The parent owns the filter: each control reports one changed field, `change` merges it into the
 * current filter, and the result comes back as a prop. `useTransactionList` turns the period and
 * the filter into the props that are spread onto `ListSection`. Printing doesn't use the rows on
 * screen but makes its own request with the same period and filter.
 */
import { useState } from 'react';
import { distinctTexts } from '../../../domain/choices.ts';
import { formatDateTime } from '../../../domain/dates.ts';
import { formatMoney, formatSignedMoney } from '../../../domain/money.ts';
import { countOf } from '../../../domain/numbers.ts';
import { nameInitials } from '../../../domain/people.ts';
import type { DashboardMetrics, DashboardOrder } from '../../../domain/reports/dashboard.ts';
import type { TransactionFilter } from '../../../domain/reports/transactions.ts';
import type { ReportHead } from '../../print/reportHead.ts';
import { transactionsLedger } from '../../print/transactionsLedger.ts';
import { PaymentBadge, RefundStatusBadge } from '../../sales/history/badges.tsx';
import { ExpandedOrderPanel } from '../../sales/history/orderPanel.tsx';
import { apiErrorMessage, Badge, Button, type Column, look, MobileDatePicker, toast } from '../../ui/index.ts';
import { type DashboardFilter, getTransactions } from '../api.ts';
import { EmptyCell, ListSection, SectionFilter, SectionSearch, type SectionState } from '../listSection.tsx';
import { printReport } from '../printReport.ts';
import { METHOD_OPTIONS, useTransactionList } from '../transactionList.ts';

/** The sales of the period, with filters. */
export function Transactions({
  section,
  period,
  metrics,
  filter,
  onFilter,
  head,
}: {
  section: SectionState;
  period: DashboardFilter;
  /**
   * While this is undefined, the cashier filter has no names to offer, and the list hook gets no
   * count of orders sold.
   */
  metrics: DashboardMetrics | undefined;
  filter: TransactionFilter;
  onFilter: (filter: TransactionFilter) => void;
  /** The head of the printed list. */
  head: ReportHead;
}) {
  // `total` is for the tooltip of the print button, `isNone` blocks that button, and `list`
  // carries the remaining props of the section.
  const { total, isNone, list } = useTransactionList({
    period,
    filter,
    isOpen: section.open,
    sold: metrics?.totalOrders,
  });
  // True from the click until the request has ended, so the button can show that it is busy.
  const [isPrinting, setPrinting] = useState(false);
  // Fields that are not named keep their value: choosing a method leaves the search, the cashier
  // and the day as they were.
  const change = (changes: Partial<TransactionFilter>) => onFilter({ ...filter, ...changes });
  /** Prints all pages of the list, not only the one that is shown. */
  async function print() {
    setPrinting(true);
    try {
      // Names no page, unlike a list that is read page by page, and takes the orders from the
      // reply and not from `list`.
      const { orders } = await getTransactions({ period, filter });
      printReport(transactionsLedger(head, orders, filter));
    } catch (error) {
      // The error ends here as a message, so the code after the `catch` still runs.
      toast(`Couldn't load the transactions. ${apiErrorMessage(error)}`);
    }
    // Reached after success and after failure, because the `catch` doesn't throw again. Without
    // this the button would stay busy.
    setPrinting(false);
  }

  return (
    <ListSection
      section={section}
      title="All Transactions"
      {...list}
      filters={
        <>
          <SectionSearch label="Search ref, cashier…" value={filter.search} onChange={(search) => change({ search })} />
          <SectionFilter
            label="Cashier"
            all="All users"
            options={distinctTexts(metrics?.userSales.map(({ cashierName }) => cashierName) ?? [])}
            value={filter.cashier}
            onChange={(cashier) => change({ cashier })}
          />
          <span title="Jumps to that day — switches the date range above to Custom if needed">
            <MobileDatePicker
              label="Day"
              value={filter.day}
              onChange={(day) => change({ day })}
              className="wide:h-9!"
            />
          </span>
          <SectionFilter
            label="Method"
            all="All methods"
            options={METHOD_OPTIONS}
            value={filter.method}
            onChange={(method) => change({ method })}
          />
          <Button
            size="small"
            className="h-9!"
            title={`Print ${countOf(total, 'transaction')}`}
            obstacle={isNone && 'No transactions to print'}
            busy={isPrinting && 'Printing…'}
            onClick={print}
          >
            🖨 Print
          </Button>
        </>
      }
      rowKey={({ id }) => id}
      columns={columns}
      rowClass={({ refundedTotal }) => (refundedTotal > 0 ? 'wide:min-h-12' : undefined)}
      details={({ id }) => <ExpandedOrderPanel id={id} />}
      phoneHeight={84}
    />
  );
}

/**
 * No cell needs anything from the component, so the columns are built once for the module. They
 * may stand below `Transactions`, because it reads them only when it renders.
 */
const columns: Column<DashboardOrder>[] = [
  {
    name: 'Ref #',
    width: 'minmax(14rem, 1.2fr)',
    names: true,
    // The badge gets the whole order spread out as props and takes its refund state from there.
    cell: (order) => (
      <span className="flex items-center gap-x-2 phone:flex-wrap">
        <span className={look.reference}>{order.refNumber}</span>
        <RefundStatusBadge {...order} />
      </span>
    ),
  },
  {
    name: 'Date & Time',
    width: '11.5rem',
    phone: 'below',
    cell: ({ createdAt }) => <span className="money text-ink-2">{formatDateTime(createdAt)}</span>,
  },
  {
    name: 'Cashier',
    width: '4rem',
    phone: 'below',
    // The column is too narrow for names, so it shows initials and gives the full name on hover. A
    // null name becomes undefined, because `title` doesn't accept null.
    cell: ({ cashierName }) => <span title={cashierName ?? undefined}>{nameInitials(cashierName)}</span>,
  },
  {
    name: 'Customer',
    width: 'minmax(7rem, 1fr)',
    phone: 'below',
    // `||` and not `??`, so an empty name gets the dash too.
    cell: ({ customerName }) => customerName || <EmptyCell />,
  },
  {
    name: 'Method',
    width: 'minmax(6.5rem, 0.8fr)',
    phone: 'below',
    className: 'wide:text-right',
    cell: (order) => <PaymentBadge order={order} />,
  },
  {
    name: 'Mode',
    width: '5.5rem',
    phone: 'below',
    className: 'wide:text-right',
    // Anything other than "wholesale" is labelled Retail, a missing mode included.
    cell: ({ priceMode }) => <Badge>{priceMode === 'wholesale' ? 'Wholesale' : 'Retail'}</Badge>,
  },
  {
    name: 'Total',
    width: '8rem',
    number: true,
    phone: 'amount',
    // The refund is not subtracted from the total here. An order with a total of 500 and 120
    // refunded shows 500 and, below it, "120 refunded" with a minus sign. That second line is why
    // `rowClass` makes rows taller under the same test.
    cell: ({ total, refundedTotal }) => (
      <>
        <span className="font-semibold">{formatSignedMoney(total)}</span>
        {refundedTotal > 0 && (
          <span className="block text-xs leading-4 font-medium text-danger">
            −{formatMoney(refundedTotal)} refunded
          </span>
        )}
      </>
    ),
  },
];
