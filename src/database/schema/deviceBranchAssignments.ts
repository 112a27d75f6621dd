import { index, integer, sqliteTable, text, uniqueIndex } from 'drizzle-orm/sqlite-core';
import { accountId } from './accountId.ts';
import { branchesTable } from './branches.ts';
import { createdAt, id, updatedAt } from './columns.ts';

/** The branch that a device is locked to. */
export const deviceBranchAssignmentsTable = sqliteTable(
  'device_branch_assignments',
  {
    id: id(),
    syncId: text('sync_id'),
    orvekAccountId: accountId(),
    deviceId: text('device_id').notNull(),
    branchId: integer('branch_id')
      .notNull()
      .references(() => branchesTable.id, { onDelete: 'cascade' }),
    branchSyncId: text('branch_sync_id'),
    createdAt: createdAt(),
    updatedAt: updatedAt(),
  },
  (t) => [
    uniqueIndex('device_branch_assignments_sync_id_idx').on(t.syncId),
    uniqueIndex('device_branch_assignments_tenant_device_idx').on(t.orvekAccountId, t.deviceId),
    index('device_branch_assignments_tenant_branch_idx').on(t.orvekAccountId, t.branchId),
  ],
);
