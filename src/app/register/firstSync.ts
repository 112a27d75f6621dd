import { CLOCK_TOLERANCE_MS } from '../../domain/dates.ts';
import type { PullState } from '../../domain/deviceSync.ts';
import { countOf } from '../../domain/numbers.ts';
import { useEngineState } from '../shell/engineState.ts';

/** Whether a phone is still downloading what it needs to sell: branches and products. */
export function useFirstSyncPending(): boolean {
  return useFetching()?.canSell === false;
}

export const LEDGERS_PENDING =
  'This phone is still downloading customer balances and points. Credit and points will work when it is done.';

/** Whether the first sync of a phone is still running. Debts and points come late, and are too low until then. */
export function useLedgersPending(): boolean {
  return useFetching()?.lastSyncedAt === null;
}

/** The state of the sync. Undefined in a browser, and on a phone without own data, which both ask the server. */
function useFetching(): PullState | undefined {
  const engine = useEngineState();
  return engine?.engineError ? undefined : engine?.pull;
}

/**
 * The difference between this phone's clock and that of the store server, as "2 hours". Undefined if it is too small to
 * matter.
 */
export function useClockDifference(): string | undefined {
  const { clockBehind = 0 } = useFetching() ?? {};
  const minutes = Math.round(Math.abs(clockBehind) / 60_000);
  if (Math.abs(clockBehind) < CLOCK_TOLERANCE_MS) return undefined;
  const [count, unit] =
    minutes < 120 ? [minutes, 'minute'] : minutes < 2880 ? [minutes / 60, 'hour'] : [minutes / 1440, 'day'];
  return countOf(Math.round(count), unit);
}

export function syncNow(): void {
  // Ignore failures here, because `useEngineState` reports them.
  globalThis.__orvekOffline?.triggerSync().catch(() => {});
}
