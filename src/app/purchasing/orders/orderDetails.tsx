/*
 * Loads one whole order by its id and shows what the closed card leaves out: a submitted or
 * rejected delivery, the facts and notes, the lines with ordered and received quantities, the
 * payment history and the totals. `Loaded` hands the order to `Details` once the query has it, so
 * the parts below can count on a complete `PurchaseOrder`. They only display it, and the steps
 * that change an order are in the card's own buttons. On a phone the table turns into stacked rows
 * without a heading.
 */
import type { ReactNode } from 'react';
import { formatDay } from '../../../domain/dates.ts';
import { formatMoney } from '../../../domain/money.ts';
import { withoutRoundingNoise } from '../../../domain/numbers.ts';
import { paymentMethodLabel, paymentStatusLabel, splitText, wholesaleText } from '../../../domain/purchasing/labels.ts';
import {
  hasDeliveryToApprove,
  isDeliveryRejected,
  isFullyPaid,
  paymentBadges,
  remainingOf,
} from '../../../domain/purchasing/orderState.ts';
import type { PurchaseOrder } from '../../../domain/purchasing/purchaseOrders.ts';
import { type ShownLine, shownLines } from '../../../domain/purchasing/receivedGoods.ts';
import { cx, EmojiText, Loaded, look, Notice, PlainTable, Td, Th } from '../../ui/index.ts';
import { usePurchaseOrder } from '../api.ts';
import { differenceTone } from '../tones.ts';
import { PoPaymentHistory } from './paymentHistory.tsx';
import { SubmittedDelivery } from './submittedDelivery.tsx';

/** The details of an order. They load when somebody opens its card. */
export function OrderDetails({ id }: { id: number }) {
  return (
    <div className="border-t border-line">
      <Loaded query={usePurchaseOrder(id)} failed="Couldn't load the order">
        {(order) => <Details order={order} />}
      </Loaded>
    </div>
  );
}

function Details({ order }: { order: PurchaseOrder }) {
  // A rejection is stored in the notes with a leading mark, which is cut off here: "REJECTED:
  // wrong count" becomes "wrong count". A bare "REJECTED" leaves an empty string and missing notes
  // give undefined, and both end up as "No reason provided." The pattern matches capitals only,
  // and only at the start, so the same word later in the text survives.
  const reason = order.pendingReceiveNotes?.replace(/^REJECTED:?\s*/, '');
  return (
    <>
      {hasDeliveryToApprove(order) && <SubmittedDelivery order={order} />}
      {isDeliveryRejected(order) && (
        <Notice tone="Danger" className="m-3">
          <span>
            <b className="font-semibold">Last submission rejected: </b>
            {reason || 'No reason provided.'}
          </span>
        </Notice>
      )}
      <div className="space-y-2 bg-surface-2 px-4 py-3 text-sm phone:px-3">
        <dl className="grid grid-cols-4 gap-x-6 gap-y-2 phone:grid-cols-2">
          {factsOf(order).map(([label, value]) => (
            <div key={label} className="min-w-0">
              <dt className="text-xs text-ink-3">{label}:</dt>
              <dd className="wrap-anywhere tabular-nums">{value}</dd>
            </div>
          ))}
        </dl>
        {order.notes && (
          <div className="whitespace-pre-line text-ink-2">
            <EmojiText>{`📝 ${order.notes}`}</EmojiText>
          </div>
        )}
      </div>
      {order.items.length > 0 && (
        <PlainTable className="phone:block">
          <thead className="phone:hidden">
            <tr>
              <Th>Product</Th>
              <Th number>Ordered</Th>
              <Th number>Received</Th>
              <Th number>Unit Cost</Th>
              <Th number>Total</Th>
            </tr>
          </thead>
          <tbody className="phone:block">
            {shownLines(order).map((line, at) => (
              // biome-ignore lint/suspicious/noArrayIndexKey: a product may stand in several lines
              <PurchaseOrderLineRow key={at} line={line} />
            ))}
          </tbody>
        </PlainTable>
      )}
      <div className="flex gap-6 px-4 py-3 phone:flex-col-reverse phone:gap-3 phone:px-3">
        <PoPaymentHistory poId={order.id} />
        <Totals order={order} />
      </div>
    </>
  );
}

/**
 * Returns the facts in the order in which the grid shows them. The labels also serve as React
 * keys, so no two may be the same.
 */
function factsOf(order: PurchaseOrder): [label: string, value: ReactNode][] {
  const { paymentSplits, paymentType, paymentReference } = order;
  // Split payments replace the single type and reference instead of standing beside them. Two
  // splits give "Pay 1" and "Pay 2", and the number keeps the labels distinct.
  const payments: [string, ReactNode][] =
    paymentSplits.length > 0
      ? paymentSplits.map((split, at) => [`Pay ${at + 1}`, splitText(split)])
      : [
          ['Pay Type', paymentType && paymentMethodLabel(paymentType)],
          ['Reference', paymentReference],
        ];
  const facts: [string, ReactNode][] = [
    ['Contact', order.supplierContact],
    ['Order Date', order.orderDate && formatDay(order.orderDate)],
    ['Expected Delivery', order.expectedDeliveryDate && formatDay(order.expectedDeliveryDate)],
    ['Payment', paymentOf(order)],
    ...payments,
    ['Ordered by', order.createdByName],
    ['Received by', order.receivedByName],
  ];
  // Drops facts without a value, such as a missing date or an empty reference, so no label stands
  // alone in the grid.
  return facts.filter(([, value]) => value);
}

