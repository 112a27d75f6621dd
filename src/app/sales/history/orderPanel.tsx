/*
 * Loads one sale by its id and shows its lines, its sums and the buttons for what can still be
 * done with it. The buttons only report a click; the panel holds which dialog is open and mounts
 * it with the loaded order. The branch that made the sale is looked up alongside and handed to
 * both dialogs. Reprints need no dialog and go straight to the printing functions.
 */
import { type ReactNode, useState } from 'react';
import { formatLocalDate, formatPrintedDateTime, todayLocalDate } from '../../../domain/dates.ts';
import { formatMoney, formatSignedMoney, roundedDiscounts } from '../../../domain/money.ts';
import type { Order, OrderItem } from '../../../domain/sales/orders.ts';
import { remainingQty } from '../../../domain/sales/refunds.ts';
import { useSettings } from '../../store/api.ts';
import { Badge, Button, cx, look, Notice, NotLoaded, PlainTable, Td, Th, useAct } from '../../ui/index.ts';
import { useOrder } from '../api.ts';
import { useOtherBranchOfSale } from './otherBranchNote.tsx';
import { reprintOrder, reprintRefundReceipt } from './printing.ts';
import { RefundDialog } from './refundDialog.tsx';
import { VoidOrderDialog } from './voidDialog.tsx';

/** The details below a sale in a list: what was sold, how it was paid, and what can still be done. */
export function ExpandedOrderPanel({ id }: Pick<Order, 'id'>) {
  const { data: order, error, refetch } = useOrder(id);
  // Has to stand before the early return below, because React needs the same hooks in the same
  // order on each render. It takes an undefined order and asks no branch until the sale is loaded.
  const otherBranch = useOtherBranchOfSale(order);
  // One value for both dialogs, so they can't be open together. A dialog is mounted only while its
  // name is set here, so it starts with fresh choices each time it is opened.
  const [dialog, setDialog] = useState<'refund' | 'void'>();
  const close = () => setDialog(undefined);
  // The error matters only while there is no order. If the sale is at hand and a later load fails,
  // the panel and an open dialog stay in place.
  if (!order) {
    return (
      <div className="px-4 py-3 text-ink-2">
        {error ? <NotLoaded line title="Couldn't load the sale." error={error} again={refetch} /> : 'Loading…'}
      </div>
    );
  }
  return (
    <div className="px-4 pt-1 pb-4 phone:px-3 phone:pb-3">
      {order.voidedAt && <VoidBanner order={order} voidedAt={order.voidedAt} />}
      <div className="flex gap-8 max-two:flex-col max-two:gap-2 phone:flex-col phone:gap-2">
        <div className="min-w-0 flex-1">
          <div className="flex min-h-11 flex-wrap items-center gap-1.5 phone:gap-2">
            <h3 className="mr-auto text-sm font-semibold phone:order-1 phone:w-full">Items</h3>
            <Actions order={order} onRefund={() => setDialog('refund')} onVoid={() => setDialog('void')} />
          </div>
          <Lines lines={order.items} />
        </div>
        <Payment order={order} />
      </div>
      {dialog === 'refund' && <RefundDialog order={order} otherBranch={otherBranch} onClose={close} />}
      {dialog === 'void' && <VoidOrderDialog order={order} otherBranch={otherBranch} onClose={close} />}
    </div>
  );
}

/**
 * Takes voidedAt apart from the order because the caller has already checked that it isn't null,
 * and the type string carries that check along. The name and the reason are each left out if
 * missing.
 */
function VoidBanner({ order: { voidedByName, voidReason }, voidedAt }: { order: Order; voidedAt: string }) {
  return (
    <Notice tone="Danger" className="my-2 block!">
      <b className="font-semibold">Voided</b> {formatPrintedDateTime(voidedAt)}
      {voidedByName && ` by ${voidedByName}`}
      {voidReason && ` — ${voidReason}`}
    </Notice>
  );
}

