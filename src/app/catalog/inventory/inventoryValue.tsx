import { useMemo } from 'react';
import { inventoryValue } from '../../../domain/catalog/inventory.ts';
import type { ProductRecord } from '../../../domain/catalog/products.ts';
import { formatMoney, formatSignedMoney } from '../../../domain/money.ts';
import { type Figure, Figures } from '../../ui/index.ts';

/** What all that is in stock has cost, and what it will bring. */
export function InventoryValue({ products }: { products: readonly ProductRecord[] | undefined }) {
  const figures = useMemo(() => valueFigures(products ?? []), [products]);
  return (
    <Figures
      page
      loading={!products}
      className="inv-kpi-strip shrink-0 wide:low:order-1 phone:scroll-quiet phone:-mx-3! phone:-mt-3! phone:flex! phone:rounded-none! phone:border-x-0! phone:border-t-0! phone:*:flex-[1_0_auto]"
      figures={figures}
    />
  );
}

function valueFigures(products: readonly ProductRecord[]): Figure[] {
  const value = inventoryValue(products);
  const oversold = value.unitsOversold > 0 ? ` · ${value.unitsOversold} oversold` : '';
  return [
    [
      'Inventory Cost',
      formatMoney(value.cost),
      `${value.unitsInStock.toLocaleString()} units · ${value.countedRows.toLocaleString()} products`,
    ],
    ['Probable Profit', formatSignedMoney(value.probableProfit), `${value.marginPct.toFixed(1)}% blended margin`],
    ['Retail Value', formatMoney(value.retail), `at current sell price${oversold}`],
  ];
}
