import { expect, test } from 'vitest';
import type { PurchaseOrderItem, ReceivedItem } from './purchaseOrders.ts';
import { orderedLines, withUnitsAndCosts } from './receiving.ts';

const piece = { productId: 1, orderMode: 'retail', quantity: 10, unitCost: 5 } as PurchaseOrderItem;
const box = { ...piece, orderMode: 'wholesale', quantity: 2, unitCost: 100, packsPerUnit: 24 } as PurchaseOrderItem;
const free = { ...piece, unitCost: 0 };
const got = (orderMode?: string, receivedQty = 1) => ({ productId: 1, orderMode, receivedQty }) as ReceivedItem;

test.each([
  ['by their unit', [piece, box], [got('wholesale'), got('retail')], [1, 0]],
  ['to the only line, where they name no unit', [box], [got()], [0]],
  ['to the pieces, where they could be either', [box, piece], [got()], [1]],
  ['to nothing that was ordered in another unit', [box], [got('retail')], [-1]],
  ['in their order to lines that are alike', [piece, free], [got('retail'), got('retail')], [0, 1]],
  ['to one line, as two batches', [piece], [got('retail'), got('retail')], [0, 0]],
])('received goods belong %s', (_, items, received, expected) => {
  expect(orderedLines(items, received).map((line) => items.indexOf(line!))).toEqual(expected);
});

test('a delivery without units takes those of the order', () => {
  expect(withUnitsAndCosts([box], [got()])).toMatchObject([{ orderMode: 'wholesale', packsPerUnit: 24 }]);
});
