/*
 * Lists sales page by page, narrowed by days and by a search text. Typing and scanning both write
 * the same text state, and the filter made from it drives the query, the count, the spoken
 * announcement and the table. Text that parses as a sale number is searched for on its own, while
 * other text goes together with the signed-in user's id and the chosen days. The list holds only
 * summaries, so an opened row mounts a panel that loads its sale by id.
 */
import { ReceiptText } from 'lucide-react';
import { useEffect, useMemo, useRef, useState } from 'react';
import { formatDateTime, todayLocalDate } from '../../../domain/dates.ts';
import { formatMoney, formatSignedMoney } from '../../../domain/money.ts';
import { nameInitials } from '../../../domain/people.ts';
import { type OrderSummary, parseSaleNumber } from '../../../domain/sales/orders.ts';
import { useAuth } from '../../shell/auth.ts';
import { Page } from '../../shell/page.tsx';
import { SectionTour } from '../../shell/tours/sectionTour.tsx';
import type { TourStep } from '../../shell/tours/tour.tsx';
import {
  announce,
  Button,
  type Column,
  cx,
  DateRange,
  Empty,
  isDialogOpen,
  Loaded,
  look,
  NotLoaded,
  PageHead,
  refuseStrayScan,
  SearchField,
  Table,
  useDebounced,
  useGlobalSearch,
  useScans,
  useTodayOrPicked,
} from '../../ui/index.ts';
import { useOrderPages } from '../api.ts';
import { PaymentBadge, RefundStatusBadge, VoidedBadge } from './badges.tsx';
import { ExpandedOrderPanel } from './orderPanel.tsx';

/**
 * The sales of the person who is signed in, to look up, print again, refund or void. A search for a sale's number finds
 * any sale of the shop.
 */
