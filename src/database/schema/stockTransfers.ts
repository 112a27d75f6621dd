import { integer, sqliteTable, text } from 'drizzle-orm/sqlite-core';
import type { StockTransfer, StockTransferItem } from '../../domain/catalog/stockTransfers.ts';
import { accountId } from './accountId.ts';
import { branchesTable } from './branches.ts';
import { createdAt, day, id, instant, json, updatedAt } from './columns.ts';

/** Transfers of goods from one branch to another. */
export const stockTransfersTable = sqliteTable('stock_transfers', {
  id: id(),
  syncId: text('sync_id'),
  orvekAccountId: accountId(),
  fromBranchId: integer('from_branch_id')
    .notNull()
    .references(() => branchesTable.id, { onDelete: 'restrict' }),
  toBranchId: integer('to_branch_id')
    .notNull()
    .references(() => branchesTable.id, { onDelete: 'restrict' }),
  status: text('status', { enum: ['proposed', 'approved', 'rejected', 'cancelled', 'sent', 'received'] })
    .notNull()
    .default('proposed'),
  /** "push" when the sender proposes, "request" when the receiver asks. */
  direction: text('direction').$type<StockTransfer['direction']>().notNull().default('push'),
  items: json<StockTransferItem[]>('items').notNull().default([]),
  note: text('note'),
  supplier: text('supplier'),
  logisticsName: text('logistics_name'),
  receivedContactName: text('received_contact_name'),
  assignedDispatcherId: integer('assigned_dispatcher_id'),
  assignedDispatcherName: text('assigned_dispatcher_name'),
  assignedReceiverId: integer('assigned_receiver_id'),
  assignedReceiverName: text('assigned_receiver_name'),
  plannedTransferDate: day('planned_transfer_date'),
  plannedReceiveDate: day('planned_receive_date'),
  assignedDispatcherContact: text('assigned_dispatcher_contact'),
  assignedReceiverContact: text('assigned_receiver_contact'),
  logisticsContact: text('logistics_contact'),
  logisticsIdType: text('logistics_id_type'),
  logisticsIdNumber: text('logistics_id_number'),
  proposedBy: integer('proposed_by'),
  proposedByName: text('proposed_by_name'),
  proposedAt: instant('proposed_at'),
  approvedBy: integer('approved_by'),
  approvedByName: text('approved_by_name'),
  approvedAt: instant('approved_at'),
  rejectedBy: integer('rejected_by'),
  rejectedByName: text('rejected_by_name'),
  rejectedAt: instant('rejected_at'),
  rejectionReason: text('rejection_reason'),
  sentBy: integer('sent_by'),
  sentByName: text('sent_by_name'),
  sentAt: instant('sent_at'),
  receivedBy: integer('received_by'),
  receivedByName: text('received_by_name'),
  receivedAt: instant('received_at'),
  createdAt: createdAt(),
  updatedAt: updatedAt(),
});
