import { type KeyboardEvent, useDeferredValue, useMemo, useState } from 'react';
import { indexBarcodes } from '../../../../domain/catalog/barcodes.ts';
import { lookUpProducts } from '../../../../domain/catalog/productLookup.ts';
import { allBarcodes, type ProductRecord } from '../../../../domain/catalog/products.ts';
import type { ClaimReason } from '../../../../domain/catalog/supplierReturns.ts';
import { formatMoney } from '../../../../domain/money.ts';
import { withoutRoundingNoise } from '../../../../domain/numbers.ts';
import {
  Button,
  choicesOf,
  EmojiText,
  Field,
  FormDialog,
  isEndOfBarcodeScan,
  look,
  refuseUnknownCode,
  SearchField,
  Segments,
  Select,
  TextArea,
} from '../../../ui/index.ts';
import { QuantityInput, useClaim } from './claimForm.tsx';

const MOST_PIECES = 9999;

const reasons = choicesOf<ClaimReason>({
  expired: 'Expired (past shelf life)',
  damaged: 'Damaged (broken / dented / leaking)',
  defective: 'Defective (factory fault)',
  other: 'Other',
});

/** Reports bad goods that nobody noticed when they were delivered. Cashiers can do that, too. */
export function ReportMissedLossDialog({
  products: catalogue,
  stockOf,
  branchId,
  onClose,
}: {
  products: readonly ProductRecord[];
  /** The stock of a product in the branch, or in the whole shop without a `branchId`. */
  stockOf: (product: ProductRecord) => number;
  branchId: number | undefined;
  onClose: () => void;
}) {
  const products = useMemo(
    () => catalogue.map((product) => ({ ...product, stock: stockOf(product) })),
    [catalogue, stockOf],
  );
  const [product, setProduct] = useState<ProductRecord>();
  const { claim, startQuantityOf, change, raise, mayBeStored, place } = useClaim(branchId);
  const { type, reason, quantity, notes } = claim;
  const isClaim = type === 'bad_order';

  function pick(picked: ProductRecord) {
    setProduct(picked);
    change({ quantity: Math.min(startQuantityOf(picked), MOST_PIECES) });
  }

  return (
    <FormDialog
      title="🚨 Report Missed Loss"
      note="Report an expired, damaged, or spoiled item that was missed during the supplier's delivery. Pick BO claim if the supplier should replace; pick Write-off if it's a genuine loss."
      className="max-w-xl!"
      result={product && <Impact product={product} quantity={quantity} isClaim={isClaim} />}
      act={isClaim ? '📦 File BO Claim' : '🗑 Write Off'}
      kind={isClaim ? 'main' : 'danger'}
      doing="Submitting…"
      obstacle={!product && 'Pick a product first.'}
      save={() => raise(product!.id)}
      onClose={onClose}
    >
      {!product ? (
        <FindProduct products={products} onPick={pick} />
      ) : (
        <fieldset disabled={mayBeStored} className="space-y-4">
          <div className="flex items-center gap-3 rounded-md bg-surface-2 px-3 py-2">
            <div className="min-w-0 flex-1 text-sm">
              <div className="font-semibold wrap-anywhere">{product.name}</div>
              <div className="money whitespace-normal text-ink-2">
                {`Stock: ${product.stock} ${place ? `${place.beside} ` : ''}· Cost: ${formatMoney(product.costPrice)}/unit`}
                {product.supplierName && ` · Supplier: ${product.supplierName}`}
                {place?.hint && <span className="block">{place.hint}</span>}
              </div>
            </div>
            <Button size="small" onClick={() => setProduct(undefined)}>
              Change
            </Button>
          </div>
          <div className="grid grid-cols-2 gap-4 phone:grid-cols-1">
            <Field required label="Quantity">
              <QuantityInput of={product} autoFocus value={quantity} onChange={(quantity) => change({ quantity })} />
            </Field>
            <Field required label="Reason">
              <Select options={reasons} value={reason} onChange={(reason) => change({ reason })} />
            </Field>
          </div>
          <div>
            <span className={look.label}>
              Disposition <span className="text-danger">*</span>
            </span>
            <Segments
              label="Disposition"
              options={[
                { value: 'bad_order', label: <Disposition name="📦 BO Claim" note="Supplier should replace" /> },
                { value: 'return', label: <Disposition name="🗑 Write-off" note="Really spoiled, no claim" /> },
              ]}
              chosen={type}
              onChange={(type) => change({ type })}
              partClass="h-auto! py-1.5"
            />
          </div>
          <Field label="Notes (optional)">
            <TextArea
              rows={2}
              placeholder="e.g. found on bottom shelf, box wet on delivery, etc."
              value={notes}
              onChange={(notes) => change({ notes })}
            />
          </Field>
        </fieldset>
      )}
    </FormDialog>
  );
}

