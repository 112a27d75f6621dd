import { expect, test } from 'vitest';
import { isProductAvailableAtBranch, type ProductBranchOverride } from './availability.ts';

const shop = { id: 1, isWarehouse: false };
const otherShop = { id: 2, isWarehouse: false };
const warehouse = { id: 8, isWarehouse: true };
const otherWarehouse = { id: 9, isWarehouse: true };
const only = (branchId: number): ProductBranchOverride => ({ branchId, mode: 'include' });
const notAt = (branchId: number): ProductBranchOverride => ({ branchId, mode: 'exclude' });

test.each([
  { overrides: [], available: [1, 2, 8, 9] },
  { overrides: [only(1)], available: [1, 8, 9] },
  { overrides: [only(1), only(2), notAt(8)], available: [1, 2, 9] },
  { overrides: [notAt(1)], available: [1, 2, 8, 9] },
])('a product with the exceptions $overrides is available at the branches $available', ({ overrides, available }) => {
  const branches = [shop, otherShop, warehouse, otherWarehouse];
  const where = branches.filter((branch) => isProductAvailableAtBranch(branch, overrides));
  expect(where.map(({ id }) => id)).toEqual(available);
});
