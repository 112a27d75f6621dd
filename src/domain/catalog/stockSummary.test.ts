import { expect, test } from 'vitest';
import type { ExpiringProduct } from './productReports.ts';
import { product } from './products.fixtures.ts';
import {
  branchStockCounts,
  expiringInStock,
  productsNeedingAttention,
  stockByCategory,
  stockSummaryCounts,
} from './stockSummary.ts';

const stockOf = ({ stock }: { stock: number }) => stock;
const shelves = [8.5, 8, 0, -3, 0.5, -1];
const products = shelves.map((stock, at) =>
  product(`P${at}`, {
    stock,
    categoryId: at < 2 ? 1 : null,
    categoryName: at < 2 ? 'Rice' : null,
    reorderPoint: at === 1 ? 8 : null,
  }),
);
products.push(product('No longer sold', { stock: -9, reorderPoint: 8, active: false }));

test('zero stock is "out", not "low", and negative stock is "oversold"', () => {
  expect(stockSummaryCounts(products, stockOf)).toEqual({
    totalSkus: 7,
    unitsOnHand: 17,
    healthyCount: 1,
    lowStockCount: 2,
    outOfStockCount: 1,
    oversoldCount: 3,
    needsReorderCount: 1,
  });
  expect(branchStockCounts(shelves)).toEqual({ skusTracked: 6, unitsOnHand: 17, low: 2, out: 1 });
});

test('products that need attention are sorted by stock, the lowest first, with inactive ones last', () => {
  const { top, total } = productsNeedingAttention(products, stockOf);
  expect(top.map(({ stock, status }) => `${stock} ${status}`)).toEqual([
    '-3 oversold',
    '-1 oversold',
    '0 out',
    '0.5 low',
    '8 low',
    '-9 oversold',
  ]);
  expect(total).toBe(6);
});

test('expired goods stay in the list until the page shows a stock of 0', () => {
  const stocks = [5, 0, -2];
  const listed = stocks.map((_, id) => product(`P${id}`, { id, stock: 7 }));
  const expiring = [...listed, { id: 3, stock: 0 }, { id: 4, stock: 1 }] as ExpiringProduct[];
  const shown = expiringInStock(expiring, listed, ({ id }) => stocks[id]!);
  expect(shown.map(({ id, stock }) => [id, stock])).toEqual([
    [0, 5],
    [2, -2],
    [4, 1],
  ]);
});

test('only the eight largest categories are shown', () => {
  expect(stockByCategory(products, stockOf)).toEqual({
    top: [
      { id: null, name: 'Uncategorized', skuCount: 5, attentionCount: 5 },
      { id: 1, name: 'Rice', skuCount: 2, attentionCount: 1 },
    ],
    remaining: 0,
  });
  const many = Array.from({ length: 9 }, (_, id) => product('P', { categoryId: id, categoryName: `C${id}` }));
  expect(stockByCategory(many, stockOf)).toMatchObject({ top: { length: 8 }, remaining: 1 });
});
