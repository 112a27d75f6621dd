/*
 * Records what arrived for an order: quantities, costs, selling prices, expiry dates and returned
 * empties. `ReceiveDialog` waits for the products, then `DeliveryForm` builds one row for each
 * order line and keeps the rows in a draft. A change in a `DeliveryLine` goes up as a partial row
 * and through `changeDeliveryRow`, which gives the new rows from which sums, notices and request
 * are derived. If the server reports a conflict, the order is read again and the form continues
 * with the new state.
 */
import { type ReactNode, useMemo, useState } from 'react';
import type { ProductRecord } from '../../../domain/catalog/products.ts';
import { formatDay, formatDayAndTime } from '../../../domain/dates.ts';
import { formatMoney, formatSignedMoney } from '../../../domain/money.ts';
import { numberOrZero, withoutRoundingNoise } from '../../../domain/numbers.ts';
import {
  changeDeliveryRow,
  costChanges,
  type DeliveryRow,
  deliveryRows,
  deliveryTotals,
  oldExpiry,
  priceUpdates,
  receivedLines,
  setReceivedQuantity,
} from '../../../domain/purchasing/deliveryForm.ts';
import { wholesaleText } from '../../../domain/purchasing/labels.ts';
import type { PurchaseOrder, PurchaseOrderItem, ReceivedItem } from '../../../domain/purchasing/purchaseOrders.ts';
import {
  type LineWithDeliveries,
  linesWithDeliveries,
  missingQuantity,
} from '../../../domain/purchasing/receivedGoods.ts';
import { netQuantity, pieceCost } from '../../../domain/purchasing/receiving.ts';
import { coveredCost, hasCostRisen, markupText, priceState } from '../../../domain/purchasing/sellingPrices.ts';
import { useProducts } from '../../catalog/api.ts';
import { useUsualBranch } from '../../catalog/stockPlace.ts';
import { ApiError } from '../../shell/api.ts';
import { useAuth } from '../../shell/auth.ts';
import { useRecording } from '../../shell/recording.ts';
import { useBranches } from '../../store/api.ts';
import {
  Button,
  Checkbox,
  cx,
  Dialog,
  FormDialog,
  inColumn,
  Loaded,
  look,
  MobileDatePicker,
  Notice,
  NumericInput,
  PlainTable,
  Td,
  Th,
  toast,
  unfinishedForms,
  useFormDraft,
} from '../../ui/index.ts';
import { readPurchaseOrder, receivePurchaseOrder } from '../api.ts';

/** Receives goods of an order. The order stays open for the rest. */
export function ReceiveDialog({ order, onClose }: { order: PurchaseOrder; onClose: () => void }) {
  const products = useProducts();
  const title = `Confirm Delivery — ${order.poNumber}`;
  const note = [order.supplier, order.supplierContact].filter(Boolean).join(' · ');
  // The form takes its rows and known prices from the products when it mounts, so it must not
  // mount before they are loaded. Until then a dialog with the same title and width shows the
  // loading state or the error.
  if (!products.data) {
    return (
      <Dialog
        title={title}
        note={note}
        className={WIDE}
        foot={<Button onClick={onClose}>Cancel</Button>}
        onClose={onClose}
      >
        <Loaded query={products} failed="Couldn't load the products">
          {() => null}
        </Loaded>
      </Dialog>
    );
  }
  return <DeliveryForm title={title} note={note} order={order} products={products.data} onClose={onClose} />;
}

/**
 * Shared by the waiting dialog and the form, so that the width does not jump when the products
 * arrive.
 */
const WIDE = 'max-w-6xl! phone:max-w-none!';

/** Shown if somebody else has just recorded everything that was missing. */
const OTHER_DELIVERY =
  'Another delivery was just recorded for this order. If it is the same one, press Cancel. If not, enter the quantity received.';

/**
 * Stands outside the component, so that unfinished rows outlive a closed dialog.
 */
const unfinished = unfinishedForms<{ rows: DeliveryRow[] }>();

