import { type KeyboardEvent, type ReactNode, useDeferredValue, useMemo, useState } from 'react';
import { indexBarcodes } from '../../domain/catalog/barcodes.ts';
import { lookUpProducts } from '../../domain/catalog/productLookup.ts';
import { allBarcodes, type ProductRecord } from '../../domain/catalog/products.ts';
import { formatMoney } from '../../domain/money.ts';
import { Button, Dialog, isEndOfBarcodeScan, Key, Loading, NotLoaded, SearchField } from '../ui/index.ts';
import { useProducts } from './api.ts';
import { useStockLabel } from './stockPlace.ts';

/** Looks up the price of a product, on top of any screen. */
export default function CheckPriceModal({ onClose }: { onClose: () => void }) {
  const { data, error, refetch } = useProducts();
  const failure = error && <NotLoaded title="Couldn't load the products" error={error} again={refetch} />;
  return <PriceDialog products={data} missing={failure} onClose={onClose} />;
}

/** Looks up prices among the given products. */
export function PriceDialog({
  products,
  missing,
  onClose,
}: {
  products: readonly ProductRecord[] | undefined;
  /** Shown in place of the products if they couldn't be loaded. */
  missing?: ReactNode;
  onClose: () => void;
}) {
  const [text, setText] = useState('');
  /**
   * Whether the text was scanned. Then a short part of a barcode finds nothing, because several products may have it.
   */
  const [isScan, setIsScan] = useState(false);

  function onKeyDown({ key, currentTarget, nativeEvent }: KeyboardEvent<HTMLInputElement>) {
    if (key !== 'Enter') return;
    if (isEndOfBarcodeScan(nativeEvent, currentTarget.value)) setIsScan(true);
    // Select the text, so that the next scan replaces it.
    currentTarget.select();
  }

  return (
    <Dialog
      title="Check Price"
      note="Lookup only — nothing is added to the cart."
      onClose={onClose}
      over
      className="max-w-xl!"
      foot={
        <>
          <p className="mr-auto self-center text-sm text-ink-3 phone:hidden">
            Press <Key>Esc</Key> or <Key>F8</Key> to close.
          </p>
          <Button onClick={onClose}>Close</Button>
        </>
      }
    >
      <SearchField
        aria-label="Product"
        placeholder="Scan barcode, type product name, or search…"
        data-takes-scans
        value={text}
        onChange={(typed) => {
          setText(typed);
          setIsScan(false);
        }}
        onKeyDown={onKeyDown}
      />
      <div className="mt-3 h-95 overflow-y-auto phone:h-[50dvh]">
        {products ? <Prices products={products} text={text} isScan={isScan} /> : (missing ?? <Loading />)}
      </div>
    </Dialog>
  );
}

function Prices({ products, text, isScan }: { products: readonly ProductRecord[]; text: string; isScan: boolean }) {
  const wanted = useDeferredValue(text);
  const withBarcode = useMemo(() => indexBarcodes(products, allBarcodes), [products]);
  const found = useMemo(
    () => (isScan ? withBarcode(wanted) : lookUpProducts(products, wanted)),
    [products, withBarcode, wanted, isScan],
  );
  if (!wanted.trim()) {
    return <Hint>Scan a barcode, type a product name, or search to look up a price.</Hint>;
  }
  if (found.length === 0) {
    return (
      <Hint>
        No products match <b className="font-semibold text-ink">{wanted}</b>.
      </Hint>
    );
  }
  return (
    <ul className="divide-y divide-line">
      {found.map((product) => (
        <Price key={product.id} {...product} />
      ))}
    </ul>
  );
}

const Hint = ({ children }: { children: ReactNode }) => (
  <p className="px-6 py-12 text-center text-sm text-ink-2 wrap-anywhere">{children}</p>
);

function Price(product: ProductRecord) {
  const { name, categoryName, stock, pricePiece, priceWholesale, packsPerUnit, wholesaleUnit } = product;
  const [barcode] = allBarcodes(product);
  const place = useStockLabel();
  const unit = packsPerUnit > 1 ? ` / ${packsPerUnit} ${wholesaleUnit}` : '';
  return (
    <li className="flex items-center gap-4 py-2">
      <div className="min-w-0 flex-1">
        <div className="truncate text-sm font-semibold" title={name}>
          {name}
        </div>
        <div className="flex flex-wrap gap-x-3 text-xs text-ink-2">
          {categoryName && <span>{categoryName}</span>}
          {stock > 0 ? (
            <span className="money">{`${stock} ${place}`}</span>
          ) : (
            <span className="font-medium text-danger">Out of stock</span>
          )}
          {barcode && <span className="font-mono text-ink-3">{barcode}</span>}
        </div>
      </div>
      <div className="text-right">
        <div className="money text-xl font-semibold">{formatMoney(pricePiece)}</div>
        <div className="money text-xs text-ink-2">
          {`Wholesale: ${priceWholesale > 0 ? formatMoney(priceWholesale) + unit : '—'}`}
        </div>
      </div>
    </li>
  );
}
