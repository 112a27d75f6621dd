import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { fetchUntilThere, reloadOnce } from './missedScripts.ts';

const reload = vi.fn();
let form: object | null;
beforeEach(() => {
  vi.useFakeTimers();
  form = null;
  const stored = new Map<string, string>();
  vi.stubGlobal('sessionStorage', {
    getItem: (key: string) => stored.get(key),
    setItem: (key: string, value: string) => stored.set(key, value),
    removeItem: (key: string) => stored.delete(key),
  });
  vi.stubGlobal('location', { reload });
  vi.stubGlobal('document', { querySelector: () => form });
  vi.stubGlobal('fetch', async () => new Response());
});
afterEach(() => {
  vi.useRealTimers();
  reload.mockReset();
});

/** Fails like the loader of the build when a script can't be loaded. */
function miss(): never {
  const payload = new Error('Failed to fetch dynamically imported module');
  void reloadOnce(Object.assign(new Event('vite:preloadError'), { payload }));
  throw payload;
}

test('a script that fails once is loaded again without reloading the page', async () => {
  const load = vi.fn(async () => 'dialogs').mockImplementationOnce(async () => miss());
  const script = fetchUntilThere(load);
  await vi.advanceTimersByTimeAsync(2_000);
  expect(await script).toBe('dialogs');
  expect(reload).not.toHaveBeenCalled();
});

test('for a missing script the page is reloaded once, and never while a form is open', async () => {
  form = {};
  void fetchUntilThere(async () => miss());
  await vi.advanceTimersByTimeAsync(60_000);
  expect(reload).not.toHaveBeenCalled();
  form = null;
  await vi.advanceTimersByTimeAsync(600_000);
  expect(reload).toHaveBeenCalledOnce();
});
