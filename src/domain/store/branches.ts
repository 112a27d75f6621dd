/** A store or warehouse of the business. */
export interface Branch {
  id: number;
  name: string;
  address: string | null;
  contact: string | null;
  tin: string | null;
  /** Exactly one branch is the main one. It can't be deleted. */
  isMain: boolean;
  /** A warehouse keeps stock but has no registers. */
  isWarehouse: boolean;
  /** The till offers no inactive branch for a new register. */
  active: boolean;
  createdAt: string;
}

/** A branch as the editor sends it. */
export interface BranchForm extends Pick<Branch, 'name' | 'active' | 'isWarehouse'> {
  address: string;
  contact: string;
  tin: string;
  /** Identifies a new branch, so that a retry does not add it twice. */
  syncId?: string;
}

/** The stock of one product at a branch, in pieces. */
export interface BranchStock {
  productId: number;
  stock: number;
}

/** The result of merging branches into another one. */
export interface MergedBranches {
  ok: true;
  /** The id of the branch that remains. */
  kept: number;
  /** The number of branches that were merged into it. */
  merged: number;
  /** The names of active managers who now oversee no branch, because theirs were merged. */
  withoutBranch: string[];
}
