import { formatTime } from '../dates.ts';
import { type Days, type PeriodName, periodDays, periodText } from '../period.ts';
import { type RemittanceSummary, type RemittanceTransaction, summarizeRemittances } from '../register/remittance.ts';

/** A seller reads a period, or the shift since their register was opened. */
export type ReportPeriod = Extract<PeriodName, 'today' | 'week' | 'month' | 'year' | 'custom'> | 'session';

interface Chosen extends Days {
  period: ReportPeriod;
}

/** Of a shift the range is two instants. Whoever has no open register reads today. */
export function periodToRange({ period, ...custom }: Chosen, openedAt: string | undefined, now: Date): Days {
  if (period !== 'session') return periodDays(period, custom, now);
  return openedAt ? { from: openedAt, to: now.toISOString() } : periodDays('today', custom, now);
}

/** "This Week", "Since 08:15 AM" */
export function reportPeriodLabel({ period, ...custom }: Chosen, openedAt: string | undefined): string {
  if (period !== 'session') return periodText({ period, ...custom });
  return openedAt ? `Since ${formatTime(openedAt)}` : 'No open register — showing today';
}

/** What the remittances of one cashier brought. The fee is where the customer paid. */
export function summarizeOwnRemittances(
  remittances: readonly RemittanceTransaction[],
  cashierId: number,
): RemittanceSummary {
  const own = remittances.filter((remittance) => remittance.cashierId === null || remittance.cashierId === cashierId);
  return summarizeRemittances(
    own.map((remittance) => ({ ...remittance, feePaymentMethod: remittance.customerPaymentMethod })),
  );
}
