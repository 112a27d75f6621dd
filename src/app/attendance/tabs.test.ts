import { afterEach, expect, test, vi } from 'vitest';
import type { Role } from '../../domain/people.ts';
import { firstTab, tabsOf } from './tabs.ts';

afterEach(() => vi.unstubAllGlobals());

test.each<[Role, string, string, string?]>([
  ['cashier', 'admin', 'requests'],
  ['manager', 'schedules', 'schedules'],
  ['manager', 'admin', 'overview'],
  ['multibranch', 'schedules', 'overview'],
  ['admin', 'admin', 'admin'],
  ['admin', 'nonsense', 'overview'],
  ['admin', 'payroll', 'admin', '#users'],
  ['manager', 'payroll', 'overview', '#users'],
])('a %s on a device that was last in "%s" begins with %s', (role, remembered, tab, hash) => {
  vi.stubGlobal('localStorage', { getItem: () => remembered });
  expect(firstTab(role, hash)).toBe(tab);
  expect(tabsOf(role).map(({ value }) => value)).toContain(tab);
});
