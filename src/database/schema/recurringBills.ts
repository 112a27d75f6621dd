import { index, integer, sqliteTable, text } from 'drizzle-orm/sqlite-core';
import { accountId } from './accountId.ts';
import { branchesTable } from './branches.ts';
import { createdAt, decimal, flag, id, updatedAt } from './columns.ts';

/** Templates of monthly bills, from which people make payable expenses. */
export const recurringBillsTable = sqliteTable(
  'recurring_bills',
  {
    id: id(),
    syncId: text('sync_id'),
    orvekAccountId: accountId(),
    branchId: integer('branch_id').references(() => branchesTable.id, { onDelete: 'set null' }),
    name: text('name').notNull(),
    category: text('category').notNull(),
    amount: decimal('amount').notNull().default('0'),
    dayOfMonth: integer('day_of_month').notNull().default(1),
    active: flag('active').notNull().default(true),
    /** "YYYY-MM". */
    lastGeneratedPeriod: text('last_generated_period'),
    notes: text('notes'),
    createdAt: createdAt(),
    updatedAt: updatedAt(),
  },
  (t) => [index('recurring_bills_tenant_idx').on(t.orvekAccountId)],
);
