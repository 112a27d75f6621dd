import { type ComponentProps, useState } from 'react';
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
export function useClaim(stock: number, shownBranchId: number | undefined) {
  const { branchId, note: place } = useChangedStock(shownBranchId);
  const allOf = (stock: number) => (branchId === shownBranchId ? Math.max(1, Math.floor(stock)) : 1);
  const [claim, setClaim] = useState<Claim>(() => ({
    type: 'bad_order',
    reason: 'expired',
    quantity: allOf(stock),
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

/** Whole pieces, at least one. */
export const Pieces = (props: Pick<ComponentProps<typeof NumericInput>, 'value' | 'autoFocus' | 'onChange'>) => (
  <NumericInput allowDecimal={false} empty={1} least={1} {...props} />
);
