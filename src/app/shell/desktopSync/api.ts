import { useQuery } from '@tanstack/react-query';
import type {
  DesktopSyncStatus,
  PullResult,
  QueueCounts,
  SyncQueueEntry,
  SyncReconcileReport,
} from '../../../domain/desktopSync.ts';
import { deviceHeaders } from '../platform.ts';

// Requests to the server within the desktop program, which syncs with the cloud in the background.

const desktopApiBase = (): string => globalThis.orvekDesktop?.apiBaseUrl ?? '';

/** The sync status of the desktop program. Undefined outside of its offline mode. */
export function useDesktopSyncStatus({ refetchMs = 10_000, wanted = true } = {}): DesktopSyncStatus | undefined {
  const { data } = useQuery({
    queryKey: ['sync-status'],
    queryFn: fetchDesktopSyncStatus,
    enabled: wanted && globalThis.orvekDesktop?.mode === 'offline',
    refetchInterval: refetchMs,
    refetchOnWindowFocus: 'always',
  });
  return data;
}

async function fetchDesktopSyncStatus(): Promise<DesktopSyncStatus> {
  const response = await ask('GET', '/api/sync/status');
  if (response.status === 401) return { available: false };
  return read(response, 'sync status');
}

export type StuckOrWaiting = keyof Omit<QueueCounts, 'syncing'>;

export const fetchSyncEntries = async (status: StuckOrWaiting): Promise<SyncQueueEntry[]> =>
  read(await ask('GET', `/api/sync/entries?status=${status}&limit=200`), 'sync entries');

export const retrySyncEntry = async (id: number): Promise<void> =>
  read(await ask('POST', `/api/sync/entries/${id}/retry`), 'retry');

export const discardSyncEntry = async (id: number): Promise<void> =>
  read(await ask('DELETE', `/api/sync/entries/${id}`), 'discard');

export const retryAllSyncEntries = async (): Promise<{ retried: number }> =>
  read(await ask('POST', '/api/sync/entries/retry-all'), 'retry-all');

export const discardAllSyncEntries = async (): Promise<{ discarded: number }> =>
  read(await ask('DELETE', '/api/sync/entries/discard-all'), 'discard-all');

export const reconcileSync = async (): Promise<SyncReconcileReport> =>
  read(await ask('GET', '/api/sync/reconcile'), 'reconcile');

export async function requestPullNow(forceFull: boolean): Promise<PullResult> {
  const response = await ask('POST', '/api/sync/pull-now', { forceFull });
  const answer: PullResult = await response.json().catch(() => ({}));
  return response.ok ? answer : { ok: false, error: answer.error || `pull-now ${response.status}` };
}

/** Signs the desktop program in to the cloud again, with the owner's password, so that it can go on syncing. */
export async function resumeSync(credentials: { email: string; password: string }) {
  const response = await ask('POST', '/api/orvek/login', credentials).catch(() => undefined);
  const answer = await response?.json().catch(() => undefined);
  if (!response || !answer) throw new Error('Network error. Please try again.');
  if (!response.ok) throw new Error(answer.error || 'Sign-in failed.');
}

function ask(method: string, path: string, body?: object): Promise<Response> {
  const headers = { ...deviceHeaders(), ...(body && { 'content-type': 'application/json' }) };
  return fetch(desktopApiBase() + path, {
    method,
    credentials: 'include',
    headers,
    body: body && JSON.stringify(body),
  });
}

/**
 * Reads the JSON of an answer. If the server has refused, it throws the server's message, or the name of the call with
 * the HTTP status.
 */
async function read<Answer>(response: Response, call: string): Promise<Answer> {
  const text = await response.text();
  if (!response.ok) throw new Error(text || `${call} ${response.status}`);
  return JSON.parse(text || 'null');
}
