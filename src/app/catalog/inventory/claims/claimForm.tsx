import { type ComponentProps, useState } from 'react';
import type { ProductRecord } from '../../../../domain/catalog/products.ts';
import type { FractionRule } from '../../../../domain/catalog/stockAdjustments.ts';
import type { SupplierReturnForm } from '../../../../domain/catalog/supplierReturns.ts';
import { useRecording } from '../../../shell/recording.ts';
import { NumericInput } from '../../../ui/index.ts';
import { raiseClaim, STOCK_RESOURCES } from '../../api.ts';
import { useBranchToChange } from '../../stockPlace.ts';

type Claim = Pick<SupplierReturnForm, 'type' | 'reason' | 'quantity'> & { notes: string };

/**
 * The draft of a claim, and `raise`, which sends it idempotently. While `mayBeStored` is true, the draft must not
 * change, because the server may have stored it. The quantity usually begins with the stock. If the page shows the
 * stock of all branches, it begins with 1, because the goods leave only one of them.
 */
export function useClaim(shownBranchId: number | undefined, product?: Stocked) {
  const { branchId, note: place } = useBranchToChange(shownBranchId);
  const startQuantityOf = ({ stock, allowFraction }: Stocked) => {
    if (branchId !== shownBranchId) return 1;
    return allowFraction && stock > 0 ? stock : Math.max(1, Math.floor(stock));
  };
  const [claim, setClaim] = useState<Claim>(() => ({
    type: 'bad_order',
    reason: 'expired',
    quantity: product ? startQuantityOf(product) : 1,
    notes: '',
  }));
  const { record, mayBeStored } = useRecording(...STOCK_RESOURCES);
  return {
    claim,
    startQuantityOf,
    change: (changes: Partial<Claim>) => setClaim((claim) => ({ ...claim, ...changes })),
    raise: (productId: number) =>
      record((syncId) => raiseClaim({ ...claim, syncId, productId, branchId, notes: claim.notes.trim() || undefined })),
    mayBeStored,
    place,
  };
}

type Stocked = Pick<ProductRecord, 'stock' | 'allowFraction'>;

/** A field for a quantity: at least one whole piece, or for goods sold by weight, at least a gram. */
export const QuantityInput = ({
  of,
  ...props
}: Pick<ComponentProps<typeof NumericInput>, 'value' | 'autoFocus' | 'onChange'> & {
  of: FractionRule | undefined;
}) => <NumericInput allowDecimal={!!of?.allowFraction} empty={1} least={of?.allowFraction ? 0.001 : 1} {...props} />;
