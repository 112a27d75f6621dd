/*
 * Checks the life of a transfer from draft to arrival: adding products, wording quantities,
 * explaining a refusal and working out what is missing. Each function is called directly with
 * plain objects, so the cases depend on no stored transfer and on no order.
 */
import { expect, test } from 'vitest';
import { product } from './products.fixtures.ts';
import {
  addProductToTransfer,
  formatTransferQty,
  missingOnArrival,
  piecesOfDraftItem,
  refusedProducts,
  type StockTransferItem,
} from './stockTransfers.ts';

const boxes = { orderMode: 'wholesale', packsPerUnit: 12, wholesaleUnit: 'box' } as const;

// The plural is just an added "s", hence "boxs". A missing unit name falls back to "case", and a
// retail line shows bare pieces even with 12 per pack.
test.each([
  [{ ...boxes, enteredQty: 2, qtyRequested: 24 }, '2 boxs (24 units)'],
  [{ ...boxes, enteredQty: 1, qtyRequested: 12 }, '1 box (12 units)'],
  [{ ...boxes, wholesaleUnit: undefined, enteredQty: 3, qtyRequested: 36 }, '3 cases (36 units)'],
  [{ ...boxes, orderMode: 'retail', enteredQty: 5, qtyRequested: 5 }, '5'],
] as const)('%j reads %s', (item, text) => {
  expect(formatTransferQty(item as unknown as StockTransferItem)).toBe(text);
});

test('a product that is added twice is one item with quantity 2', () => {
  const cola = product('Cola', { costPrice: 9.6, packsPerUnit: 24, wholesaleUnit: 'case' });
  const [item, ...rest] = addProductToTransfer(addProductToTransfer([], cola), cola);
  expect(rest).toEqual([]);
  expect(item).toMatchObject({ qty: 2, orderMode: 'retail', unitCost: 9.6 });
  expect(piecesOfDraftItem(item!)).toBe(2);
  // The same quantity now counts packs: 2 × 24 = 48 pieces.
  expect(piecesOfDraftItem({ ...item!, orderMode: 'wholesale' })).toBe(48);
  expect(addProductToTransfer([{ ...item!, qty: 0.64 }], cola)).toMatchObject([{ qty: 1.64 }]);
});

test('a refusal lists every product', () => {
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

// Quantities match the items by position, but shortages are per product: Soap needs 10 + 5, so 5 +
// 10 leaves none missing. The deleted Vinegar is never listed, and the last case also fixes the
// order, largest quantity first.
test.each<[string, number[], string[]]>([
  ['cases in place of tins', [7, 2.3, 10, 5, 0], ['343 Sardines']],
  ['less of a weight', [350, 2.1, 10, 5, 0], ['0.2 Rice']],
  ['less on one line of a product, and as much more on the other', [350, 2.3, 5, 10, 0], []],
  ['nothing', [0, 0, 0, 0, 0], ['350 Sardines', '15 Soap', '2.3 Rice']],
])('the goods missing after receiving %s', (_, arrived, expected) => {
  const items = [
    { productId: 1, productName: 'Sardines', qtyRequested: 350 },
    { productId: 2, productName: 'Rice', qtyRequested: 2.3 },
    { productId: 3, productName: 'Soap', qtyRequested: 10 },
    { productId: 3, productName: 'Soap', qtyRequested: 5 },
    { productId: 4, productName: 'Vinegar', qtyRequested: 6, isDeleted: true },
  ] as StockTransferItem[];
  const missing = missingOnArrival(items, arrived);
  expect(missing.map(({ productName, quantity }) => `${quantity} ${productName}`)).toEqual(expected);
});