function DeliveryForm({
  title,
  note,
  order: opened,
  products,
  onClose,
}: {
  title: string;
  note: string;
  order: PurchaseOrder;
  products: ProductRecord[];
  onClose: () => void;
}) {
  const { may } = useAuth();
  // Starts as the order that was opened and is replaced after a conflict. `order === opened`
  // therefore also tells whether another delivery came in between, and picks the text of the
  // obstacle.
  const [order, setOrder] = useState(opened);
  // biome-ignore lint/correctness/useExhaustiveDependencies: prices must not change while somebody is looking at them
  const known = useMemo(() => new Map(products.map((product) => [product.id, product])), [order]);
  // The rows as the form first shows them. They are rebuilt with the order, so after a conflict
  // they start from what is still missing then.
  const ordered = useMemo(() => ({ rows: deliveryRows(order, known) }), [order, known]);
  // Runs parallel to the rows: the table and the notice read `lines[at]!` with the index of a row.
  // Both must keep one entry for each order line, in the same order, so rows must not be sorted or
  // filtered on their own.
  const lines = useMemo(() => linesWithDeliveries(order), [order]);
  // An unfinished form is dropped if the order, its products or its received goods have changed since.
  const about = JSON.stringify([order.id, ordered, order.receivedItems]);
  const draft = useFormDraft(unfinished, about, ordered);
  const { record, mayBeStored } = useRecording('purchaseOrders');
  const { rows } = draft.values;
  // Just for the sentence above the table. The request does not name a branch.
  const branch = useDestination(order);
  // Counts the items whose inventory cost will change, and gives the reason for the notice. With a
  // count of 0 the notice is left out.
  const costs = costChanges(order, rows, known);

  async function receive(requestId: string) {
    // Kept in a variable because its length is needed again to find these lines in the answer.
    const sent = receivedLines(order, rows, known);
    // `knownArrivals` tells the server how many received lines this form is based on, with 0 for
    // an order without any. If somebody else records a delivery meanwhile, the number no longer
    // fits the order.
    const { receivedItems } = await receivePurchaseOrder(order.id, {
      requestId,
      knownArrivals: order.receivedItems?.length ?? 0,
      receivedItems: sent,
      priceUpdates: priceUpdates(rows, known),
      markComplete: false,
    });
    // Depends on the answer listing the new lines last: with 2 lines sent and 5 in the answer, the
    // last 2 are looked at. Deleted products among them are reported if their quantity is above 0,
    // because the goods have arrived but are not in stock.
    const lost = receivedItems?.slice(-sent.length).filter((line) => line.isDeleted && line.receivedQty > 0) ?? [];
    if (lost.length > 0) {
      toast(`Deleted products were not added to stock: ${lost.map(({ productName }) => productName).join(', ')}.`);
    }
  }

  async function save() {
    try {
      // `record` supplies the id of the request and keeps track of whether it may already be
      // stored. While that is open, the table is locked.
      await record(receive);
    } catch (refusal) {
      // Another delivery was recorded in the meantime. Read the order again, so that its lines show it.
      if (refusal instanceof ApiError && refusal.status === 409) setOrder(await readPurchaseOrder(order.id));
      // Thrown again in every case, also after the order was read anew, so that the dialog sees
      // the failure and does not take the delivery as saved.
      throw refusal;
    }
  }

  // Saving needs a quantity or returned empties in at least one row, so a delivery of empties
  // alone is possible, and a minus counts as entered. The amber notice skips negative quantities,
  // because a correction is meant to differ from what is missing.
  return (
    <FormDialog
      title={title}
      note={note}
      className={WIDE}
      act="✓ Save Receive"
      doing="Processing…"
      size="large"
      stays
      result={<DeliverySums rows={rows} />}
      draft={draft}
      obstacle={
        rows.every(({ receivedQty, emptiesReturned }) => !receivedQty && !emptiesReturned) &&
        (order === opened ? 'Enter the quantity received.' : OTHER_DELIVERY)
      }
      save={save}
      onClose={onClose}
    >
      <p className="mb-3 text-sm text-ink-2">
        Enter the actual quantity received for each item. Stock will be updated accordingly.
        {branch && (
          <>
            {' '}
            The goods go to <b className="font-semibold text-ink">{branch.name}</b>.
          </>
        )}
        {(order.discountAmount > 0 || order.extraCharges.length > 0) &&
          ' Unit Cost is the price on the bill, before extra charges.'}
        {!!order.receivedItems?.length &&
          ` To correct an earlier delivery, first enter its quantity with a minus, such as -8, and press Save Receive. Then press Receive again and enter the correct quantity, Unit Cost and New Price.${may('manageCatalog') ? ' After that, check the cost of the product in Inventory.' : ''}`}
      </p>
      <fieldset disabled={mayBeStored} className="-mx-5 phone:-mx-4">
        <PlainTable className="phone:block">
          <thead className="phone:hidden">
            <tr className="*:border-t *:border-t-line">
              <Th className="pl-5!">Product</Th>
              <Th number>Ordered</Th>
              <Th number>Received</Th>
              <Th number>Unit Cost</Th>
              <Th number className="three:pr-30!">
                New Price
              </Th>
              <Th>Expires</Th>
              <Th number className="pr-5! leading-4 wide:max-three:whitespace-normal!">
                Empties Returned
              </Th>
            </tr>
          </thead>
          <tbody className="phone:block">
            {rows.map((row, at) => (
              <DeliveryLine
                // biome-ignore lint/suspicious/noArrayIndexKey: a product may stand in several lines
                key={at}
                row={row}
                {...lines[at]!}
                product={known.get(row.productId)}
                onChange={(changes) => draft.set({ rows: changeDeliveryRow(order, known, rows, at, changes) })}
              />
            ))}
          </tbody>
        </PlainTable>
      </fieldset>
      <div className="mt-3 space-y-2">
        {rows.some(
          ({ receivedQty, orderedQty }, at) =>
            receivedQty >= 0 && receivedQty !== missingQuantity(orderedQty, lines[at]!.arrivals),
        ) && (
          <Notice tone="Amber">
            ⚠ Some quantities differ from what was ordered. Only the received quantities will be added to stock.
          </Notice>
        )}
        {costs.count > 0 && (
          <Notice tone="Info" className="block!">
            <b className="font-semibold">
              Inventory costs will auto-update for {costs.count} {costs.count === 1 ? 'item' : 'items'}.
            </b>{' '}
            The new units' effective cost (after {costs.reason}, distributed proportionally) is blended with your
            existing stock's cost basis using a weighted average. Old stock keeps its purchase cost; new stock
            contributes what you paid this time. You can manually override any product's cost from the Inventory page
            later.
          </Notice>
        )}
      </div>
    </FormDialog>
  );
}

