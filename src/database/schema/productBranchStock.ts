import { index, integer, sqliteTable, text, uniqueIndex } from 'drizzle-orm/sqlite-core';
import { accountId } from './accountId.ts';
import { branchesTable } from './branches.ts';
import { createdAt, decimal, id, instant, updatedAt } from './columns.ts';
import { productsTable } from './products.ts';

/** Stock of one product at one branch. */
export const productBranchStockTable = sqliteTable(
  'product_branch_stock',
  {
    id: id(),
    syncId: text('sync_id'),
    orvekAccountId: accountId(),
    productId: integer('product_id')
      .notNull()
      .references(() => productsTable.id, { onDelete: 'cascade' }),
    productSyncId: text('product_sync_id'),
    branchId: integer('branch_id')
      .notNull()
      .references(() => branchesTable.id, { onDelete: 'cascade' }),
    branchSyncId: text('branch_sync_id'),
    stock: decimal('stock').notNull().default('0'),
    /** When the latest committed count of this stock was made. */
    countedAt: instant('counted_at'),
    createdAt: createdAt(),
    updatedAt: updatedAt(),
  },
  (t) => [
    uniqueIndex('product_branch_stock_product_branch_idx').on(t.orvekAccountId, t.productId, t.branchId),
    uniqueIndex('product_branch_stock_sync_id_idx').on(t.syncId),
    index('product_branch_stock_product_idx').on(t.productId),
    index('product_branch_stock_tenant_branch_idx').on(t.orvekAccountId, t.branchId),
  ],
);
