import { expect, test } from 'vitest';
import { nextHeldLabel } from './heldCarts.ts';

test.each([
  [[], 'Customer 1'],
  [['Customer 1', 'Customer 03', 'From Counter 2 — rush', 'Customer 9 again'], 'Customer 4'],
])('the next label after %o is %s', (labels, next) => {
  expect(nextHeldLabel(labels.map((label) => ({ label })))).toBe(next);
});