/**
 * The branch that gets the goods: the order's own, if it is still active, otherwise the usual one. The first delivery
 * sets the branch of an order that has none. Undefined if the shop has only one branch.
 */
function useDestination({ branchId }: PurchaseOrder) {
  const usual = useUsualBranch();
  const { data: branches = [] } = useBranches();
  // `usual` is checked first, so without a usual branch the result is undefined even if the order
  // names one. If the order belongs to branch 3 and that is no longer active, the search finds
  // nothing and the usual branch is taken. The same happens while the branches are loading.
  return usual && (branches.find(({ id, active }) => active && id === branchId) ?? usual);
}

function DeliverySums({ rows }: { rows: readonly DeliveryRow[] }) {
  // The deposit is split from the goods and may be negative. With goods of 500 and a deposit of
  // -120, the lines are Goods 500, Deposit refund -120 and Total Received Cost 380.
  const { goods, deposit } = deliveryTotals(rows);
  const sums: [label: string, amount: number, tone: string][] = [];
  // Without a deposit the goods equal the total, so the total stands alone.
  if (deposit !== 0) {
    sums.push(['Goods', goods, 'text-ink-2']);
    sums.push(deposit < 0 ? ['Deposit refund', deposit, 'text-good'] : ['Deposit', deposit, 'text-ink-2']);
  }
  sums.push(['Total Received Cost', goods + deposit, 'text-base font-semibold']);
  return (
    <dl className="flex items-baseline justify-end gap-x-8 gap-y-1 phone:flex-col phone:items-stretch">
      {sums.map(([label, amount, tone]) => (
        <div key={label} className={cx('flex items-baseline justify-between gap-x-3', tone)}>
          <dt>{label}</dt>
          <dd className="money">{formatSignedMoney(amount)}</dd>
        </div>
      ))}
    </dl>
  );
}

