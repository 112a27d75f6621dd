import { integer, sqliteTable, text, uniqueIndex } from 'drizzle-orm/sqlite-core';
import { accountId } from './accountId.ts';
import { createdAt, flag, id, instant, updatedAt } from './columns.ts';

/** Tax registration and invoice counter of one device. */
export const birTerminalsTable = sqliteTable(
  'bir_terminals',
  {
    id: id(),
    syncId: text('sync_id'),
    orvekAccountId: accountId(),
    deviceId: text('device_id').notNull(),
    birMin: text('bir_min'),
    birPtuNumber: text('bir_ptu_number'),
    birSerial: text('bir_serial'),
    /** Milliseconds since the epoch. */
    birValidUntil: integer('bir_valid_until'),
    active: flag('active').notNull().default(true),
    /** The last invoice number that was issued; it only grows. */
    birReceiptCounter: integer('bir_receipt_counter').notNull().default(0),
    createdAt: createdAt(),
    updatedAt: updatedAt(),
    /**
     * The time of the last change of the registration. The counter does not change it, because the two are merged
     * separately.
     */
    configUpdatedAt: instant('config_updated_at'),
  },
  (t) => [
    uniqueIndex('bir_terminals_sync_id_idx').on(t.syncId),
    uniqueIndex('bir_terminals_tenant_device_idx').on(t.orvekAccountId, t.deviceId),
  ],
);
