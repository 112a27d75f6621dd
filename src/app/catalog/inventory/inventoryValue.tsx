import { useMemo } from 'react';
import { inventoryValue } from '../../../domain/catalog/inventory.ts';
import { formatMoney, formatSignedMoney } from '../../../domain/money.ts';
import { type Figure, Figures, useDebounced, useIsMobileApp } from '../../ui/index.ts';
import type { ProductList } from './productList.ts';

/**
 * What the whole stock cost, and what it would sell for. If the list is filtered or shows the stock of one branch, its
 * figures are shown below these.
 */
export function InventoryValue({ list }: { list: ProductList }) {
  const { products, shown, stockOf, isFiltered, branchStock } = list;
  const isNarrowed = isFiltered || branchStock.data !== undefined;
  const ofAll = useMemo(() => valueFigures(products), [products]);
  const narrowed = useDebounced(
    useMemo(() => (isNarrowed ? ([shown, stockOf] as const) : undefined), [isNarrowed, shown, stockOf]),
  );
  const isPhone = useIsMobileApp();
  const ofList = useMemo(() => narrowed && valueFigures(...narrowed), [narrowed]);
  const figures = ofList
    ? ofAll.map(([label, amount], at): Figure => [label, amount, `In the list: ${ofList[at]?.[1]}`])
    : ofAll;
  return (
    <Figures
      page
      scrolls={isPhone && 'Value of the stock'}
      loading={!list.query.data}
      className="inv-kpi-strip shrink-0 -outline-offset-2 wide:low:order-1 phone:scroll-quiet phone:-mx-3! phone:-mt-3! phone:flex! phone:rounded-none! phone:border-x-0! phone:border-t-0! phone:*:flex-[1_0_auto]"
      figures={figures}
    />
  );
}

function valueFigures(...stock: Parameters<typeof inventoryValue>): Figure[] {
  const value = inventoryValue(...stock);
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
