/*
 * Lets the user choose how much of each line goes back and how the money is returned, then sends
 * the refund and prints its receipt. The only choices held here are the quantities and the method;
 * the lines, the sums and the text of the confirm button are worked out from them on each render.
 * Confirming runs in a fixed order: approval, request, receipt. The sums on screen are a preview,
 * and the receipt prefers the quantities and the value that the server answers with.
 */
import { Minus, Plus } from 'lucide-react';
import { useState } from 'react';
import { formatMoney, formatSignedMoney, toCentavos } from '../../../domain/money.ts';
import { sum, withoutRoundingNoise } from '../../../domain/numbers.ts';
import type { Order, OrderItem } from '../../../domain/sales/orders.ts';
import {
  amountPaidBy,
  linesToRefund,
  type RefundedOrder,
  type RefundRequest,
  refundDifference,
  refundOffDebt,
  refundValue,
  remainingQty,
} from '../../../domain/sales/refunds.ts';
import { PaidFrom } from '../../register/paidFrom.tsx';
import { refresh } from '../../shell/queries.ts';
import { useSettings } from '../../store/api.ts';
import { Button, cx, FormDialog, inColumn, look, NumericInput, PlainTable, Td, Th } from '../../ui/index.ts';
import { refundOrder } from '../api.ts';
import { OtherBranchNote } from './otherBranchNote.tsx';
import { printOrderRefundReceipt } from './printing.ts';
import { useApprovalBeforeRefund } from './refundApproval.tsx';
import {
  DeletedBuyerNote,
  isBuyerDeleted,
  MoneyBackRows,
  PointsNote,
  type RefundOrVoidProps,
  SUM_ROW,
  useRefundOrVoid,
} from './refundOrVoid.tsx';

/**
 * The request may leave the method out, but this dialog has one chosen at all times, so undefined
 * is removed from the type.
 */
type Method = NonNullable<RefundRequest['refundMethod']>;

