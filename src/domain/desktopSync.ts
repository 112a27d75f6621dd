import { compactAgo, formatDateTime } from './dates.ts';
import { countOf } from './numbers.ts';

/** Milliseconds or an ISO text. */
type Time = number | string | null;

/** How far the desktop program's own server has synced with the cloud. */
export interface DesktopSyncStatus {
  /** Whether the server has a queue of changes to send. Without one there is no status to show. */
  available?: boolean;
  counts?: QueueCounts;
  oldestPendingAt?: Time;
  lastAttemptAt?: Time;
  /** The address that changes are sent to. */
  targetUrl?: string | null;
  pull?: DesktopPull | null;
  push?: DesktopPush | null;
}

/** The number of queued changes by state. `dead` ones are not retried any more. */
export interface QueueCounts {
  pending: number;
  syncing: number;
  failed: number;
  dead: number;
}

export interface DesktopPull {
  workerRunning?: boolean;
  lastPullAt?: Time;
  /** How the next pull works. "delta" fetches only what is new. */
  nextMode?: string;
  lastSyncedAt?: Time;
  lastPullError?: string | null;
  /** The name that an administrator gave this device. */
  deviceLabel?: string;
  lastPullErrorAt?: Time;
}

export interface DesktopPush {
  lastBatchError?: string | null;
  lastBatchErrorAt?: Time;
  consecutiveBatchFailures?: number;
  effectiveBatchSize?: number;
  configuredBatchSize?: number;
}

export interface SyncQueueEntry {
  id: number;
  tableName: string;
  op: string;
  attempts: number;
  syncId: string;
  enqueuedAt?: Time;
  lastError?: string | null;
}

export interface PullResult {
  ok?: boolean;
  mode?: string;
  counts?: Record<string, number>;
  error?: string;
}

export type Verdict = 'in_sync' | 'local_ahead' | 'cloud_ahead' | 'mismatch' | 'cloud_unreachable';

/** The row counts of tables on this device and in the cloud. `summary` has the number of tables by verdict. */
export interface SyncReconcileReport {
  summary: Record<Verdict, number>;
  cloudError?: string | null;
  rows: {
    table: string;
    local: TableCount;
    cloud: TableCount | null;
    delta: number | null;
    verdict: Verdict;
  }[];
}

interface TableCount {
  count: number;
  sum?: number | null;
}

type SyncTone = 'Danger' | 'Amber' | 'Info' | 'Good';

export interface SyncPill {
  label: string;
  tooltip: string;
  tone: SyncTone;
  sign: 'warning' | 'cut off' | 'busy' | 'cloud';
}

/**
 * The most important state of the sync, for the badge that shows it. Undefined if the server has no queue of changes.
 */
export function syncPillState(status: DesktopSyncStatus, isOldServer = false): SyncPill | undefined {
  const { available, counts, pull, oldestPendingAt, lastAttemptAt } = status;
  if (!available || !counts) return undefined;
  const { pending, syncing, failed, dead } = counts;
  if (isOldServer) {
    return {
      label: 'Wrong server',
      tooltip:
        "This terminal is still syncing to the old Render backend, not the current one — it's isolated from the rest of your devices. Click for details.",
      tone: 'Danger',
      sign: 'warning',
    };
  }
  if (pull?.workerRunning === false) {
    return {
      label: 'Sync paused',
      tooltip:
        "The background sync process isn't running — your device and staff logins are unaffected, but nothing is pushing to or pulling from the cloud right now. It retries automatically every couple of minutes; if this doesn't clear on its own, restart the app.",
      tone: 'Danger',
      sign: 'cut off',
    };
  }
  if (pull?.lastPullError) {
    const tried = pull.lastPullErrorAt ? ` (last tried ${formatDateTime(pull.lastPullErrorAt)})` : '';
    return {
      label: 'Sync trouble',
      tooltip: `Downloading cloud data is failing: ${pull.lastPullError}${tried}. It retries automatically; data on this device may be incomplete until it succeeds.`,
      tone: 'Amber',
      sign: 'warning',
    };
  }
  if (failed + dead > 0) {
    const tooltip = `${failed} failed, ${dead} dead. Click to inspect and retry.`;
    return { label: `${failed + dead} stuck`, tooltip, tone: 'Amber', sign: 'warning' };
  }
  if (syncing > 0) {
    return { label: 'Syncing…', tooltip: `${syncing} entries in flight`, tone: 'Info', sign: 'busy' };
  }
  if (pending > 0) {
    const oldest = shortAgo(oldestPendingAt);
    const tooltip = `${countOf(pending, 'change')} waiting to upload to cloud.${oldest && ` Oldest: ${oldest}.`}`;
    return { label: `${pending} queued`, tooltip, tone: 'Info', sign: 'cut off' };
  }
  const last = shortAgo(lastAttemptAt);
  return {
    label: last ? `All synced · ${last}` : 'All synced',
    tooltip: lastAttemptAt ? `Last sync attempt: ${formatDateTime(lastAttemptAt)}` : 'No pending sync entries',
    tone: 'Good',
    sign: 'cloud',
  };
}