/**
 * Offers only what the state of the sale allows. Reprint is there for each sale, and the refund
 * receipt once something was refunded. Refund stays until the status is full or the sale is
 * voided, while Void also needs a sale of today with nothing refunded. A sale of yesterday with 1
 * of 3 pieces returned therefore shows Reprint, Refund Rcpt and Refund, but not Void.
 */
function Actions({ order, onRefund, onVoid }: { order: Order; onRefund: () => void; onVoid: () => void }) {
  const { data: settings } = useSettings();
  const { refundStatus, refundedTotal, voidedAt, createdAt } = order;
  const { act } = useAct();
  // Compares calendar days in local time, not a span of 24 hours. A sale made at 23:50 loses its
  // Void button at the first render after midnight.
  const isOfToday = formatLocalDate(createdAt) === todayLocalDate();
  // Buttons have red text unless back is false, which only the plain reprint passes.
  const action = (label: string, onClick: () => void, back = true) => (
    <Button size="small" className={cx('phone:flex-1', back && 'text-danger!')} onClick={onClick}>
      {label}
    </Button>
  );
  // Reprinting an order is asynchronous, since it may first fetch an invoice number, so it runs
  // through act. The refund receipt is printed synchronously and needs no such wrapper. Settings
  // may still be undefined at a click; the order then comes out as a plain receipt without a new
  // invoice number.
  return (
    <>
      {action('🖨 Reprint', () => void act(() => reprintOrder(order, settings)), false)}
      {refundedTotal > 0 && action('🖨 Refund Rcpt', () => reprintRefundReceipt(order, settings))}
      {refundStatus !== 'full' && !voidedAt && action('↩ Refund', onRefund)}
      {refundStatus === 'none' && !voidedAt && isOfToday && action('⊘ Void', onVoid)}
    </>
  );
}

/**
 * On phones the heading row is hidden and the cells are stacked, so each cell must make sense
 * without its heading. That is why Line has additional texts such as "2 ×" and "refunded" for
 * phones only.
 */
function Lines({ lines }: { lines: OrderItem[] }) {
  const head = 'static! bg-transparent!';
  return (
    <PlainTable className="phone:block">
      <thead className="phone:hidden">
        <tr>
          <Th className={cx(head, 'pl-0!')}>Product</Th>
          <Th className={head}>Type</Th>
          <Th number className={head}>
            Qty
          </Th>
          <Th number className={head}>
            Unit Price
          </Th>
          <Th number className={head}>
            Subtotal
          </Th>
          <Th number className={cx(head, 'pr-0!')}>
            Refunded
          </Th>
        </tr>
      </thead>
      <tbody className="phone:block">
        {lines.map((line) => (
          <Line key={line.id} line={line} />
        ))}
      </tbody>
    </PlainTable>
  );
}

function Line({ line }: { line: OrderItem }) {
  const { productName, priceType, quantity, unitPrice, subtotal, refundedQty } = line;
  // Once nothing of the line remains to be refunded, its name is struck through and its numbers
  // turn pale. With 3 sold and 1 returned, 2 remain and the line keeps its normal look.
  const isGone = remainingQty(line) === 0;
  const quiet = isGone && 'text-ink-3!';
  const isWholesale = priceType === 'wholesale';
  // The cells are in the order of the headings, and phones rearrange them by the order classes:
  // name, subtotal, quantity with unit price, type, refunded. A cell with nothing to tell is
  // dropped there, such as the type of a line that isn't wholesale or a refund of 0. A new column
  // needs its place in both layouts.
  return (
    <tr className={cx(look.stackRow, look.stackLine, 'phone:px-0! phone:py-2! phone:last:border-0')}>
      <Td
        title={productName}
        className={cx(
          look.tableName,
          look.stackCell,
          'pl-0! font-medium phone:flex-1 phone:basis-3/5',
          isGone && 'text-ink-3 line-through',
        )}
      >
        {productName}
      </Td>
      <Td className={cx(look.stackCell, 'phone:order-4', !isWholesale && 'phone:hidden')}>
        <Badge tone={isWholesale ? 'Amber' : 'Neutral'}>
          <span className="phone:hidden">{priceType}</span>
          <span className="wide:hidden">WS</span>
        </Badge>
      </Td>
      <Td number className={cx(look.stackCell, 'phone:hidden', quiet)}>
        {quantity}
      </Td>
      <Td number className={cx(look.stackCell, 'text-ink-2 phone:order-3 phone:text-left', quiet)}>
        <span className="wide:hidden">{quantity} × </span>
        {formatMoney(unitPrice)}
      </Td>
      <Td number className={cx(look.stackCell, 'font-semibold phone:order-2', quiet)}>
        {formatSignedMoney(subtotal)}
      </Td>
      <Td
        number
        className={cx(
          look.stackCell,
          'pr-0! phone:order-5',
          refundedQty > 0 ? 'font-medium text-danger' : 'text-ink-3 phone:hidden',
        )}
      >
        {refundedQty > 0 ? (
          <>
            <span className="phone:hidden">
              {refundedQty}/{quantity}
            </span>
            <span className="wide:hidden">−{refundedQty} refunded</span>
          </>
        ) : (
          '—'
        )}
      </Td>
    </tr>
  );
}