/**
 * The payment status, in the words of the badges. "On credit" takes the place of "Not Paid", because the supplier has
 * agreed to be paid later.
 */
function paymentOf(order: PurchaseOrder): ReactNode {
  const { paymentStatus } = order;
  if (paymentStatus === 'on_credit') return paymentStatusLabel(paymentStatus);
  // Each badge is a pair of text and tone. Only the text is used, because the facts have no
  // colours.
  const texts = paymentBadges(order).map(([text]) => text);
  return <EmojiText>{texts.join(' · ')}</EmojiText>;
}

/**
 * Gives cells with and without a small second line the same height, so the rows of the table stay
 * even. Stacked rows on a phone take the height of their content.
 */
const tall = 'h-11! phone:h-auto!';

/** A line of an order, and how much of it was received. */
function PurchaseOrderLineRow({ line }: { line: ShownLine }) {
  const { quantity, unitCost, received, amount } = line;
  const isWholesale = line.orderMode === 'wholesale';
  // `||` also replaces an empty unit name, not only a missing one.
  const unit = line.wholesaleUnit || 'box';
  // A missing or zero pack size counts as 1, so the number of units below equals the received
  // quantity rather than 0.
  const packs = line.packsPerUnit || 1;
  // Gives the small second line of a cell, or `false` for a line that isn't wholesale, which React
  // renders as nothing. The text is built before this check, so whatever a caller passes in has to
  // work for other lines too.
  const below = (text: string) => isWholesale && <span className="block text-xs leading-4 text-ink-3">{text}</span>;
  // A dash means that the line has no received quantity at all, while a 0 is shown as a number and
  // coloured by its difference from the ordered quantity. For wholesale, 3 received at 12 packs
  // per unit adds "=36 units". The product goes through `withoutRoundingNoise`, because a fraction
  // such as 0.1 times 3 would otherwise show a long tail of decimals. The phone hides the table's
  // heading, so the cells there bring the words "Ordered" and "Received" themselves.
  return (
    <tr className={cx(look.tableRow, look.stackRow, look.stackLine)}>
      <Td className={cx(look.tableName, look.stackCell, tall, 'font-medium phone:flex-1 phone:basis-3/5')}>
        {line.productName}
      </Td>
      <Td
        number
        className={cx(look.stackCell, tall, "phone:order-3 phone:text-left phone:before:content-['Ordered_']")}
      >
        {quantity}
        {quantity > 0 && below(wholesaleText(line, quantity))}
      </Td>
      <Td
        number
        className={cx(look.stackCell, tall, "phone:order-4 phone:text-left phone:before:content-['Received_']")}
      >
        {received === undefined ? (
          '—'
        ) : (
          <>
            <b className={cx('font-semibold', differenceTone(received, quantity))}>{received}</b>
            {received > 0 && below(`=${withoutRoundingNoise(received * packs)} units`)}
            {line.arrivals.some(({ isDeleted }) => isDeleted) && (
              <span className="block text-xs leading-4 text-danger">deleted product, not in stock</span>
            )}
          </>
        )}
      </Td>
      <Td number className={cx(look.stackCell, tall, 'text-ink-2 phone:order-5 phone:ml-auto')}>
        {formatMoney(unitCost)}
        {below(`per ${unit}`)}
      </Td>
      <Td number className={cx(look.stackCell, tall, 'font-semibold phone:order-2')}>
        {formatMoney(amount)}
      </Td>
    </tr>
  );
}

function Totals({ order }: { order: PurchaseOrder }) {
  const { totalCost, amountPaid } = order;
  // The third entry of a row is its CSS classes, not a tone name like those of the badges.
  const rows: [label: string, amount: string, tone: string][] = [
    ['Total Cost', formatMoney(totalCost), 'font-semibold'],
  ];
  // Without a payment the list ends after the total cost, since a remaining amount would only
  // repeat it.
  if (amountPaid > 0) rows.push(['− Paid', `−${formatMoney(amountPaid)}`, 'text-good']);
  // The remaining amount is shown only for an order that is partly paid. With 400 paid of 1000
  // there are three rows, and once the order counts as fully paid the third one disappears.
  if (amountPaid > 0 && !isFullyPaid(order)) {
    rows.push(['= Remaining', formatMoney(remainingOf(order)), 'text-base font-semibold text-amber']);
  }
  // The labels can be keys here, because each is a fixed text that is added at most once.
  return (
    <dl className="w-64 shrink-0 space-y-1 text-sm phone:w-full">
      {rows.map(([label, amount, tone]) => (
        <div key={label} className={cx('flex items-baseline justify-between', tone)}>
          <dt>{label}</dt>
          <dd className="money">{amount}</dd>
        </div>
      ))}
    </dl>
  );
}
