import { isNotNull } from 'drizzle-orm';
import { index, integer, sqliteTable, text, uniqueIndex } from 'drizzle-orm/sqlite-core';
import { VALID_KINDS } from '../../domain/payroll/payAdjustments.ts';
import { createdAt, day, decimal, id, updatedAt } from './columns.ts';

/** Additions and deductions of a single pay period. */
export const payPeriodAdjustmentsTable = sqliteTable(
  'pay_period_adjustments',
  {
    id: id(),
    orvekAccountId: integer('orvek_account_id').notNull(),
    userId: integer('user_id').notNull(),
    /** The adjustment belongs to the pay period that has this day. */
    effectiveDate: day('effective_date').notNull(),
    name: text('name').notNull(),
    kind: text('kind', { enum: VALID_KINDS }).notNull(),
    amount: decimal('amount').notNull().default('0'),
    note: text('note'),
    syncId: text('sync_id'),
    createdAt: createdAt(),
    updatedAt: updatedAt(),
  },
  (t) => [
    uniqueIndex('pay_period_adjustments_sync_id_idx').on(t.syncId).where(isNotNull(t.syncId)),
    index('pay_period_adjustments_user_date_idx').on(t.orvekAccountId, t.userId, t.effectiveDate),
  ],
);
