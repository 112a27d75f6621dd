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
 * Whose stock a dialog changes, and its words for that: the branch that the page shows, or the usual one while it shows all.
 * No words while there is only one.
 */
export function useChangedStock(shownBranchId: number | undefined): {
  branchId: number | undefined;
  note?: { beside: string; hint?: string };
} {
  const usual = useUsualBranch();
  if (shownBranchId !== undefined) return { branchId: shownBranchId, note: { beside: '(this branch only)' } };
  if (!usual) return { branchId: undefined };
  const hint = `What you change here counts for ${usual.name}.`;
  return { branchId: usual.id, note: { beside: '(all branches)', hint } };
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
