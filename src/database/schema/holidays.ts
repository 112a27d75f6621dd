import { integer, sqliteTable, text, uniqueIndex } from 'drizzle-orm/sqlite-core';
import { RECURRENCE_VALUES } from '../../domain/attendance/holidays.ts';
import { accountId } from './accountId.ts';
import { branchesTable } from './branches.ts';
import { createdAt, day, decimal, flag, id, updatedAt } from './columns.ts';

/** Holidays with their pay multiplier. */
export const holidaysTable = sqliteTable(
  'holidays',
  {
    id: id(),
    syncId: text('sync_id').notNull(),
    orvekAccountId: accountId(),
    date: day('date').notNull(),
    name: text('name').notNull(),
    description: text('description'),
    /** Null means all branches. */
    branchId: integer('branch_id').references(() => branchesTable.id, { onDelete: 'set null' }),
    branchSyncId: text('branch_sync_id'),
    multiplier: decimal('multiplier').notNull().default('2.000'),
    recurrence: text('recurrence', { enum: RECURRENCE_VALUES }).notNull().default('none'),
    isActive: flag('is_active').notNull().default(true),
    createdAt: createdAt(),
    updatedAt: updatedAt(),
  },
  (t) => [uniqueIndex('holidays_sync_id_idx').on(t.syncId)],
);
