import { afterEach, expect, test, vi } from 'vitest';
import { startLiveSync } from './liveSync.ts';
import { refresh } from './queries.ts';

vi.mock('./queries.ts', () => ({ refresh: vi.fn(), refreshEverything: vi.fn() }));
vi.mock('./newVersion.tsx', () => ({ lookForNewVersion: vi.fn() }));
afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

test.each([
  ['at once and then every few seconds', 50, 4],
  ['after ten seconds at the latest, however slow the network', 2000, 13],
])('data that change while they are read are read again %s', async (_, readMs, seconds) => {
  vi.useFakeTimers();
  vi.stubGlobal('window', new EventTarget());
  vi.stubGlobal('__orvekOffline', {});
  vi.mocked(refresh).mockImplementation(() => new Promise((resolve) => setTimeout(resolve, readMs)));
  startLiveSync();
  const change = () => window.dispatchEvent(new CustomEvent('orvek:changed', { detail: 'sync:promotions' }));
  vi.mocked(refresh).mockClear();
  change();
  change();
  expect(refresh).toHaveBeenCalledTimes(1);
  await vi.advanceTimersByTimeAsync(seconds * 1000);
  expect(refresh).toHaveBeenCalledTimes(2);
  await vi.advanceTimersByTimeAsync(60_000);
});
