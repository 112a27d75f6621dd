/** A store or warehouse of the business. */
export interface Branch {
  id: number;
  name: string;
  address: string | null;
  contact: string | null;
  tin: string | null;
  /** One branch is; it can't be deleted. */
  isMain: boolean;
  /** Keeps stock, never opens a register. */
  isWarehouse: boolean;
  /** Registers open only at active branches. */
  active: boolean;
  createdAt: string;
}

/** As it is sent. */
export interface BranchForm extends Pick<Branch, 'name' | 'active' | 'isWarehouse'> {
  address: string;
  contact: string;
  tin: string;
  /** Names a new branch: sent twice, it is one. */
  syncId?: string;
}

/** What a branch holds of one product, in pieces. */
export interface BranchStock {
  productId: number;
  stock: number;
}

/** What has become of branches that were merged into another one. */
export interface MergedBranches {
  ok: true;
  kept: number;
  merged: number;
  /** The names of those who oversaw only merged branches. */
  withoutBranch: string[];
}
