/*
 * Edits the payment notes of an order draft, either as a single status, type and reference or as a
 * list of payment rows. Whether the notes may be edited depends on the stored order, on the
 * person's right to manage buying, and on what the draft says now. An order marked as paid is
 * locked, but a person with that right can unmark it or add to payments that fall short.
 * Everything here only changes the draft, which is stored when the dialog is saved.
 */
import { useState } from 'react';
import { currencySymbol } from '../../../domain/money.ts';
import { sum } from '../../../domain/numbers.ts';
import { paymentMethodLabel, paymentStatusLabel } from '../../../domain/purchasing/labels.ts';
import { BLANK_ORDER } from '../../../domain/purchasing/orderForm.ts';
import { isMarkedPaid, mayChooseStatus, paymentNoteObstacle } from '../../../domain/purchasing/orderState.ts';
import { isCovered } from '../../../domain/purchasing/payments.ts';
import type { PaymentSplit, PurchaseOrder } from '../../../domain/purchasing/purchaseOrders.ts';
import { useAuth } from '../../shell/auth.ts';
import {
  Button,
  cx,
  EmojiText,
  Field,
  Input,
  look,
  Notice,
  NumericInput,
  type Option,
  Select,
} from '../../ui/index.ts';
import { type OrderPartProps, RemoveButton } from './orderParts.tsx';

/**
 * The methods for one payment row. There is no empty choice, and a new row starts as cash with an
 * amount of 0.
 */
const SPLIT_METHODS: Option[] = [
  { value: 'cash', label: 'Cash' },
  { value: 'ewallet', label: 'E-Wallet (GCash / Maya)' },
  { value: 'online_transfer', label: 'Online Transfer' },
  { value: 'cheque', label: 'Cheque' },
];

/** Adds the order's stored value to the choices, even if this person couldn't choose it otherwise. */
const withStored = <Value extends string>(values: readonly Value[], stored: Value): Value[] =>
  values.includes(stored) ? [...values] : [...values, stored];

/**
 * Adds up the amounts of the rows. An empty list is handled apart by costsMoreThanNoted, which
 * never reports a shortfall when no payments are noted.
 */
const partsTotal = (splits: readonly PaymentSplit[]) => sum(splits, ({ amount }) => amount);
/** Whether the order costs more than the payments noted in it. */
const costsMoreThanNoted = (total: number, splits: readonly PaymentSplit[]) =>
  splits.length > 0 && !isCovered(total, partsTotal(splits));

/** Notes how the supplier is or will be paid. "Pay" records the payment itself. */
export function OrderPayment({
  draft,
  change,
  total,
  order,
}: OrderPartProps & { total: number; order?: PurchaseOrder }) {
  const { may } = useAuth();
  // Remembers that "Mark as not paid" was pressed. Without it, choosing Paid again in the draft
  // would lock the fields at once.
  const [isUnmarked, setUnmarked] = useState(false);
  const { paymentSplits: splits, paymentStatus, paymentType, paymentReference } = draft;
  const maySettle = may('manageBuying');
  const isDraft = order?.status === 'draft';
  // False for a new order, which has nothing stored that could stand in the way. Otherwise it is
  // judged by the stored order and not by the draft, and its text is shown in the lock notice.
  const obstacle = !!order && paymentNoteObstacle(order, maySettle);
  // Unmarking is offered only if something blocks the notes, the person may manage buying, and the
  // stored order is marked as paid.
  const canUnmark = !!obstacle && maySettle && isMarkedPaid(order);
  // The order was marked as paid because the noted payments covered its cost, but now it costs more.
  const isShort = canUnmark && costsMoreThanNoted(total, order.paymentSplits);
  // If an order is paid in part, "Paid" would not settle the rest.
  const isPaidInPart = Number(order?.amountPaid) > 0 || Number(order?.amountToApprove) > 0;
  // Without the right to manage buying, an obstacle always locks. With it, the fields stay open if
  // the stored payments fall short, if the order was just unmarked, or if the draft's status is
  // not paid. The shortfall is judged by the stored rows, so typing the missing amount hides the
  // amber notice without locking the fields in the middle of the edit.
  const isLocked = !!obstacle && !(maySettle && (isShort || isUnmarked || paymentStatus !== 'paid'));
  const setSplits = (paymentSplits: PaymentSplit[]) => change({ paymentSplits });
  // Keeps only the statuses that this person may choose, then appends the current one if the
  // filter removed it, so the select can always show its value.
  const statuses = withStored(
    (['not_paid', 'paid', 'on_credit'] as const).filter((status) => mayChooseStatus(status, maySettle)),
    paymentStatus,
  );
  // The empty string is the choice "— None —". A payment type outside this list is appended, so it
  // is not lost from the select.
  const types = withStored(['', 'cash', 'cheque', 'online_transfer'], paymentType);

  // Resets the four payment fields together, because leftover rows or a reference would still
  // describe a payment. The other fields of the draft stay as they are, and nothing is sent until
  // the dialog is saved.
  function unmarkPaid() {
    const { paymentSplits, paymentStatus, paymentType, paymentReference } = BLANK_ORDER;
    change({ paymentSplits, paymentStatus, paymentType, paymentReference });
    setUnmarked(true);
  }

  // Payment rows replace the status, type and reference fields as soon as there is one row, and
  // removing the last row brings them back. Rows are changed by position on copies of the array.
  // For a new order amountPaid is undefined, which Number turns into NaN, and NaN > 0 is false, so
  // it does not count as paid in part.
  return (
    <section className="border-t border-line py-4">
      <h3 className="font-semibold">Payment</h3>
      <p className={cx(look.hint, 'mb-3')}>
        {!isLocked &&
          `${maySettle && !isPaidInPart ? 'Choose Paid only if the supplier already has the money, for example by cheque. ' : ''}To pay now, press 'Pay' on the order.`}
      </p>
      {isLocked && (
        <Notice className="mb-3 flex-wrap items-center!">
          <EmojiText>{`🔒 ${obstacle}`}</EmojiText>
          {canUnmark && (
            <Button size="small" className="ml-auto" onClick={unmarkPaid}>
              Mark as not paid
            </Button>
          )}
        </Notice>
      )}
      {isShort && costsMoreThanNoted(total, splits) && (
        <Notice tone="Amber" className="mb-3">
          ⚠ The order costs more than the payments noted here. Add the missing payment, or the order counts as not paid.
        </Notice>
      )}
      {isDraft && (
        <Notice className="mb-3">
          This was recorded at close as cash already spent. Editing the payment status/type relabels the PO — the
          recorded cash isn't changed.
        </Notice>
      )}
      <fieldset disabled={isLocked} className="space-y-3">
        {splits.length > 0 ? (
          <>
            <div aria-hidden="true" className={cx(splitRow, 'text-xs font-medium text-ink-2 phone:hidden')}>
              <span>Method</span>
              <span>Amount ({currencySymbol()})</span>
              <span>Reference / Note</span>
            </div>
            {splits.map((split, at) => (
              <Split
                // biome-ignore lint/suspicious/noArrayIndexKey: rows have nothing else to tell them apart
                key={at}
                split={split}
                isLocked={isLocked}
                onChange={(changes) => setSplits(splits.with(at, { ...split, ...changes }))}
                onRemove={() => setSplits(splits.toSpliced(at, 1))}
              />
            ))}
            <SplitsTotal paid={partsTotal(splits)} total={total} isNote={!isDraft && Number(order?.amountPaid) > 0} />
          </>
        ) : (
          <div className="grid grid-cols-3 gap-x-5 gap-y-4 phone:grid-cols-1">
            <Field label="Payment Status">
              <Select
                options={statuses.map((value) => ({ value, label: paymentStatusLabel(value) }))}
                value={paymentStatus}
                onChange={(paymentStatus) => change({ paymentStatus })}
              />
            </Field>
            <Field label="Type of Payment">
              <Select
                options={types.map((value) => ({ value, label: value ? paymentMethodLabel(value) : '— None —' }))}
                value={paymentType}
                onChange={(paymentType) => change({ paymentType })}
              />
            </Field>
            <Field label="Payment Reference">
              <Input
                placeholder="Check #, ref #…"
                value={paymentReference}
                onChange={(paymentReference) => change({ paymentReference })}
              />
            </Field>
          </div>
        )}
        {!isLocked && (
          <Button size="small" onClick={() => setSplits([...splits, { type: 'cash', amount: 0 }])}>
            + Add payment method
          </Button>
        )}
      </fieldset>
    </section>
  );
}

