import { index, integer, sqliteTable, text } from 'drizzle-orm/sqlite-core';
import { accountId } from './accountId.ts';
import { createdAt, decimal, id, json, updatedAt } from './columns.ts';

/** Carts handed from one device to another. */
export const pendingCartsTable = sqliteTable(
  'pending_carts',
  {
    id: id(),
    syncId: text('sync_id').notNull().unique(),
    orvekAccountId: accountId(),
    sourceDeviceId: text('source_device_id').notNull(),
    sourceDeviceName: text('source_device_name').notNull().default(''),
    targetDeviceId: text('target_device_id'),
    fromCashierId: integer('from_cashier_id'),
    fromCashierName: text('from_cashier_name'),
    items: json('items').notNull().default([]),
    discountPct: decimal('discount_pct').notNull().default('0'),
    note: text('note'),
    status: text('status', { enum: ['pending', 'accepted', 'cancelled'] })
      .notNull()
      .default('pending'),
    createdAt: createdAt(),
    updatedAt: updatedAt(),
  },
  (t) => [
    index('pending_carts_target_idx').on(t.targetDeviceId),
    index('pending_carts_tenant_idx').on(t.orvekAccountId),
  ],
);
