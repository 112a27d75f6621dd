import { type ComponentProps, useState } from 'react';
import type { SupplierReturnForm } from '../../../../domain/catalog/supplierReturns.ts';
import { useRecording } from '../../../shell/recording.ts';
import { NumericInput } from '../../../ui/index.ts';
import { ABOUT_STOCK, raiseClaim } from '../../api.ts';
import { useChangedStock } from '../../stockPlace.ts';

type Claim = Pick<SupplierReturnForm, 'type' | 'reason' | 'quantity'> & { notes: string };

/** A claim as it is typed, and sent once; while `isOpen` nobody knows whether it has arrived. */
export function useClaim(quantity: number, shownBranchId: number | undefined) {
  const { branchId, note: place } = useChangedStock(shownBranchId);
  const [claim, setClaim] = useState<Claim>({ type: 'bad_order', reason: 'expired', quantity, notes: '' });
  const { record, isOpen } = useRecording(...ABOUT_STOCK);
  return {
    claim,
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
