import { sql } from 'drizzle-orm';
import { sqliteTable, text, uniqueIndex } from 'drizzle-orm/sqlite-core';
import { ACCESS_LEVELS } from '../../domain/attendance/positions.ts';
import { accountId } from './accountId.ts';
import { createdAt, flag, id, updatedAt } from './columns.ts';

/** Job positions and what they allow. */
export const positionsTable = sqliteTable(
  'positions',
  {
    id: id(),
    syncId: text('sync_id').notNull(),
    orvekAccountId: accountId(),
    name: text('name').notNull(),
    /** The role that the position gives. */
    accessLevel: text('access_level', { enum: ACCESS_LEVELS }).notNull().default('staff'),
    canSell: flag('can_sell').notNull().default(false),
    isDefault: flag('is_default').notNull().default(false),
    isActive: flag('is_active').notNull().default(true),
    createdAt: createdAt(),
    updatedAt: updatedAt(),
  },
  (t) => [
    uniqueIndex('positions_sync_id_idx').on(t.syncId),
    uniqueIndex('positions_tenant_name_idx').on(t.orvekAccountId, sql`lower(${t.name})`),
  ],
);
