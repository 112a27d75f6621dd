import type { PaymentMethod } from '../sales/orders.ts';
import type { DashboardOrder } from './dashboard.ts';

/** The filters of a period's list of sales. An empty text does not filter. */
export interface TransactionFilter {
  /** A part of the reference, or of the cashier's or customer's name. */
  search: string;
  cashier: string;
  day: string;
  /** A split payment matches only "split", not its single methods. */
  method: PaymentMethod | '';
}

export const EVERY_TRANSACTION: TransactionFilter = { search: '', cashier: '', day: '', method: '' };

export const isFiltered = (filter: TransactionFilter): boolean => Object.values(filter).some(Boolean);

/** One page of the sales that match the filters. */
export interface TransactionPage {
  orders: DashboardOrder[];
  /** The number of all sales that match. */
  total: number;
}