/**
 * On phones the table has no head and each cell becomes a row of its own, with the label on the
 * left and the value on the right.
 */
const cell =
  'h-auto! overflow-visible! py-2! align-top phone:flex phone:items-center phone:justify-between phone:border-0! phone:px-0! phone:py-1!';
const small = 'h-8! px-2! text-right font-semibold phone:h-11!';
/**
 * Stands in for the column heading on phones. On wide screens, where the head is visible, it is
 * hidden.
 */
const label = (text: string) => <span className="text-sm font-normal text-ink-2 wide:hidden">{text}</span>;
const below = (text: string, tone = 'text-ink-3') => <span className={cx('block text-xs', tone)}>{text}</span>;

/** One line of the delivery. */
function DeliveryLine({
  row,
  line: ordered,
  arrivals,
  product,
  onChange,
}: LineWithDeliveries & {
  row: DeliveryRow;
  product: ProductRecord | undefined;
  onChange: (changes: Partial<DeliveryRow>) => void;
}) {
  const { productName, orderedQty, receivedQty } = row;
  const isWholesale = row.orderMode === 'wholesale';
  // `||` also replaces an empty unit and 0 packs, so the sums below multiply by at least one pack
  // instead of by nothing.
  const unit = row.wholesaleUnit || 'box';
  const packs = row.packsPerUnit || 1;
  // The cost of one piece, even if the row is counted in boxes. Prices and markups are compared
  // with this, while the Unit Cost field keeps the cost per ordered unit.
  const cost = pieceCost(row);
  // The note "was …" reads `product!`, so it depends on this being false for a deleted product. It
  // converts back to the ordered unit: a covered cost of 10 a piece with 24 pieces in a box shows
  // as 240, beside a cost per box.
  const isDearer = hasCostRisen(product, cost);
  // The received field turns amber as soon as its quantity differs from what is missing: with 4
  // missing, typing 3 marks it. Below it, 3 boxes of 24 show as "=72 units". The price fields add
  // to `typedPrices` instead of setting the price of the row directly, and spread the earlier
  // entries, so that a typed piece price survives typing a wholesale price.
  return (
    <tr className="phone:block phone:border-b-8 phone:border-surface-3 phone:px-4 phone:py-2">
      <Td className={cx(cell, 'min-w-32 pl-5! leading-5 font-semibold whitespace-normal! phone:text-base')}>
        {productName}
        {!product && below('Deleted: not added to stock', 'font-normal text-danger')}
      </Td>
      <Td number className={cx(cell, 'pt-3!')}>
        {label('Ordered')}
        <span>
          {orderedQty}
          {isWholesale && orderedQty > 0 && below(wholesaleText(row, orderedQty))}
          {arrivals.map(
            (line) => line.receivedQty !== 0 && below(receivedText(line, ordered), 'text-ink-3 whitespace-normal'),
          )}
        </span>
      </Td>
      <Td number className={cell}>
        {label('Received')}
        <span>
          <NumericInput
            {...inColumn('received')}
            allowNegative
            // A quantity with a minus takes received goods out of stock again, but the number pads of some phones have
            // no minus.
            inputMode={arrivals.length > 0 ? 'text' : 'decimal'}
            aria-label={`Received ${productName}`}
            value={receivedQty}
            onChange={(receivedQty) => onChange(setReceivedQuantity(row, receivedQty, ordered, arrivals))}
            className={cx(
              small,
              'w-17! phone:w-28!',
              receivedQty !== missingQuantity(orderedQty, arrivals) && 'border-amber! bg-amber-soft! text-amber',
            )}
          />
          {isWholesale && receivedQty > 0 && below(`=${withoutRoundingNoise(receivedQty * packs)} units`)}
        </span>
      </Td>
      <Td number className={cell}>
        {label('Unit Cost')}
        <span>
          <NumericInput
            {...inColumn('cost')}
            aria-label={`Unit Cost ${productName}`}
            value={row.unitCost}
            onChange={(unitCost) => onChange({ unitCost })}
            className={cx(small, 'w-22! phone:w-28!', isDearer && 'text-danger')}
          />
          {isWholesale && below(`per ${unit}`)}
          {isDearer && below(`was ${formatMoney(coveredCost(product!) * (isWholesale ? packs : 1))}`, 'text-danger')}
        </span>
      </Td>
      <Td className={cx(cell, 'pl-6!')}>
        {label('New Price')}
        <div className="space-y-1.5">
          <NewPrice
            name={`New Price ${productName}`}
            price={row.newPricePiece}
            present={product?.pricePiece}
            markup={markupText(row.newPricePiece, cost)}
            state={priceState(row.newPricePiece, product?.pricePiece ?? 0, product, cost)}
            onChange={(newPricePiece) => onChange({ typedPrices: { ...row.typedPrices, newPricePiece } })}
          />
          {!!product && product.priceWholesale > 0 && (
            <NewPrice
              name={`Wholesale Price ${productName}`}
              title={`Per ${product.wholesaleUnit || 'box'}`}
              price={row.newPriceWholesale}
              present={product.priceWholesale}
              markup={markupText(row.newPriceWholesale, cost * (product.packsPerUnit || 1))}
              state={priceState(row.newPriceWholesale, product.priceWholesale, product, cost)}
              onChange={(newPriceWholesale) => onChange({ typedPrices: { ...row.typedPrices, newPriceWholesale } })}
            >
              Wholesale
            </NewPrice>
          )}
        </div>
      </Td>
      <Td className={cell}>
        {label('Expires')}
        <span
          title="Expiry date on the goods. Leave blank if not applicable."
          className="phone:flex phone:flex-col phone:items-end"
        >
          <MobileDatePicker
            label={`Expires ${productName}`}
            value={row.expiresAt ?? ''}
            onChange={(day) => onChange({ expiresAt: day || null })}
            className="h-8! w-34! px-2! phone:h-11! phone:w-42!"
          />
          <OldExpiry row={row} product={product} onChange={onChange} />
        </span>
      </Td>
      <Td number className={cx(cell, 'pr-5!')}>
        {label('Empties Returned')}
        {row.isContainerDeposit ? (
          <span>
            <NumericInput
              {...inColumn('empties')}
              allowNegative
              aria-label={`Empties Returned ${productName}`}
              value={row.emptiesReturned}
              onChange={(emptiesReturned) => onChange({ emptiesReturned })}
              className={cx(small, 'w-17! phone:w-28!')}
            />
            <DepositNote row={row} />
          </span>
        ) : (
          <span className="text-ink-3">—</span>
        )}
      </Td>
    </tr>
  );
}