const FRESH_MS = 5000;

/** Like `compactAgo`, but "just now" for the last five seconds, and empty for an unknown time. */
function shortAgo(time: Time | undefined): string {
  const at = time ? new Date(time).getTime() : Number.NaN;
  if (Number.isNaN(at)) return '';
  return Date.now() - at < FRESH_MS ? 'just now' : compactAgo(at);
}

const HARMLESS: readonly [code: string, meaning: string][] = [
  ['STALE_OUTDATED', 'A newer version was already saved to the cloud — this older change is safe to discard.'],
  ['STALE_TOMBSTONED', 'This record was deleted on the cloud — this change is safe to discard.'],
];

/** Explains an error that does no harm. For any other error, `isKnown` is false and the text is returned unchanged. */
export function friendlySyncError(error: string): { friendly: string; isKnown: boolean } {
  const known = HARMLESS.find(([code]) => error.startsWith(code));
  return { friendly: known?.[1] ?? error, isKnown: !!known };
}

/** What a pull has downloaded: "3 products, 12 orders + 4 other rows". */
export function describePullCounts(counts: Record<string, number> | undefined): string {
  if (!counts) return 'No counts reported.';
  const { customers = 0, products = 0, orders = 0, promotions = 0, ...others } = counts;
  const named = Object.entries({ customers, products, orders, promotions }).filter(([, count]) => count > 0);
  const rest = Object.values(others).reduce((sum, count) => sum + count, 0);
  if (named.length === 0 && rest === 0) return 'Nothing new to ingest (cloud has no rows since the last cursor).';
  const parts = [named.map(([name, count]) => `${count} ${name}`).join(', '), rest > 0 && `+ ${rest} other rows`];
  return parts.filter(Boolean).join(' ');
}

export function verifySummary({ summary, cloudError }: SyncReconcileReport): { text: string; tone: SyncTone } {
  const { in_sync, local_ahead, cloud_ahead, mismatch, cloud_unreachable } = summary;
  const total = in_sync + local_ahead + cloud_ahead + mismatch + cloud_unreachable;
  const listed = (parts: [number, string][]) =>
    parts
      .filter(([count]) => count > 0)
      .map((part) => part.join(' '))
      .join(', ');
  if (cloudError) return { text: `Cloud unreachable: ${cloudError}`, tone: 'Danger' };
  if (total > 0 && in_sync === total) {
    return { text: `All ${total} tables match — local and cloud are fully in sync.`, tone: 'Good' };
  }
  if (mismatch + cloud_unreachable > 0) {
    const found = listed([
      [mismatch, mismatch === 1 ? 'mismatch' : 'mismatches'],
      [cloud_unreachable, 'unreachable'],
    ]);
    return { text: `Investigate: ${found}.`, tone: 'Danger' };
  }
  const found = listed([
    [in_sync, 'in sync'],
    [local_ahead, 'local-ahead'],
    [cloud_ahead, 'cloud-ahead'],
  ]);
  return { text: `${found} — normal during active push/pull.`, tone: 'Amber' };
}