/** Refunds everything that is left of a sale, or a chosen part. */
export function RefundDialog({ order: latest, otherBranch, onClose }: RefundOrVoidProps) {
  const { data: settings } = useSettings();
  const signOff = useApprovalBeforeRefund('refund', settings?.requireApprovalForRefund);
  // From here on the dialog reads the order that the hook returns and not the prop, so that the
  // quantities, the sums and the request all rest on the same data. While mayBeStored is set, the
  // fields and Refund All are disabled, which keeps the request as it was asked.
  const { order, owed, mayBeStored, send, obstacle } = useRefundOrVoid(latest);
  // The quantities to refund, by line id. A line that nobody has changed is refunded completely.
  const [chosen, setChosen] = useState<Record<number, number>>({});
  // Starts with cash, however the sale was paid.
  const [refundMethod, setMethod] = useState<Method>('cash');
  // An untouched line counts as infinity, so the minimum gives all that remains. With 3 sold and 1
  // already refunded, 2 remain: untouched gives 2, a chosen 0 stays 0 and a chosen 5 gives 2. The
  // ?? matters here, because || would turn a chosen 0 into a complete refund. If less remains
  // after the order changes, the choice shrinks with it.
  const qtyOf = (line: OrderItem) => Math.min(chosen[line.id] ?? Number.POSITIVE_INFINITY, remainingQty(line));
  // Lines with quantity 0 aren't sent. If no line is left, the sums disappear and the confirm
  // button gets an obstacle.
  const asked = order.items.map((line) => ({ orderItemId: line.id, qty: qtyOf(line) })).filter(({ qty }) => qty > 0);
  // Pairs each asked quantity with its order line, which the calculations below need for the
  // prices. The request itself sends asked, with ids only.
  const taken = linesToRefund(order.items, { items: asked });
  const total = refundValue(order, taken);
  // The part of the refund that lowers what the customer owes for this sale. It is no money to
  // hand out, so it is subtracted before the payout is worked out.
  const credit = refundOffDebt(order, total, owed);
  // With a total of 500 of which 200 comes off the debt, 300 is left to pay back.
  const money = total - credit;
  // What really leaves the till or the e-wallet. In the example above it is 300 for cash or
  // e-wallet and 0 for No cash out, although the refund is still worth 500.
  const paidBack = refundMethod === 'none' ? 0 : money;

  async function confirm() {
    // Undefined means that somebody cancelled, and nothing is sent. If no approval is needed, ask
    // resolves with an empty object, which is truthy and passes the check below.
    const signedBy = await signOff.ask();
    if (!signedBy) return false;
    let answer: RefundedOrder | undefined;
    // The answer leaves the callback through the variable outside it, and the code below relies on
    // the callback having finished once send resolves. If send rejects, the function ends here and
    // no receipt is printed. The requestId comes from send and must go along with the request, so
    // don't create one here.
    await send(async (requestId) => {
      answer = await refundOrder(order.id, { items: asked, refundMethod, requestId, ...signedBy });
    });
    // Not awaited, so reloading the dashboard's figures doesn't hold up the receipt.
    void refresh('admin-dashboard');
    // If the answer names no quantities or no value, those asked for and previewed here are used
    // instead.
    const { refunded = asked, refundedValue = total } = answer!;
    // Keyed by line id, because the receipt looks up the quantity of each item of the order by its
    // id. Items without an entry count as 0 and are left off.
    const quantities = new Map(refunded.map(({ orderItemId, qty }) => [orderItemId, qty]));
    // The part taken off the debt is worked out again from the value in the answer, which may
    // differ from the preview. It uses the order and the debt from before the refund, as the
    // preview did.
    printOrderRefundReceipt(answer!, quantities, refundedValue, settings, {
      takenOffDebt: refundOffDebt(order, refundedValue, owed),
    });
    return true;
  }

  // The first obstacle found is the one shown: that of the register, then that of the hook, then
  // an empty choice. The amount on the button is tested in centavos, so a tiny remainder of
  // floating-point arithmetic doesn't show up as a sum to pay. The approval dialog stands beside
  // the form and not inside it, since it opens while the form's save is still waiting for the
  // answer.
  return (
    <>
      <FormDialog
        title={
          <>
            <span className="phone:hidden">Refund — {order.refNumber}</span>
            <span className="wide:hidden">
              Refund Order <span className="money block text-sm font-normal text-ink-2">{order.refNumber}</span>
            </span>
          </>
        }
        beside={
          <Button size="small" className="mr-2" disabled={mayBeStored} onClick={() => setChosen({})}>
            Refund All
          </Button>
        }
        act={toCentavos(paidBack) > 0 ? `Confirm Refund ${formatMoney(paidBack)}` : 'Confirm Refund'}
        doing="Processing…"
        kind="danger"
        obstacle={signOff.obstacle || obstacle || (asked.length === 0 && 'Choose the items to refund.')}
        save={confirm}
        onClose={onClose}
        className="max-w-3xl! phone:max-w-none!"
        result={
          asked.length > 0 && (
            <fieldset
              disabled={mayBeStored}
              className="flex items-end justify-between gap-6 phone:flex-col phone:items-stretch phone:gap-3 low:min-[600px]:flex-row! low:min-[600px]:items-end!"
            >
              <div>
                <RefundingVia chosen={refundMethod} onChange={setMethod} />
                {/* These notes are hidden while a phone's keyboard is open, because there is too little room. */}
                <div className="mt-2 max-w-96 low:max-[600px]:hidden">
                  <PaidFrom
                    order={order}
                    cash={refundMethod === 'cash' ? paidBack : 0}
                    ewallet={refundMethod === 'ewallet' ? paidBack : 0}
                  />
                  <DeletedBuyerNote order={order} />
                  {refundMethod === 'none' && toCentavos(money) > 0 && !isBuyerDeleted(order) && (
                    <p className="text-sm font-medium text-amber">
                      The customer gets no money. For an exchange, choose Cash, then sell the new items at full price.
                      {order.paymentMethod !== 'split' &&
                        ' If the sale was entered twice, do this on the till that made it: choose how it was paid, but give no money. If that register is closed, keep No cash out.'}
                    </p>
                  )}
                  <OtherBranchNote branch={otherBranch} />
                  <PointsNote />
                  <p className={look.hint}>Broken items: also use Inventory → Report Loss.</p>
                </div>
              </div>
              <RefundSums
                order={order}
                goods={sum(taken, ({ line, qty }) => line.unitPrice * qty)}
                total={total}
                offDebt={credit}
                method={refundMethod}
              />
            </fieldset>
          )
        }
      >
        <fieldset disabled={mayBeStored} className="-mx-5 -mb-5 phone:-mx-4">
          <PlainTable className="phone:block">
            <thead className="phone:hidden">
              <tr className="*:border-t *:border-t-line">
                <Th className="pl-5!">Product</Th>
                <Th number>Sold</Th>
                <Th number>Already Refunded</Th>
                <Th className="text-center!">Refund Qty</Th>
                <Th number className="pr-5!">
                  Amount
                </Th>
              </tr>
            </thead>
            <tbody className="phone:block phone:border-t phone:border-line">
              {order.items.map((line) => (
                <Line
                  key={line.id}
                  line={line}
                  qty={qtyOf(line)}
                  onChange={(qty) => setChosen({ ...chosen, [line.id]: qty })}
                />
              ))}
            </tbody>
          </PlainTable>
        </fieldset>
      </FormDialog>
      {signOff.dialog}
    </>
  );
}

