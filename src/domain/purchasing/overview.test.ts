/*
 * Checks the figures that are computed from lists of expenses and orders: which expenses are
 * listed, the largest categories, the orders of a period and the amount still pending.
 */
import { expect, test } from 'vitest';
import type { RegisterExpenseRow } from '../register/register.ts';
import { ALL_EXPENSES, listedExpenses } from './expenses.ts';
import { orderFigures, ordersCreatedIn, topCategories } from './overview.ts';
import type { ListedOrder } from './purchaseOrders.ts';

const expense = (details: object) =>
  ({ category: 'Ice', amount: 10, confirmed: true, ...details }) as RegisterExpenseRow;

test('expenses of purchase orders are not listed again', () => {
  const all = [
    expense({ note: '2 sacks', recipient: 'Cold Store' }),
    expense({ convertedToPoId: 5 }),
    expense({ poPaymentLink: true }),
    expense({ confirmed: false, category: 'Rice' }),
  ];
  // Returns positions in the list, since the rows have no ids.
  const found = (filter: object) => listedExpenses(all, { ...ALL_EXPENSES, ...filter }).map((row) => all.indexOf(row));
  expect(found({})).toEqual([0, 3]);
  // The search runs over the joined fields, here "Ice Cold Store 2 sacks", so a match may span
  // recipient and note. "ice 2" fails because the words must be adjacent.
  expect(found({ search: ' cold store 2 ' })).toEqual([0]);
  expect(found({ search: 'ice 2' })).toEqual([]);
  expect([found({ status: 'unconfirmed' }), found({ category: 'Ice' })]).toEqual([[3], [0]]);
});

test('the largest categories show their share of all expenses', () => {
  // The amounts 1 to 7 add up to 28, and 7 of 28 is 25%. The seventh category is cut from the list
  // but still counts in the total.
  const categories = ['a', 'b', 'c', 'd', 'e', 'f', 'g'].map((category, at) => expense({ category, amount: at + 1 }));
  expect(topCategories(categories)).toHaveLength(6);
  expect(topCategories(categories)[0]).toEqual({ category: 'g', amount: 7, share: 25 });
});

test('an order belongs to the day on which the shop created it', () => {
  // At 17:00 UTC on the 22nd, the shop already has the 23rd. An empty bound leaves that side of
  // the period open.
  const order = { createdAt: '2026-12-22T17:00:00.000Z' } as ListedOrder;
  expect(ordersCreatedIn([order], { from: '2026-12-23', to: '' })).toEqual([order]);
  expect(ordersCreatedIn([order], { from: '', to: '2026-12-22' })).toEqual([]);
});

test('the pending amount is what is left to pay', () => {
  const order = (details: object) => ({ status: 'ordered', totalCost: 1000, amountPaid: 0, ...details }) as ListedOrder;
  const orders = [
    order({ paymentStatus: 'partial', amountPaid: 400 }),
    order({ paymentStatus: 'on_credit' }),
    order({ paymentStatus: 'paid' }),
    order({ paymentStatus: 'not_paid', status: 'cancelled' }),
  ];
  // 600 is left of the first order and 1,000 of the one on credit. The order marked as paid and
  // the cancelled one don't count, although neither has a recorded payment.
  expect(orderFigures(orders)).toMatchObject({ pending: 2, pendingValue: 1600 });
});