function Payment({ order }: { order: Order }) {
  const { subtotal, discountTotal, total, refundedTotal } = order;
  const { paymentMethod, cashReceived, changeDue, ewalletRef, customerName } = order;
  // Cash received and change appear only for a sale paid wholly in cash. They are compared with
  // null and not tested for truth, so that a change of 0 still gets its row. The e-wallet
  // reference depends on its own presence instead, whatever the payment method.
  const isCash = paymentMethod === 'cash';
  // The discount shown comes from roundedDiscounts, which also gets the subtotal and the total,
  // and not directly from discountTotal. The default of 0 covers an empty result and leaves the
  // row out.
  const [discount = 0] = roundedDiscounts(subtotal, total, [discountTotal]);
  // Refunded and Net appear only after a refund, and Total keeps the original amount. A sale of
  // 500 with 120 refunded shows Total 500, Refunded −120 and Net 380.
  return (
    <div className="w-68 shrink-0 max-two:self-end phone:w-full phone:border-t phone:border-line phone:pt-2">
      <h3 className="flex h-11 items-center text-sm font-semibold phone:h-8">Payment</h3>
      <dl className="space-y-1 text-ink-2">
        <Sum label="Subtotal">{formatSignedMoney(subtotal)}</Sum>
        {discount > 0 && <Sum label="Discount">−{formatMoney(discount)}</Sum>}
        <Sum label="Total" className="border-t border-line pt-1 text-base font-semibold text-ink">
          {formatSignedMoney(total)}
        </Sum>
        {isCash && cashReceived !== null && <Sum label="Cash Received">{formatMoney(cashReceived)}</Sum>}
        {isCash && changeDue !== null && <Sum label="Change">{formatMoney(changeDue)}</Sum>}
        {ewalletRef && <Sum label="E-Wallet Ref">{ewalletRef}</Sum>}
        {customerName && (
          <Sum label="Customer">
            <span className="block text-right wrap-anywhere whitespace-normal">{customerName}</span>
          </Sum>
        )}
        {refundedTotal > 0 && (
          <>
            <Sum label="Refunded" className="border-t border-line pt-1 text-danger">
              −{formatMoney(refundedTotal)}
            </Sum>
            <Sum
              label={
                <>
                  Net<span className="wide:hidden"> Total</span>
                </>
              }
              className="text-base font-semibold text-ink"
            >
              {formatSignedMoney(total - refundedTotal)}
            </Sum>
          </>
        )}
      </dl>
    </div>
  );
}

/**
 * One row of the list of sums. The div around dt and dd is allowed inside a dl and keeps label and
 * value together as one flex row. The label may be markup, which the Net row uses to show a longer
 * label on phones.
 */
function Sum({ label, className, children }: { label: ReactNode; className?: string; children: ReactNode }) {
  return (
    <div className={cx('flex items-baseline justify-between gap-4', className)}>
      <dt>{label}</dt>
      <dd className="money">{children}</dd>
    </div>
  );
}
