import { CLOCK_TOLERANCE_MS } from '../../domain/dates.ts';
import type { PullState } from '../../domain/deviceSync.ts';
import { countOf } from '../../domain/numbers.ts';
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

/** "2 hours": between this phone's clock and that of the shop's server; nothing while that makes no difference. */
export function useClockDifference(): string | undefined {
  const { clockBehind = 0 } = useFetching() ?? {};
  const minutes = Math.round(Math.abs(clockBehind) / 60_000);
  if (Math.abs(clockBehind) < CLOCK_TOLERANCE_MS) return undefined;
  const [count, unit] =
    minutes < 120 ? [minutes, 'minute'] : minutes < 2880 ? [minutes / 60, 'hour'] : [minutes / 1440, 'day'];
  return countOf(Math.round(count), unit);
}

export function syncNow(): void {
  // What comes of it shows in the answer above.
  globalThis.__orvekOffline?.triggerSync().catch(() => {});
}
