import { sum, withoutNoise } from '../numbers.ts';

interface Sold {
  revenue: number;
  refunds: number;
  /** What all goods were bought for. */
  cost: number;
  /** The part of it that came back into stock. */
  costReturned: number;
}

/** What sales have earned before the shop's own expenses. What came back can be sold once more, and cost nothing. */
export function earnedBy({ revenue, refunds, cost, costReturned }: Sold) {
  const [netSales, costOfGoods] = [revenue - refunds, cost - costReturned];
  return { netSales, costOfGoods, grossProfit: withoutNoise(netSales - costOfGoods) };
}

export interface Expense {
  amount: number;
  category?: string;
  convertedToPoId?: number;
}

export interface Spending<Entry> {
  entries: Entry[];
  total: number;
}

/**
 * Only `running` expenses lower the profit. Money that bought goods is `stock`: it reaches the profit as the cost of what is
 * sold, and would else be taken off twice.
 */
export function spentOn<Entry extends Expense>(
  expenses: readonly Entry[],
): { running: Spending<Entry>; stock: Spending<Entry> } {
  const isStock = ({ category, convertedToPoId }: Entry) => category === 'Inventory' || !!convertedToPoId;
  const spent = (entries: Entry[]) => ({ entries, total: sum(entries, ({ amount }) => Math.abs(amount)) });
  return { running: spent(expenses.filter((entry) => !isStock(entry))), stock: spent(expenses.filter(isStock)) };
}

/** Said beside the profits of single products and cashiers, which add up to more than the gross profit. */
export const BEFORE_REFUNDS = 'profit before refunds & order discounts';

/** Said beside a net profit that knows only what the registers have spent. */
export const BEFORE_PAY = 'before pay & bills paid from the fund: see Books';

/** How the money for goods is called wherever expenses are added up. */
export const STOCK_BOUGHT = 'Stock bought (in cost of goods)';
