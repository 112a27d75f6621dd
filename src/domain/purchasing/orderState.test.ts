/*
 * Checks what is derived from an order's state and amounts: urgency, payment badges, the
 * overpayment text and the queues. The cases override single fields of one unpaid order of ₱1,000.
 * Several of them combine conditions, to fix which one wins.
 */
import { expect, test } from 'vitest';
import { isInQueue, overpaidText, paymentBadges, poUrgencyRank, shownOrders } from './orderState.ts';
import type { ListedOrder } from './purchaseOrders.ts';

const order = (details: object): ListedOrder =>
  ({
    status: 'ordered',
    supplier: 'Mill',
    totalCost: 1000,
    amountPaid: 0,
    pendingReceiveItems: null,
    createdAt: '2026-12-01',
    ...details,
  }) as ListedOrder;

/**
 * One empty entry is enough, because only the length of the list is read.
 */
const submitted = { pendingReceiveItems: [{}] };

// The rank follows the order of the checks: cancelled comes before paid, and paid before a
// submitted delivery. 999.996 counts as the full 1,000, but 999.99 is still a part payment.
test.each([
  ['an order with a submitted delivery', 0, submitted],
  ['an unpaid order', 1, {}],
  ['a partly paid order', 2, { amountPaid: 999.99 }],
  ['an order that costs nothing', 3, { totalCost: 0 }],
  ['a paid order, even with a submitted delivery', 4, { amountPaid: 999.996, ...submitted }],
  ['an order that is marked as paid', 4, { paymentStatus: 'paid' }],
  ['a cancelled order', 5, { status: 'cancelled', amountPaid: 1000 }],
])('%s has the urgency %d', (_, rank, details) => {
  expect(poUrgencyRank(order(details))).toBe(rank);
});

// The amount left ignores payments that wait for approval: with 300 paid and 400 waiting, it is
// still 700. "Marked Paid" and "Not Paid" appear only if there is no other badge.
test.each([
  [{}, ['Not Paid']],
  [{ amountPaid: 300 }, ['Partial · ₱700.00 left']],
  [{ amountPaid: 999.996 }, ['Paid']],
  [{ amountToApprove: 400 }, ['⏳ ₱400.00 paid, for approval']],
  [{ amountPaid: 300, amountToApprove: 400 }, ['Partial · ₱700.00 left', '⏳ ₱400.00 paid, for approval']],
  [{ paymentStatus: 'paid' }, ['Marked Paid']],
  [{ paymentStatus: 'paid', amountPaid: 300 }, ['Partial · ₱700.00 left']],
  [{ paymentStatus: 'paid', amountToApprove: 400 }, ['⏳ ₱400.00 paid, for approval']],
])('an order with %o has the badges %o', (details, texts) => {
  expect(paymentBadges(order(details)).map(([text]) => text)).toEqual(texts);
});

const bill = { status: 'expense', expenseCategory: 'Utilities' };

// The expense category picks the wording before the status does, so a cancelled bill is still
// called a bill. Waiting payments count as paid: 4,500 − 2,450 leaves 2,050 too much.
test.each([
  [bill, 24_500, '₱22,050.00 more was paid than the bill says.'],
  [{ ...bill, status: 'cancelled' }, 24_500, '₱22,050.00 more was paid than the bill says.'],
  [{ status: 'received' }, 24_500, '₱22,050.00 more was paid than the received goods cost.'],
  [{ status: 'cancelled' }, 24_500, '₱22,050.00 more was paid than the received goods cost.'],
  [{ status: 'ordered' }, 24_500, '₱22,050.00 more was paid than the order costs.'],
  [{ status: 'partially_received' }, 24_500, '₱22,050.00 more was paid than the order costs.'],
  [{ ...bill, amountToApprove: 4500 }, 0, '₱2,050.00 more was paid than the bill says.'],
  [bill, 2450, false],
])('an order %o of ₱2,450 with ₱%d paid says %o', (details, amountPaid, told) => {
  expect(overpaidText(order({ ...details, totalCost: 2450, amountPaid }))).toBe(told);
});

test('a queue shows urgent orders first, and the latest of them on top', () => {
  const orders = [
    order({ id: 1, createdAt: '2026-12-01' }),
    order({ id: 2, createdAt: '2026-12-02' }),
    order({ id: 3, amountPaid: 1000 }),
    order({ id: 4, status: 'draft' }),
    order({ id: 5, ...submitted }),
    order({ id: 6, supplier: 'mill', totalCost: 5000, amountToApprove: 400 }),
  ];
  const shown = (filter: object) =>
    shownOrders(orders, { queue: 'attention', supplier: '', paymentStatus: '', sort: 'urgency', ...filter }).map(
      ({ id }) => id,
    );
  // The draft 4 and the order 5 with its delivery belong to other queues. Orders 2, 1 and 6 share
  // rank 1: 2 is the latest, while 1 and 6 have the same date and keep their order in the list.
  // The paid order 3 comes last.
  expect(shown({})).toEqual([2, 1, 6, 3]);
  // Apart from order 6, all cost 1,000, so they stay as listed.
  expect(shown({ sort: 'amount_desc', queue: 'all' })).toEqual([6, 1, 2, 3, 4, 5]);
  // A delivery and a payment both need approval, but the delivery has the more urgent rank 0.
  expect(shown({ queue: 'approval' })).toEqual([5, 6]);
  // Suppliers are compared exactly, so "Mill" doesn't match "mill".
  expect(shown({ supplier: 'mill' })).toEqual([6]);
  // Order 3 has no stored payment status. It matches because its payments cover the cost.
  expect(shown({ paymentStatus: 'paid' })).toEqual([3]);
});

test('a bill is complete when it is paid, an order when its goods are received', () => {
  const inQueue = (details: object) => isInQueue(order(details), 'complete');
  // A bill has no goods to wait for, so payment completes it. The paid order below still waits for
  // its goods.
  expect([{}, { amountPaid: 1000 }].map((paid) => inQueue({ status: 'expense', ...paid }))).toEqual([false, true]);
  expect(inQueue({ amountPaid: 1000 })).toBe(false);
});
