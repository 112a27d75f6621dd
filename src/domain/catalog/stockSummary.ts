import { withoutRoundingNoise } from '../numbers.ts';
import { LOW_STOCK_THRESHOLD } from './inventory.ts';
import type { ExpiringProduct } from './productReports.ts';
import type { ProductRecord } from './products.ts';

/** Gives the stock of a product in the whole shop, or at the branch on the screen. */
type StockOf = (product: ProductRecord) => number;

export type StockState = 'healthy' | 'low' | 'out' | 'oversold';

export function stockState(stock: number): StockState {
  if (stock < 0) return 'oversold';
  if (stock === 0) return 'out';
  return stock <= LOW_STOCK_THRESHOLD ? 'low' : 'healthy';
}

/** "12.5", "−3" */
export const stockText = (stock: number): string => (stock < 0 ? `−${-stock}` : String(stock));

export interface StockSummaryCounts {
  totalSkus: number;
  unitsOnHand: number;
  healthyCount: number;
  lowStockCount: number;
  outOfStockCount: number;
  oversoldCount: number;
  /** The active products at or below a reorder point that somebody has set. */
  needsReorderCount: number;
}

export function stockSummaryCounts(products: readonly ProductRecord[], stockOf: StockOf): StockSummaryCounts {
  const count = { healthy: 0, low: 0, out: 0, oversold: 0 };
  let [unitsOnHand, needsReorderCount] = [0, 0];
  for (const product of products) {
    const stock = stockOf(product);
    count[stockState(stock)]++;
    if (stock > 0) unitsOnHand += stock;
    if (product.active && product.reorderPoint !== null && stock <= product.reorderPoint) needsReorderCount++;
  }
  return {
    totalSkus: products.length,
    unitsOnHand: withoutRoundingNoise(unitsOnHand),
    healthyCount: count.healthy,
    lowStockCount: count.low,
    outOfStockCount: count.out,
    oversoldCount: count.oversold,
    needsReorderCount,
  };
}

/** A summary lists at most this many rows. */
const SHOWN = 8;

export interface CategoryStockRow {
  /** Null for the products without a category. */
  id: number | null;
  name: string;
  skuCount: number;
  /** The products that are low, out of stock or oversold. */
  attentionCount: number;
}

/** The stock of the largest categories, and the number of the others. */
export function stockByCategory(
  products: readonly ProductRecord[],
  stockOf: StockOf,
): { top: CategoryStockRow[]; remaining: number } {
  const rows = new Map<number | null, CategoryStockRow>();
  for (const product of products) {
    const { categoryId: id, categoryName } = product;
    const row = rows.get(id) ?? { id, name: categoryName ?? 'Uncategorized', skuCount: 0, attentionCount: 0 };
    rows.set(id, row);
    row.skuCount++;
    if (stockState(stockOf(product)) !== 'healthy') row.attentionCount++;
  }
  const top = [...rows.values()].sort((a, b) => b.skuCount - a.skuCount).slice(0, SHOWN);
  return { top, remaining: rows.size - top.length };
}

export interface AttentionItem {
  product: ProductRecord;
  stock: number;
  status: Exclude<StockState, 'healthy'>;
}

/**
 * The products that are oversold, out of stock or low, in this order, with inactive ones last. `top` has the first
 * eight, and `total` is the number of all.
 */
export function productsNeedingAttention(
  products: readonly ProductRecord[],
  stockOf: StockOf,
): { top: AttentionItem[]; total: number } {
  const items = products.flatMap((product) => {
    const stock = stockOf(product);
    const status = stockState(stock);
    return status === 'healthy' ? [] : { product, stock, status };
  });
  items.sort((a, b) => Number(b.product.active) - Number(a.product.active) || a.stock - b.stock);
  return { top: items.slice(0, SHOWN), total: items.length };
}

/**
 * The expiring products that are not out of stock, with the stock that the page shows. Oversold ones stay, because some
 * may still be on the shelf.
 */
export function expiringInStock(
  expiring: readonly ExpiringProduct[],
  products: readonly ProductRecord[],
  stockOf: StockOf,
): ExpiringProduct[] {
  const known = new Map(products.map((product) => [product.id, product]));
  return expiring
    .map((item) => {
      const product = known.get(item.id);
      return product ? { ...item, stock: stockOf(product) } : item;
    })
    .filter(({ stock }) => stock !== 0);
}

export interface BranchStockCounts {
  skusTracked: number;
  unitsOnHand: number;
  low: number;
  out: number;
}

/** Summarises the stock of one branch. `shelves` has the stock of each product with a shelf there. */
export function branchStockCounts(shelves: Iterable<number>): BranchStockCounts {
  const counts = { skusTracked: 0, unitsOnHand: 0, low: 0, out: 0 };
  for (const stock of shelves) {
    const state = stockState(stock);
    counts.skusTracked++;
    if (stock > 0) counts.unitsOnHand += stock;
    if (state === 'low' || state === 'out') counts[state]++;
  }
  return { ...counts, unitsOnHand: withoutRoundingNoise(counts.unitsOnHand) };
}
