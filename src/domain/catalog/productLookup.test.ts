import { expect, test } from 'vitest';
import { lookUpProducts } from './productLookup.ts';

const products = [
  { name: 'Soy Sauce 1L', barcodes: ['4800016000123'] },
  { name: 'Soy Sauce 500ml', barcodes: ['A-77'] },
  { name: 'Fish Sauce', barcodes: [] },
];

test.each([
  ['sauce', ['Soy Sauce 1L', 'Soy Sauce 500ml', 'Fish Sauce']],
  [' 1l SAUCE ', ['Soy Sauce 1L']],
  ['0123', ['Soy Sauce 1L']],
  ['a-77', ['Soy Sauce 500ml']],
  ['sauce 0123', []],
  [' ', []],
])('%j finds the prices of %j', (text, names) => {
  expect(lookUpProducts(products, text).map(({ name }) => name)).toEqual(names);
});

test('no more are listed than can be looked through', () => {
  expect(lookUpProducts(Array(100).fill(products[0]), 'soy')).toHaveLength(60);
});
