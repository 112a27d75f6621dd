import { expect, test } from 'vitest';
import { saleNumberIn } from './orders.ts';

test.each([
  ['261224-0123456789', '261224-0123456789'],
  // As scanners send it whose keyboard is another country's.
  ['261224/0123456789', '261224-0123456789'],
  ['2612240123456789', '261224-0123456789'],
  ['261224 - 0123456789 ', '261224-0123456789'],
  ['0123456789', '0123456789'],
  ['261224-012345678', undefined],
  ['4800016000011', undefined],
  ['cash', undefined],
])('%j names the sale %s', (text, number) => {
  expect(saleNumberIn(text)).toBe(number);
});
