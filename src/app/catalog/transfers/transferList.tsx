/*
 * Draws stock transfers as table rows, or as cards on a phone. TransferList hands Table the rows,
 * the columns from columnsOf and the card, and both layouts take their texts from RouteAndMark,
 * contentOf and timesOf, so a change in one of these helpers shows in both. The buttons come from
 * the caller through `actions`, and an opened row shows TransferDetails. Nothing here keeps state
 * or sorts: the rows are passed on in the order in which they arrive.
 */
import { ChevronDown, Truck } from 'lucide-react';
import type { ReactNode } from 'react';
import { type StockTransfer, transferTotalUnits, transferTotalValue } from '../../../domain/catalog/stockTransfers.ts';
import { formatMoney } from '../../../domain/money.ts';
import { countOf } from '../../../domain/numbers.ts';
import { actionsColumn, type Column, Empty, Facts, look, Table } from '../../ui/index.ts';
import { TransferDetails } from './transferDetails.tsx';
import { formatTransferTime, Route, StatusBadge } from './transferParts.tsx';

type ActionsOf = (transfer: StockTransfer) => ReactNode;

/** The list of transfers, the newest first. */
export function TransferList({ transfers, actions }: { transfers: StockTransfer[]; actions: ActionsOf }) {
  // Transfers that were proposed on a phone have long numbers.
  const digits = String(Math.max(0, ...transfers.map(({ id }) => id))).length;
  // The 0 in Math.max covers an empty list, which would otherwise give -Infinity. The width grows
  // by 0.6rem per digit but stays at 3.5rem or more: 3 digits give 1.5 + 1.8 = 3.3, so 3.5rem is
  // used, and 13 digits give 9.3rem.
  return (
    <Table
      wraps
      label="Transfers"
      rows={transfers}
      rowKey={({ id }) => id}
      columns={columnsOf(actions, `${Math.max(3.5, 1.5 + digits * 0.6)}rem`)}
      phone={(transfer) => <TransferCard transfer={transfer} actions={actions} />}
      phoneHeight={150}
      details={(transfer) => <TransferDetails transfer={transfer} />}
      className="border-t-0!"
      empty={<Empty icon={Truck} title="No transfers yet." />}
    />
  );
}

const columnsOf = (actions: ActionsOf, numberWidth: string): Column<StockTransfer>[] => [
  { name: '#', width: numberWidth, cell: ({ id }) => <span className="money text-ink-3">#{id}</span> },
  {
    name: 'From → To',
    width: 'minmax(12rem, 1fr)',
    names: true,
    cell: (transfer) => <RouteAndMark transfer={transfer} className="line-clamp-2 leading-5 font-medium" />,
  },
  {
    name: 'Items',
    width: 'minmax(6rem, 10rem)',
    cell: (transfer) => (
      <span className="text-ink-2 tabular-nums">
        <Facts>{contentOf(transfer)}</Facts>
      </span>
    ),
  },
  {
    name: 'Total Value',
    width: '7.5rem',
    number: true,
    className: 'font-semibold',
    cell: (transfer) => formatMoney(transferTotalValue(transfer)),
  },
  { name: 'Status', width: '6.75rem', className: 'pl-3', cell: ({ status }) => <StatusBadge status={status} /> },
  {
    name: 'Sent / Received',
    width: '9.5rem',
    spare: true,
    // The dash depends on sentAt alone, so a transfer that was not sent shows "—" here. The texts
    // can serve as keys because one starts with "Sent" and the other with "Recv".
    cell: (transfer) => (
      <span className="money text-xs leading-4 text-ink-2">
        {timesOf(transfer).map((time) => (
          <span key={time} className="block">
            {time}
          </span>
        ))}
        {!transfer.sentAt && '—'}
      </span>
    ),
  },
  actionsColumn({ width: '13.5rem', cell: actions }),
];

/** A transfer in the list on a phone. */
function TransferCard({ transfer, actions }: { transfer: StockTransfer; actions: ActionsOf }) {
  // An empty list leaves out the whole line of times on the card, where the table shows a dash.
  const times = timesOf(transfer);
  return (
    <div className="space-y-0.5">
      <div className="flex items-center gap-3">
        <span className="money flex-1 text-ink-3">#{transfer.id}</span>
        <StatusBadge status={transfer.status} />
        <ChevronDown className={look.opensArrow} aria-hidden="true" />
      </div>
      <RouteAndMark transfer={transfer} className="block text-base leading-5 font-medium" />
      <div className="flex items-baseline gap-3">
        <span className="flex-1 text-ink-2 tabular-nums">
          <Facts>{contentOf(transfer)}</Facts>
        </span>
        <span className="money font-semibold">{formatMoney(transferTotalValue(transfer))}</span>
      </div>
      {times.length > 0 && <div className="money text-xs text-ink-2">{times.join(' · ')}</div>}
      {actions(transfer)}
    </div>
  );
}

/**
 * The caller's className decides how the text wraps: the table cuts it after two lines, the card
 * lets it run on. The mark appears for the direction 'request' and not for 'push'.
 */
function RouteAndMark({ transfer, className }: { transfer: StockTransfer; className: string }) {
  return (
    <span className={className}>
      <Route transfer={transfer} />{' '}
      {transfer.direction === 'request' && (
        <span
          title="The destination branch requested this stock"
          className="inline-block rounded-sm border border-amber px-1 text-xs leading-4 font-medium text-amber"
        >
          Requested
        </span>
      )}
    </span>
  );
}

/**
 * The first number counts the entries in `items`, the second the units of the whole transfer.
 */
const contentOf = (transfer: StockTransfer) =>
  `${countOf(transfer.items.length, 'item')} · ${transferTotalUnits(transfer)} units`;

/**
 * Leaves out a step that has not happened, so the result has zero to two texts, with the sending
 * before the receipt.
 */
function timesOf({ sentAt, receivedAt }: StockTransfer): string[] {
  return [
    ...(sentAt ? [`Sent ${formatTransferTime(sentAt)}`] : []),
    ...(receivedAt ? [`Recv ${formatTransferTime(receivedAt)}`] : []),
  ];
}
