import { expect, test } from 'vitest';
import { product } from './products.fixtures.ts';
import {
  addProductToTransfer,
  formatTransferQty,
  piecesOfDraftItem,
  refusedProducts,
  type StockTransferItem,
} from './stockTransfers.ts';

const boxes = { orderMode: 'wholesale', packsPerUnit: 12, wholesaleUnit: 'box' } as const;

test.each([
  [{ ...boxes, enteredQty: 2, qtyRequested: 24 }, '2 boxs (24 units)'],
  [{ ...boxes, enteredQty: 1, qtyRequested: 12 }, '1 box (12 units)'],
  [{ ...boxes, wholesaleUnit: undefined, enteredQty: 3, qtyRequested: 36 }, '3 cases (36 units)'],
  [{ ...boxes, orderMode: 'retail', enteredQty: 5, qtyRequested: 5 }, '5'],
] as const)('%j reads %s', (item, text) => {
  expect(formatTransferQty(item as unknown as StockTransferItem)).toBe(text);
});

test('a product that is picked twice is there once, in pieces until it is told otherwise', () => {
  const cola = product('Cola', { costPrice: 9.6, packsPerUnit: 24, wholesaleUnit: 'case' });
  const [item, ...rest] = addProductToTransfer(addProductToTransfer([], cola), cola);
  expect(rest).toEqual([]);
  expect(item).toMatchObject({ qty: 2, orderMode: 'retail', unitCost: 9.6 });
  expect(piecesOfDraftItem(item!)).toBe(2);
  expect(piecesOfDraftItem({ ...item!, orderMode: 'wholesale' })).toBe(48);
});

test('a refusal names every product', () => {
  const shortages = [
    { productId: 1, productName: 'Rice', requested: 20, available: 3 },
    { productId: 2, productName: 'Soap', requested: 5, available: 0 },
  ];
  expect(refusedProducts({ shortages })?.split('\n')).toEqual([
    'Not enough stock at the source branch:',
    '• Rice: need 20, only 3 at source',
    '• Soap: need 5, only 0 at source',
  ]);
  expect(refusedProducts({ error: 'Transfer is sent' })).toBeUndefined();
});
