/*
 * Checks that presets are matched to existing names without regard to letter case, and that the
 * rest keep their order.
 */
import { expect, test } from 'vitest';
import { missingPresets } from './payAdjustments.ts';

test('presets that a person already has are not offered again, whatever their letter case', () => {
  const offered = missingPresets([{ name: 'Social Security' }, { name: 'bonus' }]).map(({ name }) => name);
  expect(offered).toEqual(['Health Insurance', 'Housing/Retirement Fund', 'Income Tax', 'Allowance']);
});
