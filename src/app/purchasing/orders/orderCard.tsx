/*
 * Draws one order or bill as a card whose header row is there at all times, while the details and
 * the footer are mounted only as long as `isOpen` is true. The caller owns that flag: a click on
 * the supplier's name calls `onToggle`, and the card waits for the new prop. The name's button
 * spreads an `after:` layer over the whole header row, so a click beside the text toggles the card
 * too, and the step buttons are stacked above that layer with their own `z-1`. On a phone the
 * badges and facts move to rows of their own, with shorter words.
 */
import { ChevronDown } from 'lucide-react';
import { formatDateTime, formatDay } from '../../../domain/dates.ts';
import { formatMoney, pesos } from '../../../domain/money.ts';
import { countOf } from '../../../domain/numbers.ts';
import { orderStatusLabel } from '../../../domain/purchasing/labels.ts';
import {
  hasDeliveryToApprove,
  isDeliveryRejected,
  isFullyPaid,
  isMarkedPaid,
  overpaidText,
  paymentBadges,
  poUrgencyRank,
} from '../../../domain/purchasing/orderState.ts';
import type { ListedOrder } from '../../../domain/purchasing/purchaseOrders.ts';
import { Amount, Badge, Bar, cx, EmojiText, Facts, look, useIsMobileApp } from '../../ui/index.ts';
import { statusTones } from '../tones.ts';
import { OrderActions, OrderFooter } from './orderActions.tsx';
import { OrderDetails } from './orderDetails.tsx';

/** The colour of a card's left edge, by the result of `poUrgencyRank`. */
const EDGES = ['before:bg-amber', 'before:bg-danger', 'before:bg-amber', '', 'before:bg-good', ''];

/** The card of an order or a bill. It shows how much is paid and the next steps, and the details once it is open. */
export function PurchaseOrderCard({
  order,
  isOpen,
  showsUrgency,
  onToggle,
}: {
  order: ListedOrder;
  isOpen: boolean;
  /**
   * When false, the card has no coloured edge, whatever its rank.
   */
  showsUrgency: boolean;
  /**
   * Must lead to a changed `isOpen`, because the card keeps no open state itself.
   */
  onToggle: () => void;
}) {
  const isPhone = useIsMobileApp();
  // The rank is used as an index into `EDGES`, so both must change together. Rank 1 gives the
  // danger colour and rank 4 the good one. Ranks 3 and 5 hold an empty string, which is falsy, so
  // the `before:` strip is left out altogether instead of being drawn without a colour.
  const edge = showsUrgency && EDGES[poUrgencyRank(order)];
  // The element has to stay an `article`, and the supplier's button has to stay the first one in
  // it with `aria-expanded`. `focusName` in the order actions finds the button by exactly these
  // two marks before it opens a dialog.
  return (
    <article
      aria-label={`${order.supplier} ${order.poNumber}`}
      className={cx(
        look.card,
        'relative overflow-hidden',
        edge && `before:absolute before:inset-y-0 before:left-0 before:z-20 before:w-1 ${edge}`,
        order.status === 'cancelled' && 'opacity-60',
        isOpen && 'border-line-strong!',
      )}
    >
      <div className="relative flex items-center gap-4 py-2.5 pr-2 pl-4 max-three:flex-wrap phone:gap-x-3 phone:gap-y-2 phone:p-3">
        {isPhone && (
          <div className="-order-1 flex w-full flex-wrap gap-1.5">
            <Badges order={order} />
          </div>
        )}
        <div className="min-w-0 flex-1">
          <div className="flex flex-wrap items-center gap-x-2.5 gap-y-1">
            <button
              type="button"
              aria-expanded={isOpen}
              className="min-w-0 text-left text-base font-semibold wrap-anywhere after:absolute after:inset-0 wide:truncate phone:w-full"
              onClick={onToggle}
            >
              {order.supplier}
            </button>
            <span className={look.reference}>{order.poNumber}</span>
            {!isPhone && <Badges order={order} />}
          </div>
          {!isPhone && (
            <div className="mt-0.5 text-xs text-ink-2 tabular-nums">
              <Facts>{factsOf(order).join(' · ')}</Facts>
            </div>
          )}
        </div>
        <Progress order={order} />
        <OrderActions order={order} />
        <ChevronDown
          aria-hidden="true"
          className={cx('size-5 shrink-0 text-ink-3 transition-transform', isOpen && 'rotate-180')}
        />
        {isPhone && (
          <div className="-mt-1 w-full text-xs text-ink-2 tabular-nums">
            <Facts>{shortFactsOf(order).join(' · ')}</Facts>
          </div>
        )}
      </div>
      {isOpen && <OrderDetails id={order.id} />}
      {isOpen && <OrderFooter order={order} />}
    </article>
  );
}

