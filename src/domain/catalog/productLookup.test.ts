import { expect, test } from 'vitest';
import { lookUpProducts } from './productLookup.ts';

const product = (
  name: string,
  barcodes: string[],
  retailBarcodes: string[] = [],
  wholesaleBarcodes: string[] = [],
) => ({
  name,
  barcodes,
  retailBarcodes,
  wholesaleBarcodes,
});
const products = [
  product('Soy Sauce 1L', ['4800016000123']),
  product('Soy Sauce 500ml', ['A-77']),
  product('Piña Juice 1.5 L', ['NIÑO-1']),
  product('Fish Sauce', [], ['4800016000444'], ['14800016000441']),
];

test.each([
  ['sauce', ['Soy Sauce 1L', 'Soy Sauce 500ml', 'Fish Sauce']],
  [' 1l SAUCE ', ['Soy Sauce 1L']],
  ['0123', ['Soy Sauce 1L']],
  ['a-77', ['Soy Sauce 500ml']],
  ['4800016000444', ['Fish Sauce']],
  ['14800016000441', ['Fish Sauce']],
  ['sauce 0123', []],
  ['pina', ['Piña Juice 1.5 L']],
  ['niño', ['Piña Juice 1.5 L']],
  ['juice 1.5l', ['Piña Juice 1.5 L']],
  [' ', []],
])('%j finds %j', (text, names) => {
  expect(lookUpProducts(products, text).map(({ name }) => name)).toEqual(names);
});

test('the number of results is limited', () => {
  expect(lookUpProducts(Array(100).fill(products[0]), 'soy')).toHaveLength(60);
});