export default function HistoryPage() {
  const { user } = useAuth();
  const [days, setDays] = useTodayOrPicked();
  const [text, setText] = useState('');
  const searchField = useRef<HTMLInputElement>(null);
  useGlobalSearch(searchField);
  // The field keeps the text as typed, while the query uses this trimmed and delayed copy. For a
  // moment after a keystroke, saleNumber and filter therefore still belong to the former text.
  const search = useDebounced(text.trim());
  const saleNumber = parseSaleNumber(search);
  // A sale number leaves out cashierId and days, because either could hide the sale of a colleague
  // or of another day. Without a number all conditions count: user 7 typing "ana" on one day sends
  // cashierId 7, that day as from and to, and the search "ana". The id falls back to 0 while there
  // is no user.
  const filter = saleNumber ? { search: saleNumber } : { cashierId: user?.id ?? 0, ...days, search };
  // The scan of a receipt finds its sale even if no field has the focus.
  const isReceipt = (code: string) => !isDialogOpen() && !!parseSaleNumber(code);
  // An accepted scan only sets the text, so it takes the same way as typing, delay included. A
  // code that isn't a sale number, or that comes while a dialog is open, leaves the search as it
  // is.
  useScans({ wants: isReceipt, take: (code) => (isReceipt(code) ? setText(code) : refuseStrayScan()) });
  // After a search for one sale, choosing days clears the search and shows their list.
  const showDays: typeof setDays = (days) => {
    // Without this, the number would keep taking precedence in the filter and the chosen days
    // would have no effect. It tests text and not the delayed search, so that a number typed a
    // moment ago is cleared as well. Other text stays and is combined with the days.
    if (parseSaleNumber(text)) setText('');
    setDays(days);
  };
  const pages = useOrderPages(filter);
  // Stays undefined until the first page is there, which differs from an empty list of results.
  // The memo keeps the same array between renders as long as the pages don't change.
  const orders = useMemo(() => pages.data?.pages.flatMap((page) => page.orders), [pages.data]);
  // A failed page stops the loading at the end of the table, which could otherwise ask again and
  // again while the end is in view. The line below the table then offers the retry.
  const mayLoadMore = pages.hasNextPage && !pages.isFetching && !pages.isFetchNextPageError;
  const total = pages.data?.pages[0]?.total ?? undefined;
  // Is false while the total is unknown, and React renders nothing for false. A total of 0 gives
  // "0 orders" and 1 gives "1 order".
  const count = total !== undefined && `${total} ${total === 1 ? 'order' : 'orders'}`;

  // Announces the number of results after each search, but not after each sale at another till.
  const isFound = count !== false && !pages.isPlaceholderData;
  // biome-ignore lint/correctness/useExhaustiveDependencies: see above
  useEffect(() => {
    // The filter is a new object on each render, so its JSON text is the dependency that compares
    // it by value. While the rows of the former search stand in as placeholder, isFound is false,
    // so the old count isn't announced for the new search. The count is left out of the
    // dependencies on purpose: a changed total alone stays silent.
    if (isFound) announce(count);
  }, [isFound, JSON.stringify(filter)]);

  // Worked out on each render, so a page left open over midnight takes the new day the next time
  // it renders.
  const today = todayLocalDate();
  // Placed twice below, in the page head for phones and in the filter row for wide screens; the
  // classes around it show one at a time. An empty from or to means no limit on that side, and
  // Clear appears as soon as one of them is set.
  const quick = (
    <>
      <Button
        aria-pressed={days.from === today && days.to === today}
        className={cx(look.period, 'phone:h-10! phone:px-3! phone:text-sm!')}
        onClick={() => showDays({ from: today, to: today })}
      >
        Today
      </Button>
      {(days.from || days.to) && (
        <Button
          kind="quiet"
          className="phone:h-10! phone:px-2! phone:text-sm!"
          onClick={() => showDays({ from: '', to: '' })}
        >
          Clear
        </Button>
      )}
    </>
  );

  return (
    <Page className="wide:flex wide:h-full wide:flex-col">
      <PageHead
        title="Sales History"
        mark={<span className="money text-xs text-ink-2 wide:hidden">{count}</span>}
        className="phone:flex-nowrap"
        note={saleNumber ? 'Any sale of the shop, by its number' : 'Your own sales'}
      >
        <span className="flex wide:hidden">{quick}</span>
      </PageHead>
      <div className="orders-filter-row flex flex-wrap items-center gap-2">
        <DateRange named days={days} onChange={showDays} />
        <span className="flex items-center gap-1 phone:hidden">{quick}</span>
        <span className="money text-ink-2 phone:hidden">{count}</span>
        <SearchField
          ref={searchField}
          aria-label="Search sales"
          placeholder="Search ref # or cashier…"
          value={text}
          onChange={setText}
          className="orders-search ml-auto w-80 phone:w-full"
        />
      </div>
      <Loaded
        query={{ ...pages, data: orders, isPartial: pages.data?.pages.some(({ isPartial }) => isPartial) }}
        failed="Couldn't load your sales"
      >
        {(orders) => (
          <Table
            label="Sales"
            rows={orders}
            rowKey={({ id }) => id}
            columns={columns}
            phone={(order) => <OrderBlock order={order} />}
            phoneHeight={62}
            rowClass={({ refundedTotal }) => (refundedTotal > 0 ? 'wide:h-12!' : undefined)}
            searchedFor={JSON.stringify(filter)}
            details={({ id }) => <ExpandedOrderPanel id={id} />}
            onEnd={mayLoadMore ? () => void pages.fetchNextPage() : undefined}
            className="orders-table"
            empty={
              <Empty icon={ReceiptText} title="No orders found" className="orders-table">
                {[
                  !saleNumber && `This list shows only your own sales${days.from || days.to ? ' on these dates' : ''}.`,
                  'To find any sale of the shop, type the full number after "Ref #" on the receipt.',
                ]
                  .filter(Boolean)
                  .join(' ')}
              </Empty>
            }
          />
        )}
      </Loaded>
      {pages.isFetchNextPageError && (
        <NotLoaded line title="Couldn't load the older sales." error={pages.error} again={pages.fetchNextPage} />
      )}
      <SectionTour
        sectionKey="sales-history"
        title="Sales History"
        intro="Look up past orders and receipts, filter by date, and review or refund a specific sale."
        steps={HISTORY_TOUR_STEPS}
      />
    </Page>
  );
}

