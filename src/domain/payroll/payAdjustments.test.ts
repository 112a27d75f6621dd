import { expect, test } from 'vitest';
import { missingPresets } from './payAdjustments.ts';

test('what a person has already is not offered again, whatever its letter case', () => {
  const offered = missingPresets([{ name: 'Social Security' }, { name: 'bonus' }]).map(({ name }) => name);
  expect(offered).toEqual(['Health Insurance', 'Housing/Retirement Fund', 'Income Tax', 'Allowance']);
});
