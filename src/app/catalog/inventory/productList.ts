import { useCallback, useMemo, useState } from 'react';
import { findProducts, indexProducts } from '../../../domain/catalog/inventory.ts';
import type { ProductRecord } from '../../../domain/catalog/products.ts';
import { useBranchStock, useProducts } from '../api.ts';
import { NO_FILTER } from './filters.tsx';

export type ProductList = ReturnType<typeof useProductList>;

/** The catalogue as the page shows it: searched and filtered, with the stock of one branch or of all. */
export function useProductList() {
  const query = useProducts();
  const products = query.data ?? NONE;
  const [text, setText] = useState('');
  const [filter, setFilter] = useState(NO_FILTER);
  const [branchId, setBranchId] = useState<number>();
  const branchStock = useBranchStock(branchId);

  const stockOf = useCallback(
    ({ id, stock }: ProductRecord) => (branchStock.data ? (branchStock.data.get(id) ?? 0) : stock),
    [branchStock.data],
  );
  const catalogue = useMemo(() => indexProducts(products), [products]);
  const search = useMemo(() => ({ text, ...filter }), [text, filter]);
  const shown = useMemo(() => findProducts(catalogue, search, stockOf), [catalogue, search, stockOf]);
  return {
    query,
    /** All products, whatever the search and the filters are. */
    products,
    /** The products that match search and filters, sorted by name. */
    shown,
    search,
    setText,
    filter,
    setFilter,
    isFiltered: !!(text.trim() || filter.categoryId || filter.supplierId || filter.stock !== 'all'),
    branchId,
    setBranchId,
    branchStock,
    stockOf,
  };
}

const NONE: readonly ProductRecord[] = [];
