import { index, sqliteTable, text } from 'drizzle-orm/sqlite-core';
import { accountId } from './accountId.ts';
import { createdAt, id, updatedAt } from './columns.ts';

/** Groups of products. */
export const categoriesTable = sqliteTable(
  'categories',
  {
    id: id(),
    syncId: text('sync_id'),
    orvekAccountId: accountId(),
    name: text('name').notNull(),
    createdAt: createdAt(),
    updatedAt: updatedAt(),
  },
  (t) => [
    index('categories_sync_id_idx').on(t.orvekAccountId, t.syncId),
    index('categories_tenant_idx').on(t.orvekAccountId),
  ],
);
