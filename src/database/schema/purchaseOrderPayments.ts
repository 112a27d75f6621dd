import { desc, isNull } from 'drizzle-orm';
import { index, integer, sqliteTable, text, uniqueIndex } from 'drizzle-orm/sqlite-core';
import type { PaymentSource } from '../../domain/purchasing/payments.ts';
import { accountId } from './accountId.ts';
import { createdAt, decimal, id, instant, now, updatedAt } from './columns.ts';
import { purchaseOrdersTable } from './purchaseOrders.ts';

/** Payments against a purchase order. */
export const purchaseOrderPaymentsTable = sqliteTable(
  'purchase_order_payments',
  {
    id: id(),
    syncId: text('sync_id').notNull(),
    orvekAccountId: accountId(),
    poId: integer('po_id')
      .notNull()
      .references(() => purchaseOrdersTable.id, { onDelete: 'cascade' }),
    poSyncId: text('po_sync_id'),
    amount: decimal('amount').notNull(),
    method: text('method').$type<PaymentSource>().notNull(),
    reference: text('reference'),
    note: text('note'),
    paidByUserId: integer('paid_by_user_id'),
    paidByUserSyncId: text('paid_by_user_sync_id'),
    paidByName: text('paid_by_name'),
    paidAt: instant('paid_at').notNull().default(now),
    /** The expense in the payer's register that this payment made. */
    adjustmentLinkId: text('adjustment_link_id'),
    /** Null means approved, as in older records. */
    status: text('status', { enum: ['pending', 'approved', 'rejected'] }),
    approvedByUserId: integer('approved_by_user_id'),
    approvedByName: text('approved_by_name'),
    approvedAt: instant('approved_at'),
    /** Set when the payment was voided or rejected. */
    deletedAt: instant('deleted_at'),
    createdAt: createdAt(),
    updatedAt: updatedAt(),
  },
  (t) => [
    uniqueIndex('po_payments_sync_id_idx').on(t.syncId),
    index('po_payments_po_idx').on(t.poId).where(isNull(t.deletedAt)),
    index('purchase_order_payments_status_idx').on(t.orvekAccountId, t.status, t.deletedAt),
    index('po_payments_tenant_paid_at_idx').on(t.orvekAccountId, desc(t.paidAt)).where(isNull(t.deletedAt)),
  ],
);
