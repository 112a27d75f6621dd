import type { PullState } from '../../domain/deviceSync.ts';
import { useEngineState } from '../shell/engineState.ts';

/** True on a phone that has not yet fetched what it sells: branches and products are still to come. */
export function useFirstSyncPending(): boolean {
  return useFetching()?.canSell === false;
}

export const LEDGERS_PENDING =
  'This phone is still fetching what customers owe and have collected. Credit and points wait until that is done.';

/** True on a phone whose first fetch has not ended: debts and points come last, and are too low until then. */
export function useLedgersPending(): boolean {
  return useFetching()?.lastSyncedAt === null;
}

/** Nothing in a browser, nor on a phone that keeps no data: both ask the server. */
function useFetching(): PullState | undefined {
  const engine = useEngineState();
  return engine?.engineError ? undefined : engine?.pull;
}

export function syncNow(): void {
  // What comes of it shows in the answer above.
  globalThis.__orvekOffline?.triggerSync().catch(() => {});
}
