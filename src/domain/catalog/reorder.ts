import { withoutRoundingNoise } from '../numbers.ts';
import type { ReorderSuggestion } from './productReports.ts';

/** How fast a product sells is computed from the sales of this many days. */
export const REORDER_VELOCITY_WINDOW_DAYS = 30;

/** A product, with the quantity sold in the last `REORDER_VELOCITY_WINDOW_DAYS`. */
export type StockAndSales = Pick<
  ReorderSuggestion,
  'id' | 'name' | 'stock' | 'costPrice' | 'supplierId' | 'supplierName' | 'reorderPoint' | 'reorderTargetQty'
> & { sold: number; leadTimeDays: number };

/**
 * The products to order now, sorted by `daysOfStockLeft`. Without a reorder point, the stock must last for the lead
 * time and `bufferDays` longer.
 */
export function reorderSuggestions(products: readonly StockAndSales[], bufferDays: number): ReorderSuggestion[] {
  return products
    .flatMap((product) => suggestion(product, product.leadTimeDays + bufferDays) ?? [])
    .sort(
      (one, other) =>
        (one.daysOfStockLeft ?? Number.MAX_VALUE) - (other.daysOfStockLeft ?? Number.MAX_VALUE) ||
        one.name.localeCompare(other.name),
    );
}

function suggestion({ sold, ...product }: StockAndSales, coverDays: number): ReorderSuggestion | undefined {
  const { stock, reorderPoint, reorderTargetQty } = product;
  const velocity = Math.max(0, sold) / REORDER_VELOCITY_WINDOW_DAYS;
  const isLow = reorderPoint === null ? velocity > 0 && stock / velocity <= coverDays : stock <= reorderPoint;
  // Below zero, goods were sold before their delivery was entered. They needn't be ordered again.
  const onShelf = Math.max(0, stock);
  const wanted =
    reorderTargetQty === null
      ? Math.max(1, withoutRoundingNoise(velocity * coverDays - onShelf))
      : reorderTargetQty - onShelf;
  if (!isLow || wanted <= 0) return undefined;
  return {
    ...product,
    velocityPerDay: Math.round(velocity * 1000) / 1000,
    daysOfStockLeft: velocity > 0 ? Math.round((stock / velocity) * 10) / 10 : null,
    suggestedQty: Math.ceil(wanted),
    usingManualThreshold: reorderPoint !== null,
    usingManualQty: reorderTargetQty !== null,
  };
}
