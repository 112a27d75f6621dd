import { index, integer, sqliteTable, text, uniqueIndex } from 'drizzle-orm/sqlite-core';
import { accountId } from './accountId.ts';
import { createdAt, day, decimal, id, instant, now, updatedAt } from './columns.ts';
import { payPeriodAdjustmentsTable } from './payPeriodAdjustments.ts';
import { usersTable } from './posUsers.ts';

/** The finalized 13th-month pay of a year. */
export const thirteenthMonthRunsTable = sqliteTable(
  'thirteenth_month_runs',
  {
    id: id(),
    syncId: text('sync_id'),
    orvekAccountId: accountId(),
    year: integer('year').notNull(),
    lockedAt: instant('locked_at').notNull().default(now),
    lockedByUserId: integer('locked_by_user_id'),
    lockedByName: text('locked_by_name'),
    payoutDate: day('payout_date').notNull(),
    totalPayout: decimal('total_payout').notNull().default('0'),
    itemCount: integer('item_count').notNull().default(0),
    createdAt: createdAt(),
    updatedAt: updatedAt(),
  },
  (t) => [uniqueIndex('thirteenth_month_runs_tenant_year_idx').on(t.orvekAccountId, t.year)],
);

/** One person's 13th-month pay. */
export const thirteenthMonthItemsTable = sqliteTable(
  'thirteenth_month_items',
  {
    id: id(),
    syncId: text('sync_id'),
    runId: integer('run_id')
      .notNull()
      .references(() => thirteenthMonthRunsTable.id, { onDelete: 'cascade' }),
    orvekAccountId: accountId(),
    year: integer('year').notNull(),
    userId: integer('user_id').references(() => usersTable.id, { onDelete: 'cascade' }),
    userSyncId: text('user_sync_id'),
    userName: text('user_name').notNull(),
    totalBasicSalaryEarned: decimal('total_basic_salary_earned').notNull(),
    thirteenthMonthPay: decimal('thirteenth_month_pay').notNull(),
    monthsWithEarnings: integer('months_with_earnings').notNull().default(0),
    /** JSON, read and written as text. */
    snapshotJson: text('snapshot_json').notNull(),
    payoutAdjustmentId: integer('payout_adjustment_id').references(() => payPeriodAdjustmentsTable.id, {
      onDelete: 'set null',
    }),
    paidAt: instant('paid_at'),
    createdAt: createdAt(),
    updatedAt: updatedAt(),
  },
  (t) => [
    uniqueIndex('thirteenth_month_items_tenant_user_year_idx').on(t.orvekAccountId, t.userId, t.year),
    index('thirteenth_month_items_run_idx').on(t.runId),
  ],
);
