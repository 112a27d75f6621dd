import { categoriesTable, productsTable, suppliersTable } from '../../database/schema/index.ts';
import { changed, findRow, loadParentSyncId, type Travel } from '../frame/changes.ts';
import type { Work } from '../frame/work.ts';

/** Queues products as they are now, after a change of anything but their stock. */
export async function enqueueProductStockUpdates(work: Work, productIds: readonly number[]): Promise<void> {
  for (const id of new Set(productIds)) {
    const product = await findRow(work, productsTable, id);
    if (product) await changed(work, productsTable, 'update', product, changedProduct(work));
  }
}

/** A new product travels with its opening stock. */
export function newProduct(work: Work): Travel<typeof productsTable> {
  return { payload: async (product) => ({ ...product, ...(await parentSyncIds(work, product)) }) };
}

/** Stock that travelled as a total would undo what other devices sold. */
export function changedProduct(work: Work): Travel<typeof productsTable> {
  return { payload: async ({ stock, ...rest }) => ({ ...rest, ...(await parentSyncIds(work, rest)) }) };
}

async function parentSyncIds(work: Work, product: { categoryId: number | null; supplierId: number | null }) {
  return {
    categorySyncId: await loadParentSyncId(work, categoriesTable, product.categoryId),
    supplierSyncId: await loadParentSyncId(work, suppliersTable, product.supplierId),
  };
}
