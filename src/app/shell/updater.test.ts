import { expect, test } from 'vitest';
import { checkResult } from './updater.ts';

test.each([
  [{ error: 'no network' }, 'Check failed: no network'],
  [{ available: false, reason: 'Checked a minute ago' }, 'Checked a minute ago'],
  [{ available: false }, 'Check skipped'],
  [null, 'Check skipped'],
  [{ updateAvailable: true, latestVersion: '2.1.0' }, 'v2.1.0 downloading…'],
  [{ available: true, currentVersion: '2.0.1' }, 'Up to date (v2.0.1)'],
  [{}, 'Up to date (v2.0.0)'],
])('the result %j of a check is shown as "%s"', (check, text) => {
  expect(checkResult(check, '2.0.0', 'Check skipped')).toBe(text);
});
