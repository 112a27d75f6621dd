import { index, integer, sqliteTable, text, uniqueIndex } from 'drizzle-orm/sqlite-core';
import { accountId } from './accountId.ts';
import { attendanceRequestsTable } from './attendanceRequests.ts';
import { createdAt, decimal, id, updatedAt } from './columns.ts';
import { usersTable } from './posUsers.ts';

/** Leave days granted and used. The balance also has the days that are earned by length of service. */
export const leaveLedgerTable = sqliteTable(
  'leave_ledger',
  {
    id: id(),
    syncId: text('sync_id').notNull(),
    orvekAccountId: accountId(),
    userId: integer('user_id')
      .notNull()
      .references(() => usersTable.id, { onDelete: 'cascade' }),
    relatedRequestId: integer('related_request_id').references(() => attendanceRequestsTable.id, {
      onDelete: 'set null',
    }),
    type: text('type', { enum: ['grant', 'adjustment', 'usage'] }).notNull(),
    /** Negative when used. */
    days: decimal('days').notNull(),
    note: text('note'),
    createdBy: integer('created_by'),
    createdByName: text('created_by_name'),
    createdAt: createdAt(),
    updatedAt: updatedAt(),
  },
  (t) => [
    uniqueIndex('leave_ledger_sync_id_idx').on(t.syncId),
    index('leave_ledger_tenant_idx').on(t.orvekAccountId),
    index('leave_ledger_user_idx').on(t.userId),
  ],
);
