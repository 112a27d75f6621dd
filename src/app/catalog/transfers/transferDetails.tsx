/*
 * Shows one transfer in full without letting the user change it: a grid of facts, a table of its
 * items and a history of its steps. There is no state; the transfer is passed down and each part
 * formats what it needs. Values that are absent appear as a dash or are left out, so the same view
 * works at any stage of a transfer.
 */
import type { ReactNode } from 'react';
import {
  formatTransferQty,
  type StockTransfer,
  type StockTransferItem,
  transferTotalUnits,
  transferTotalValue,
} from '../../../domain/catalog/stockTransfers.ts';
import { formatMoney } from '../../../domain/money.ts';
import { cx, look, PlainTable, Td, Th } from '../../ui/index.ts';
import { DeletedMark, formatTransferTime } from './transferParts.tsx';

/** The details of a transfer: its people, times and products. */
export function TransferDetails({ transfer }: { transfer: StockTransfer }) {
  // The ID number is shown only if there is an ID type. With a type but no number, the filter
  // drops the empty part, so the colon does not appear either.
  const { logisticsName, logisticsContact, logisticsIdType, logisticsIdNumber, note } = transfer;
  // "Received by" prefers the contact name and falls back to receivedByName, whereas the history
  // further down can show both of them.
  return (
    <>
      <dl className="grid grid-cols-3 gap-x-6 gap-y-2 bg-surface-2 px-4 pt-1 pb-3 text-sm phone:grid-cols-1 phone:px-3">
        <Fact label="Planned dispatch">
          {planned(transfer.plannedTransferDate, transfer.assignedDispatcherName, transfer.assignedDispatcherContact)}
        </Fact>
        <Fact label="Planned receiving">
          {planned(transfer.plannedReceiveDate, transfer.assignedReceiverName, transfer.assignedReceiverContact)}
        </Fact>
        <Fact label="Logistics / Transporter">
          {logisticsName ?? '—'} {logisticsContact && `(${logisticsContact})`}
          {logisticsIdType && (
            <span className="block text-xs text-ink-2">
              {[logisticsIdType, logisticsIdNumber].filter(Boolean).join(': ')}
            </span>
          )}
        </Fact>
        <Fact label="Supplier">{transfer.supplier ?? '—'}</Fact>
        <Fact label="Received by">{transfer.receivedContactName ?? transfer.receivedByName ?? '—'}</Fact>
        <Fact label="Total Qty / Value">
          {transferTotalUnits(transfer)} units · {formatMoney(transferTotalValue(transfer))}
        </Fact>
      </dl>
      <Items items={transfer.items} />
      <div className="grid grid-cols-[1fr_auto] gap-x-8 gap-y-2 px-4 py-3 text-sm phone:grid-cols-1 phone:px-3">
        <History transfer={transfer} />
        {note && (
          <p className="max-w-sm wrap-anywhere phone:order-first">
            <span className="text-ink-3">Note:</span> {note}
          </p>
        )}
      </div>
    </>
  );
}

/**
 * Only the day leaves a dash when it is missing; the name and contact vanish with their
 * punctuation. A null day with the name 'Rider' and the contact '123' gives "— — by Rider (123)".
 */
function planned(day: string | null, name: string | null, contact: string | null): string {
  return `${day ?? '—'}${name ? ` — by ${name}` : ''}${contact ? ` (${contact})` : ''}`;
}

/**
 * HTML allows a div around a dt and its dd within a dl, and here that div makes the pair a single
 * cell of the grid.
 */
function Fact({ label, children }: { label: string; children: ReactNode }) {
  return (
    <div>
      <dt className="text-xs text-ink-3">{label}</dt>
      <dd className="tabular-nums wrap-anywhere">{children}</dd>
    </div>
  );
}

/**
 * On phones the header row is hidden and each row becomes a stack, so the cells for requested,
 * received and cost bring their own label or sign through the before:content classes. The order
 * classes also move the subtotal up beside the name there, so the visual order differs from the
 * order in the markup.
 */
