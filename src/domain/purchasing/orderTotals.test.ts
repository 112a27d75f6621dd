/*
 * Checks the arithmetic of order totals: first the discount and charges of a whole order, then
 * their share in the cost of one unit.
 */
import { expect, test } from 'vitest';
import { computePoTotal, landedUnitCost } from './orderTotals.ts';
import type { PurchaseOrderItem } from './purchaseOrders.ts';

const lines = (...list: [unknown, unknown][]) =>
  list.map(([quantity, unitCost]) => ({ quantity, unitCost }) as PurchaseOrderItem);

// 10 × 50 is 500, less 10% is 450. With 120%, 100 − 120 + 40 gives 20: the total is cut off at 0
// only after the charges are added.
test.each([
  ['a percentage', [[10, 50]], 10, 'percent', 0, { discount: 50, total: 450 }],
  ['an amount, but never more than the goods cost', [[1, 30]], 40, 'amount', 5, { discount: 30, total: 5 }],
  ['a percentage above 100', [[1, 100]], 120, 'percent', 40, { discount: 120, total: 20 }],
  ['nothing, for a negative discount', [[1, 100]], -5, 'amount', 0, { discount: 0, total: 100 }],
  [
    'nothing, for lines that are no numbers',
    [
      ['2', '0.1'],
      ['x', 5],
      [3, null],
    ],
    0,
    'amount',
    0,
    { total: 0.2 },
  ],
] as const)('a supplier takes off %s', (_, items, discountAmount, discountType, freight, expected) => {
  // The second charge is no number and must count as 0 in each case.
  const extraCharges = [
    { label: 'Freight', amount: freight },
    { label: '', amount: 'x' as never },
  ];
  const order = {
    items: lines(...(items as unknown as [unknown, unknown][])),
    discountAmount,
    discountType,
    extraCharges,
  };
  expect(computePoTotal(order)).toMatchObject(expected);
});

// 10 × 5 is a quarter of 200, so the line bears 5 of the discount and 10 of the charges: 55 / 10 =
// 5.5. Without a quantity, the plain unit cost is returned. A discount above the cost gives 0, not
// a negative cost.
test.each([
  [10, 5, 200, 20, 40, 5.5],
  [30, 5, 200, 20, 40, 5.5],
  [0, 7, 200, 20, 40, 7],
  [1, 5, 5, 20, 0, 0],
])(
  '%d pieces at ₱%d, in an order of ₱%d with ₱%d discount and ₱%d charges, cost ₱%d each',
  (quantity, unitCost, subtotal, discount, charges, cost) => {
    const [line] = lines([quantity, unitCost]);
    expect(landedUnitCost(line!, subtotal, discount, charges)).toBe(cost);
  },
);
