import { index, integer, sqliteTable, text } from 'drizzle-orm/sqlite-core';
import type { FundEntry } from '../../domain/register/storeFund.ts';
import { createdAt, day, decimal, id, instant, updatedAt } from './columns.ts';

/** Money in and out of the store fund. */
export const revolvingFundEntriesTable = sqliteTable(
  'revolving_fund_entries',
  {
    id: id(),
    syncId: text('sync_id').unique(),
    orvekAccountId: integer('orvek_account_id').notNull(),
    date: day('date').notNull(),
    type: text('type').$type<FundEntry['type']>().notNull(),
    category: text('category').$type<FundEntry['category']>().notNull(),
    description: text('description'),
    amount: decimal('amount').notNull(),
    sourceType: text('source_type').$type<FundEntry['sourceType']>(),
    /** Identifies the record that posted the entry, so that it posts only once. */
    sourceRef: text('source_ref').unique(),
    createdBy: integer('created_by'),
    createdAt: createdAt(),
    updatedAt: updatedAt(),
    deletedAt: instant('deleted_at'),
  },
  (t) => [index('revolving_fund_entries_tenant_date_idx').on(t.orvekAccountId, t.date)],
);
