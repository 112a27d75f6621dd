import { and, eq, isNull, type SQL } from 'drizzle-orm';
import { ordersTable as o } from '../../database/schema/index.ts';
import {
  BRANCH_DENIED,
  type BranchScope,
  branchPredicate,
  notOpenOrder,
  requestedBranchScope,
} from '../frame/branchScope.ts';
import { belongsToAccount } from '../frame/changes.ts';
import { isDuring, type Period, queryDay, timeZoneOf } from '../frame/localDays.ts';
import type { RouteRequest } from '../frame/request.ts';
import { refuse } from '../frame/response.ts';
import type { Work } from '../frame/work.ts';

/** The period, branches and cashier of a report. */
export interface ReportRange extends Period {
  scope: BranchScope;
  /** Without it, the report includes all cashiers. */
  cashierId?: number | null;
}

/** Reads the range from a request, limited to the branches that the caller may see. */
export async function reportRange(req: RouteRequest): Promise<ReportRange> {
  const scope = await requestedBranchScope(req);
  return scope.mode === 'deny' ? refuse(403, BRANCH_DENIED) : { ...requestedPeriod(req), scope };
}

export const requestedPeriod = (req: RouteRequest): Period => ({
  from: queryDay(req, 'from'),
  to: queryDay(req, 'to'),
  tz: timeZoneOf(req),
});

/** SQL: the sales in the range of a report. A refunded sale has its whole total; a voided one is left out. */
export function soldOrders(work: Work, range: ReportRange): SQL | undefined {
  const { scope, cashierId } = range;
  return and(
    belongsToAccount(work, o),
    notOpenOrder(o.status),
    isNull(o.voidedAt),
    isDuring(o.createdAt, range),
    cashierId == null ? undefined : eq(o.cashierId, cashierId),
    branchPredicate(scope, o.branchId),
  );
}
