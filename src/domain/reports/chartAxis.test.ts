/*
 * Checks the step and the labels of a chart's value axis.
 */
import { expect, test } from 'vitest';
import { formatAxisMoney, niceAxisStep } from './chartAxis.ts';

// For 1234 a quarter is 308.5, so the step is 5 times 100. Zero gets a fixed step.
test.each([
  [0, 1000],
  [3, 1],
  [1234, 500],
  [4000, 1000],
  [31_000, 10_000],
])('up to %d the axis goes in steps of %d', (most, step) => {
  expect(niceAxisStep(most)).toBe(step);
});

test('amounts on an axis are short', () => {
  const texts = [0, 849.6, 1000, 1500, 12_400, 2_500_000, 20e6, 120e6, 2e9, -6120].map(formatAxisMoney);
  expect(texts).toEqual(['₱0', '₱850', '₱1K', '₱1.5K', '₱12.4K', '₱2.5M', '₱20M', '₱120M', '₱2B', '−₱6.1K']);
});
