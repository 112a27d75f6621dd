import type { StockTakeSession } from '../../../domain/catalog/stockTakes.ts';
import { useBranches } from '../../store/api.ts';

/** The name of the branch whose shelves a session counts. Nothing while there is only one. */
export function useCountedBranch(): (session: Pick<StockTakeSession, 'branchId'>) => string | undefined {
  const { data: branches = [] } = useBranches();
  return ({ branchId }) => (branches.length > 1 ? branches.find(({ id }) => id === branchId)?.name : undefined);
}
