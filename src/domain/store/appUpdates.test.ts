import { expect, test } from 'vitest';
import { AUTO_UPDATE_DEFAULTS, autoUpdateConfig, hourLabel, updateCheckLine } from './appUpdates.ts';

test.each([
  [0, '12:00 AM (midnight)'],
  [1, '1:00 AM'],
  [12, '12:00 PM (noon)'],
  [13, '1:00 PM'],
  [23, '11:00 PM'],
])('hour %i is called %s', (hour, label) => {
  expect(hourLabel(hour)).toBe(label);
});

test('a missing or invalid setting gets its default, and 0 stays 0', () => {
  expect(autoUpdateConfig()).toEqual(AUTO_UPDATE_DEFAULTS);
  const stored = { installOnIdle: false, installWindowStartHour: 0, installWindowEndHour: '4', forceAfterDays: null };
  expect(autoUpdateConfig(stored)).toEqual({
    ...AUTO_UPDATE_DEFAULTS,
    installOnIdle: false,
    installWindowStartHour: 0,
  });
});

test.each([
  [{ available: false }, 'Check skipped — auto-update disabled.'],
  [{ available: false, reason: 'dev mode' }, 'Check skipped — dev mode.'],
  [{ error: 'no network' }, 'Check failed: no network'],
  [
    { available: true, updateAvailable: true, latestVersion: '2.1' },
    'Update v2.1 is available — downloading in the background.',
  ],
  [{ available: true }, "You're on the latest version (v2.0)."],
])('the result of an update check %o is described', (result, line) => {
  expect(updateCheckLine(result, { found: 'is available', shownVersion: '2.0' })).toBe(line);
});
