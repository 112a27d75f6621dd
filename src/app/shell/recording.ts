import { useRef, useState } from 'react';
import { ApiError, randomId } from './api.ts';
import { refresh } from './queries.ts';
import type { Resource } from './resources.ts';

/**
 * Records what a dialog has typed, once, however often it is sent: `await record((id) => adjustCashFund(…, { id, … }))`.
 * Of several steps those that are done are not sent again. After a try without an answer nobody knows whether it was
 * stored: as long as `isOpen`, what was typed stays as it is, and who closes the dialog and types the same once more records
 * nothing twice (`api.ts` sees to that). The given resources are read anew each time.
 */
export function useRecording(...resources: Resource[]) {
  const [isOpen, setIsOpen] = useState(false);
  const recording = useRef({ id: randomId(), done: 0 });

  async function record(...steps: ((id: string) => Promise<unknown>)[]) {
    const { id, done } = recording.current;
    try {
      for (const [at, send] of steps.slice(done).entries()) {
        await send(`${id}-${done + at}`);
        recording.current.done++;
      }
      recording.current = { id: randomId(), done: 0 };
      setIsOpen(false);
    } catch (error) {
      const isRefused = error instanceof ApiError && error.status < 500;
      setIsOpen(recording.current.done > 0 || !isRefused);
      throw error;
    } finally {
      await refresh(...resources);
    }
  }
  return { record, isOpen };
}
