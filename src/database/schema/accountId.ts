import { integer } from 'drizzle-orm/sqlite-core';
import { orvekAccountsTable } from './orvekAccounts.ts';

/** The account that a row belongs to. */
export const accountId = () =>
  integer('orvek_account_id')
    .notNull()
    .references(() => orvekAccountsTable.id, { onDelete: 'cascade' });
