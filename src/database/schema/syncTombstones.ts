import { index, integer, sqliteTable, text } from 'drizzle-orm/sqlite-core';
import { accountId } from './accountId.ts';
import { id, instant, now } from './columns.ts';

/** Deleted rows, recorded by triggers. Nothing reads this table: sync uses `deleted_rows`. */
export const syncTombstonesTable = sqliteTable(
  'sync_tombstones',
  {
    id: id(),
    orvekAccountId: accountId(),
    tableName: text('table_name').notNull(),
    rowId: integer('row_id').notNull(),
    deletedAt: instant('deleted_at').notNull().default(now),
  },
  (t) => [index('sync_tombstones_tenant_deleted_idx').on(t.orvekAccountId, t.deletedAt)],
);
