/*
 * Checks which quantity, price and amount each line of an order shows once deliveries exist, and
 * which unit cost goods get when they are taken out again. The fixtures are partial objects cast
 * to the full types, so code that starts to read another field needs it added here.
 */
import { expect, test } from 'vitest';
import type { PurchaseOrder, PurchaseOrderItem, ReceivedItem } from './purchaseOrders.ts';
import { costWhenReceived, shownLines } from './receivedGoods.ts';

/**
 * Same product and unit as `free`, so only their order in `items` decides which received line
 * belongs to which.
 */
const paid = { productId: 1, orderMode: 'retail', quantity: 10, unitCost: 5 } as PurchaseOrderItem;
const free = { ...paid, quantity: 2, unitCost: 0 };
const came = (receivedAt: string, receivedQty: number, details: object = {}) =>
  ({ productId: 1, orderMode: 'retail', unitCost: 5, receivedQty, receivedAt, ...details }) as ReceivedItem;
const lines = (details: object) => {
  const order = {
    status: 'partially_received',
    discountAmount: 0,
    discountType: 'amount',
    extraCharges: [],
    totalCost: 50,
  };
  return shownLines({
    ...order,
    items: [paid, free],
    receivedItems: null,
    ...details,
  } as unknown as PurchaseOrder).map(({ received, unitCost, amount }) => [received, unitCost, amount]);
};

/**
 * The paid line gets 3 × 5 + 4 × 6.5 = 41 for 7 pieces, and the free line gets 1 + 1. Each
 * delivery is matched by itself, so its first line goes to the paid one again.
 */
const deliveries = [
  came('1', 3),
  came('1', 1, { unitCost: 0 }),
  came('2', 4, { unitCost: 6.5 }),
  came('2', 1, { unitCost: 0 }),
];

test('the deliveries of each line add up, and lines show the ordered amounts until goods are received', () => {
  expect(lines({})).toEqual([
    [undefined, 5, 50],
    [undefined, 0, 0],
  ]);
  // The stored total must equal the received cost of 41 here. With 50, a closed order falls back
  // to 10 × 5, though 7 still shows as received.
  const closed = { status: 'received', receivedItems: deliveries, totalCost: 41 };
  for (const details of [closed, { receivedItems: deliveries }]) {
    expect(lines(details)).toEqual([
      [7, 41 / 7, 41],
      [2, 0, 0],
    ]);
  }
  // An old order that was closed at the ordered cost keeps it.
  expect(lines({ ...closed, totalCost: 50 })[0]).toEqual([7, 5, 50]);
});

test('received goods without an ordered line are listed at the end', () => {
  const receivedItems = [came('1', 10), came('1', 2, { productId: 2 })];
  expect(lines({ items: [paid], receivedItems, status: 'received', totalCost: 60 })).toEqual([
    [10, 5, 50],
    [2, 5, 10],
  ]);
});

const wrong = came('1', 50, { unitCost: 4 });
const right = came('2', 30, { unitCost: 40 });
// In the third case no delivery matches the 6 at 25, so they use up the 1 at 100 and then 5 of the
// 8 at 10. That leaves 3 at 10. The average is (50 × 4 + 30 × 40) / 80 = 17.5.
test.each([
  ['what they cost in the delivery with the same quantity', [wrong, right], 50, 4],
  ['what they cost in the latest delivery that is still here', [right, wrong, came('3', -50, { unitCost: 4 })], 10, 40],
  [
    'what the goods left by an earlier correction cost',
    [came('1', 8, { unitCost: 10 }), came('2', 1, { unitCost: 100 }), came('3', -6, { unitCost: 25 })],
    1,
    10,
  ],
  ['the average, if all goods are taken out', [wrong, right], 80, 17.5],
  ['an unknown amount, if no goods are here', [wrong, came('3', -50, { unitCost: 4 })], 5, undefined],
])('goods that are taken out again cost %s', (_, arrivals, quantity, cost) => {
  expect(costWhenReceived(arrivals, quantity)).toBe(cost);
});
