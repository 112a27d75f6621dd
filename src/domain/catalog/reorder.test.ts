import { expect, test } from 'vitest';
import { reorderSuggestions, type StockAndSales } from './reorder.ts';

const rice: StockAndSales = {
  id: 1,
  name: 'Rice',
  stock: 10,
  costPrice: 40,
  supplierId: null,
  supplierName: null,
  reorderPoint: null,
  reorderTargetQty: null,
  sold: 60,
  leadTimeDays: 5,
};

test.each<[string, Partial<StockAndSales>, number | undefined, number | null]>([
  ['runs out before the next delivery', {}, 6, 5],
  ['lasts exactly for the lead time and the buffer', { stock: 16 }, 1, 8],
  ['lasts longer than lead time and buffer', { stock: 17 }, undefined, null],
  ['does not sell', { sold: 0, stock: 0 }, undefined, null],
  ['was returned more often than sold', { sold: -3, stock: 0 }, undefined, null],
  ['is at its threshold, without sales', { sold: 0, reorderPoint: 10 }, 1, null],
  ['is above its threshold, though it sells', { stock: 11, reorderPoint: 10 }, undefined, null],
  ['is filled up to its target', { stock: 10, reorderTargetQty: 50 }, 40, 5],
  ['is at its target already', { stock: 10, reorderTargetQty: 10 }, undefined, null],
  ['was sold before its delivery was entered', { stock: -40 }, 16, -20],
  ['was sold before its delivery was entered, with a target', { stock: -40, reorderTargetQty: 50 }, 50, -20],
  ['is sold by weight', { stock: 15.5 }, 1, 7.8],
])('the suggestion for a product that %s', (_, product, suggestedQty, daysOfStockLeft) => {
  const suggested = reorderSuggestions([{ ...rice, ...product }], 3);
  expect(suggested.map((each) => [each.suggestedQty, each.daysOfStockLeft])).toEqual(
    suggestedQty === undefined ? [] : [[suggestedQty, daysOfStockLeft]],
  );
});

test('products that run out first are on top, and unsold ones last', () => {
  const products = [
    { ...rice, name: 'Candles', sold: 0, reorderPoint: 10 },
    { ...rice, name: 'Soap' },
    { ...rice, name: 'Beans' },
    { ...rice, name: 'Eggs', stock: 2 },
  ];
  expect(reorderSuggestions(products, 3).map(({ name }) => name)).toEqual(['Eggs', 'Beans', 'Soap', 'Candles']);
});
