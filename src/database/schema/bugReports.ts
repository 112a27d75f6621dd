import { index, integer, sqliteTable, text, uniqueIndex } from 'drizzle-orm/sqlite-core';
import { createdAt, id } from './columns.ts';
import { orvekAccountsTable } from './orvekAccounts.ts';

/** Problem reports sent from the app. */
export const bugReportsTable = sqliteTable(
  'bug_reports',
  {
    id: id(),
    syncId: text('sync_id').notNull(),
    /** Null if the report was sent before the device belonged to an account. */
    orvekAccountId: integer('orvek_account_id').references(() => orvekAccountsTable.id, { onDelete: 'set null' }),
    reporterEmail: text('reporter_email'),
    reporterName: text('reporter_name'),
    category: text('category').notNull(),
    title: text('title').notNull(),
    description: text('description').notNull(),
    pageUrl: text('page_url'),
    browserInfo: text('browser_info'),
    screenshot: text('screenshot'),
    status: text('status').notNull().default('open'),
    createdAt: createdAt(),
  },
  (t) => [
    uniqueIndex('bug_reports_sync_id_idx').on(t.syncId),
    index('bug_reports_created_idx').on(t.createdAt),
    index('bug_reports_tenant_idx').on(t.orvekAccountId),
  ],
);
