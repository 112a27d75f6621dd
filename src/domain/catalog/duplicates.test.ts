import { expect, test } from 'vitest';
import {
  differsInPrice,
  groupDuplicateProducts,
  hasRepeatedNames,
  lostBarcodes,
  pickDuplicateToKeep,
} from './duplicates.ts';
import { parseProductCsv } from './productCsv.ts';
import { product } from './products.fixtures.ts';

test('products with the same name form a group, and the largest group comes first', () => {
  const names = [' Rice', 'Soap', 'rice', 'RICE ', 'Eggs', 'soap', 'Beans', 'beans', '', ' '];
  const groups = groupDuplicateProducts(names.map((name) => product(name)));
  expect(groups.map(({ label, products }) => [label, products.length])).toEqual([
    [' Rice', 3],
    ['Beans', 2],
    ['Soap', 2],
  ]);
});

test.each([
  ['the most stock', { stock: 5 }, { stock: 7 }],
  ['the earlier date', { createdAt: '2026-02-01T00:00:00Z' }, { createdAt: '2026-01-01T00:00:00Z' }],
  ['the lower id', { id: 8 }, { id: 7 }],
])('of two duplicates the one with %s is kept', (_, other, kept) => {
  const copies = [other, kept].map((details) => product('Rice', { id: 1, ...details }));
  expect(pickDuplicateToKeep({ key: 'rice', label: 'Rice', products: copies })).toBe(copies[1]);
});

test.each([
  ['nothing, after an import that ran twice', [{ barcodes: ['4801234567890'] }], ''],
  ['nothing, if the product that is kept has the same barcode', [{ retailBarcodes: ['004801234567890'] }], ''],
  ['one', [{ barcodes: ['4809'] }], 'Marker (barcode 4809)'],
  [
    'each once',
    [{ barcodes: ['4809'] }, { barcodes: ['4809'], wholesaleBarcodes: ['4810'] }],
    'Marker (barcodes 4809, 4810)',
  ],
])('barcodes that are lost by deleting duplicates: %s', (_, copies, lost) => {
  const kept = product('Marker', { barcodes: ['4801234567890'] });
  const products = [kept, ...copies.map((details) => product('marker ', details))];
  expect(lostBarcodes({ key: 'marker', label: 'Marker', products }, kept)).toBe(lost);
});

test.each([
  ['the same prices', {}, false],
  ['another price', { pricePiece: 65 }, true],
  ['another wholesale price', { priceWholesale: 600 }, true],
])('copies with %s', (_, other, differs) => {
  const products = [{}, other].map((prices) => product('Cola', { pricePiece: 25, priceWholesale: 280, ...prices }));
  expect(differsInPrice({ key: 'cola', label: 'Cola', products })).toBe(differs);
});

test.each([
  ['Cola,25\n cola ,65', true],
  ['Cola 1L,25\nCola 2L,65\n,10\n,20', false],
])('whether a list has a name more than once: %j', (lines, repeated) => {
  expect(hasRepeatedNames(parseProductCsv(`name,pricePiece\n${lines}`))).toBe(repeated);
});
