/*
 * Checks which theme a device starts with, and that storage which fails leads to a fallback, not
 * an error. Each test swaps the global `localStorage` for a map in memory, and the cleanup keeps
 * these stubs out of the next test.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { localStoreGet, localStoreSet } from './localStore.ts';
import { readInitialTheme } from './theme.ts';

afterEach(() => {
  vi.unstubAllGlobals();
  vi.restoreAllMocks();
});

function keeping(stored: Record<string, string>) {
  const kept = new Map(Object.entries(stored));
  vi.stubGlobal('localStorage', {
    getItem: (key: string) => kept.get(key) ?? null,
    setItem: (key: string, value: string) => kept.set(key, value),
  });
}

// Quotes are stripped before the lookup, so the first two rows agree. In the third, "gone" is no
// theme id, so `orvek-dark` decides.
test.each([
  [{ 'orvek-theme': '"velocity"' }, 'velocity'],
  [{ 'orvek-theme': 'velocity' }, 'velocity'],
  [{ 'orvek-theme': '"gone"', 'orvek-dark': '1' }, 'dark'],
  [{}, 'light'],
])('a device that has stored %j starts with the theme "%s"', (stored, theme) => {
  keeping(stored);
  expect(readInitialTheme()).toBe(theme);
});

test('a preference that cannot be read or stored causes no error', async () => {
  const warning = vi.spyOn(console, 'warn').mockImplementation(() => {});
  keeping({ broken: 'no JSON' });
  localStoreSet('layout', { tiles: true });
  expect(await localStoreGet('layout')).toEqual({ tiles: true });
  expect(await localStoreGet('broken', 'list')).toBe('list');
  expect(warning).toHaveBeenCalledWith('[localStore.get(broken)] failed:', expect.any(SyntaxError));

  // `localStoreSet` has to catch this rejection itself, because Vitest fails a run that leaves one
  // unhandled.
  const refused = async () => Promise.reject(new Error('no room'));
  vi.stubGlobal('orvekDesktop', { localStore: { get: async () => undefined, set: refused } });
  localStoreSet('layout', 1);
  expect(await localStoreGet('layout', 'list')).toBe('list');
});
