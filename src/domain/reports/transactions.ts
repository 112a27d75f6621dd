import { isFound } from '../choices.ts';
import { formatLocalDate } from '../dates.ts';
import type { PaymentMethod } from '../sales/orders.ts';
import type { DashboardOrder } from './dashboard.ts';

/** What the list of a period's sales is narrowed to; empty texts leave nothing out. */
export interface TransactionFilter {
  search: string;
  cashier: string;
  day: string;
  /** Sales paid in several ways are under none of them. */
  method: PaymentMethod | '';
}

export const EVERY_TRANSACTION: TransactionFilter = { search: '', cashier: '', day: '', method: '' };

export const isFiltered = (filter: TransactionFilter): boolean => Object.values(filter).some(Boolean);

export function filterTransactions(
  orders: readonly DashboardOrder[],
  { search, cashier, day, method }: TransactionFilter,
): DashboardOrder[] {
  return orders.filter(
    (order) =>
      (!method || order.paymentMethod === method) &&
      (!cashier || order.cashierName === cashier) &&
      (!day || formatLocalDate(new Date(order.createdAt)) === day) &&
      isFound(search, order.refNumber, order.cashierName, order.customerName),
  );
}