/**
 * Shared by the heading and the rows. The fourth track holds the remove button and has no heading.
 * On a phone, method, amount and button fill the three tracks, and the reference takes a full row
 * beneath them.
 */
const splitRow = 'grid grid-cols-[14rem_9rem_1fr_2rem] items-center gap-2 phone:grid-cols-[1fr_7.5rem_2.5rem]';

/**
 * Reports only the field that changed, and OrderPayment merges it into the row. The reference is
 * optional: a missing one is shown as empty text, and clearing the field stores undefined again
 * instead of an empty string.
 */
function Split({
  split: { type, amount, reference = '' },
  isLocked,
  onChange,
  onRemove,
}: {
  split: PaymentSplit;
  /**
   * Only hides the remove button. The inputs are disabled by the fieldset around the rows.
   */
  isLocked: boolean;
  onChange: (changes: Partial<PaymentSplit>) => void;
  onRemove: () => void;
}) {
  return (
    <div className={splitRow}>
      <Select aria-label="Method" options={SPLIT_METHODS} value={type} onChange={(type) => onChange({ type })} />
      <NumericInput
        blank
        aria-label="Amount"
        placeholder="0.00"
        value={amount}
        onChange={(amount) => onChange({ amount })}
      />
      <Input
        aria-label="Reference / Note"
        className="phone:order-last phone:col-span-full"
        placeholder="Ref #, GCash sender, check #…"
        value={reference}
        onChange={(reference) => onChange({ reference: reference || undefined })}
      />
      {!isLocked && <RemoveButton title="Remove this payment row" onClick={onRemove} />}
    </div>
  );
}

/** Formats an amount with the peso sign, whatever currency symbol the shop has chosen. */
const written = (amount: number) =>
  `₱${amount.toLocaleString('en-PH', { minimumFractionDigits: 2, maximumFractionDigits: 2 })}`;

/** The total of the noted payments. Once a payment was recorded with "Pay", the notes no longer make the order paid. */
function SplitsTotal({ paid, total, isNote }: { paid: number; total: number; isNote: boolean }) {
  // The total must be above 0, so an order that costs nothing yet is not called fully paid. For a
  // total of 500 with 300 noted, the line ends with "₱200.00 remaining". With both at 0 it shows
  // neither text, because the total is not greater than the amount noted. The note about "Pay"
  // takes precedence over both.
  const isPaid = total > 0 && isCovered(total, paid);
  return (
    <p className="money text-sm text-ink-2">
      Splits total: <b className="font-semibold text-ink">{written(paid)}</b>{' '}
      {isNote ? (
        'These are only notes. To lower what you still owe, use "Pay".'
      ) : isPaid ? (
        <span className="font-medium text-good">✓ Fully paid</span>
      ) : (
        total > paid && <span className="font-medium text-amber">{written(total - paid)} remaining</span>
      )}
    </p>
  );
}
