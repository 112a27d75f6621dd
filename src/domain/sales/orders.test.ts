import { expect, test } from 'vitest';
import { parseSaleNumber } from './orders.ts';

test.each([
  ['261224-0123456789', '261224-0123456789'],
  // A scanner with another country's keyboard layout sends another character for the "-".
  ['261224/0123456789', '261224-0123456789'],
  ['2612240123456789', '261224-0123456789'],
  ['261224 - 0123456789 ', '261224-0123456789'],
  ['0123456789', '0123456789'],
  ['261224-012345678', undefined],
  ['4800016000011', undefined],
  ['cash', undefined],
])('%j is read as the sale number %s', (text, number) => {
  expect(parseSaleNumber(text)).toBe(number);
});
