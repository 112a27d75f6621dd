/*
 * Edits the discount and the extra charges of an order draft, and lists the totals that result
 * from it. Neither component keeps state: the fields show the draft, and each edit goes out
 * through `change` with just the field that changed. The totals arrive already computed in the
 * shape that `computePoTotal` returns, so the summary only labels and formats them. It still reads
 * the draft for the charge names, the percentage and the cost of the ordered items.
 */
import { currencySymbol, formatMoney } from '../../../domain/money.ts';
import { sum } from '../../../domain/numbers.ts';
import type { OrderDraft } from '../../../domain/purchasing/orderForm.ts';
import { type computePoTotal, orderedCost } from '../../../domain/purchasing/orderTotals.ts';
import type { ExtraCharge } from '../../../domain/purchasing/purchaseOrders.ts';
import { Button, Checkbox, cx, Input, look, NumericInput, Select } from '../../ui/index.ts';
import { type OrderPartProps, RemoveButton } from './orderParts.tsx';

/** The fields for the supplier's discount and for extra charges. */
export function DiscountAndCharges({
  draft,
  change,
  isReceived,
  hasGoods,
}: OrderPartProps & { isReceived: boolean; hasGoods: boolean }) {
  // A charge has no id, so its position in this list is what tells the rows below which one to
  // replace or remove.
  const { discountAmount, discountType, extraCharges: charges } = draft;
  // Takes the complete new list, not a single charge. The callers build it with `with`,
  // `toSpliced` or a spread, which all copy, so the array in the draft is never changed in place.
  // Editing the second of two charges, for example, passes on the first one untouched and a new
  // object for the second.
  const setCharges = (extraCharges: ExtraCharge[]) => change({ extraCharges });
  // Affects only the placeholder and the hint about returned goods. Switching the type sends no
  // new amount: a 5 that meant 5% is passed on as a plain 5 in currency.
  const isPercent = discountType === 'percent';
  // Once the order is received, charges can no longer be added or removed here, but their names
  // and amounts stay editable. Each check mark for distributing appears only when there is
  // something to distribute: a discount above 0, or charges whose sum is above 0. Hiding a check
  // mark does not reset its value in the draft.
  return (
    <section className="space-y-3 border-t border-line py-4">
      <h3 className="font-semibold">Discount & Charges</h3>
      <div className="flex flex-wrap items-center gap-2">
        <span className="w-36 text-sm text-ink-2 phone:w-full">Supplier discount</span>
        <Select
          aria-label="Type of the supplier discount"
          className="w-36"
          options={[
            { value: 'amount', label: `${currencySymbol()} Amount` },
            { value: 'percent', label: '% Percent' },
          ]}
          value={discountType}
          onChange={(discountType) => change({ discountType })}
        />
        <NumericInput
          blank
          aria-label="Supplier discount"
          className="w-48! phone:flex-1"
          placeholder={isPercent ? 'e.g. 5 (= 5% off)' : 'e.g. 500 (= ₱500 off)'}
          value={discountAmount}
          onChange={(discountAmount) => change({ discountAmount })}
        />
      </div>
      {discountAmount > 0 && (
        <Checkbox
          className="text-sm"
          checked={draft.discountPropagateToCost}
          onChange={(discountPropagateToCost) => change({ discountPropagateToCost })}
        >
          Distribute discount across items (lowers each product's cost on receive)
        </Checkbox>
      )}
      {/* The check mark doesn't change the cost of goods that were received already. */}
      {discountAmount > 0 && !isPercent && draft.discountPropagateToCost && !isReceived && !hasGoods && (
        <p className={cx(look.hint, '-mt-2 pl-6 phone:pl-7')}>
          If this discount is for goods you gave back, remove the check mark.
        </p>
      )}
      <div className="space-y-2">
        <span className="block text-sm text-ink-2">Additional charges</span>
        {charges.length === 0 && (
          <p className={look.hint}>
            None — add delivery fee, handling, or any other cost that affects the order total.
          </p>
        )}
        {charges.map((charge, at) => (
          // biome-ignore lint/suspicious/noArrayIndexKey: rows have nothing else to tell them apart
          <div key={at} className="flex items-center gap-2">
            <Input
              aria-label="Charge"
              maxLength={80}
              placeholder="e.g. Delivery fee"
              value={charge.label}
              onChange={(label) => setCharges(charges.with(at, { ...charge, label }))}
            />
            <NumericInput
              blank
              aria-label="Amount of the charge"
              className="w-36! shrink-0 phone:w-30!"
              placeholder="₱ amount"
              value={charge.amount}
              onChange={(amount) => setCharges(charges.with(at, { ...charge, amount }))}
            />
            {!isReceived && (
              <RemoveButton title="Remove this charge" onClick={() => setCharges(charges.toSpliced(at, 1))} />
            )}
          </div>
        ))}
        {!isReceived && (
          <Button size="small" onClick={() => setCharges([...charges, { label: '', amount: 0 }])}>
            + Add charge
          </Button>
        )}
      </div>
      {sum(charges, ({ amount }) => amount) > 0 && (
        <Checkbox
          className="text-sm"
          checked={draft.extraChargesPropagateToCost}
          onChange={(extraChargesPropagateToCost) => change({ extraChargesPropagateToCost })}
        >
          Distribute charges across items (raises each product's cost on receive)
        </Checkbox>
      )}
    </section>
  );
}

/** The totals of the order, as they will be stored. */
export function OrderTotals({ draft, totals }: { draft: OrderDraft; totals: ReturnType<typeof computePoTotal> }) {
  const { discountAmount, discountType, extraCharges } = draft;
  // Added to the discount's label only for a percentage, as in "Discount (5%)", because the amount
  // beside it is always in currency.
  const percent = discountType === 'percent' ? ` (${discountAmount}%)` : '';
  // The first label depends on whether the subtotal equals the cost of the ordered items. If 1000
  // was ordered and the subtotal is 900, it was not taken from the ordered quantities, and the row
  // says "Received goods". A discount of 0 and charges of 0 or less get no row, and a charge
  // without a name is called "Charge". The signs are added here, so a discount of 50 reads as
  // minus 50. The order total must stay the last entry, because the list below styles the last row
  // as the sum.
  const rows: [label: string, amount: string][] = [
    [totals.subtotal === orderedCost(draft.items) ? 'Subtotal' : 'Received goods', formatMoney(totals.subtotal)],
    ...(totals.discount > 0 ? [[`Discount${percent}`, `−${formatMoney(totals.discount)}`] as [string, string]] : []),
    ...extraCharges
      .filter(({ amount }) => amount > 0)
      .map(({ label, amount }): [string, string] => [label || 'Charge', `+${formatMoney(amount)}`]),
    ['Order total', formatMoney(totals.total)],
  ];
  // The position works as a key here, because the rows hold no input or state that could end up on
  // the wrong line.
  return (
    <dl className="ml-auto w-80 space-y-1 rounded-md bg-surface-2 px-4 py-3 text-sm phone:w-full">
      {rows.map(([label, amount], at) => (
        <div
          // biome-ignore lint/suspicious/noArrayIndexKey: two charges may have one name
          key={at}
          className={cx(
            'flex items-baseline justify-between gap-4',
            at === rows.length - 1 ? 'border-t border-line pt-1 text-base font-semibold' : 'text-ink-2',
          )}
        >
          <dt className="min-w-0 wrap-anywhere">{label}</dt>
          <dd className="money">{amount}</dd>
        </div>
      ))}
    </dl>
  );
}
