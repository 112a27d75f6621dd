import { isNotNull } from 'drizzle-orm';
import { index, integer, sqliteTable, text, uniqueIndex } from 'drizzle-orm/sqlite-core';
import { VALID_AMOUNT_TYPES, VALID_KINDS } from '../../domain/payroll/payAdjustments.ts';
import { createdAt, decimal, flag, id, updatedAt } from './columns.ts';

/** Recurring additions to and deductions from a person's pay. */
export const userPayAdjustmentsTable = sqliteTable(
  'user_pay_adjustments',
  {
    id: id(),
    orvekAccountId: integer('orvek_account_id').notNull(),
    userId: integer('user_id').notNull(),
    name: text('name').notNull(),
    kind: text('kind', { enum: VALID_KINDS }).notNull(),
    amountType: text('amount_type', { enum: VALID_AMOUNT_TYPES }).notNull(),
    /** Money or percent, as `amountType` says. */
    amount: decimal('amount').notNull().default('0'),
    active: flag('active').notNull().default(true),
    sortOrder: integer('sort_order').notNull().default(0),
    syncId: text('sync_id'),
    createdAt: createdAt(),
    updatedAt: updatedAt(),
  },
  (t) => [
    uniqueIndex('user_pay_adjustments_sync_id_idx').on(t.syncId).where(isNotNull(t.syncId)),
    index('user_pay_adjustments_user_idx').on(t.orvekAccountId, t.userId),
  ],
);
