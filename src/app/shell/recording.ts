import { useState } from 'react';
import { isRefusal, newEntryId } from './api.ts';
import { refresh } from './queries.ts';
import type { Resource } from './resources.ts';

/**
 * Sends the new record of a dialog idempotently: `await record((id) => adjustCashFund(…, { id, … }))`. After a lost
 * answer nobody knows whether the record was stored. Then `mayBeStored` is true, and the dialog must disable its
 * fields, so that a retry sends the same values. If somebody closes the dialog and soon sends the same values again,
 * `api.ts` keeps them from being stored twice. The given resources are refreshed after each try.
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
