import { useEngineState } from '../shell/engineState.ts';

/** True on a phone that has not yet fetched the shop's data: branches and products are still to come. */
export function useFirstSyncPending(): boolean {
  return useEngineState()?.pull.lastSyncedAt === null;
}

export function syncNow(): void {
  // What comes of it shows in the answer above.
  globalThis.__orvekOffline?.triggerSync().catch(() => {});
}
