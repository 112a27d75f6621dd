/*
 * Checks the texts that describe the desktop sync: the badge, the result of a download, the
 * comparison with the cloud and the explanation of errors. Ages are computed from `Date.now()`, so
 * the clock is frozen around each test. Badge cases change only some fields of an idle status, and
 * several set two problems at once to fix which one wins.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import {
  type DesktopSyncStatus,
  describePullCounts,
  friendlySyncError,
  syncPillState,
  type Verdict,
  verifySummary,
} from './desktopSync.ts';

// The frozen time must be well above 0, because `syncPillState` takes a time of 0 as unknown.
beforeEach(() => void vi.useFakeTimers({ now: 1_000_000_000 }));
afterEach(() => void vi.useRealTimers());

const ago = (seconds: number) => Date.now() - seconds * 1000;
const none = { pending: 0, syncing: 0, failed: 0, dead: 0 };

/**
 * Each status is a function, because this table is built before `beforeEach` freezes the clock. An
 * `ago` called here directly would use the real time. 150 seconds give "2m ago", as minutes are
 * rounded down.
 */
const states: [label: string | undefined, status: () => Partial<DesktopSyncStatus>, tooltip?: string][] = [
  [undefined, () => ({ available: false })],
  [undefined, () => ({ counts: undefined })],
  ['Sync paused', () => ({ pull: { workerRunning: false, lastPullError: 'x' } })],
  ['Sync trouble', () => ({ pull: { lastPullError: 'no route' }, counts: { ...none, failed: 1 } })],
  ['2 stuck', () => ({ counts: { ...none, failed: 1, dead: 1 } }), '1 failed, 1 dead. Click to inspect and retry.'],
  ['Syncing…', () => ({ counts: { ...none, syncing: 4, pending: 1 } }), '4 entries in flight'],
  [
    '1 queued',
    () => ({ counts: { ...none, pending: 1 }, oldestPendingAt: ago(3) }),
    '1 change waiting to upload to cloud. Oldest: just now.',
  ],
  ['3 queued', () => ({ counts: { ...none, pending: 3 } }), '3 changes waiting to upload to cloud.'],
  ['All synced · 2m ago', () => ({ lastAttemptAt: ago(150) })],
  ['All synced', () => ({}), 'No pending sync entries'],
];
test.each(states)('the pill says %j', (label, status, tooltip) => {
  // An explicit `counts: undefined` replaces the empty queue.
  const pill = syncPillState({ available: true, counts: none, ...status() });
  expect(pill?.label).toBe(label);
  if (tooltip) expect(pill?.tooltip).toBe(tooltip);
});

test('the warning about a wrong server comes before all others', () => {
  expect(syncPillState({ available: true, counts: { ...none, failed: 3 } }, true)?.label).toBe('Wrong server');
});

// Names follow the function's own order, not that of the input. Zeros are dropped, and `users` is
// counted under the other rows.
test.each([
  [undefined, 'No counts reported.'],
  [{ orders: 0, users: 0 }, 'Nothing new to ingest (cloud has no rows since the last cursor).'],
  [{ products: 5, customers: 2, orders: 0, users: 3 }, '2 customers, 5 products + 3 other rows'],
  [{ users: 3 }, '+ 3 other rows'],
])('a pull of %j is described as "%s"', (counts, text) => {
  expect(describePullCounts(counts)).toBe(text);
});

test.each<[Partial<Record<Verdict, number>>, string, string]>([
  [{ in_sync: 40 }, 'All 40 tables match — local and cloud are fully in sync.', 'Good'],
  [{ in_sync: 3, mismatch: 2, cloud_unreachable: 1 }, 'Investigate: 2 mismatches, 1 unreachable.', 'Danger'],
  [{ in_sync: 3, local_ahead: 1 }, '3 in sync, 1 local-ahead — normal during active push/pull.', 'Amber'],
  [{}, ' — normal during active push/pull.', 'Amber'],
])('a comparison that found %j reads "%s"', (found, text, tone) => {
  // Every verdict needs a number, since one missing count would make the total NaN.
  const summary = { in_sync: 0, local_ahead: 0, cloud_ahead: 0, mismatch: 0, cloud_unreachable: 0, ...found };
  expect(verifySummary({ summary, rows: [] })).toEqual({ text, tone });
});

test('a harmless error is explained', () => {
  // Only the start of the text has to match the code.
  expect(friendlySyncError('STALE_TOMBSTONED: products')).toMatchObject({ isKnown: true });
  expect(friendlySyncError('no such table')).toEqual({ friendly: 'no such table', isKnown: false });
});
