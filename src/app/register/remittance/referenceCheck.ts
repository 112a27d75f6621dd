import { useEffect, useState } from 'react';
import type { ReferenceUse } from '../../../domain/register/remittance.ts';
import { checkRemittanceRef } from '../api.ts';

export interface ReferenceCheck {
  /** "idle" while there is nothing to say: no number yet, or no answer. */
  state: 'idle' | 'checking' | 'ok' | 'duplicate';
  /** The transaction that has used it. */
  txnNumber?: string;
}

const CHECK_DELAY_MS = 500;

/** Asks, once the typing has stopped, whether a reference number was used before. */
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
  // Without an answer it can be saved: the server looks again.
  if (!use || use === 'unknown') return { state: 'idle' };
  return use.exists ? { state: 'duplicate', txnNumber: use.txnNumber } : { state: 'ok' };
}
