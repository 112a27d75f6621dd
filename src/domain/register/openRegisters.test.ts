import { expect, test } from 'vitest';
import { openRegisterAge } from './openRegisters.ts';

test.each([
  [-5, '1 minute ago', false],
  [0.5, '1 minute ago', false],
  [59, '59 minutes ago', false],
  [60, '1 hour ago', false],
  [24 * 60 - 1, '23 hours ago', false],
  [24 * 60, '1 day ago', true],
  [48 * 60, '2 days ago', true],
])('the age of a register that was opened %d minutes ago is "%s", stale: %s', (minutes, text, stale) => {
  const now = Date.parse('2026-12-23T08:00:00Z');
  expect(openRegisterAge(new Date(now - minutes * 60_000).toISOString(), now)).toEqual({ text, stale });
});
