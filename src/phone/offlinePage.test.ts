import { afterEach, expect, test, vi } from 'vitest';
import { keepPageOffline } from './offlinePage.ts';

afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

test('a phone that loses the signal while it copies the page tries again until it has it', async () => {
  vi.useFakeTimers();
  const registration = { active: null as object | null };
  const register = vi
    .fn(async () => registration)
    .mockRejectedValueOnce(new TypeError('Failed to fetch'))
    // It began, and broke off.
    .mockResolvedValueOnce(registration)
    .mockImplementationOnce(async () => Object.assign(registration, { active: {} }));
  vi.stubGlobal('navigator', { serviceWorker: { register, getRegistration: async () => registration } });
  const kept = keepPageOffline(Promise.resolve());
  await vi.advanceTimersByTimeAsync(120_000);
  await kept;
  expect(register).toHaveBeenCalledTimes(3);
});
