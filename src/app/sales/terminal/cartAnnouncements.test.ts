import { expect, test } from 'vitest';
import type { PricedLine } from '../../../domain/sales/pricing.ts';
import { changeInWords } from './cartAnnouncements.ts';

const line = (name: string, qty: number, unitPrice: number) =>
  ({ item: { name, qty, cartKey: name }, unitPrice, subtotal: qty * unitPrice }) as PricedLine;
const rice = line('Rice', 1, 54);
const twoRice = line('Rice', 2, 54);
const soap = line('Soap', 1, 20);

test.each<[string, [PricedLine[], string?], [PricedLine[], string?], string | undefined]>([
  ['a scan', [[]], [[rice], 'Rice'], 'Rice, 1 × ₱54.00, total ₱54.00'],
  ['one more of the same product', [[rice], 'Rice'], [[twoRice], 'Rice'], 'Rice, 2 × ₱54.00, total ₱108.00'],
  ['another line chosen', [[rice, soap], 'Soap'], [[rice, soap], 'Rice'], 'Rice, 1 × ₱54.00, total ₱74.00'],
  ['the same prices read again', [[rice, soap], 'Soap'], [[{ ...rice }, soap], 'Soap'], undefined],
  ['a line removed', [[rice, soap], 'Soap'], [[rice], 'Rice'], 'Soap removed, total ₱54.00'],
  ['the last line removed', [[rice], 'Rice'], [[]], 'Rice removed, the cart is empty'],
  ['a new sale', [[rice, soap], 'Soap'], [[]], '2 products removed, the cart is empty'],
])('screen readers announce what has changed: %s', (_, before, now, words) => {
  const seen = ([lines, selected]: typeof before) => ({
    totals: { lines, amountDue: lines.reduce((sum, { subtotal }) => sum + subtotal, 0) },
    selected,
  });
  expect(changeInWords(seen(before), seen(now))).toBe(words);
});
