/*
 * Shows the list of purchase orders with queue chips, three selects and a count of the matches.
 * The filter belongs to the parent: each control sends up a whole new filter through `onFilter`,
 * and the new props then decide what is shown. `shownOrders` applies the filter, and its result
 * goes to `OrderList` or, if it is empty, gives way to one of two empty states.
 */
import {
  isInQueue,
  ORDER_QUEUES,
  type OrderFilter,
  type OrderQueue,
  type OrderSort,
  shownOrders,
} from '../../../domain/purchasing/orderState.ts';
import type { ListedOrder } from '../../../domain/purchasing/purchaseOrders.ts';
import { Button, Chip, cx, Empty, type Option, Select } from '../../ui/index.ts';
import { OrderList } from './orderList.tsx';

const SORTS: Option<OrderSort>[] = [
  { value: 'urgency', label: 'Sort: urgency' },
  { value: 'newest', label: 'Sort: newest first' },
  { value: 'oldest', label: 'Sort: oldest first' },
  { value: 'amount_desc', label: 'Sort: amount high–low' },
];

/**
 * The empty value means that the payment status does not filter. "× Clear" sets the same value,
 * and the button is shown while this or the supplier is not empty.
 */
const PAYMENTS: Option<OrderFilter['paymentStatus']>[] = [
  { value: '', label: 'All payments' },
  { value: 'paid', label: 'Paid' },
  { value: 'partial', label: 'Partly paid' },
  { value: 'not_paid', label: 'Not paid' },
  { value: 'on_credit', label: 'On credit' },
];

/** The orders, sorted into queues. */
export function OrdersTab({
  orders,
  filter,
  onFilter,
}: {
  orders: readonly ListedOrder[];
  filter: OrderFilter;
  onFilter: (filter: OrderFilter) => void;
}) {
  // Merges the change into the current filter, so that a control names just its own fields and the
  // others keep their values. Choosing a queue, for example, leaves supplier and sort as they are.
  const change = (changes: Partial<OrderFilter>) => onFilter({ ...filter, ...changes });
  const { queue, supplier, paymentStatus, sort } = filter;
  // The chips below count from `orders`, not from this list. With 40 orders, of which 3 match the
  // chosen supplier, the status says "3 of 40 orders", while the numbers on the chips stay the
  // same for any supplier.
  const shown = shownOrders(orders, filter);
  // The chosen supplier stays in the list even without any orders, because it still filters.
  const suppliers = [...new Set([...orders.map((order) => order.supplier), supplier])].filter(Boolean).sort();

  // The key of `OrderList` is the whole filter as text, so a changed filter mounts a new list and
  // drops the state of the old one. A reload of the orders with the same filter keeps it. Of the
  // two empty states, the one about filters needs at least one order; without any orders, the hint
  // about creating a PO is shown.
  return (
    <div className="space-y-3">
      <div className="flex flex-wrap items-center gap-2">
        <div className="po-status-tabs phone:scroll-quiet flex gap-1 phone:-mx-3 phone:w-[calc(100%+1.5rem)] phone:px-3">
          {(Object.keys(ORDER_QUEUES) as OrderQueue[]).map((each) => (
            <Chip
              key={each}
              pressed={each === queue}
              className={QUEUE_TONES[each]}
              onClick={() => change({ queue: each })}
            >
              {ORDER_QUEUES[each]}{' '}
              <b className="money font-semibold">{orders.filter((order) => isInQueue(order, each)).length}</b>
            </Chip>
          ))}
        </div>
        <div className="pur-filters phone:scroll-quiet ml-auto flex items-center gap-2 phone:-mx-3 phone:w-[calc(100%+1.5rem)] phone:px-3">
          <Select
            aria-label="Supplier"
            className="w-38 phone:w-40 phone:shrink-0"
            options={[{ value: '', label: 'All suppliers' }, ...suppliers]}
            value={supplier}
            onChange={(supplier) => change({ supplier })}
          />
          <Select
            aria-label="Payment"
            className="w-37 phone:w-42 phone:shrink-0"
            options={PAYMENTS}
            value={paymentStatus}
            onChange={(paymentStatus) => change({ paymentStatus })}
          />
          <Select
            aria-label="Sort"
            className={cx(
              'w-44 phone:shrink-0',
              sort === 'urgency' && '[&>select]:border-accent-mid! [&>select]:bg-accent-soft!',
            )}
            options={SORTS}
            value={sort}
            onChange={(sort) => change({ sort })}
          />
          {(supplier || paymentStatus) && (
            <Button kind="quiet" size="small" onClick={() => change({ supplier: '', paymentStatus: '' })}>
              × Clear
            </Button>
          )}
          <span role="status" className="money text-sm text-ink-2 phone:shrink-0">
            {shown.length} of {orders.length} orders
          </span>
        </div>
      </div>
      {shown.length > 0 ? (
        <OrderList key={JSON.stringify(filter)} orders={shown} byUrgency={sort === 'urgency'} />
      ) : orders.length > 0 ? (
        <Empty icon="🔍" title="No orders match these filters" />
      ) : (
        <Empty icon="📦" title="No purchase orders yet">
          Create a PO to track supplier orders. Receiving a PO automatically updates product stock.
        </Empty>
      )}
    </div>
  );
}

/**
 * Each tone applies to the pressed chip alone, through `aria-pressed`. The record type demands an
 * entry for every queue, so a new queue does not compile without a tone. It may stand below the
 * component, because it is read while rendering, after the module has loaded.
 */
const QUEUE_TONES: Record<OrderQueue, string> = {
  attention: 'aria-pressed:border-amber! aria-pressed:bg-amber-soft! aria-pressed:text-amber!',
  approval: 'aria-pressed:border-info! aria-pressed:bg-info-soft! aria-pressed:text-info!',
  drafts: 'aria-pressed:border-violet! aria-pressed:bg-violet-soft! aria-pressed:text-violet!',
  complete: 'aria-pressed:border-good! aria-pressed:bg-good-soft! aria-pressed:text-good!',
  all: 'aria-pressed:border-ink-2! aria-pressed:bg-surface-3! aria-pressed:text-ink!',
};
