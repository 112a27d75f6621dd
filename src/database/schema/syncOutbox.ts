import { index, integer, sqliteTable, text } from 'drizzle-orm/sqlite-core';
import { id, instant, json, now } from './columns.ts';

/** Changes that wait to be sent to the server. */
export const syncOutboxTable = sqliteTable(
  'sync_outbox',
  {
    id: id(),
    /** The sync id of the row that changed. */
    syncId: text('sync_id').notNull(),
    tableName: text('table_name').notNull(),
    op: text('op', { enum: ['insert', 'update', 'delete', 'stock_delta'] }).notNull(),
    /** What is sent: a row with its changes, a change of stock, or the ids of a deleted row. */
    payload: json('payload'),
    orvekAccountId: integer('orvek_account_id'),
    enqueuedAt: instant('enqueued_at').notNull().default(now),
    attempts: integer('attempts').notNull().default(0),
    lastAttemptAt: instant('last_attempt_at'),
    lastError: text('last_error'),
    status: text('status', { enum: ['pending', 'syncing', 'failed', 'dead'] })
      .notNull()
      .default('pending'),
  },
  (t) => [
    index('sync_outbox_status_enqueued_idx').on(t.status, t.enqueuedAt),
    index('sync_outbox_table_sync_id_idx').on(t.tableName, t.syncId),
  ],
);
