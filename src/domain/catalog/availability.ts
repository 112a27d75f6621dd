/** A product without overrides is available at every branch. */
export interface ProductBranchOverride {
  branchId: number;
  mode: OverrideMode;
}

export const OVERRIDE_MODES = ['include', 'exclude'] as const;
/** "include": available only at branches with this mode and at warehouses. "exclude": not at this warehouse. */
export type OverrideMode = (typeof OVERRIDE_MODES)[number];

export function isProductAvailableAtBranch(
  branch: { id: number; isWarehouse: boolean },
  overrides: readonly ProductBranchOverride[],
): boolean {
  if (branch.isWarehouse) return !overrides.some(({ branchId, mode }) => mode === 'exclude' && branchId === branch.id);
  const only = overrides.filter(({ mode }) => mode === 'include');
  return only.length === 0 || only.some(({ branchId }) => branchId === branch.id);
}
