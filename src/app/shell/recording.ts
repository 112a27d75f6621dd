import { useState } from 'react';
import { isRefusal, newEntryId } from './api.ts';
import { refresh } from './queries.ts';
import type { Resource } from './resources.ts';

/**
 * Records the entry of a dialog idempotently: `await record((id) => adjustCashFund(…, { id, … }))`. After a lost answer
 * nobody knows whether the entry was stored. Then `mayBeStored` is true, and the dialog must not change the typed
 * values. If somebody closes the dialog and types the same again, `api.ts` keeps it from being stored twice. The given
 * resources are refreshed each time.
 */
export function useRecording(...resources: Resource[]) {
  const [mayBeStored, setMayBeStored] = useState(false);
  const [id, setId] = useState(newEntryId);

  async function record(send: (id: string) => Promise<unknown>) {
    try {
      await send(id);
      setId(newEntryId);
      setMayBeStored(false);
    } catch (error) {
      setMayBeStored(!isRefusal(error));
      throw error;
    } finally {
      await refresh(...resources);
    }
  }
  return { record, mayBeStored };
}
