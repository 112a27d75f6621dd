import { isNotNull } from 'drizzle-orm';
import { index, integer, sqliteTable, text, uniqueIndex } from 'drizzle-orm/sqlite-core';
import { createdAt, day, decimal, id, instant, updatedAt } from './columns.ts';

/** Cash shortages to be taken from a cashier's pay. */
export const shortageDeductionsTable = sqliteTable(
  'shortage_deductions',
  {
    id: id(),
    syncId: text('sync_id'),
    orvekAccountId: integer('orvek_account_id').notNull(),
    closingReportId: integer('closing_report_id').notNull(),
    userId: integer('user_id').notNull(),
    userName: text('user_name').notNull(),
    amount: decimal('amount').notNull(),
    status: text('status', { enum: ['pending', 'delayed', 'approved', 'declined'] })
      .notNull()
      .default('pending'),
    proposedByUserId: integer('proposed_by_user_id').notNull(),
    proposedByName: text('proposed_by_name').notNull(),
    decidedByUserId: integer('decided_by_user_id'),
    decidedByName: text('decided_by_name'),
    decidedAt: instant('decided_at'),
    decisionNotes: text('decision_notes'),
    effectiveDate: day('effective_date').notNull(),
    payPeriodAdjustmentId: integer('pay_period_adjustment_id'),
    installmentCount: integer('installment_count'),
    /** A JSON list, read and written as text. */
    installmentAdjustmentIds: text('installment_adjustment_ids'),
    createdAt: createdAt(),
    updatedAt: updatedAt(),
  },
  (t) => [
    uniqueIndex('shortage_deductions_sync_id_idx').on(t.syncId).where(isNotNull(t.syncId)),
    index('shortage_deductions_closing_report_idx').on(t.closingReportId),
    index('shortage_deductions_tenant_idx').on(t.orvekAccountId),
    index('shortage_deductions_user_idx').on(t.userId),
  ],
);
