import { expect, test } from 'vitest';
import { spentOn } from './profit.ts';

test('money for goods is stock, by its category or by the purchase that it became; all else lowers the profit', () => {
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
