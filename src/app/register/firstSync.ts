import { useEngineState } from '../shell/engineState.ts';

/** True on a phone that has not yet fetched what it sells: branches and products are still to come. */
export function useFirstSyncPending(): boolean {
  return useEngineState()?.pull.canSell === false;
}

export function syncNow(): void {
  // What comes of it shows in the answer above.
  globalThis.__orvekOffline?.triggerSync().catch(() => {});
}
