/*
 * Checks the lines of an order as triples of received quantity, unit cost and amount. A paid and a
 * free line of the same product show whether each arrival finds its own line. `lines` lays the
 * details of a case over one partly received order.
 */
import { expect, test } from 'vitest';
import { arrivedLines } from './arrivals.ts';
import type { PurchaseOrder, PurchaseOrderItem, ReceivedItem } from './purchaseOrders.ts';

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
  return arrivedLines({
    ...order,
    items: [paid, free],
    receivedItems: null,
    ...details,
  } as unknown as PurchaseOrder).map(({ received, unitCost, amount }) => [received, unitCost, amount]);
};

/**
 * The paid line gets 3 + 4 = 7 pieces for 3 × 5 + 4 × 6.5 = 41, the free one 1 + 1 = 2 for
 * nothing. `receivedAt` tells the two deliveries apart.
 */
const deliveries = [
  came('1', 3),
  came('1', 1, { unitCost: 0 }),
  came('2', 4, { unitCost: 6.5 }),
  came('2', 1, { unitCost: 0 }),
];

test('deliveries add up, each line for itself; the amounts are those ordered until something has come', () => {
  expect(lines({})).toEqual([
    [undefined, 5, 50],
    [undefined, 0, 0],
  ]);
  const closed = { status: 'received', receivedItems: deliveries, totalCost: 41 };
  for (const details of [closed, { receivedItems: deliveries }]) {
    expect(lines(details)).toEqual([
      [7, 41 / 7, 41],
      [2, 0, 0],
    ]);
  }
  // Paid as ordered, and marked complete.
  expect(lines({ ...closed, totalCost: 50 })[0]).toEqual([7, 5, 50]);
});

test('what came without having been ordered stands below', () => {
  // Product 2 matches no ordered line, so its 2 × 5 = 10 make a line of their own.
  const receivedItems = [came('1', 10), came('1', 2, { productId: 2 })];
  expect(lines({ items: [paid], receivedItems, status: 'received', totalCost: 60 })).toEqual([
    [10, 5, 50],
    [2, 5, 10],
  ]);
});
