import { sqliteTable, text, uniqueIndex } from 'drizzle-orm/sqlite-core';
import { accountId } from './accountId.ts';
import { createdAt, flag, id, updatedAt } from './columns.ts';

/** Departments of the staff. */
export const departmentsTable = sqliteTable(
  'departments',
  {
    id: id(),
    syncId: text('sync_id').notNull(),
    orvekAccountId: accountId(),
    name: text('name').notNull(),
    isActive: flag('is_active').notNull().default(true),
    createdAt: createdAt(),
    updatedAt: updatedAt(),
  },
  (t) => [uniqueIndex('departments_sync_id_idx').on(t.syncId)],
);