const MOST_FOUND = 25;

function FindProduct({
  products,
  onPick,
}: {
  products: readonly ProductRecord[];
  onPick: (product: ProductRecord) => void;
}) {
  const [text, setText] = useState('');
  const wanted = useDeferredValue(text.trim());
  const found = useMemo(() => lookUpProducts(products, wanted, MOST_FOUND), [products, wanted]);
  const withBarcode = useMemo(() => indexBarcodes(products, allBarcodes), [products]);

  function onKeyDown(event: KeyboardEvent) {
    if (event.key !== 'Enter' || event.nativeEvent.isComposing) return;
    event.preventDefault();
    const [scanned] = withBarcode(text);
    if (!scanned && isEndOfBarcodeScan(event.nativeEvent, text)) return refuseUnknownCode(text);
    const picked = scanned ?? lookUpProducts(products, text, MOST_FOUND)[0];
    if (picked) onPick(picked);
  }

  return (
    <>
      <Field label="Search Product (or scan barcode)">
        <SearchField
          autoFocus
          data-takes-scans
          placeholder="Type a product name, or scan a barcode and press Enter…"
          value={text}
          onChange={setText}
          onKeyDown={onKeyDown}
        />
      </Field>
      <div className="mt-3 h-72 overflow-y-auto phone:h-[45dvh]">
        {found.length > 0 && (
          <ul className={look.pickList}>
            {found.map((product) => (
              <li key={product.id}>
                <button type="button" className={look.pick} onClick={() => onPick(product)}>
                  <span className="min-w-0 flex-1">
                    <span className="block font-medium wrap-anywhere">{product.name}</span>
                    <span className="money block text-xs whitespace-normal text-ink-2">
                      {`Stock: ${product.stock} · Cost: ${formatMoney(product.costPrice)}`}
                      {product.supplierName && ` · ${product.supplierName}`}
                    </span>
                  </span>
                </button>
              </li>
            ))}
          </ul>
        )}
        {wanted && found.length === 0 && (
          <p className="px-6 py-10 text-center text-sm text-ink-2 wrap-anywhere">
            {`No products match "${wanted}". Scanner input also matches against barcodes.`}
          </p>
        )}
      </div>
    </>
  );
}

function Disposition({ name, note }: { name: string; note: string }) {
  return (
    <span className="text-center whitespace-normal">
      <EmojiText>{name}</EmojiText>
      <span className="block text-xs font-normal text-ink-2">{note}</span>
    </span>
  );
}

function Impact({ product, quantity, isClaim }: { product: ProductRecord; quantity: number; isClaim: boolean }) {
  const { stock, costPrice } = product;
  return (
    <p className="text-sm">
      <b className="font-semibold">Impact:</b>{' '}
      {`Stock will drop by ${quantity} (${stock} → ${withoutRoundingNoise(stock - quantity)}). Estimated value: ${formatMoney(quantity * costPrice)}.`}
      {isClaim
        ? ' A BO claim will be opened in Supplier Returns — supplier should replace.'
        : ' Recorded as write-off — admin can settle later in Supplier Returns.'}
    </p>
  );
}
