import { isNotNull } from 'drizzle-orm';
import { index, integer, sqliteTable, text, uniqueIndex } from 'drizzle-orm/sqlite-core';
import { accountId } from './accountId.ts';
import { createdAt, decimal, flag, id, updatedAt } from './columns.ts';

/** Customers with their loyalty points; what they owe is the sum of their ledger. */
export const customersTable = sqliteTable(
  'customers',
  {
    id: id(),
    syncId: text('sync_id').notNull(),
    orvekAccountId: accountId(),
    name: text('name').notNull(),
    phone: text('phone').notNull(),
    email: text('email'),
    address: text('address'),
    notes: text('notes'),
    /** Null means no limit. */
    creditLimit: decimal('credit_limit'),
    loyaltyPointsBalance: integer('loyalty_points_balance').notNull().default(0),
    loyaltyLifetimePoints: integer('loyalty_lifetime_points').notNull().default(0),
    loyaltyTier: text('loyalty_tier', { enum: ['bronze', 'silver', 'gold'] })
      .notNull()
      .default('bronze'),
    /** "MM-DD". */
    birthday: text('birthday'),
    referralCode: text('referral_code'),
    referredByCustomerId: integer('referred_by_customer_id'),
    active: flag('active').notNull().default(true),
    createdAt: createdAt(),
    updatedAt: updatedAt(),
  },
  (t) => [
    uniqueIndex('customers_sync_id_idx').on(t.syncId),
    uniqueIndex('customers_tenant_referral_code_idx')
      .on(t.orvekAccountId, t.referralCode)
      .where(isNotNull(t.referralCode)),
    index('customers_tenant_idx').on(t.orvekAccountId),
    index('customers_tenant_phone_idx').on(t.orvekAccountId, t.phone),
  ],
);
