/*
 * Shows remittances as a table, or as a block for each transaction on the phone. The list and the
 * callbacks come from the parent, and nothing is loaded or kept here. The columns are built from
 * the callbacks, so a missing one removes its button from each row.
 */
import { formatDayAndTime } from '../../../domain/dates.ts';
import { formatMoney } from '../../../domain/money.ts';
import { nameInitials } from '../../../domain/people.ts';
import { hasMoved, type RemittanceTransaction, remittanceTotal } from '../../../domain/register/remittance.ts';
import { actionsColumn, Button, type Column, cx, Empty, look, Table } from '../../ui/index.ts';
import { RemittanceDirectionBadge, RemittanceStatusBadge } from './parts.tsx';

type Act = (transaction: RemittanceTransaction) => void;

/**
 * What can be done with a row. Each callback gets the whole transaction and not just its id, so
 * the dialogs can open without fetching it.
 */
interface Acts {
  onView: Act;
  onPrint: Act;
  /** Without it, the table has no Edit buttons. */
  onEdit?: Act;
  /**
   * Without it there are no Del buttons. Pass it along with onEdit, because the width of the
   * actions column goes by onEdit alone.
   */
  onDelete?: Act;
}

/**
 * On the phone a block gets only onView, so everything else has to be reached from the view that
 * it opens.
 */
export function RemittanceTable({ transactions, ...acts }: Acts & { transactions: RemittanceTransaction[] }) {
  return (
    <Table
      tall
      label="Remittance transactions"
      rows={transactions}
      rowKey={({ id }) => id}
      columns={columns(acts)}
      phone={(transaction) => <TransactionBlock transaction={transaction} onView={acts.onView} />}
      phoneHeight={112}
      className="border-t-0!"
      empty={<Empty title="No remittance transactions yet." />}
    />
  );
}

/**
 * Shortens a name to at most three initials: 'ABCD' from nameInitials becomes 'ABC'. Spreading the
 * string cuts it by whole characters, where a plain slice could split one made of two code units.
 * An empty or missing name gives a dash.
 */
const initials = (name: string | null) => (name ? [...nameInitials(name)].slice(0, 3).join('') : '—');

function columns({ onView, onPrint, onEdit, onDelete }: Acts): Column<RemittanceTransaction>[] {
  // Gives undefined without a callback, which React renders as nothing. The 'Del' label also
  // selects the look for deleting, so renaming the button means changing the comparison, too.
  const action = (label: string, act: Act | undefined, transaction: RemittanceTransaction) =>
    act && (
      <Button
        kind="quiet"
        size="small"
        className={cx('px-1.5!', label === 'Del' && look.rowDelete)}
        onClick={() => act(transaction)}
      >
        {label}
      </Button>
    );
  return [
    {
      name: 'TXN #',
      width: '9.75rem',
      cell: ({ txnNumber }) => <span className={look.reference}>{txnNumber}</span>,
    },
    {
      name: 'Date',
      width: '4.5rem',
      cell: ({ createdAt }) => {
        // Relies on a single ', ' between day and time. Without it the second line would stay
        // empty, and anything after a further one would be dropped.
        const [day, time] = formatDayAndTime(createdAt).split(', ');
        return (
          <span className="money">
            {day}
            <span className="block text-xs leading-4 text-ink-3">{time}</span>
          </span>
        );
      },
    },
    {
      name: 'Cashier',
      width: '3.25rem',
      spare: true,
      // The column is too narrow for names, so the full one is in the tooltip. A tooltip can't be
      // null, hence the undefined.
      cell: ({ cashierName }) => (
        <span className="text-ink-2" title={cashierName ?? undefined}>
          {initials(cashierName)}
        </span>
      ),
    },
    { name: 'Dir', width: '5rem', cell: (transaction) => <RemittanceDirectionBadge {...transaction} /> },
    {
      name: 'Platform',
      width: 'minmax(4.5rem, 0.8fr)',
      // A long platform name is cut off by the column, so the tooltip repeats it in full.
      cell: ({ platform }) => (
        <span className="block truncate" title={platform}>
          {platform}
        </span>
      ),
    },
    {
      name: 'Sender',
      width: 'minmax(5rem, 1fr)',
      cell: ({ senderName, senderContact }) => <Person name={senderName} contact={senderContact} />,
    },
    {
      name: 'Recipient',
      width: 'minmax(5rem, 1fr)',
      names: true,
      cell: ({ recipientName, recipientContact }) => <Person name={recipientName} contact={recipientContact} />,
    },
    {
      name: 'Ref #',
      width: 'minmax(5rem, 8.5rem)',
      spare: true,
      // The || also turns an empty reference number into a dash, where ?? would only catch a
      // missing one.
      cell: ({ referenceNumber }) => (
        <span className={cx(look.reference, 'block truncate')} title={referenceNumber ?? undefined}>
          {referenceNumber || '—'}
        </span>
      ),
    },
    { name: 'Amount', width: '5.75rem', number: true, cell: ({ amount }) => formatMoney(amount) },
    {
      name: 'Fee',
      width: '4.25rem',
      spare: true,
      number: true,
      cell: ({ serviceFee }) => <span className="text-ink-2">{formatMoney(serviceFee)}</span>,
    },
    {
      name: 'Total',
      width: '5.75rem',
      number: true,
      // For a remittance that doesn't pass hasMoved the total is left out and only the status is
      // shown, while the columns for amount and fee keep their figures.
      cell: (transaction) => (
        <>
          {hasMoved(transaction) && (
            <span className="block leading-5 font-semibold">{formatMoney(remittanceTotal(transaction))}</span>
          )}
          <RemittanceStatusBadge {...transaction} />
        </>
      ),
    },
    actionsColumn({
      width: onEdit ? '11rem' : '6.5rem',
      // Edit and Del disappear if their callbacks are missing; View and Print are there in each
      // row.
      cell: (transaction) => (
        <>
          {action('View', onView, transaction)}
          {action('Print', onPrint, transaction)}
          {action('Edit', onEdit, transaction)}
          {action('Del', onDelete, transaction)}
        </>
      ),
    }),
  ];
}

