import type { ProductRecord } from '../../../../domain/catalog/products.ts';
import type { ClaimReason } from '../../../../domain/catalog/supplierReturns.ts';
import { formatMoney } from '../../../../domain/money.ts';
import { withoutRoundingNoise } from '../../../../domain/numbers.ts';
import { choicesOf, cx, EmojiText, Field, FormDialog, look, Segments, Select, TextArea } from '../../../ui/index.ts';
import { QuantityInput, useClaim } from './claimForm.tsx';

const types = [
  {
    value: 'bad_order',
    label: 'Bad Order (BO)',
    title:
      'Goods flagged as defective, awaiting supplier inspection/pickup. Sellable stock is reduced; supplier decides what to do next.',
  },
  {
    value: 'return',
    label: 'Return to Supplier',
    title: 'Goods physically given back to the supplier on the spot.',
  },
] as const;

const reasons = choicesOf<ClaimReason>({
  expired: 'Expired',
  damaged: 'Damaged (physical)',
  defective: 'Defective (factory)',
  other: 'Other',
});

/** Takes bad goods off the shelf, for the supplier to replace or pay. */
export function SupplierReturnDialog({
  product,
  stock,
  branchId,
  onClose,
}: {
  product: ProductRecord;
  /** The stock of the product in the branch, or in the whole shop without a `branchId`. */
  stock: number;
  branchId: number | undefined;
  onClose: () => void;
}) {
  const { costPrice, supplierName } = product;
  const { claim, change, raise, mayBeStored, place } = useClaim(branchId, { ...product, stock });
  const { type, reason, quantity, notes } = claim;
  const stockAfter = withoutRoundingNoise(stock - quantity);
  const supplier = supplierName ? ` · Supplier: ${supplierName}` : '';

  return (
    <FormDialog
      title="Return / Bad Order"
      note={
        <>
          <span className="font-medium text-ink wrap-anywhere">{product.name}</span>
          <br />
          {`Current stock: ${stock} ${place ? `${place.beside} ` : ''}· Cost: ${formatMoney(costPrice)}/unit${supplier}`}
          {place?.hint && <span className="block">{place.hint}</span>}
        </>
      }
      result={
        <dl className="space-y-1 text-sm">
          <Sum name="Estimated claim value">{formatMoney(quantity * costPrice)}</Sum>
          <Sum name="Stock after claim" tone={cx(stockAfter < 0 && 'text-danger')}>
            {stockAfter}
          </Sum>
        </dl>
      }
      act={`Raise claim (-${quantity} stock)`}
      doing="Raising claim…"
      save={() => raise(product.id)}
      onClose={onClose}
    >
      <fieldset disabled={mayBeStored} className="space-y-4">
        <div>
          <span className={look.label}>Type</span>
          <Segments label="Type" options={types} chosen={type} onChange={(type) => change({ type })} />
        </div>
        <Field label="Reason">
          <Select options={reasons} value={reason} onChange={(reason) => change({ reason })} />
        </Field>
        <Field label="Quantity" beside={`of ${stock} ${place?.beside ?? 'in stock'}`}>
          <QuantityInput of={product} value={quantity} onChange={(quantity) => change({ quantity })} />
        </Field>
        {!supplierName && (
          <p className="text-sm text-amber">
            <EmojiText>
              ⚠ This product has no linked supplier. The claim will be raised without one — you can identify the
              supplier when settling.
            </EmojiText>
          </p>
        )}
        <Field label="Notes (optional)">
          <TextArea
            rows={2}
            placeholder="e.g. batch #, exp date, who picked up, etc."
            value={notes}
            onChange={(notes) => change({ notes })}
          />
        </Field>
      </fieldset>
    </FormDialog>
  );
}

function Sum({ name, tone, children }: { name: string; tone?: string; children: string | number }) {
  return (
    <div className="flex justify-between gap-4">
      <dt className="text-ink-2">{name}</dt>
      <dd className={cx('money font-semibold', tone)}>{children}</dd>
    </div>
  );
}