function Items({ items }: { items: StockTransferItem[] }) {
  // The subtotal is based on the requested quantity, not the received one, and a missing unit cost
  // counts as 0. For 12 requested at a cost of 5 it is 60, even if 10 arrived.
  return (
    <PlainTable className="border-t border-line phone:block">
      <thead className="phone:hidden">
        <tr className="*:static! *:bg-surface!">
          <Th>Product</Th>
          <Th number>Requested</Th>
          <Th number>Received</Th>
          <Th number>Unit Cost</Th>
          <Th number>Subtotal</Th>
        </tr>
      </thead>
      <tbody className="phone:block">
        {items.map((item, at) => (
          // biome-ignore lint/suspicious/noArrayIndexKey: products may repeat, and the rows have no state
          <tr key={at} className={look.stackRow}>
            <Td
              title={item.productName}
              className={cx(
                look.tableName,
                look.stackCell,
                'font-medium phone:flex-1 phone:basis-3/5',
                item.isDeleted && 'h-13! phone:h-auto!',
              )}
            >
              {item.productName}
              {item.isDeleted && <DeletedMark />}
            </Td>
            <Td
              number
              className={cx(
                look.stackCell,
                "phone:order-2 phone:w-full phone:text-left phone:before:content-['Requested_']",
              )}
            >
              {formatTransferQty(item)}
            </Td>
            <Td number className={cx(look.stackCell, "phone:order-3 phone:before:content-['Received_']")}>
              <Received item={item} />
            </Td>
            <Td
              number
              className={cx(look.stackCell, "text-ink-2 phone:order-4 phone:ml-auto phone:before:content-['×_']")}
            >
              {formatMoney(item.unitCost)}
            </Td>
            <Td number className={cx(look.stackCell, 'font-medium phone:order-1')}>
              {formatMoney(item.qtyRequested * (item.unitCost || 0))}
            </Td>
          </tr>
        ))}
      </tbody>
    </PlainTable>
  );
}

function Received({ item: { qtyReceived, qtyRequested } }: { item: StockTransferItem }) {
  // Null means that no count has been recorded, which differs from a count of 0. A plain falsy
  // check would show a line of which nothing arrived as a dash.
  if (qtyReceived === null) return '—';
  // Any difference is marked in the danger colour, so 8 and 12 both stand out when 10 were
  // requested.
  return <b className={cx('font-semibold', qtyReceived !== qtyRequested && 'text-danger')}>{qtyReceived}</b>;
}

/**
 * Lists the steps a transfer has gone through, in a fixed order and not sorted by time.
 */
function History({ transfer }: { transfer: StockTransfer }) {
  const { rejectionReason, logisticsName, receivedContactName } = transfer;
  // The last part of an entry is extra text. When the value it depends on is missing, the
  // expression yields that empty value, for which React prints nothing. The names double as React
  // keys below, so they have to be unique.
  const steps: [name: string, at: string | null, by: string | null, more?: string | null | false][] = [
    ['Proposed', transfer.proposedAt, transfer.proposedByName],
    ['Approved', transfer.approvedAt, transfer.approvedByName],
    ['Rejected', transfer.rejectedAt, transfer.rejectedByName, rejectionReason && ` — "${rejectionReason}"`],
    ['Sent', transfer.sentAt, transfer.sentByName, logisticsName && ` · via ${logisticsName}`],
    [
      'Received',
      transfer.receivedAt,
      transfer.receivedByName,
      receivedContactName && ` · contact: ${receivedContactName}`,
    ],
  ];
  // A step without a time has not happened and is filtered out. "Proposed" stays in any case, so
  // the list is never empty. A transfer that was proposed and then rejected shows those two steps,
  // the second in the danger colour with its reason in quotes.
  return (
    <ol className="space-y-1 tabular-nums">
      {steps
        .filter(([name, at]) => at || name === 'Proposed')
        .map(([name, at, by, more]) => (
          <li key={name} className={cx('wrap-anywhere', name === 'Rejected' ? 'text-danger' : 'text-ink-2')}>
            <b className={cx('font-medium', name !== 'Rejected' && 'text-ink')}>{name}</b> {formatTransferTime(at)}
            {by && ` by ${by}`}
            {more}
          </li>
        ))}
    </ol>
  );
}