/**
 * The style of a note below an expiry date. It is little wider than a date, so that the product names keep their width.
 */
const aside = 'max-w-42 whitespace-normal phone:max-w-60';

/** Shows the expiry date of the old stock, and may offer to keep it. `oldExpiry` says when. */
function OldExpiry({
  row,
  product,
  onChange,
}: {
  row: DeliveryRow;
  product: ProductRecord | undefined;
  onChange: (changes: Partial<DeliveryRow>) => void;
}) {
  // Nothing is shown without an old date that matters. An old date that has passed gives a warning
  // and one that cannot stay gives a plain note; both come before the checkbox, so neither can be
  // chosen to keep.
  const old = oldExpiry(row, product);
  if (!old) return null;
  const day = formatDay(old.day);
  if (old.isPast) return below(`Old stock expired ${day}: take it off the shelf.`, cx(aside, 'text-danger'));
  if (!old.canStay) return below(`old stock ${day}`);
  // The box is ticked unless `keepsOldExpiry` is exactly false. A row where nobody has touched it
  // counts as keeping the old date.
  return (
    <Checkbox
      checked={row.keepsOldExpiry !== false}
      onChange={(keepsOldExpiry) => onChange({ keepsOldExpiry })}
      className={cx(aside, 'mt-1 text-xs leading-4')}
    >
      {`Old stock expires ${day}: keep that date`}
    </Checkbox>
  );
}