/**
 * Shows one line of the sale with its stepper. The quantity comes in already limited by qtyOf, and
 * a change goes up to the dialog, which stores it by line id. The amount is quantity times unit
 * price, so discounts aren't in it; RefundSums shows the difference.
 */
function Line({ line, qty, onChange }: { line: OrderItem; qty: number; onChange: (qty: number) => void }) {
  const { productName, quantity, unitPrice, refundedQty } = line;
  // Serves as the upper limit of the stepper. At 0 there is nothing to choose, so a text takes the
  // stepper's place and the row turns pale.
  const left = remainingQty(line);
  const quiet = left === 0 && 'text-ink-3!';
  return (
    <tr className={cx(look.stackRow, 'phone:items-center! phone:px-4!')}>
      <Td
        className={cx(
          look.tableName,
          look.stackCell,
          'h-14 wide:py-1.5 wide:pl-5! phone:flex-1 phone:basis-3/5',
          quiet,
        )}
      >
        <span className="block leading-5 font-medium whitespace-normal">{productName}</span>
        <span className={cx('text-xs text-ink-2', quiet)}>
          {formatMoney(unitPrice)} each
          <span className="wide:hidden">
            {` · ${quantity} sold`}
            {refundedQty > 0 && ` · ${refundedQty} already refunded`}
          </span>
        </span>
      </Td>
      <Td number className={cx('phone:hidden', quiet)}>
        {quantity}
      </Td>
      <Td number className={cx('phone:hidden', refundedQty > 0 ? quiet : 'text-ink-3')}>
        {refundedQty > 0 ? refundedQty : '—'}
      </Td>
      <Td className={cx(look.stackCell, 'text-center phone:order-3 phone:w-full phone:text-left')}>
        {left > 0 ? (
          <span className="phone:flex phone:items-center phone:gap-3">
            <span className="mr-auto text-ink-2 wide:hidden">Qty to refund:</span>
            {left > 1 && <span className="text-xs text-ink-3 wide:hidden">max {left}</span>}
            <Stepper name={productName} qty={qty} most={left} onChange={onChange} />
          </span>
        ) : (
          <span className="text-ink-3">
            <span className="phone:hidden">fully refunded</span>
            <span className="wide:hidden">Already fully refunded</span>
          </span>
        )}
      </Td>
      <Td
        number
        className={cx(
          look.stackCell,
          'w-28 font-semibold wide:pr-5! phone:order-2 phone:w-auto',
          qty > 0 ? 'text-danger' : 'text-ink-3 phone:hidden',
        )}
      >
        {qty > 0 ? `−${formatMoney(unitPrice * qty)}` : '—'}
      </Td>
    </tr>
  );
}

