import type { Branch } from '../../domain/store/branches.ts';
import { useDeviceBranchLock } from '../register/api.ts';
import { useDeviceBranchId } from '../register/deviceBranch.ts';
import { useRegisterGate } from '../register/gate.ts';
import { useAuth } from '../shell/auth.ts';
import { useBranches } from '../store/api.ts';

/** Where the stock lies that stands with a product: "503 in stock", or "503 in all branches" while this one may have none. */
export function useStockPlace(): string {
  const { data: branches = [] } = useBranches();
  return branches.length > 1 ? 'in all branches' : 'in stock';
}

/**
 * The branch that is meant when nobody names one: where the device stands, else where the person works, else the main one.
 * Nothing while there is only one.
 */
export function useUsualBranch(): Branch | undefined {
  const { data: branches = [] } = useBranches();
  const { data: lock } = useDeviceBranchLock();
  const { ownFund } = useRegisterGate();
  const deviceBranchId = useDeviceBranchId();
  const { user } = useAuth();
  if (branches.length < 2) return undefined;
  const ids = [lock?.branchId, ownFund?.branchId, deviceBranchId, user?.branchId];
  const known = ids.flatMap((wanted) => branches.find(({ id }) => id === wanted) ?? []);
  return known[0] ?? branches.find(({ isMain }) => isMain);
}
