import { integer, real, sqliteTable, text, uniqueIndex } from 'drizzle-orm/sqlite-core';
import { DEFAULT_EXPENSE_CATEGORIES, type EwalletAccount, type KnownDevice } from '../../domain/store/settings.ts';
import { accountId } from './accountId.ts';
import { decimal, flag, id, instant, json, updatedAt } from './columns.ts';

/** The one settings record of an account. */
export const posSettingsTable = sqliteTable(
  'pos_settings',
  {
    id: id(),
    syncId: text('sync_id').notNull(),
    orvekAccountId: accountId(),
    storeName: text('store_name').notNull().default('LUMBRA POS'),
    storeAddress: text('store_address').notNull().default(''),
    storeContact: text('store_contact').notNull().default(''),
    storeTin: text('store_tin').notNull().default(''),
    /** In millimetres. */
    paperWidth: text('paper_width').notNull().default('58'),
    vatType: text('vat_type', { enum: ['inclusive', 'exclusive'] })
      .notNull()
      .default('inclusive'),
    vatRate: decimal('vat_rate').notNull().default('12'),
    /** The fee for the part of an amount above full thousands (the 300 of 2300), if that part is at most 500. */
    remitFeeLow: decimal('remit_fee_low').notNull().default('10'),
    /** The fee for the part of an amount above full thousands (the 700 of 2700), if that part is more than 500. */
    remitFeeMid: decimal('remit_fee_mid').notNull().default('15'),
    /** The fee for each full thousand. */
    remitFeePerK: decimal('remit_fee_per_k').notNull().default('20'),
    prepaidLoadFeeLow: decimal('prepaid_load_fee_low').notNull().default('5'),
    prepaidLoadFeeHigh: decimal('prepaid_load_fee_high').notNull().default('10'),
    /** Loads up to this amount pay the low fee. */
    prepaidLoadBreakpoint: decimal('prepaid_load_breakpoint').notNull().default('100'),
    expenseCategories: json<string[]>('expense_categories').notNull().default(DEFAULT_EXPENSE_CATEGORIES),
    customLogoBase64: text('custom_logo_base64').notNull().default(''),
    currencySymbol: text('currency_symbol').notNull().default('₱'),
    customerDisplayMessage: text('customer_display_message').notNull().default('Welcome — Salamat sa pagbili'),
    /** The text "true" turns the programme on. */
    loyaltyEnabled: text('loyalty_enabled', { enum: ['true', 'false'] })
      .notNull()
      .default('false'),
    loyaltyEarnPerDollar: decimal('loyalty_earn_per_dollar').notNull().default('1'),
    loyaltyRedeemValue: decimal('loyalty_redeem_value').notNull().default('0.01'),
    loyaltyTierSilverThreshold: integer('loyalty_tier_silver_threshold').notNull().default(100),
    loyaltyTierSilverDiscount: decimal('loyalty_tier_silver_discount').notNull().default('0'),
    loyaltyTierGoldThreshold: integer('loyalty_tier_gold_threshold').notNull().default(500),
    loyaltyTierGoldDiscount: decimal('loyalty_tier_gold_discount').notNull().default('0'),
    loyaltyBirthdayBonusPoints: integer('loyalty_birthday_bonus_points').notNull().default(0),
    /** 0 for points that never expire. */
    loyaltyExpiryMonths: integer('loyalty_expiry_months').notNull().default(0),
    loyaltyReferralBonusPoints: integer('loyalty_referral_bonus_points').notNull().default(0),
    receiptTemplate: text('receipt_template', { enum: ['orvek', 'bir_vat', 'bir_nonvat'] })
      .notNull()
      .default('orvek'),
    birBusinessName: text('bir_business_name'),
    birOwnerName: text('bir_owner_name'),
    birAddress: text('bir_address'),
    birTin: text('bir_tin'),
    birMin: text('bir_min'),
    birPtuNumber: text('bir_ptu_number'),
    birSerial: text('bir_serial'),
    birVendorAccred: text('bir_vendor_accred'),
    /** Milliseconds since the epoch. */
    birValidUntil: integer('bir_valid_until'),
    /** The last invoice number of older versions, which had no `birTerminalsTable`. */
    birReceiptCounter: integer('bir_receipt_counter').notNull().default(0),
    lateMultiplier: real('late_multiplier').notNull().default(3),
    undertimeMultiplier: real('undertime_multiplier').notNull().default(3),
    defaultOtMultiplier: decimal('default_ot_multiplier').notNull().default('1.3'),
    attendanceGraceMinutes: integer('attendance_grace_minutes').notNull().default(0),
    reorderDefaultLeadTimeDays: integer('reorder_default_lead_time_days').notNull().default(7),
    reorderBufferDays: integer('reorder_buffer_days').notNull().default(3),
    leaveAccrualDaysPerYear: integer('leave_accrual_days_per_year').notNull().default(5),
    leaveAccrualMinServiceMonths: integer('leave_accrual_min_service_months').notNull().default(12),
    ewalletAccounts: json<EwalletAccount[]>('ewallet_accounts').notNull().default([]),
    knownDevices: json<KnownDevice[]>('known_devices').notNull().default([]),
    scheduleLockEnabled: flag('schedule_lock_enabled').notNull().default(false),
    requireApprovalForRefund: flag('require_approval_for_refund').notNull().default(false),
    requireApprovalForVoid: flag('require_approval_for_void').notNull().default(false),
    requireApprovalForWholesale: flag('require_approval_for_wholesale').notNull().default(false),
    thirteenthMonthPayEnabled: flag('thirteenth_month_pay_enabled').notNull().default(false),
    thirteenthMonthPayoutMonth: integer('thirteenth_month_payout_month').notNull().default(12),
    thirteenthMonthPayoutDay: integer('thirteenth_month_payout_day').notNull().default(24),
    updatedAt: updatedAt(),
    /** The server compares edits by this time. */
    configUpdatedAt: instant('config_updated_at'),
    /** Marks the tax registration of older versions as taken. */
    birTerminalsMigratedAt: instant('bir_terminals_migrated_at'),
  },
  (t) => [
    uniqueIndex('pos_settings_sync_id_idx').on(t.syncId),
    uniqueIndex('pos_settings_tenant_idx').on(t.orvekAccountId),
  ],
);
