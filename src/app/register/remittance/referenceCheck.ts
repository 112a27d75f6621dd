import { useEffect, useState } from 'react';
import type { ReferenceUse } from '../../../domain/register/remittance.ts';
import { checkRemittanceRef } from '../api.ts';

export interface ReferenceCheck {
  /** "idle" without a number, or if the server does not answer. */
  state: 'idle' | 'checking' | 'ok' | 'duplicate';
  /** The number of the remittance that already has this reference. */
  txnNumber?: string;
}

const CHECK_DELAY_MS = 500;

/** Checks whether a reference number was used before. Debounced while somebody types. */
export function useRemittanceRefCheck(typed: string, editedId?: number): ReferenceCheck {
  const reference = typed.trim();
  const [uses, setUses] = useState<Record<string, ReferenceUse | 'unknown'>>({});
  const use = uses[reference];
  const isAsked = reference !== '' && use === undefined;
  useEffect(() => {
    if (!isAsked) return;
    const timer = setTimeout(async () => {
      const use = await checkRemittanceRef(reference, editedId).catch(() => 'unknown' as const);
      setUses((uses) => ({ ...uses, [reference]: use }));
    }, CHECK_DELAY_MS);
    return () => clearTimeout(timer);
  }, [isAsked, reference, editedId]);

  if (isAsked) return { state: 'checking' };
  // Without an answer the form can still be saved. It then repeats the check for a new transaction, but not for an edit.
  if (!use || use === 'unknown') return { state: 'idle' };
  return use.exists ? { state: 'duplicate', txnNumber: use.txnNumber } : { state: 'ok' };
}