/**
 * Puts the order's status first, then its payment badges, then the state of a submitted delivery.
 * A status without an entry in `statusTones` falls back to Amber. The payment badges use their
 * text as the key, so the texts within one order have to differ.
 */
function Badges({ order }: { order: ListedOrder }) {
  const isPhone = useIsMobileApp();
  return (
    <>
      <Badge tone={statusTones[order.status] ?? 'Amber'}>{orderStatusLabel(order.status)}</Badge>
      {paymentBadges(order).map(([text, tone]) => (
        <Badge key={text} tone={tone}>
          <EmojiText>{text}</EmojiText>
        </Badge>
      ))}
      {hasDeliveryToApprove(order) && (
        <Badge tone="Amber">
          <EmojiText>{isPhone ? '⏳ Awaiting' : '⏳ Awaiting approval'}</EmojiText>
        </Badge>
      )}
      {isDeliveryRejected(order) && <Badge tone="Danger">{isPhone ? '✗ Rejected' : '✗ Submission rejected'}</Badge>}
    </>
  );
}

/**
 * Each entry is either a text or something falsy, such as a missing date or the `false` of
 * `amountPaid > 0`. The filter drops the falsy ones, so the joined line has no empty places
 * between its dots. The cast is there because the filter's callback does not narrow the type for
 * TypeScript.
 */
function factsOf(order: ListedOrder): string[] {
  const { orderDate, expectedDeliveryDate, receivedAt, receivedByName, supplierContact } = order;
  const { amountPaid, lastPaidByName } = order;
  return [
    orderDate && `Ordered ${formatDay(orderDate)}`,
    expectedDeliveryDate && `Expected ${formatDay(expectedDeliveryDate)}`,
    receivedAt && `Received ${formatDateTime(receivedAt)}${receivedByName ? ` by ${receivedByName}` : ''}`,
    contentOf(order),
    supplierContact,
    amountPaid > 0 && lastPaidByName && `paid by ${lastPaidByName}`,
  ].filter((fact) => !!fact) as string[];
}

/**
 * The phone's version leaves out who received the goods, the contact and who paid, and says "Due"
 * for "Expected" to save width.
 */
function shortFactsOf(order: ListedOrder): string[] {
  const { orderDate, expectedDeliveryDate, receivedAt } = order;
  return [
    orderDate && `Ordered ${formatDay(orderDate)}`,
    expectedDeliveryDate && `Due ${formatDay(expectedDeliveryDate)}`,
    receivedAt && `Received ${formatDateTime(receivedAt)}`,
    contentOf(order),
  ].filter((fact) => !!fact) as string[];
}

/**
 * A bill shows its category, and an order of goods, whose category is null, shows its number of
 * items.
 */
const contentOf = ({ expenseCategory, itemCount }: ListedOrder) => expenseCategory ?? countOf(itemCount, 'item');

/** Shows the total of an order, and how much of it is paid, as a bar and in words. */
function Progress({ order }: { order: ListedOrder }) {
  const { status, totalCost, amountPaid } = order;
  // Don't show a cancelled order as settled here, because the supplier may have to return the payment.
  const isPaid = isFullyPaid(order) && status !== 'cancelled';
  // Counts as a flag as well as a text: when it is not empty, it overrides both the green colour
  // and the words "Fully paid" below.
  const excess = overpaidText(order);
  // For a total of 1000, a payment of 400 gives amber and no payment gives red. Green needs an
  // order that is fully paid, not cancelled and not overpaid, so a cancelled order with a payment
  // stays amber.
  const tone = isPaid && !excess ? 'text-good' : amountPaid > 0 || excess ? 'text-amber' : 'text-danger';
  // `pointer-events-none` lets a click on the amounts reach the layer of the supplier's button
  // beneath. The bar's share is amountPaid / totalCost, so 400 of 1000 fills 0.4 of it, and a
  // total of 0 gives 0 instead of a division by zero. The words take the first case that applies.
  // "Unpaid" is held back while an amount waits for approval or the order is marked as paid, and
  // the line then stays empty.
  return (
    <div className="pointer-events-none w-30 shrink-0 text-right phone:w-28">
      <div className="money text-base font-semibold">
        <Amount>{formatMoney(totalCost)}</Amount>
      </div>
      <Bar
        share={totalCost > 0 ? amountPaid / totalCost : 0}
        tone={isPaid ? 'bg-good' : 'bg-amber'}
        className="my-1 h-1.5!"
      />
      <div className={cx('money text-xs font-medium', tone, excess && 'whitespace-normal!')}>
        {excess ||
          (isPaid && 'Fully paid') ||
          (amountPaid > 0 && `${pesos(amountPaid)} paid`) ||
          (totalCost > 0 && !order.amountToApprove && !isMarkedPaid(order) && 'Unpaid')}
      </div>
    </div>
  );
}
