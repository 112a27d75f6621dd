import { expect, test } from 'vitest';
import type { Order } from './orders.ts';
import { linesToRefund, refundValue } from './refunds.ts';

/** The refunds of a sale whose pieces are returned one by one. */
function oneByOne(sale: Pick<Order, 'total' | 'depositTotal'>, unitPrices: number[], refundedTotal = 0): number[] {
  const items = unitPrices.map((unitPrice, id) => ({ id, quantity: '1', unitPrice, refundedQty: 0 }));
  return items.map((line) => {
    const taken = linesToRefund(items, { items: [{ orderItemId: line.id, qty: 1 }] });
    const value = refundValue({ ...sale, refundedTotal, items }, taken);
    refundedTotal += value;
    line.refundedQty = 1;
    return value;
  });
}

test.each([
  [
    'the refunds of 3 pieces for ₱40 add up to ₱40',
    { total: 40, depositTotal: 0 },
    [40 / 3, 40 / 3, 40 / 3],
    [13.33, 13.34, 13.33],
  ],
  ['a discount on the whole sale is shared', { total: 120, depositTotal: 0 }, [50, 100], [40, 80]],
  ['a free sale pays back nothing', { total: 0, depositTotal: 0 }, [50, 100], [0, 0]],
  ['returned empties count as a payment', { total: -20, depositTotal: -120 }, [40, 60], [40, 60]],
])('%s', (_, sale, prices, expected) => {
  expect(oneByOne(sale, prices)).toEqual(expected);
});

test('later refunds are lower if an earlier one was too high', () => {
  expect(oneByOne({ total: 120, depositTotal: 0 }, [50, 100], 25)).toEqual([15, 80]);
});