/**
 * The targets are class names set in the page above, so renaming a class there breaks its step.
 * The class orders-table is on both the table and the empty notice, which gives the last step
 * something to point at without any sales.
 */
const HISTORY_TOUR_STEPS: readonly TourStep[] = [
  {
    target: '.orders-filter-row',
    title: 'Filter by date',
    body: "Narrow the list to a specific date range, or tap Today to jump back to today's sales.",
  },
  {
    target: '.orders-search',
    title: 'Search',
    body: 'Look up an order by receipt/reference number or cashier name.',
  },
  {
    target: '.orders-table',
    title: 'Past orders',
    body: 'Every completed sale is listed here, most recent first. Click a row to expand it and see line items or issue a refund.',
  },
];

const columns: Column<OrderSummary>[] = [
  {
    name: 'Ref #',
    width: 'minmax(17rem, 1.3fr)',
    names: true,
    cell: (order) => (
      <span className="flex items-center gap-2">
        <span className={look.reference}>{order.refNumber}</span>
        <RefundStatusBadge {...order} />
        <VoidedBadge {...order} />
      </span>
    ),
  },
  {
    name: 'Date',
    width: 'minmax(11.5rem, 1fr)',
    cell: ({ createdAt }) => <span className="money text-ink-2">{formatDateTime(createdAt)}</span>,
  },
  { name: 'Method', width: 'minmax(11rem, 1fr)', cell: (order) => <PaymentBadge order={order} /> },
  { name: 'Cashier', width: '5rem', cell: (order) => <Cashier {...order} /> },
  {
    name: 'Total',
    width: 'minmax(8rem, 0.6fr)',
    number: true,
    // The refunded amount adds a second line to the cell. The table's rowClass tests the same
    // condition to make such rows higher, so the two must change together.
    cell: (order) => (
      <>
        <Total order={order} />
        {order.refundedTotal > 0 && <Refunded {...order} />}
      </>
    ),
  },
];

/**
 * The row of a sale on phones, built from the same parts as the columns. The arrows follow the
 * aria-expanded state of an element around this block, so one of them is hidden at a time. They
 * are hidden from screen readers, which get that state from the attribute itself.
 */
function OrderBlock({ order }: { order: OrderSummary }) {
  return (
    <div className="flex w-full flex-wrap items-center gap-x-2 gap-y-1">
      <span className="flex min-w-0 flex-1 flex-wrap items-center gap-1 font-medium">
        <span className={look.reference}>{order.refNumber}</span>
        <RefundStatusBadge {...order} />
        <VoidedBadge {...order} />
      </span>
      <Total order={order} />
      <span aria-hidden="true" className="text-xs text-ink-3">
        <span className="in-aria-expanded:hidden">▼</span>
        <span className="not-in-aria-expanded:hidden">▲</span>
      </span>
      <span className="flex w-full items-center gap-1 text-xs text-ink-2">
        <span className="money">{formatDateTime(order.createdAt)} ·</span>
        <PaymentBadge order={order} />
        <span className="ml-auto">
          <Cashier {...order} />
        </span>
      </span>
      {order.refundedTotal > 0 && <Refunded {...order} />}
    </div>
  );
}

/**
 * Shows only initials to fit the narrow column, with the full name as tooltip. A missing name
 * gives no tooltip.
 */
const Cashier = ({ cashierName }: OrderSummary) => (
  <span className="text-ink-2" title={cashierName ?? undefined}>
    {nameInitials(cashierName)}
  </span>
);

/**
 * A voided sale keeps its amount, struck through and paler, so the row still tells what it was
 * worth.
 */
const Total = ({ order: { total, voidedAt } }: { order: OrderSummary }) => (
  <span className={cx('money text-base font-semibold', !!voidedAt && 'text-ink-3 line-through')}>
    {formatSignedMoney(total)}
  </span>
);

/**
 * Expects an amount above 0, which both callers check first. The minus sign is part of the text,
 * because the refunded total is stored as a positive number.
 */
const Refunded = ({ refundedTotal }: OrderSummary) => (
  <span className="money block text-xs leading-4 font-medium text-danger">−{formatMoney(refundedTotal)} refunded</span>
);
