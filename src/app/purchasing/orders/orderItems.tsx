/*
 * Edits the item lines of an order draft and offers three ways to add products: search, barcode
 * scan, and all products of the chosen supplier. The lines live in the draft and not in local
 * state, so an edit builds a new array and hands it to change. Products are looked up by id to
 * show the stock beside each line, and a line whose product is gone still shows its own name and
 * cost. Stock of 5 or less is treated as low throughout.
 */
import { useCallback, useMemo, useState } from 'react';
import { indexBarcodes } from '../../../domain/catalog/barcodes.ts';
import { allBarcodes, type ProductRecord } from '../../../domain/catalog/products.ts';
import { stockText } from '../../../domain/catalog/stockSummary.ts';
import { formatMoney } from '../../../domain/money.ts';
import { countOf, numberOrZero, withoutRoundingNoise } from '../../../domain/numbers.ts';
import { addProducts, withOrderMode, withProduct } from '../../../domain/purchasing/orderItems.ts';
import { orderedCost } from '../../../domain/purchasing/orderTotals.ts';
import type { PurchaseOrderItem } from '../../../domain/purchasing/purchaseOrders.ts';
import { useProducts, useSuppliers } from '../../catalog/api.ts';
import { useStockLabel } from '../../catalog/stockPlace.ts';
import {
  Button,
  type Choice,
  cx,
  ErrorLine,
  inColumn,
  look,
  NotLoaded,
  NumericInput,
  Picker,
  ScanIconButton,
  Segments,
  useFieldScan,
  useScans,
} from '../../ui/index.ts';
import { type OrderPartProps, RemoveButton } from './orderParts.tsx';

