import { index, integer, sqliteTable, text, uniqueIndex } from 'drizzle-orm/sqlite-core';
import type {
  ExtraCharge,
  PaymentSplit,
  PurchaseOrder,
  PurchaseOrderItem,
  ReceivedItem,
} from '../../domain/purchasing/purchaseOrders.ts';
import { accountId } from './accountId.ts';
import { createdAt, decimal, flag, id, instant, json, updatedAt } from './columns.ts';

/** Purchase orders, and payable expenses where `expenseCategory` is set. */
export const purchaseOrdersTable = sqliteTable(
  'purchase_orders',
  {
    id: id(),
    syncId: text('sync_id').notNull(),
    orvekAccountId: accountId(),
    poNumber: text('po_number').notNull(),
    branchId: integer('branch_id'),
    /** The name as it was written on the order. */
    supplier: text('supplier').notNull(),
    supplierContact: text('supplier_contact'),
    status: text('status').$type<PurchaseOrder['status']>().notNull().default('pending'),
    orderDate: instant('order_date'),
    expectedDeliveryDate: instant('expected_delivery_date'),
    paymentStatus: text('payment_status').$type<PurchaseOrder['paymentStatus']>().notNull().default('not_paid'),
    paymentType: text('payment_type'),
    paymentReference: text('payment_reference'),
    paymentSplits: json('payment_splits').$type<PaymentSplit[]>(),
    items: json('items').$type<PurchaseOrderItem[]>().notNull().default([]),
    totalCost: decimal('total_cost').notNull().default('0'),
    amountPaid: decimal('amount_paid').notNull().default('0'),
    discountAmount: decimal('discount_amount').notNull().default('0'),
    discountType: text('discount_type').notNull().default('amount'),
    discountPropagateToCost: flag('discount_propagate_to_cost').notNull().default(true),
    extraCharges: json('extra_charges').$type<ExtraCharge[]>().notNull().default([]),
    extraChargesPropagateToCost: flag('extra_charges_propagate_to_cost').notNull().default(true),
    expenseCategory: text('expense_category'),
    notes: text('notes'),
    createdBy: integer('created_by'),
    createdByName: text('created_by_name'),
    receivedBy: integer('received_by'),
    receivedByName: text('received_by_name'),
    receivedItems: json('received_items').$type<ReceivedItem[]>(),
    receivedAt: instant('received_at'),
    pendingReceiveItems: json('pending_receive_items').$type<ReceivedItem[]>(),
    pendingReceiveByUserId: integer('pending_receive_by_user_id'),
    pendingReceiveByName: text('pending_receive_by_name'),
    pendingReceiveAt: instant('pending_receive_at'),
    pendingReceiveNotes: text('pending_receive_notes'),
    createdAt: createdAt(),
    updatedAt: updatedAt().$onUpdate(() => new Date()),
  },
  (t) => [
    uniqueIndex('purchase_orders_sync_id_idx').on(t.syncId),
    index('purchase_orders_status_idx').on(t.orvekAccountId, t.status),
  ],
);
