import { sqliteTable, text } from 'drizzle-orm/sqlite-core';
import { instant, now } from './columns.ts';

/** Operation ids of the changes that were applied, so that a retry changes nothing. */
export const syncAppliedOpsTable = sqliteTable('sync_applied_ops', {
  opId: text('op_id').primaryKey(),
  appliedAt: instant('applied_at').notNull().default(now),
});