/**
 * A name with the contact on a second line. The tooltip joins those that exist: a name and a
 * contact with ' · ' between them, a name alone without it. If both are missing, the empty text
 * becomes undefined, so there is no tooltip at all.
 */
function Person({ name, contact }: { name: string | null; contact: string | null }) {
  return (
    <span title={[name, contact].filter(Boolean).join(' · ') || undefined} className="block truncate font-normal">
      {name || '—'}
      {contact && <span className="money block truncate text-xs leading-4 text-ink-3">{contact}</span>}
    </span>
  );
}

/** A remittance in the list on the phone. */
function TransactionBlock({ transaction, onView }: { transaction: RemittanceTransaction; onView: Act }) {
  // The amount shown in the block is the one without the fee; the total appears only in the table.
  const { direction, platform, amount, createdAt, cashierName, recipientAccount, referenceNumber } = transaction;
  const isReceived = direction === 'receive';
  // The name of the person on the other side: the sender of a cash-out, the recipient of a
  // cash-in. It may be empty, and the ' · ' below is set only if both the name and the account are
  // there.
  const other = isReceived ? transaction.senderName : transaction.recipientName;
  return (
    <div className="w-full">
      <div className="flex items-center gap-2">
        <RemittanceDirectionBadge direction={isReceived ? 'receive' : 'send'} />
        <span className="min-w-0 flex-1 truncate font-medium">{platform}</span>
        <RemittanceStatusBadge {...transaction} />
        <span className="money text-base font-semibold">{formatMoney(amount)}</span>
      </div>
      <div className="money mt-1 text-xs text-ink-2">
        {formatDayAndTime(createdAt)}
        {cashierName && ` · ${initials(cashierName)}`}
      </div>
      <div className="mt-0.5 text-sm wrap-anywhere">
        {other && <b className="font-semibold">{other}</b>}
        {other && recipientAccount && ' · '}
        <span className="money">{recipientAccount}</span>
      </div>
      <div className="flex items-center justify-between">
        <span className="money text-xs text-ink-3">{referenceNumber && `Ref: ${referenceNumber}`}</span>
        <Button kind="quiet" size="small" className="-my-2 pr-0! pl-6!" onClick={() => onView(transaction)}>
          View
        </Button>
      </div>
    </div>
  );
}
