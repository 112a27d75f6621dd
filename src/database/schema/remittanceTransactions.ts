import { index, integer, sqliteTable, text, uniqueIndex } from 'drizzle-orm/sqlite-core';
import type { RemittanceTransaction } from '../../domain/register/remittance.ts';
import { accountId } from './accountId.ts';
import { createdAt, decimal, id, updatedAt } from './columns.ts';

/** E-wallet cash-ins and cash-outs at the counter. */
export const remittanceTransactionsTable = sqliteTable(
  'remittance_transactions',
  {
    id: id(),
    syncId: text('sync_id').notNull(),
    orvekAccountId: accountId(),
    txnNumber: text('txn_number').notNull(),
    /** "send" takes cash in and sends e-money, "receive" pays cash out. */
    direction: text('direction').$type<RemittanceTransaction['direction']>().notNull().default('send'),
    customerPaymentMethod: text('customer_payment_method')
      .$type<RemittanceTransaction['customerPaymentMethod']>()
      .notNull()
      .default('cash'),
    feePaymentMethod: text('fee_payment_method')
      .$type<RemittanceTransaction['feePaymentMethod']>()
      .notNull()
      .default('cash'),
    platform: text('platform').notNull(),
    senderName: text('sender_name'),
    senderContact: text('sender_contact'),
    recipientName: text('recipient_name'),
    recipientContact: text('recipient_contact'),
    recipientAccount: text('recipient_account').notNull(),
    amount: decimal('amount').notNull(),
    serviceFee: decimal('service_fee').notNull(),
    referenceNumber: text('reference_number'),
    status: text('status').$type<RemittanceTransaction['status']>().notNull().default('completed'),
    notes: text('notes'),
    cashierId: integer('cashier_id'),
    cashierName: text('cashier_name'),
    deviceId: text('device_id'),
    ewalletAccountSyncId: text('ewallet_account_sync_id'),
    branchId: integer('branch_id'),
    branchSyncId: text('branch_sync_id'),
    createdAt: createdAt(),
    updatedAt: updatedAt().$onUpdate(() => new Date()),
  },
  (t) => [
    uniqueIndex('remittance_transactions_sync_id_idx').on(t.syncId),
    index('remittance_transactions_branch_idx').on(t.branchId),
    index('remittance_transactions_device_id_idx').on(t.orvekAccountId, t.deviceId, t.createdAt),
    index('remittance_transactions_created_idx').on(t.orvekAccountId, t.createdAt),
  ],
);
