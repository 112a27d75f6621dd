import { index, sqliteTable, text } from 'drizzle-orm/sqlite-core';
import { accountId } from './accountId.ts';
import { createdAt, flag, id, updatedAt } from './columns.ts';

/** Stores and warehouses. */
export const branchesTable = sqliteTable(
  'branches',
  {
    id: id(),
    syncId: text('sync_id'),
    orvekAccountId: accountId(),
    name: text('name').notNull(),
    address: text('address'),
    contact: text('contact'),
    tin: text('tin'),
    isMain: flag('is_main').notNull().default(false),
    isWarehouse: flag('is_warehouse').notNull().default(false),
    active: flag('active').notNull().default(true),
    createdAt: createdAt(),
    updatedAt: updatedAt(),
  },
  (t) => [
    index('branches_sync_id_idx').on(t.orvekAccountId, t.syncId),
    index('branches_tenant_idx').on(t.orvekAccountId),
  ],
);
