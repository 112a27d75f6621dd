import { expect, test } from 'vitest';
import { spentOn } from './profit.ts';

test('expenses that bought goods do not lower the profit', () => {
  const bought = [
    { amount: -1000, category: 'Inventory' },
    { amount: 200, category: 'Supplies', convertedToPoId: 7 },
  ];
  const spent = [{ amount: -80, category: 'inventory' }, { amount: 20 }];
  expect(spentOn([...bought, ...spent])).toEqual({
    running: { entries: spent, total: 100 },
    stock: { entries: bought, total: 1200 },
  });
});
