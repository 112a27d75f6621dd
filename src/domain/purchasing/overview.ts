/*
 * Turns the orders and expenses passed in into the counts, sums, shares and caption of a summary.
 * The figure functions take in whatever list they get, so orders must go through `ordersCreatedIn`
 * first if the figures are meant for one period.
 */
import { formatLocalDate } from '../dates.ts';
import { sum } from '../numbers.ts';
import { type ChosenPeriod, type Days, periodLabels } from '../period.ts';
import type { RegisterExpenseRow } from '../register/register.ts';
import { expensesByCategory } from '../register/tally.ts';
import { remainingOf } from './orderState.ts';
import type { ListedOrder } from './purchaseOrders.ts';

/** The orders that were created on these days of the shop's calendar. */
export function ordersCreatedIn(orders: readonly ListedOrder[], { from, to }: Days): ListedOrder[] {
  return orders.filter(({ createdAt }) => {
    // Days are compared as text, which needs the year first, as in "2026-12-23". Both ends count,
    // and an empty end leaves its side open.
    const day = formatLocalDate(createdAt);
    return (!from || day >= from) && (!to || day <= to);
  });
}

/** Whether an order still has to be paid. Cancelled orders do not. */
export const isUnpaid = ({ status, paymentStatus }: Pick<ListedOrder, 'status' | 'paymentStatus'>): boolean =>
  status !== 'cancelled' && paymentStatus !== 'paid';

const valueOfOrders = (orders: readonly ListedOrder[]) => sum(orders, ({ totalCost }) => totalCost);

/**
 * The groups need not add up to `total`: an unpaid cancelled order is neither paid nor pending,
 * and a paid draft is in both `paid` and `drafts`.
 */
export function orderFigures(orders: readonly ListedOrder[]) {
  const paid = orders.filter(({ paymentStatus }) => paymentStatus === 'paid');
  const pending = orders.filter(isUnpaid);
  return {
    total: orders.length,
    totalValue: valueOfOrders(orders),
    paid: paid.length,
    paidValue: valueOfOrders(paid),
    pending: pending.length,
    pendingValue: sum(pending, remainingOf),
    received: orders.filter(({ status }) => status === 'received').length,
    drafts: orders.filter(({ status }) => status === 'draft').length,
  };
}

export function expenseFigures(listed: readonly RegisterExpenseRow[]) {
  const unconfirmed = listed.filter(({ confirmed }) => !confirmed).length;
  return { total: sum(listed, ({ amount }) => amount), unconfirmed, confirmed: listed.length - unconfirmed };
}

/** The six largest expense categories, each with its share in per cent. */
export function topCategories(listed: readonly RegisterExpenseRow[]) {
  // Includes the categories beyond the sixth, so the shares can add up to less than 100. 50 of 400
  // is 12.5, which rounds to 13.
  const total = sum(listed, ({ amount }) => amount);
  return expensesByCategory(listed)
    .slice(0, 6)
    .map((each) => ({ ...each, share: total > 0 ? Math.round((each.amount / total) * 100) : 0 }));
}

/** "This Month", "2026-12-01 – 2026-12-23" */
export function periodCaption({ period, from, to }: ChosenPeriod): string {
  if (period !== 'custom') return periodLabels[period];
  return from && to ? `${from} – ${to}` : 'Custom range';
}