/** The ordered products. People add them by search, by scan, or all products of the supplier at once. */
export function OrderItems({
  draft: { items, supplier },
  change,
  isReceived,
  hasGoods,
}: OrderPartProps & {
  /**
   * Hides the buttons for adding and removing here. The inputs themselves are disabled by the
   * fieldset that the dialog puts around this section.
   */
  isReceived: boolean;
  /** Whether some of the items were already received. These are in stock at the cost of that delivery. */
  hasGoods: boolean;
}) {
  // Data is undefined until the products have loaded, and the code below keeps that apart from an
  // empty list. The sort makes a copy, so the query's own array is not reordered.
  const { data, error: notLoaded, refetch } = useProducts();
  // Active products come first, because a scan adds the first product with its barcode.
  const products = useMemo(() => data?.toSorted((a, b) => Number(b.active) - Number(a.active)), [data]);
  const { data: suppliers = [] } = useSuppliers();
  // Finds the product of a line by its id. A line whose product is no longer in the list gets
  // undefined and shows a dash for its stock.
  const known = useMemo(() => new Map(products?.map((product) => [product.id, product])), [products]);
  const [error, setError] = useState('');
  // Every change of the lines goes through here, so an earlier error message disappears as soon as
  // the list changes.
  const setItems = (items: PurchaseOrderItem[]) => {
    setError('');
    change({ items });
  };
  // Takes many products in one call for a reason. Each call starts from the items of the current
  // render, so calling it in a loop would keep only the last product.
  const add = (...more: ProductRecord[]) => setItems(addProducts(items, more));

  // Finds the supplier by exact company name, because the draft holds the name and products hold
  // the id. The check for a missing supplier must come first: without a match, chosen?.id is
  // undefined, and linked would gather products whose supplierId is undefined. Active products are
  // added in order of name. Otherwise the message tells whether the linked products are all
  // inactive or there are none.
  function addAllOfSupplier() {
    const chosen = suppliers.find(({ companyName }) => companyName === supplier);
    const linked = products?.filter(({ supplierId }) => supplierId === chosen?.id) ?? [];
    const sold = linked.filter(({ active }) => active);
    if (!chosen) setError('Pick a supplier first.');
    else if (sold.length > 0) add(...sold.toSorted((a, b) => a.name.localeCompare(b.name)));
    else if (linked.length > 0) {
      setError(`All products linked to "${supplier}" are inactive. To order one anyway, search for it.`);
    } else {
      setError(
        `No products are linked to "${supplier}". Open Inventory, edit each product, and set the supplier field — then this button will know which items to load.`,
      );
    }
  }

  // Lines are addressed by position, since the same product may stand in several lines. Both with
  // and toSpliced return new arrays, so the draft's current array is never changed in place. The
  // product search gives way to an error with a retry only if loading failed and there are no
  // products to show.
  return (
    <section className="border-t border-line py-4">
      <div className="mb-3 flex flex-wrap items-center justify-between gap-2">
        <h3 className="font-semibold">Items to Purchase</h3>
        {!isReceived && supplier && (
          <Button size="small" title="Add every active product linked to this supplier" onClick={addAllOfSupplier}>
            + Add all from supplier
          </Button>
        )}
      </div>
      {items.length === 0 ? (
        <p className={cx(look.hint, 'mb-3')}>No items added yet</p>
      ) : (
        <div className="mb-3">
          <div aria-hidden="true" className={cx(columns, 'pb-1 text-xs font-medium text-ink-2 phone:hidden')}>
            <span>Product</span>
            <span className="text-right">Stock</span>
            <span className="text-right">Qty</span>
            <span className="text-right">Unit Cost</span>
            <span className="text-right">Subtotal</span>
          </div>
          {hasGoods && !isReceived && (
            <p className={cx(look.hint, 'pb-2 wide:pr-40 wide:text-right wide:text-xs!')}>
              <span className="wide:hidden">Unit Cost: </span>A new cost here does not change the cost of your stock. To
              correct that too, use Receive.
            </p>
          )}
          {items.map((line, at) => (
            <OrderLine
              // biome-ignore lint/suspicious/noArrayIndexKey: a product may stand in several lines
              key={at}
              line={line}
              product={known.get(line.productId)}
              products={products}
              isReceived={isReceived}
              onChange={(line) => setItems(items.with(at, line))}
              onRemove={() => setItems(items.toSpliced(at, 1))}
            />
          ))}
        </div>
      )}
      {!isReceived &&
        (!products && notLoaded ? (
          <NotLoaded line title="Couldn't load the products." error={notLoaded} again={() => refetch()} />
        ) : (
          <AddProduct
            products={products}
            isListed={({ id }) => items.some((line) => line.productId === id)}
            onAdd={add}
          />
        ))}
      {error && <ErrorLine className="mt-2">{error}</ErrorLine>}
      {items.length > 0 && (
        <p className="money mt-2 text-right text-sm text-ink-2">
          {countOf(items.length, 'item')} · Subtotal{' '}
          <b className="font-semibold text-ink">{formatMoney(orderedCost(items))}</b>
        </p>
      )}
    </section>
  );
}

/**
 * Shared by the header and the lines so that their columns match. The six wide tracks are product,
 * stock, quantity, cost, subtotal and remove button. A phone has four: the name spans three beside
 * the remove button, then quantity, cost and a subtotal spanning two fill the next row, and the
 * stock comes last.
 */
const columns =
  'grid grid-cols-[minmax(0,1fr)_4rem_5.5rem_7rem_7rem_2rem] items-center gap-2 phone:grid-cols-[5rem_8.5rem_minmax(0,1fr)_2.5rem]';

/**
 * Keep these limits equal to those in stockLabel and AboutLine. Stock of 0 or below is red, 3 or 5
 * is amber, and 6 is plain.
 */
const stockTone = (stock: number): string => (stock <= 0 ? 'text-danger' : stock <= 5 ? 'text-amber' : 'text-ink-2');

/**
 * With the place "on shelf", a stock of 12 reads "12 on shelf", while 4 reads "⚠ 4 left" and -1
 * reads "Out of stock".
 */
function stockLabel(stock: number, place: string): string {
  if (stock <= 0) return 'Out of stock';
  return stock <= 5 ? `⚠ ${stock} left` : `${stock} ${place}`;
}

