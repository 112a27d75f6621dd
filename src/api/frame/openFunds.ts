import { and, desc, eq, isNull, ne, type SQL } from 'drizzle-orm';
import { cashFundsTable as t } from '../../database/schema/index.ts';
import type { Work } from './work.ts';

export interface OpenFundSummary {
  id: number;
  branchId: number | null;
  userId: number;
  userName: string | null;
  openTime: Date | null;
}

export function findUsersOpenFund(
  work: Work,
  { tenantId, userId, deviceId }: { tenantId: number; userId: number; deviceId?: string },
): Promise<OpenFundSummary | undefined> {
  return findOpenFund(work, tenantId, eq(t.userId, userId), deviceId ? eq(t.deviceId, deviceId) : undefined);
}

/**
 * Finds another cashier's open register because of which this cashier can't open one. The search covers the given
 * device; without a device the branch; without a branch the whole account.
 */
export function findConflictingOpenFund(
  work: Work,
  asked: { tenantId: number; cashierUserId: number; cashierBranchId?: number | null; cashierDeviceId?: string },
): Promise<OpenFundSummary | undefined> {
  const { tenantId, cashierUserId, cashierBranchId, cashierDeviceId } = asked;
  const place = cashierDeviceId
    ? eq(t.deviceId, cashierDeviceId)
    : cashierBranchId
      ? eq(t.branchId, cashierBranchId)
      : undefined;
  return findOpenFund(work, tenantId, ne(t.userId, cashierUserId), place);
}

export function findActiveFundOnBranch(
  work: Work,
  { tenantId, branchId }: { tenantId: number; branchId: number },
): Promise<OpenFundSummary | undefined> {
  return findOpenFund(work, tenantId, eq(t.branchId, branchId));
}

/** The open register that was opened last on a device. */
export function findActiveFundOnDevice(
  work: Work,
  { tenantId, deviceId }: { tenantId: number; deviceId: string },
): Promise<OpenFundSummary | undefined> {
  return findOpenFund(work, tenantId, eq(t.deviceId, deviceId));
}

/** The open register that was opened last in the account. */
export function findActiveFund(work: Work, tenantId: number): Promise<OpenFundSummary | undefined> {
  return findOpenFund(work, tenantId);
}

async function findOpenFund(
  work: Work,
  tenantId: number,
  ...conditions: (SQL | undefined)[]
): Promise<OpenFundSummary | undefined> {
  return work.db
    .select({ id: t.id, branchId: t.branchId, userId: t.userId, userName: t.userName, openTime: t.openTime })
    .from(t)
    .where(and(eq(t.orvekAccountId, tenantId), isNull(t.closeTime), ...conditions))
    .orderBy(desc(t.openTime))
    .limit(1)
    .get();
}
