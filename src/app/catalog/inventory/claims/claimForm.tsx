import { type ComponentProps, useState } from 'react';
import type { ProductRecord } from '../../../../domain/catalog/products.ts';
import type { Movable } from '../../../../domain/catalog/stockAdjustments.ts';
import type { SupplierReturnForm } from '../../../../domain/catalog/supplierReturns.ts';
import { useRecording } from '../../../shell/recording.ts';
import { NumericInput } from '../../../ui/index.ts';
import { ABOUT_STOCK, raiseClaim } from '../../api.ts';
import { useChangedStock } from '../../stockPlace.ts';

type Claim = Pick<SupplierReturnForm, 'type' | 'reason' | 'quantity'> & { notes: string };

/**
 * A claim as it is typed, and sent once; while `isOpen` nobody knows whether it has arrived. It begins with all that is in
 * stock: with one piece while this is the stock of all branches, for it leaves the shelf of one.
 */
export function useClaim(shownBranchId: number | undefined, product?: Stocked) {
  const { branchId, note: place } = useChangedStock(shownBranchId);
  const allOf = ({ stock, allowFraction }: Stocked) => {
    if (branchId !== shownBranchId) return 1;
    return allowFraction && stock > 0 ? stock : Math.max(1, Math.floor(stock));
  };
  const [claim, setClaim] = useState<Claim>(() => ({
    type: 'bad_order',
    reason: 'expired',
    quantity: product ? allOf(product) : 1,
    notes: '',
  }));
  const { record, isOpen } = useRecording(...ABOUT_STOCK);
  return {
    claim,
    allOf,
    change: (changes: Partial<Claim>) => setClaim((claim) => ({ ...claim, ...changes })),
    raise: (productId: number) =>
      record((syncId) => raiseClaim({ ...claim, syncId, productId, branchId, notes: claim.notes.trim() || undefined })),
    isOpen,
    place,
  };
}

type Stocked = Pick<ProductRecord, 'stock' | 'allowFraction'>;

/** Whole pieces, at least one; of goods sold by weight at least a gram. */
export const Pieces = ({
  of,
  ...props
}: Pick<ComponentProps<typeof NumericInput>, 'value' | 'autoFocus' | 'onChange'> & { of: Movable | undefined }) => (
  <NumericInput allowDecimal={!!of?.allowFraction} empty={1} least={of?.allowFraction ? 0.001 : 1} {...props} />
);
