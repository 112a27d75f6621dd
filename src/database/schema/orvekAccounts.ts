import { sqliteTable, text, uniqueIndex } from 'drizzle-orm/sqlite-core';
import { createdAt, flag, id, instant, updatedAt } from './columns.ts';

/** A business with its owner. The shop's records belong to it. */
export const orvekAccountsTable = sqliteTable(
  'orvek_accounts',
  {
    id: id(),
    email: text('email').notNull(),
    passwordHash: text('password_hash').notNull(),
    passwordSet: flag('password_set').notNull().default(true),
    passwordResetToken: text('password_reset_token'),
    passwordResetExpiresAt: instant('password_reset_expires_at'),
    fullName: text('full_name').notNull(),
    businessName: text('business_name').notNull(),
    activeDeviceToken: text('active_device_token'),
    lastLoginAt: instant('last_login_at'),
    createdAt: createdAt(),
    updatedAt: updatedAt(),
    hasSeenWelcome: flag('has_seen_welcome').notNull().default(true),
    syncTokenHash: text('sync_token_hash'),
    /** "ph" shows the tax-invoice features. */
    deploymentRegion: text('deployment_region').notNull().default('intl'),
    deletedAt: instant('deleted_at'),
    emailVerified: flag('email_verified').notNull().default(false),
    emailVerificationCodeHash: text('email_verification_code_hash'),
    emailVerificationCodeExpiresAt: instant('email_verification_code_expires_at'),
    /**
     * Whether any staff member has signed in yet. Until then the owner can get another first login, in case the first
     * one was lost.
     */
    staffSignedIn: flag('staff_signed_in').notNull().default(true),
  },
  (t) => [uniqueIndex('orvek_accounts_email_unique').on(t.email)],
);