/**
 * Returns a function that turns a product into a picker entry. It keeps its identity until the
 * stock label changes, so the picker does not get a new function on each render.
 */
function useProductChoice(): (product: ProductRecord) => Choice {
  const place = useStockLabel();
  return useCallback(
    (product) => ({
      key: product.id,
      name: product.name,
      note: stockLabel(product.stock, place),
      noteTone: stockTone(product.stock),
      figure: formatMoney(product.costPrice),
      codes: allBarcodes(product),
      findsPartOfCode: true,
    }),
    [place],
  );
}

/** The product search, with the camera beside it. A scan adds its product wherever the cursor stands. */
function AddProduct({
  products,
  isListed,
  onAdd,
}: {
  products: readonly ProductRecord[] | undefined;
  isListed: (product: ProductRecord) => boolean;
  onAdd: (product: ProductRecord) => void;
}) {
  // The last code taken that matched no product, or empty if there is none. It serves as the
  // picker's key and search text as well as in the message, so a new value mounts a fresh picker
  // that begins with that search.
  const [unknown, setUnknown] = useState('');
  const choice = useProductChoice();
  // Built once per product list, because it is asked on each scan. Before the products have loaded
  // it is built from an empty list, and no code matches.
  const withBarcode = useMemo(() => indexBarcodes(products ?? [], allBarcodes), [products]);

  // Takes the first product with the code. The list arrives with active products first, so an
  // active one wins over an inactive one that shares its barcode. A match also clears the message
  // about an earlier unknown code.
  function take(code: string) {
    const [product] = withBarcode(code);
    setUnknown(product ? '' : code);
    if (product) onAdd(product);
  }
  // The wants test accepts only codes that belong to a product. The camera gets take without such
  // a test, so a code that matches nothing can reach take from there and become the search text.
  useScans({ wants: (code) => withBarcode(code).length > 0, take });
  const camera = useFieldScan(take);

  return (
    <>
      <div className="flex items-start gap-2">
        <Picker
          // An unknown barcode becomes the search text.
          key={unknown}
          searchFor={unknown}
          label="Add a product"
          placeholder="Search product to add…"
          none="No products found"
          items={products}
          choice={choice}
          chosen={undefined}
          isListed={isListed}
          onPick={(product) => {
            // Clearing the code removes the message. It also changes the key if a code was set, so
            // the picker starts again with an empty search.
            setUnknown('');
            if (product) onAdd(product);
          }}
          className="flex-1"
        />
        <ScanIconButton title="Scan a barcode to add" onClick={camera.scan} />
      </div>
      {(camera.error || unknown) && (
        <ErrorLine className="mt-2">
          {camera.error || `No exact match for "${unknown}" — showing closest matches.`}
        </ErrorLine>
      )}
    </>
  );
}

