import { index, integer, sqliteTable, text } from 'drizzle-orm/sqlite-core';
import { accountId } from './accountId.ts';
import { createdAt, id, updatedAt } from './columns.ts';

/** Where goods come from. */
export const suppliersTable = sqliteTable(
  'suppliers',
  {
    id: id(),
    syncId: text('sync_id'),
    orvekAccountId: accountId(),
    companyName: text('company_name').notNull(),
    contactPerson: text('contact_person'),
    contactDetails: text('contact_details'),
    /** Null means the default in the settings. */
    leadTimeDays: integer('lead_time_days'),
    createdAt: createdAt(),
    updatedAt: updatedAt(),
  },
  (t) => [
    index('suppliers_sync_id_idx').on(t.orvekAccountId, t.syncId),
    index('suppliers_tenant_idx').on(t.orvekAccountId),
  ],
);
