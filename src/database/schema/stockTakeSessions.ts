import { desc } from 'drizzle-orm';
import { index, integer, sqliteTable, text, uniqueIndex } from 'drizzle-orm/sqlite-core';
import type { StockTakeCount } from '../../domain/catalog/stockTakes.ts';
import { accountId } from './accountId.ts';
import { createdAt, decimal, id, instant, json, now, updatedAt } from './columns.ts';

/** Physical counts of the stock of a branch. */
export const stockTakeSessionsTable = sqliteTable(
  'stock_take_sessions',
  {
    id: id(),
    syncId: text('sync_id').notNull(),
    orvekAccountId: accountId(),
    name: text('name').notNull(),
    notes: text('notes'),
    status: text('status', { enum: ['open', 'committed', 'cancelled'] })
      .notNull()
      .default('open'),
    branchId: integer('branch_id'),
    /** Null if products of all categories are counted. */
    categoryId: integer('category_id'),
    categorySyncId: text('category_sync_id'),
    /** The counts by product id. */
    counts: json<Record<string, StockTakeCount>>('counts').notNull().default({}),
    plannedItemCount: integer('planned_item_count').notNull().default(0),
    committedVarianceCount: integer('committed_variance_count'),
    committedVarianceValue: decimal('committed_variance_value'),
    startedBy: integer('started_by'),
    startedByName: text('started_by_name'),
    startedAt: instant('started_at').notNull().default(now),
    committedAt: instant('committed_at'),
    committedBy: integer('committed_by'),
    committedByName: text('committed_by_name'),
    cancelledAt: instant('cancelled_at'),
    cancelledBy: integer('cancelled_by'),
    cancelledByName: text('cancelled_by_name'),
    createdAt: createdAt(),
    updatedAt: updatedAt(),
  },
  (t) => [
    uniqueIndex('stock_take_sessions_sync_id_idx').on(t.syncId),
    index('stock_take_sessions_tenant_status_started_idx').on(t.orvekAccountId, t.status, desc(t.startedAt)),
  ],
);
