import { index, integer, sqliteTable, text, uniqueIndex } from 'drizzle-orm/sqlite-core';
import { id, instant } from './columns.ts';

/** Reference numbers that remittances have used, on any device. */
export const remittanceReferenceIndexTable = sqliteTable(
  'remittance_reference_index',
  {
    id: id(),
    syncId: text('sync_id'),
    orvekAccountId: integer('orvek_account_id').notNull(),
    referenceNumber: text('reference_number').notNull(),
    txnNumber: text('txn_number').notNull(),
    createdAt: instant('created_at').notNull(),
  },
  (t) => [
    uniqueIndex('remittance_reference_index_sync_id_idx').on(t.syncId),
    index('remittance_reference_index_tenant_ref_idx').on(t.orvekAccountId, t.referenceNumber),
  ],
);
