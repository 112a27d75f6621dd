import { and, eq, isNull, type SQL } from 'drizzle-orm';
import { ordersTable as o } from '../../database/schema/index.ts';
import { type BranchScope, branchPredicate, notOpenOrder } from '../frame/branchScope.ts';
import { ofAccount } from '../frame/changes.ts';
import { during, type Period } from '../frame/localDays.ts';
import type { Work } from '../frame/work.ts';

/** What a report is about. */
export interface ReportRange extends Period {
  scope: BranchScope;
  /** Everybody's without one. */
  cashierId?: number | null;
}

/** The sales that reports count: a refunded one with its whole total, a voided one not at all. */
export function soldOrders(work: Work, range: ReportRange): SQL | undefined {
  const { scope, cashierId } = range;
  return and(
    ofAccount(work, o),
    notOpenOrder(o.status),
    isNull(o.voidedAt),
    during(o.createdAt, range),
    cashierId == null ? undefined : eq(o.cashierId, cashierId),
    branchPredicate(scope, o.branchId),
  );
}
