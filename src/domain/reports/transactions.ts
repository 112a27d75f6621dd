import type { PaymentMethod } from '../sales/orders.ts';
import type { DashboardOrder } from './dashboard.ts';

/** What the list of a period's sales is narrowed to; empty texts leave nothing out. */
export interface TransactionFilter {
  /** A part of the reference, or of the cashier's or customer's name. */
  search: string;
  cashier: string;
  day: string;
  /** Sales paid in several ways are under none of them. */
  method: PaymentMethod | '';
}

export const EVERY_TRANSACTION: TransactionFilter = { search: '', cashier: '', day: '', method: '' };

export const isFiltered = (filter: TransactionFilter): boolean => Object.values(filter).some(Boolean);

/** A part of the sales that the filters leave, or all of them. */
export interface TransactionPage {
  orders: DashboardOrder[];
  /** How many they leave. */
  total: number;
}
