import { useBranches } from '../store/api.ts';

/** Where the stock lies that stands with a product: "503 in stock", or "503 in all branches" while this one may have none. */
export function useStockPlace(): string {
  const { data: branches = [] } = useBranches();
  return branches.length > 1 ? 'in all branches' : 'in stock';
}
