import { index, integer, sqliteTable, text, uniqueIndex } from 'drizzle-orm/sqlite-core';
import { accountId } from './accountId.ts';
import { branchesTable } from './branches.ts';
import { createdAt, id, updatedAt } from './columns.ts';
import { usersTable } from './posUsers.ts';

/** The branches that a multi-branch manager oversees. */
export const userBranchScopesTable = sqliteTable(
  'user_branch_scopes',
  {
    id: id(),
    syncId: text('sync_id'),
    orvekAccountId: accountId(),
    userId: integer('user_id')
      .notNull()
      .references(() => usersTable.id, { onDelete: 'cascade' }),
    userSyncId: text('user_sync_id'),
    branchId: integer('branch_id')
      .notNull()
      .references(() => branchesTable.id, { onDelete: 'cascade' }),
    branchSyncId: text('branch_sync_id'),
    createdAt: createdAt(),
    updatedAt: updatedAt(),
  },
  (t) => [
    uniqueIndex('user_branch_scopes_sync_id_idx').on(t.syncId),
    uniqueIndex('user_branch_scopes_user_branch_idx').on(t.orvekAccountId, t.userId, t.branchId),
    index('user_branch_scopes_tenant_user_idx').on(t.orvekAccountId, t.userId),
  ],
);
