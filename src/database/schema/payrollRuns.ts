import { index, integer, sqliteTable, text } from 'drizzle-orm/sqlite-core';
import { createdAt, day, decimal, id, instant, now } from './columns.ts';

/** Locked payrolls. */
export const payrollRunsTable = sqliteTable(
  'payroll_runs',
  {
    id: id(),
    orvekAccountId: integer('orvek_account_id').notNull(),
    periodLabel: text('period_label').notNull(),
    periodStartBucket: day('period_start_bucket').notNull(),
    periodEndBucket: day('period_end_bucket').notNull(),
    lockedAt: instant('locked_at').notNull().default(now),
    lockedByUserId: integer('locked_by_user_id'),
    lockedByName: text('locked_by_name'),
    totalPayout: decimal('total_payout').notNull().default('0'),
    itemCount: integer('item_count').notNull().default(0),
    createdAt: createdAt(),
  },
  (t) => [index('payroll_runs_tenant_period_idx').on(t.orvekAccountId, t.periodStartBucket, t.periodEndBucket)],
);

/** The locked pay of one person. */
export const payrollRunItemsTable = sqliteTable(
  'payroll_run_items',
  {
    id: id(),
    runId: integer('run_id')
      .notNull()
      .references(() => payrollRunsTable.id, { onDelete: 'cascade' }),
    orvekAccountId: integer('orvek_account_id').notNull(),
    userId: integer('user_id'),
    userName: text('user_name').notNull(),
    periodStartBucket: day('period_start_bucket').notNull(),
    periodEndBucket: day('period_end_bucket').notNull(),
    payDateBucket: day('pay_date_bucket').notNull(),
    netSalary: decimal('net_salary').notNull(),
    /** JSON, read and written as text. */
    snapshotJson: text('snapshot_json').notNull(),
    createdAt: createdAt(),
  },
  (t) => [index('payroll_run_items_run_idx').on(t.runId), index('payroll_run_items_tenant_idx').on(t.orvekAccountId)],
);
