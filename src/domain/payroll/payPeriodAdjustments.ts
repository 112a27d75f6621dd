import type { VALID_KINDS } from './payAdjustments.ts';

export const MAX_PERIOD_ADJUSTMENT = 10_000_000;
export const MAX_PERIOD_ADJUSTMENT_NAME = 80;
export const MAX_PERIOD_ADJUSTMENT_NOTE = 500;

/** What is added to or taken from the pay of one person once, such as a cash advance. */
export interface PayPeriodAdjustment {
  id: number;
  userId: number;
  /** The adjustment belongs to the pay period that includes this day. */
  effectiveDate: string;
  /** The text on the payslip. */
  name: string;
  kind: (typeof VALID_KINDS)[number];
  /** Decimal text. */
  amount: string;
  note: string | null;
  createdAt: string;
  updatedAt: string;
}

export type PayPeriodAdjustmentForm = Pick<
  PayPeriodAdjustment,
  'userId' | 'effectiveDate' | 'name' | 'kind' | 'note'
> & { amount: number };

/** Whether a new adjustment is a cash advance. Its money leaves the store fund on the effective date. */
export function isCashAdvance({ kind, name }: Pick<PayPeriodAdjustment, 'kind' | 'name'>): boolean {
  return kind === 'deduction' && /cash|advance|bale/i.test(name);
}
