import { instantOn } from '../dates.ts';
import { toCentavos } from '../money.ts';
import type { ClosingReport } from '../register/closingReport.ts';
import type { PaySchedule } from '../store/staff.ts';
import type { PayPeriodAdjustment } from './payPeriodAdjustments.ts';
import { computePayPeriod, periodStart } from './payPeriods.ts';

export const DECISIONS = ['approve', 'delay', 'decline'] as const;
export type ShortageDecision = (typeof DECISIONS)[number];

export const MAX_INSTALLMENTS = 12;

/** Cash that a register was short of, to be taken from the pay of its cashier. */
export interface ShortageDeduction {
  id: number;
  closingReportId: number;
  userId: number;
  userName: string;
  /** Decimal text. */
  amount: string;
  /** A delayed deduction still needs a decision. */
  status: 'pending' | 'delayed' | 'approved' | 'declined';
  proposedByUserId: number;
  proposedByName: string;
  decidedByUserId: number | null;
  decidedByName: string | null;
  decidedAt: string | null;
  decisionNotes: string | null;
  /** The first deduction is in the pay period that includes this day. */
  effectiveDate: string;
  /** The first adjustment that deducts the shortage. */
  payPeriodAdjustmentId: number | null;
  /** Null if the shortage is deducted at once. */
  installmentCount: number | null;
  /** The ids of the adjustments for the installments, as JSON; null without installments. */
  installmentAdjustmentIds: string | null;
  createdAt: string;
  updatedAt: string;
}

/**
 * Finds the deduction for a register's shortage. If two devices have closed the register separately it has two reports,
 * and the deduction may belong to either.
 */
export function deductionOfShortage(
  { cashFundId }: ClosingReport,
  reports: readonly ClosingReport[],
  deductions: readonly ShortageDeduction[],
): ShortageDeduction | undefined {
  const ids = reports.filter((report) => report.cashFundId === cashFundId).map(({ id }) => id);
  return deductions.find(({ closingReportId }) => ids.includes(closingReportId));
}

/**
 * The adjustments that still deduct an approved shortage. Some may be missing, because people can delete adjustments.
 */
export function adjustmentsOfShortage(
  { payPeriodAdjustmentId, installmentAdjustmentIds }: ShortageDeduction,
  adjustments: readonly PayPeriodAdjustment[],
): PayPeriodAdjustment[] {
  const ids: unknown[] = installmentAdjustmentIds ? JSON.parse(installmentAdjustmentIds) : [payPeriodAdjustmentId];
  return adjustments.filter(({ id }) => ids.includes(id));
}

/** The beginning of the name of each adjustment that deducts a shortage. The name of the cashier follows. */
export const SHORTAGE_NAME = 'Cash Shortage — ';

/** The first day of the pay period after the one around this day. */
export function nextPeriodStart(schedule: PaySchedule | null, day: string): string {
  const { end } = computePayPeriod(schedule, instantOn(day));
  return periodStart(schedule, new Date(end.getTime() + 86_400_000));
}

/** Splits an amount into equal parts for consecutive pay periods. The last part also has the centavos that are left. */
export function installments(
  amount: string,
  count: number,
  from: string,
  schedule: PaySchedule | null,
): { day: string; amount: string }[] {
  const total = toCentavos(Number(amount));
  const part = Math.floor(total / count);
  let day = from;
  return Array.from({ length: count }, (_, at) => {
    const isLast = at === count - 1;
    const installment = { day, amount: ((isLast ? total - part * at : part) / 100).toFixed(2) };
    if (!isLast) day = nextPeriodStart(schedule, day);
    return installment;
  });
}
