import { useMemo, useState } from 'react';
import {
  type DuplicateGroup,
  differsInPrice,
  differsInStock,
  groupDuplicateProducts,
  lostBarcodes,
  pickDuplicateToKeep,
} from '../../../domain/catalog/duplicates.ts';
import type { ProductRecord } from '../../../domain/catalog/products.ts';
import { formatMoney } from '../../../domain/money.ts';
import { countOf } from '../../../domain/numbers.ts';
import { refresh } from '../../shell/queries.ts';
import { Badge, Button, ConfirmDialog, cx, Dialog, look, Notice, refusalMessage } from '../../ui/index.ts';
import { deleteProduct, withProductRefetchPaused } from '../api.ts';

/** Deletes duplicate products, which imports and offline devices easily create. One of each name is kept. */
export function DuplicateProductsDialog({
  products,
  onClose,
}: {
  products: readonly ProductRecord[];
  onClose: () => void;
}) {
  const groups = useMemo(() => groupDuplicateProducts(products), [products]);
  const [choices, setChoices] = useState<Readonly<Record<string, number>>>({});
  const [asking, setAsking] = useState(false);
  const [deleted, setDeleted] = useState(0);
  const keptOf = (group: DuplicateGroup) =>
    group.products.find(({ id }) => id === choices[group.key]) ?? pickDuplicateToKeep(group);
  const surplus = groups.flatMap((group) => group.products.filter((product) => product !== keptOf(group)));

  const toCount = groups.filter(differsInStock).map(({ label }) => label.trim());
  const alsoDeleted = groups.map((group) => lostBarcodes(group, keptOf(group))).filter(Boolean);

  async function deleteSurplus() {
    let done = 0;
    setDeleted(done);
    try {
      await withProductRefetchPaused(async () => {
        for (const { id } of surplus) {
          await deleteProduct(id).catch((reason) => {
            throw new Error(`Failed deleting product id=${id} after ${done} successes: ${refusalMessage(reason)}`);
          });
          setDeleted(++done);
        }
      });
      onClose();
    } finally {
      await refresh('products');
    }
  }

  if (groups.length === 0) {
    return (
      <Dialog
        title="Check Duplicate Items"
        onClose={onClose}
        foot={
          <Button kind="main" autoFocus onClick={onClose}>
            Close
          </Button>
        }
      >
        No duplicates found — every product name in your inventory is unique. 🎉
      </Dialog>
    );
  }
  const act = `Delete ${countOf(surplus.length, 'duplicate', 'duplicates')}`;
  return (
    <Dialog
      title="Check Duplicate Items"
      className="max-w-2xl!"
      onClose={onClose}
      onEnter={() => setAsking(true)}
      foot={
        <>
          <Button onClick={onClose}>Cancel</Button>
          <Button kind="danger" onClick={() => setAsking(true)}>
            {act}
          </Button>
        </>
      }
    >
      <p className="text-sm text-ink-2">
        Found <b className="font-semibold text-ink">{groups.length}</b> {groups.length === 1 ? 'name' : 'names'} with
        duplicates ( {surplus.length + groups.length} total rows; {surplus.length} would be deleted).
        <br />
        Default keep: the row with the highest stock, then earliest created. Click another row in any group to flip the
        choice.
      </p>
      {groups.some(differsInPrice) && (
        <Notice tone="Amber" className="mt-3">
          Copies with different prices may be different sizes. To keep them all, cancel and add the size to each name.
        </Notice>
      )}
      <div className="mt-3 space-y-3">
        {groups.map((group) => (
          <Copies
            key={group.key}
            group={group}
            kept={keptOf(group)}
            onKeep={(id) => setChoices({ ...choices, [group.key]: id })}
          />
        ))}
      </div>
      {asking && (
        <ConfirmDialog
          over
          title={`Delete ${countOf(surplus.length, 'duplicate product', 'duplicate products')}?`}
          act={act}
          doing={`Deleting… ${deleted} / ${surplus.length}`}
          onConfirm={deleteSurplus}
          onClose={() => setAsking(false)}
        >
          <p>
            {countOf(groups.length, 'group', 'groups')} of duplicates will be collapsed — the entry you chose to keep
            stays, the rest are deleted.
          </p>
          {alsoDeleted.length > 0 && (
            <p className="mt-2 wrap-anywhere">
              This also deletes: {alsoDeleted.join(', ')}. If you use these barcodes, first add them to the entry you
              keep.
            </p>
          )}
          <p className="mt-2">
            This cannot be undone (their sales history is preserved — order_items keeps the product name).
          </p>
          {toCount.length > 0 && (
            <p className="mt-2 wrap-anywhere">
              Where the copies differ in stock, count the product afterwards: its sales may have been deducted from a
              deleted copy. Write down what to count: {toCount.join(', ')}.
            </p>
          )}
        </ConfirmDialog>
      )}
    </Dialog>
  );
}

/** A group with more products than this shows only its first three until somebody opens it. */
const SHORT_GROUP = 4;

function Copies({
  group: { key, label, products },
  kept,
  onKeep,
}: {
  group: DuplicateGroup;
  kept: ProductRecord;
  onKeep: (id: number) => void;
}) {
  const [opened, setOpened] = useState(products.length <= SHORT_GROUP);
  return (
    <fieldset className={cx(look.card, 'min-w-0 overflow-clip')}>
      <legend className="sr-only">Which “{label}” stays?</legend>
      <div className="flex items-baseline gap-3 px-3 py-2 text-sm">
        <b className="min-w-0 truncate font-semibold">{label}</b>
        <span className="ml-auto shrink-0 text-ink-3">{products.length} copies</span>
      </div>
      {(opened ? products : products.slice(0, 3)).map((product) => (
        <label
          key={product.id}
          className="flex cursor-pointer items-center gap-3 border-t border-line px-3 py-2 text-sm has-checked:bg-selected"
        >
          <input
            type="radio"
            name={`keep ${key}`}
            checked={product === kept}
            className={look.tick}
            onChange={() => onKeep(product.id)}
          />
          <span className="money flex min-w-0 flex-1 flex-wrap gap-x-3 text-ink-2">
            {factsOf(product).map((fact) => (
              <span key={fact}>{fact}</span>
            ))}
          </span>
          {product === kept ? <Badge tone="Good">KEEP</Badge> : <span className="text-danger">delete</span>}
        </label>
      ))}
      {!opened && (
        <Button kind="link" className="mx-3 my-1.5" onClick={() => setOpened(true)}>
          {`Show all ${products.length} copies…`}
        </Button>
      )}
    </fieldset>
  );
}

function factsOf({
  id,
  stock,
  pricePiece,
  priceWholesale,
  costPrice,
  categoryName,
  supplierName,
}: ProductRecord): string[] {
  return [
    `#${id}`,
    `Stock: ${stock}`,
    `Retail: ${formatMoney(pricePiece)}`,
    priceWholesale > 0 ? `WS: ${formatMoney(priceWholesale)}` : '',
    `Cost: ${formatMoney(costPrice)}`,
    categoryName ?? '',
    supplierName ?? '',
  ].filter(Boolean);
}