/** The quantity to refund, typed or changed in steps of 1. Only the last step may be smaller: 2.5, 1.5, 0.5, 0. */
function Stepper({
  name,
  qty,
  most,
  onChange,
}: {
  /**
   * Goes into the labels of both buttons and the field, so that a screen reader can tell the
   * steppers of different lines apart.
   */
  name: string;
  /**
   * May be a fraction, for goods that aren't sold by the piece.
   */
  qty: number;
  /**
   * What is left to refund of the line, not the quantity that was sold.
   */
  most: number;
  /**
   * Gets the new quantity itself, not the change. The buttons limit it to the range from 0 to most
   * before they call this.
   */
  onChange: (qty: number) => void;
}) {
  // Classes for the size of the buttons, larger on phones. The amount of a step is the 1 in the
  // click handlers.
  const step = 'size-8! p-0! phone:size-11!';
  // The limits make the last step smaller: from 1.5 with at most 2.2, More gives 2.2 and not 2.5.
  // Less from there gives 1.2 and not 1.5, because it counts from the current value. The noise is
  // removed after each step, since 1.1 − 1 in floating point is 0.10000000000000009.
  return (
    <span className="inline-flex items-center">
      <Button
        aria-label={`Less ${name}`}
        className={step}
        obstacle={qty <= 0 && 'None of this is being refunded.'}
        onClick={() => onChange(Math.max(0, withoutRoundingNoise(qty - 1)))}
      >
        <Minus className="size-4" aria-hidden="true" />
      </Button>
      <NumericInput
        aria-label={`Quantity of ${name}`}
        data-waits
        className="mx-1 h-8! w-16! px-1! text-center! text-base font-semibold phone:h-11!"
        most={most}
        value={qty}
        onChange={onChange}
        {...inColumn('refunded')}
      />
      <Button
        aria-label={`More ${name}`}
        className={step}
        obstacle={qty >= most && 'Nothing more to refund.'}
        onClick={() => onChange(Math.min(most, withoutRoundingNoise(qty + 1)))}
      >
        <Plus className="size-4" aria-hidden="true" />
      </Button>
    </span>
  );
}

/**
 * The buttons appear in this order. The value goes into the request as it is, and "none" is sent
 * like the others: it still refunds the goods but pays nothing out.
 */
const methods: { value: Method; label: string }[] = [
  { value: 'cash', label: 'Cash' },
  { value: 'ewallet', label: 'E-wallet' },
  { value: 'none', label: 'No cash out' },
];

/**
 * Holds no state of its own; the dialog passes the chosen method in. The pressed state tells
 * screen readers which button is chosen.
 */
function RefundingVia({ chosen, onChange }: { chosen: Method; onChange: (method: Method) => void }) {
  return (
    <fieldset>
      <legend className={look.label}>Refunding via</legend>
      <div className="flex gap-2 phone:*:flex-1">
        {methods.map(({ value, label }) => (
          <Button
            key={value}
            kind="choice"
            aria-pressed={value === chosen}
            className="phone:px-1! phone:text-sm!"
            onClick={() => onChange(value)}
          >
            {label}
          </Button>
        ))}
      </div>
    </fieldset>
  );
}

/** The sums of a refund. The part that is taken off the customer's debt isn't paid out. */
function RefundSums({
  order,
  goods,
  total,
  offDebt,
  method,
}: {
  /**
   * Needed for how the sale was paid: the rows about debt appear only if a part of it was paid on
   * credit.
   */
  order: Order;
  /** The value of the returned goods at the prices of their lines. */
  goods: number;
  /**
   * The value of the whole refund, including the part that comes off the debt.
   */
  total: number;
  /**
   * Must be worked out from the same total, because the money paid back is total minus this.
   */
  offDebt: number;
  /**
   * Decides which row gets the money. The other one is undefined and not 0, and with "none" both
   * are undefined.
   */
  method: Method;
}) {
  // Compares the goods at their line prices with what is really refunded for them. If it gives
  // nothing, the row for the difference is left out.
  const shared = refundDifference(goods, total);
  // Total Refund shows the full value and not the payout. With a total of 500, 200 off the debt
  // and cash chosen, the cash handed to MoneyBackRows is 300 and the large figure is −500, while
  // the confirm button names 300.
  return (
    <div className="min-w-min">
      <div className="mb-1 text-sm text-ink-2">
        {shared && (
          <div className={SUM_ROW}>
            {shared.label}
            <span className="money">{formatSignedMoney(shared.amount)}</span>
          </div>
        )}
        {amountPaidBy(order, 'credit') > 0 && (
          <MoneyBackRows
            order={order}
            offDebt={offDebt}
            cash={method === 'cash' ? total - offDebt : undefined}
            ewallet={method === 'ewallet' ? total - offDebt : undefined}
          />
        )}
      </div>
      <div className={SUM_ROW}>
        <span className="text-sm font-medium whitespace-nowrap text-ink-2">Total Refund</span>
        <span className="money text-2xl font-semibold text-danger">{`−${formatMoney(total)}`}</span>
      </div>
    </div>
  );
}
