/*
 * Draws the customer table with two columns: who the customer is and when payment is due, and the
 * balance. It keeps no state of its own, since the rows arrive already filtered, the selection
 * comes in as an id, and an opened row goes back through onSelect. Row background and due date
 * text both take their color from customerDueStatus, so the two agree.
 */
import { useMemo } from 'react';
import { type Customer, customerDueStatus } from '../../../domain/customers/customers.ts';
import { formatDay } from '../../../domain/dates.ts';
import { formatMoney } from '../../../domain/money.ts';
import { Avatar, type Column, cx, Empty, Table, useIsMobileApp } from '../../ui/index.ts';

/** The list of customers. Overdue ones are highlighted. */
export function CustomerList({
  customers,
  searchedFor,
  selectedId,
  onSelect,
  empty,
}: {
  customers: Customer[];
  searchedFor: string;
  selectedId: number | undefined;
  onSelect: (customer: Customer) => void;
  empty: string;
}) {
  const isPhone = useIsMobileApp();
  // The cells depend on isPhone alone, so the same array is passed on until the layout switches
  // between phone and desktop.
  const columns = useMemo((): Column<Customer>[] => {
    return [
      {
        name: 'Customer',
        width: '1fr',
        names: true,
        cell: (customer) => <Who customer={customer} isPhone={isPhone} />,
      },
      { name: 'Balance', width: '7rem', number: true, phone: 'amount', cell: (customer) => <Owed {...customer} /> },
    ];
  }, [isPhone]);
  return (
    <Table
      blocks
      label="Customers"
      rows={customers}
      rowKey={({ id }) => id}
      columns={columns}
      phoneHeight={68}
      className="border-t-0!"
      searchedFor={searchedFor}
      isSelected={({ id }) => id === selectedId}
      rowClass={rowClass}
      onOpen={onSelect}
      empty={<Empty title={empty} />}
    />
  );
}

/** The classes of a row. The background of an overdue row pulses slowly. */
function rowClass(customer: Customer): string {
  // The overdue background is a layer with a negative z-index. Without isolate it could slip
  // behind the table's own background. It starts 3px from the left to leave the red edge
  // uncovered.
  const row = 'relative isolate flex-nowrap! items-center! cursor-pointer';
  switch (customerDueStatus(customer)) {
    case 'overdue':
      return cx(
        row,
        'shadow-[inset_3px_0_0_var(--danger)] before:absolute before:inset-y-0 before:right-0 before:left-[3px] before:-z-10 before:animate-breathe before:bg-danger-soft aria-selected:outline-2 aria-selected:outline-accent-strong',
      );
    case 'near':
      return cx(row, 'bg-amber-soft shadow-[inset_3px_0_0_var(--amber)]');
    default:
      // Debt that is neither overdue nor nearly due gets just the red edge. A balance of zero or
      // below leaves the row plain.
      return customer.balance > 0 ? cx(row, 'shadow-[inset_3px_0_0_var(--danger)]') : row;
  }
}

function Who({ customer, isPhone }: { customer: Customer; isPhone: boolean }) {
  const { name, phone, nextDueDate } = customer;
  const status = customerDueStatus(customer);
  const isLate = status === 'overdue';
  const tone = isLate ? 'font-medium text-danger' : status === 'near' ? 'font-medium text-amber' : 'text-ink-3';
  return (
    <span className="flex min-w-0 items-center gap-3 text-left">
      {isPhone && <Avatar name={name} tone="Accent" className={cx('size-10!', isLate && 'bg-danger! text-surface!')} />}
      <span className="min-w-0 flex-1">
        <span className="line-clamp-2 font-medium phone:text-base" title={name}>
          {name}
        </span>
        <span className="money block text-xs font-normal text-ink-2">{phone}</span>
        {nextDueDate && (
          <span className={cx('money block text-xs', tone)}>
            {isLate ? `${isPhone ? 'Overdue' : 'OVERDUE'} since` : 'Due'} {formatDay(nextDueDate)}
          </span>
        )}
      </span>
    </span>
  );
}

function Owed({ balance }: Pick<Customer, 'balance'>) {
  // The amount below is shown without a sign and the words give the direction: -50 appears as 50
  // with "shop owes". Zero has no direction, so it gets a dash.
  if (balance === 0) return <span className="text-ink-3">—</span>;
  return (
    <span className="block text-right">
      <span className="block text-base">{formatMoney(Math.abs(balance))}</span>
      <span className="text-xs font-normal text-ink-2">{balance > 0 ? 'owing' : 'shop owes'}</span>
    </span>
  );
}
