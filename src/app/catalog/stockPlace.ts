import { useState } from 'react';
import type { ProductRecord } from '../../domain/catalog/products.ts';
import { stockText } from '../../domain/catalog/stockSummary.ts';
import type { Branch } from '../../domain/store/branches.ts';
import { useDeviceBranchLock } from '../register/api.ts';
import { useDeviceBranchId } from '../register/deviceBranch.ts';
import { useRegisterGate } from '../register/gate.ts';
import { useAuth } from '../shell/auth.ts';
import { useBranches } from '../store/api.ts';
import { useStockAt } from './api.ts';

/**
 * The words after a product's stock: "503 in stock", or "503 in all branches" if there are several, because this branch
 * may have none.
 */
export function useStockLabel(): string {
  const { data: branches = [] } = useBranches();
  return branches.length > 1 ? 'in all branches' : 'in stock';
}

/** Why somebody can't choose another branch than that of the device. */
export const LOCKED_TO_BRANCH = 'This device is locked to this branch. An admin can change that.';

export interface Shelf {
  /** Undefined if the shop has only one branch, and until the branch is known. */
  branchId: number | undefined;
  /** Undefined until it has loaded. Until then the dialog can't change it. */
  stock: number | undefined;
  /** Says which branch the stock belongs to: "(Plaza only)". */
  beside?: string;
  hint?: string;
}

/**
 * The shelf that a dialog shows and changes. It belongs to the branch chosen on the page, or to the usual branch if
 * none is chosen. A new product has no shelf yet, so its stock is 0.
 */
export function useShelf(product: ProductRecord | undefined, shownBranchId: number | undefined): Shelf {
  const { data: branches } = useBranches();
  const usual = useFixedUsualBranch();
  const isShown = shownBranchId !== undefined;
  const branchId = shownBranchId ?? usual?.id;
  const { data: stock, error } = useStockAt(branchId, product);
  if (branches && branches.length < 2) return { branchId: undefined, stock: product?.stock ?? 0 };

  const place = { branchId, beside: isShown ? '(this branch only)' : usual && `(${usual.name} only)` };
  if (!product) return { ...place, stock: 0 };
  if (stock === undefined) {
    return { ...place, stock, hint: error ? "Couldn't load the stock." : 'Loading stock…' };
  }
  return { ...place, stock, hint: isShown ? undefined : `All branches together: ${stockText(product.stock)}.` };
}

/**
 * The usual branch, once nothing that decides it is loading any more. It then stays the same, because a typed stock
 * belongs to one shelf.
 */
export function useFixedUsualBranch(): Branch | undefined {
  const usual = useUsualBranch();
  const isLockKnown = !useDeviceBranchLock().isPending;
  const isKnown = !useRegisterGate().isLoading && isLockKnown;
  const [first, setFirst] = useState<Branch>();
  if (!first && isKnown && usual) setFirst(usual);
  return first;
}

/**
 * The branch whose stock a dialog changes: the one that the page shows, or the usual branch if the page shows all
 * branches. `note` tells people which branch this is. It is undefined if the shop has only one branch.
 */
export function useBranchToChange(shownBranchId: number | undefined): {
  branchId: number | undefined;
  note?: { beside: string; hint?: string };
} {
  const usual = useUsualBranch();
  if (shownBranchId !== undefined) return { branchId: shownBranchId, note: { beside: '(this branch only)' } };
  if (!usual) return { branchId: undefined };
  const hint = `This changes the stock of ${usual.name}.`;
  return { branchId: usual.id, note: { beside: '(all branches)', hint } };
}

/**
 * The branch to use if nobody chooses one: that of the device or of the user's register on it, otherwise that of the
 * user, otherwise the main branch. Undefined if there is only one branch.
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
  return known[0] ?? branches.find(({ isMain }) => isMain) ?? branches[0];
}
