import { useState } from 'react';
import { isRefusal, newEntryId } from './api.ts';
import { refresh } from './queries.ts';
import type { Resource } from './resources.ts';

/**
 * Records what a dialog has typed, once, however often it is sent: `await record((id) => adjustCashFund(…, { id, … }))`.
 * After a try without an answer nobody knows whether it was stored: as long as `isOpen`, what was typed stays as it is, and
 * who closes the dialog and types the same once more records nothing twice (`api.ts` sees to that). The given resources are
 * read anew each time.
 */
export function useRecording(...resources: Resource[]) {
  const [isOpen, setIsOpen] = useState(false);
  const [id, setId] = useState(newEntryId);

  async function record(send: (id: string) => Promise<unknown>) {
    try {
      await send(id);
      setId(newEntryId);
      setIsOpen(false);
    } catch (error) {
      setIsOpen(!isRefusal(error));
      throw error;
    } finally {
      await refresh(...resources);
    }
  }
  return { record, isOpen };
}