function receivedText({ receivedQty, receivedAt, unitCost }: ReceivedItem, ordered: PurchaseOrderItem): string {
  // The sign becomes a word: -8 reads "8 taken out", 8 reads "8 received".
  const what = `${Math.abs(receivedQty)} ${receivedQty < 0 ? 'taken out' : 'received'}`;
  // A line without a time is described as "earlier".
  const when = receivedAt ? formatDayAndTime(receivedAt) : 'earlier';
  // The cost is added when it differs from the one on the order. Goods ordered at 100 that came at
  // 105 show the 105, while those at 100 show no cost.
  return `${what} ${when}${unitCost === ordered.unitCost ? '' : ` at ${formatMoney(unitCost)}`}`;
}

function DepositNote({ row }: { row: DeliveryRow }) {
  // The net quantity decides who owes the deposit. At a unit cost of 20, a net of 5 gives "owe"
  // with 100, and a net of -5 gives "refund" with 100; the sign is dropped from the amount,
  // because the word already says it.
  const net = netQuantity(row, true);
  const value = formatMoney(Math.abs(net * numberOrZero(row.unitCost)));
  if (net < 0) return below(`refund ${value}`, 'font-medium text-good');
  if (net > 0) return below(`owe ${value}`);
  // The net is 0 here. "even swap" needs returned empties, so a row where nothing was entered
  // shows no note.
  return row.emptiesReturned > 0 && below('even swap');
}

/**
 * The keys are also the type of `state` in `NewPrice`, so a further state needs a tone here before
 * it compiles.
 */
const PRICE_TONES = { kept: 'border-good! text-good', unchanged: 'text-ink-3!', new: '' };

/** The field for a new selling price, with the markup beside it. */
function NewPrice({
  name,
  title,
  price,
  present = price,
  markup,
  state,
  onChange,
  children,
}: {
  name: string;
  title?: string;
  /**
   * The price in the field, whether it was typed or worked out for the row.
   */
  price: number;
  /** The current selling price. */
  present?: number;
  /**
   * Ready text from `DeliveryLine`, which knows the cost. For the wholesale price, that is the
   * cost of a whole pack.
   */
  markup: string;
  state: keyof typeof PRICE_TONES;
  onChange: (price: number) => void;
  children?: ReactNode;
}) {
  // For a deleted product there is no `present`, which then defaults to the price itself, so "now
  // …" is left out. Otherwise the note appears as soon as the new price differs: with 50 in the
  // shop and 55 in the field, it gives the 50.
  return (
    <div className="flex items-center justify-end gap-x-1.5 wide:max-three:flex-wrap">
      {children && <span className="text-xs text-ink-3">{children}</span>}
      <NumericInput
        {...inColumn('price')}
        aria-label={name}
        title={title}
        value={price}
        onChange={onChange}
        className={cx(look.field, small, 'w-22! phone:w-28!', PRICE_TONES[state])}
      />
      <span
        className={cx(
          'money text-xs wide:max-three:w-full wide:max-three:text-right three:w-23 three:text-left phone:order-first phone:text-right',
          state === 'kept' ? 'font-medium text-good' : 'text-ink-3',
        )}
      >
        {markup}
        {price !== present && below(`now ${formatMoney(present)}`, 'font-normal text-ink-3')}
      </span>
    </div>
  );
}
