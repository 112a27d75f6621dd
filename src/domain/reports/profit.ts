import { sum, withoutRoundingNoise } from '../numbers.ts';

interface Sold {
  revenue: number;
  refunds: number;
  /** The cost of all sold goods. */
  cost: number;
  /** The part of `cost` for goods that were returned. */
  costReturned: number;
}

/**
 * The gross profit of sales, before the shop's expenses. Returned goods have no cost, because they can be sold again.
 */
export function grossProfitOf({ revenue, refunds, cost, costReturned }: Sold) {
  const [netSales, costOfGoods] = [revenue - refunds, cost - costReturned];
  return { netSales, costOfGoods, grossProfit: withoutRoundingNoise(netSales - costOfGoods) };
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
 * Splits expenses into `running` ones, which lower the profit, and money that bought goods (`stock`). The latter
 * already lowers the profit as cost of goods sold, and would otherwise be deducted twice.
 */
export function splitExpenses<Entry extends Expense>(
  expenses: readonly Entry[],
): { running: Spending<Entry>; stock: Spending<Entry> } {
  const isStock = ({ category, convertedToPoId }: Entry) => category === 'Inventory' || !!convertedToPoId;
  const spent = (entries: Entry[]) => ({ entries, total: sum(entries, ({ amount }) => Math.abs(amount)) });
  return { running: spent(expenses.filter((entry) => !isStock(entry))), stock: spent(expenses.filter(isStock)) };
}

/** The note beside the profits of single products and cashiers, because they add up to more than the gross profit. */
export const BEFORE_REFUNDS = 'profit before refunds & order discounts';

/** The note beside a net profit that includes only the expenses of registers. */
export const BEFORE_PAY = "staff pay and bills from the Store Fund aren't deducted: see Books";

/** The label for money that bought goods, where it is shown apart from the expenses. */
export const STOCK_BOUGHT = 'Stock bought (in cost of goods)';
