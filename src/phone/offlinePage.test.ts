import { afterEach, expect, test, vi } from 'vitest';
import { keepPageOffline } from './offlinePage.ts';

afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

test('a phone that loses the signal while it copies the page tries again until it has it', async () => {
  vi.useFakeTimers();
  const registration = Object.assign(new EventTarget(), { active: null as object | null });
  const register = vi
    .fn(async () => registration)
    .mockRejectedValueOnce(new TypeError('Failed to fetch'))
    // The copy began, but broke off.
    .mockResolvedValueOnce(registration)
    .mockImplementationOnce(async () => Object.assign(registration, { active: {} }));
  vi.stubGlobal('navigator', { serviceWorker: { register, getRegistration: async () => registration } });
  const kept = keepPageOffline(Promise.resolve(), () => {});
  await vi.advanceTimersByTimeAsync(120_000);
  await kept;
  expect(register).toHaveBeenCalledTimes(3);
});

test('a new version is loaded at once during the start, but only offered to somebody at work', async () => {
  const reload = vi.fn();
  const offered = vi.fn();
  const page = new EventTarget();
  page.addEventListener('orvek:new-version', offered);
  const serviceWorker = Object.assign(new EventTarget(), { controller: {}, register: () => new Promise(() => {}) });
  vi.stubGlobal('navigator', { serviceWorker });
  vi.stubGlobal('location', { reload });
  vi.stubGlobal('addEventListener', page.addEventListener.bind(page));
  vi.stubGlobal('dispatchEvent', page.dispatchEvent.bind(page));
  void keepPageOffline(Promise.resolve(), () => {});
  serviceWorker.dispatchEvent(new Event('controllerchange'));
  expect(reload).toHaveBeenCalledTimes(1);
  page.dispatchEvent(new Event('keydown'));
  serviceWorker.dispatchEvent(new Event('controllerchange'));
  expect(reload).toHaveBeenCalledTimes(1);
  expect(offered).toHaveBeenCalledTimes(1);
});
