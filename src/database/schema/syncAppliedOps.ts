import { sqliteTable, text } from 'drizzle-orm/sqlite-core';
import { instant, now } from './columns.ts';

/** Stock changes of other devices that were applied, so that none counts twice. */
export const syncAppliedOpsTable = sqliteTable('sync_applied_ops', {
  opId: text('op_id').primaryKey(),
  appliedAt: instant('applied_at').notNull().default(now),
});
