/*
 * Checks how received goods find their ordered line by product and unit, and how they take over a
 * missing unit from it.
 */
import { expect, test } from 'vitest';
import type { PurchaseOrderItem, ReceivedItem } from './purchaseOrders.ts';
import { matchOrderedLines, withUnitsAndCosts } from './receiving.ts';

const piece = { productId: 1, orderMode: 'retail', quantity: 10, unitCost: 5 } as PurchaseOrderItem;
const box = { ...piece, orderMode: 'wholesale', quantity: 2, unitCost: 100, packsPerUnit: 24 } as PurchaseOrderItem;
const free = { ...piece, unitCost: 0 };
/**
 * Without an argument the unit stays undefined, which is how the cases for goods without a unit
 * are built.
 */
const got = (orderMode?: string, receivedQty = 1) => ({ productId: 1, orderMode, receivedQty }) as ReceivedItem;

test.each([
  ['by their unit', [piece, box], [got('wholesale'), got('retail')], [1, 0]],
  ['with the only line of the product, if they have no unit', [box], [got()], [0]],
  ['with the line in pieces, if they have no unit', [box, piece], [got()], [1]],
  ['with no line that was ordered in another unit', [box], [got('retail')], [-1]],
  ['in order, if several lines have the same product and unit', [piece, free], [got('retail'), got('retail')], [0, 1]],
  ['with one line, if it came in two batches', [piece], [got('retail'), got('retail')], [0, 0]],
])('received goods are matched %s', (_, items, received, expected) => {
  // Compares positions, because `indexOf` goes by identity and so tells `piece` from `free`. Goods
  // without a line give -1.
  expect(matchOrderedLines(items, received).map((line) => items.indexOf(line!))).toEqual(expected);
});

// `toMatchObject` looks at the listed fields alone, so the cost that is filled in is not checked
// here.
test('a delivery without units takes those of the order', () => {
  expect(withUnitsAndCosts([box], [got()])).toMatchObject([{ orderMode: 'wholesale', packsPerUnit: 24 }]);
});
