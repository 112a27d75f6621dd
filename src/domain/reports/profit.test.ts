/*
 * Checks how expenses are split into running costs and bought goods.
 */
import { expect, test } from 'vitest';
import { splitExpenses } from './profit.ts';

test('expenses that bought goods do not lower the profit', () => {
  const bought = [
    { amount: -1000, category: 'Inventory' },
    { amount: 200, category: 'Supplies', convertedToPoId: 7 },
  ];
  // The category must match exactly, so `inventory` is a running cost. Signs are ignored: 80 + 20
  // = 100.
  const spent = [{ amount: -80, category: 'inventory' }, { amount: 20 }];
  expect(splitExpenses([...bought, ...spent])).toEqual({
    running: { entries: spent, total: 100 },
    stock: { entries: bought, total: 1200 },
  });
});
