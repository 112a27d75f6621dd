import type { StockTakeSession } from '../../../domain/catalog/stockTakes.ts';
import { useBranches } from '../../store/api.ts';

/** Returns a function that names the branch of a stock take. It returns undefined if the shop has only one branch. */
export function useCountedBranchName(): (session: Pick<StockTakeSession, 'branchId'>) => string | undefined {
  const { data: branches = [] } = useBranches();
  return ({ branchId }) => (branches.length > 1 ? branches.find(({ id }) => id === branchId)?.name : undefined);
}
