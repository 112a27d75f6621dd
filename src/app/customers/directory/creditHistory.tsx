/*
 * Shows the ledger of one customer as a table, with the sale behind an entry when its row is
 * opened. CreditHistory loads the entries, works out which debts are still open and gives that set
 * to columnsOf, which needs it to mark overdue ones. Sale loads its order separately by id, so a
 * failure there leaves the rest of the history readable.
 */
import {
  type Customer,
  type CustomerStatementEntry,
  DEBT_TYPES,
  openDebts,
} from '../../../domain/customers/customers.ts';
import { daysUntil, formatDateTime, formatDay, formatShortDateTime } from '../../../domain/dates.ts';
import { formatMoney } from '../../../domain/money.ts';
import { nameInitials } from '../../../domain/people.ts';
import { useOrder } from '../../sales/api.ts';
import { Badge, type Column, cx, Empty, ErrorLine, Loaded, Table, type Tone } from '../../ui/index.ts';
import { useCustomerLedger } from '../api.ts';

/** The debts and payments of a customer. An entry of a sale can be opened to see its items. */
export function CreditHistory({ customer: { id } }: { customer: Customer }) {
  // The open debts are worked out from the complete list of entries, since a single entry does not
  // tell whether later payments have covered it.
  const ledger = useCustomerLedger(id);
  return (
    <>
      <h3 className="px-4 pb-2 text-xs font-semibold text-ink-2 phone:px-3">UTANG HISTORY</h3>
      <div data-card className="border-t border-line">
        <Loaded query={ledger} failed="Couldn't load the credit history">
          {(entries) => (
            <Table
              tall
              label="Utang history"
              rows={entries}
              rowKey={({ id }) => id}
              columns={columnsOf(new Set(openDebts(entries)))}
              canOpen={({ orderId }) => orderId !== null}
              details={({ orderId }) => <Sale id={orderId!} />}
              empty={<Empty title="No transactions yet." />}
            />
          )}
        </Loaded>
      </div>
    </>
  );
}

/**
 * The Record type demands a label and a tone for each entry type, so a new type does not compile
 * until it is added here.
 */
const types: Record<CustomerStatementEntry['type'], [string, Tone]> = {
  charge: ['Credit', 'Danger'],
  payment: ['Payment', 'Good'],
  refund: ['Refund', 'Good'],
  void: ['Voided', 'Good'],
  adjustment: ['Adjustment', 'Neutral'],
};

/**
 * The set is searched by object identity. It must therefore hold the very objects that are the
 * rows; copies with the same id would not be found, and no debt would be marked overdue.
 */
const columnsOf = (open: ReadonlySet<CustomerStatementEntry>): Column<CustomerStatementEntry>[] => [
  {
    name: 'Date',
    width: '11rem',
    phone: 'below',
    // Takes the entry whole, because the lookup in `open` needs the object itself and not its
    // fields.
    cell: (entry) => {
      const { createdAt, dueDate } = entry;
      // A debt is late if it is still open and its due date has passed: -1 day is late, 0 is not.
      // A settled debt keeps its plain due date however old it is. The '' merely satisfies the
      // type, as isLate is not used without a due date.
      const isLate = open.has(entry) && daysUntil(dueDate ?? '') < 0;
      return (
        <span className="money">
          {formatShortDateTime(createdAt)}
          {dueDate && (
            <span className={cx('block text-xs', isLate ? 'font-medium text-danger' : 'text-ink-2')}>
              {`Due: ${formatDay(dueDate)}${isLate ? ' · OVERDUE' : ''}`}
            </span>
          )}
        </span>
      );
    },
  },
  {
    name: 'Type',
    width: 'minmax(12rem, 1fr)',
    names: true,
    // The VOIDED mark is added to the charge and not to other entries of the same order. An order
    // without a reference number is named by its id, such as "Order #12", and an entry without an
    // order shows neither.
    cell: ({ type, paymentMethod, note, orderId, orderRefNumber, orderVoidedAt }) => {
      const [label, tone] = types[type];
      return (
        <span className="block font-normal">
          <span className="flex flex-wrap items-center gap-x-2">
            <Badge tone={tone}>{type === 'payment' ? `${label} (${paymentMethod})` : label}</Badge>
            {orderId !== null && (
              <span className="money text-xs text-ink-2">
                {orderRefNumber ?? `Order #${orderId}`}
                {orderVoidedAt && type === 'charge' && ' · VOIDED'}
              </span>
            )}
          </span>
          {note && <span className="block text-xs text-ink-2">{note}</span>}
        </span>
      );
    },
  },
  {
    name: 'Cashier',
    width: '4rem',
    phone: 'below',
    // The narrow column has room for initials, so the full name is in the tooltip. A missing name
    // becomes undefined because `title` does not accept null.
    cell: ({ cashierName }) => (
      <span className="text-ink-2" title={cashierName ?? undefined}>
        {cashierName ? nameInitials(cashierName) : '—'}
      </span>
    ),
  },
  {
    name: 'Amount',
    width: '7rem',
    number: true,
    phone: 'amount',
    // Sign and colour follow the entry type and not the sign of `amount`: the types in DEBT_TYPES
    // get a red plus, the others a green minus.
    cell: ({ type, amount }) => (
      <span className={cx('font-semibold', DEBT_TYPES.includes(type) ? 'text-danger' : 'text-good')}>
        {DEBT_TYPES.includes(type) ? '+' : '−'}
        {formatMoney(amount)}
      </span>
    ),
  },
];

/**
 * Is rendered for entries with an orderId, as canOpen keeps the others shut; that is what makes
 * the `!` at the call hold.
 */
function Sale({ id }: { id: number }) {
  const { data: order, error } = useOrder(id);
  // The error is checked first, because a failed request may leave `order` undefined and would
  // then show the loading text for good.
  if (error)
    return (
      <div className="px-4 py-3">
        <ErrorLine>Couldn't load this transaction.</ErrorLine>
      </div>
    );
  if (!order) return <p className="px-4 py-3 text-ink-2">Loading transaction…</p>;
  return (
    <div className="px-4 py-3 text-sm phone:px-3">
      <div className="mb-1.5 flex flex-wrap justify-between gap-x-4 text-xs text-ink-2">
        <span className="money">
          {order.refNumber} · {formatDateTime(order.createdAt)}
        </span>
        <span>{order.cashierName}</span>
      </div>
      {order.items.map(({ id, quantity, productName, unitPrice, subtotal }) => (
        <div key={id} className="flex items-baseline gap-3 py-0.5">
          <span className="min-w-0 flex-1">
            <span className="money">{quantity}×</span> {productName}
          </span>
          <span className="money text-xs text-ink-2">@ {formatMoney(unitPrice)}</span>
          <span className="money min-w-20 text-right font-medium">{formatMoney(subtotal)}</span>
        </div>
      ))}
      <div className="mt-1.5 flex justify-between border-t border-line pt-1.5 font-semibold">
        Total <span className="money">{formatMoney(order.total)}</span>
      </div>
    </div>
  );
}