function OrderLine({
  line,
  product,
  products,
  isReceived,
  onChange,
  onRemove,
}: {
  line: PurchaseOrderItem;
  /** Undefined if the product was deleted. */
  product: ProductRecord | undefined;
  products: readonly ProductRecord[] | undefined;
  isReceived: boolean;
  onChange: (line: PurchaseOrderItem) => void;
  onRemove: () => void;
}) {
  // The name comes from the line and not from the product, so it can still be shown after the
  // product was deleted.
  const { productName, quantity, unitCost } = line;
  // While this is true, the picker replaces the name button. Picking a product or pressing Escape
  // ends it, and Escape leaves the line as it was.
  const [isChoosing, setChoosing] = useState(false);
  const choice = useProductChoice();
  // The subtotal is quantity times unit cost, with numberOrZero applied to both so that an
  // unfilled field does not spoil the product. A quantity of 3 at 12.50 gives 37.50. The row below
  // it, AboutLine, needs the product and is left out when that is gone.
  return (
    <div className={cx('border-t border-line py-2', isReceived && 'opacity-50')}>
      <div className={columns}>
        {isChoosing ? (
          <Picker
            autoFocus
            label="Product"
            items={products}
            choice={choice}
            chosen={product}
            onPick={(product) => {
              // Builds the new line from the old one and the chosen product. Nothing changes if
              // the picker reports no product.
              if (product) onChange(withProduct(line, product));
              setChoosing(false);
            }}
            onEscape={() => setChoosing(false)}
            className="phone:col-span-full"
          />
        ) : (
          <button
            type="button"
            title="Choose another product"
            className="min-w-0 rounded-sm py-1 text-left font-medium enabled:hover:text-accent-strong phone:col-span-3"
            onClick={() => setChoosing(true)}
          >
            {productName}
          </button>
        )}
        <span
          className={cx(
            "money text-right text-sm phone:order-2 phone:col-span-full phone:text-left phone:before:content-['Stock_']",
            product && stockTone(product.stock),
            // Hidden on a phone if the stock is low, because the warning below says so.
            product && product.stock <= 5 && 'phone:hidden',
          )}
          title={product && `${product.stock} currently on hand`}
        >
          {product ? stockText(product.stock) : '—'}
        </span>
        <NumericInput
          {...inColumn('quantity')}
          aria-label={`Quantity ${productName}`}
          placeholder="Qty"
          className="phone:order-1"
          value={quantity}
          onChange={(quantity) => onChange({ ...line, quantity })}
        />
        <NumericInput
          {...inColumn('cost')}
          aria-label={`Unit cost ${productName}`}
          placeholder="₱ cost"
          className="phone:order-1"
          value={unitCost}
          onChange={(unitCost) => onChange({ ...line, unitCost })}
        />
        <span className="money text-right font-semibold phone:order-1 phone:col-span-2">
          {formatMoney(numberOrZero(quantity) * numberOrZero(unitCost))}
        </span>
        {!isReceived && <RemoveButton title={`Remove ${productName}`} onClick={onRemove} />}
      </div>
      {product && <AboutLine line={line} product={product} onChange={onChange} />}
    </div>
  );
}

/** Chooses between pieces and cases, and warns if the stock is low. */
function AboutLine({
  line,
  product,
  onChange,
}: {
  line: PurchaseOrderItem;
  product: ProductRecord;
  onChange: (line: PurchaseOrderItem) => void;
}) {
  const { packsPerUnit, wholesaleUnit, stock } = product;
  // Any mode other than wholesale counts as retail, including a line that has none.
  const isWholesale = line.orderMode === 'wholesale';
  // Nothing is drawn if there is neither a choice nor a warning. With 1 pack per unit, a stock of
  // 6 draws nothing and a stock of 5 draws the warning. With 12 packs the choice appears at any
  // stock, and a wholesale quantity of 2 reads "= 24 units to stock".
  if (packsPerUnit <= 1 && stock > 5) return null;
  return (
    <div className="mt-1 flex flex-wrap items-center gap-x-3 gap-y-1 text-sm text-ink-2">
      {packsPerUnit > 1 && (
        <>
          <span className="phone:hidden">Order as:</span>
          <Segments
            label="Order as"
            options={[
              { value: 'retail', label: 'Retail (per unit)' },
              { value: 'wholesale', label: `Wholesale (per ${wholesaleUnit || 'box'}, ×${packsPerUnit})` },
            ]}
            chosen={isWholesale ? 'wholesale' : 'retail'}
            onChange={(mode) => onChange(withOrderMode(line, product, mode))}
          />
          {isWholesale && line.quantity > 0 && (
            <span className="money">= {withoutRoundingNoise(line.quantity * packsPerUnit)} units to stock</span>
          )}
        </>
      )}
      {stock <= 5 && (
        <span className={cx('font-medium', stockTone(stock))}>
          {stock <= 0 ? '⚠ Out of stock — needs reordering' : `⚠ Low stock: only ${stock} left`}
        </span>
      )}
    </div>
  );
}
