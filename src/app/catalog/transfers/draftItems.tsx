/*
 * Lets the user edit the products of a transfer before it is created. It keeps no state: a row
 * reports only the fields that changed, DraftItems merges them into a new array for its parent,
 * and the array that comes back redraws the rows and totals. Amounts are worked out in pieces,
 * whether a product is moved by the unit or by the pack.
 */
import { X } from 'lucide-react';
import { piecesOfDraftItem, type TransferDraftItem } from '../../../domain/catalog/stockTransfers.ts';
import { formatMoney } from '../../../domain/money.ts';
import { sum, withoutRoundingNoise } from '../../../domain/numbers.ts';
import { Button, Chip, EmojiText, inColumn, NumericInput } from '../../ui/index.ts';

/** The products of a new transfer, with quantities, costs and totals. */
export function DraftItems({
  items,
  onChange,
  stockAtSource,
}: {
  /**
   * A product may occur only once, because its id is the key of its row.
   */
  items: TransferDraftItem[];
  /**
   * Gets the whole new list. with() and toSpliced() return copies, so the old array stays as it
   * was and the parent sees a different one.
   */
  onChange: (items: TransferDraftItem[]) => void;
  /** The stock of the source branch by product id. Undefined until it has loaded. */
  stockAtSource: ReadonlyMap<number, number> | undefined;
}) {
  // Adding fractions leaves noise in floating point numbers, for example 0.1 + 0.2 =
  // 0.30000000000000004, and this total is shown without further formatting.
  const pieces = withoutRoundingNoise(sum(items, piecesOfDraftItem));
  const value = sum(items, costOf);
  return (
    <div>
      <div className="flex gap-2 border-b border-line pb-1 text-xs font-semibold text-ink-2 phone:hidden">
        <span className="flex-1">Product</span>
        <span className="w-18 text-right">Qty</span>
        <span className="w-26 text-right">Unit Cost</span>
        <span className="w-22 text-right">Subtotal</span>
        <span className="w-9" />
      </div>
      <ul>
        {items.map((item, at) => (
          <TransferDraftItemRow
            key={item.productId}
            item={item}
            stock={stockAtSource?.get(item.productId) ?? 0}
            onChange={(changes) => onChange(items.with(at, { ...item, ...changes }))}
            onRemove={() => onChange(items.toSpliced(at, 1))}
          />
        ))}
      </ul>
      <p className="flex justify-end gap-6 rounded-md bg-surface-2 px-3 py-2 phone:justify-between">
        <span>
          Total Qty: <b className="money font-semibold">{pieces}</b>
        </span>
        <span>
          Total Value: <b className="money font-semibold">{formatMoney(value)}</b>
        </span>
      </p>
    </div>
  );
}

/**
 * `unitCost` is the cost of one piece, even if the product moves by the pack. If 2 boxes amount to
 * 24 pieces at 5 each, the subtotal is 120, not 10.
 */
const costOf = (item: TransferDraftItem) => piecesOfDraftItem(item) * item.unitCost;

function TransferDraftItemRow({
  item,
  stock,
  onChange,
  onRemove,
}: {
  item: TransferDraftItem;
  /**
   * Also 0 while the stock is loading or if the product isn't in the map. The row can't tell these
   * cases apart, so it warns only if the stock is above 0.
   */
  stock: number;
  /**
   * Takes just the changed fields, and the caller keeps the rest. Switching between retail and
   * wholesale therefore leaves the quantity alone: 3 units become 3 boxes, and the pieces and the
   * subtotal change with them.
   */
  onChange: (changes: Partial<TransferDraftItem>) => void;
  onRemove: () => void;
}) {
  // Without `packsPerUnit` there is no pack to choose, so the row leaves out the choice between
  // retail and wholesale.
  const { productName, qty, unitCost, packsPerUnit, wholesaleUnit, orderMode } = item;
  // The warning compares these pieces with the stock, not the typed quantity. If 3 boxes amount to
  // 36 pieces and 30 are in stock, it appears, although 3 is less than 30. It doesn't prevent the
  // entry.
  const pieces = piecesOfDraftItem(item);
  return (
    <li className="border-b border-line py-2.5 last:border-0">
      <div className="flex flex-wrap items-center gap-2">
        <span className="min-w-0 flex-1 leading-5 font-medium wrap-anywhere phone:w-[calc(100%-3rem)] phone:flex-none">
          {productName}
        </span>
        <NumericInput
          {...inColumn('quantity')}
          aria-label={`Qty of ${productName}`}
          value={qty}
          onChange={(qty) => onChange({ qty })}
          className="h-9! w-18! px-2! font-semibold phone:order-1 phone:h-11! phone:w-20!"
        />
        <span className="w-26 phone:order-1 phone:w-30">
          <NumericInput
            {...inColumn('cost')}
            money
            aria-label={`Unit cost of ${productName}`}
            value={unitCost}
            onChange={(unitCost) => onChange({ unitCost })}
            className="[&_input]:h-9! [&_input]:font-normal! phone:[&_input]:h-11!"
          />
        </span>
        <span className="money w-22 text-right font-semibold phone:order-1 phone:ml-auto phone:w-auto">
          {formatMoney(costOf(item))}
        </span>
        <Button
          kind="quiet"
          className="size-9! px-0! phone:-my-2 phone:-mr-2.5 phone:ml-auto phone:size-10!"
          title="Remove"
          aria-label={`Remove ${productName}`}
          onClick={onRemove}
        >
          <X className="size-4" />
        </Button>
      </div>
      {packsPerUnit && (
        <div className="mt-1.5 flex flex-wrap items-center gap-x-2 gap-y-1 text-xs text-ink-2">
          <span className="phone:basis-[calc(100%-6rem)]">Transfer as:</span>
          <Chip
            pressed={orderMode === 'retail'}
            className="phone:order-1"
            onClick={() => onChange({ orderMode: 'retail' })}
          >
            Retail (per unit)
          </Chip>
          <Chip
            pressed={orderMode === 'wholesale'}
            className="phone:order-1"
            onClick={() => onChange({ orderMode: 'wholesale' })}
          >
            Wholesale (per {wholesaleUnit || 'box'}, ×{packsPerUnit})
          </Chip>
          {orderMode === 'wholesale' && qty > 0 && (
            <span className="money font-medium phone:ml-auto">= {pieces} units</span>
          )}
        </div>
      )}
      {stock > 0 && pieces > stock && (
        <p className="mt-1 text-xs text-amber">
          <EmojiText>{`⚠ Only ${stock} currently at the source branch (may have changed since this list loaded)`}</EmojiText>
        </p>
      )}
    </li>
  );
}
