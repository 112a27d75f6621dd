import { formatTime } from '../dates.ts';
import { type Days, type PeriodName, periodDays, periodText } from '../period.ts';
import { type RemittanceSummary, type RemittanceTransaction, summarizeRemittances } from '../register/remittance.ts';

/** The periods in the reports of a cashier. "session" is the shift since they opened their register. */
export type ReportPeriod = Extract<PeriodName, 'today' | 'week' | 'month' | 'year' | 'custom'> | 'session';

interface Chosen extends Days {
  period: ReportPeriod;
}

/** The range of a period. For a shift it has two instants, or today's date if no register is open. */
export function periodToRange({ period, ...custom }: Chosen, openedAt: string | undefined, now: Date): Days {
  if (period !== 'session') return periodDays(period, custom, now);
  return openedAt ? { from: openedAt, to: now.toISOString() } : periodDays('today', custom, now);
}

/** "This Week", "Since 08:15 AM" */
export function reportPeriodLabel({ period, ...custom }: Chosen, openedAt: string | undefined): string {
  if (period !== 'session') return periodText({ period, ...custom });
  return openedAt ? `Since ${formatTime(openedAt)}` : 'No open register — showing today';
}

/**
 * The totals of one cashier's remittances, and of those without a cashier. Fees count for `customerPaymentMethod`, not
 * for `feePaymentMethod`.
 */
export function summarizeOwnRemittances(
  remittances: readonly RemittanceTransaction[],
  cashierId: number,
): RemittanceSummary {
  const own = remittances.filter((remittance) => remittance.cashierId === null || remittance.cashierId === cashierId);
  return summarizeRemittances(
    own.map((remittance) => ({ ...remittance, feePaymentMethod: remittance.customerPaymentMethod })),
  );
}
