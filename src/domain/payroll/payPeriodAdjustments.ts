import type { VALID_KINDS } from './payAdjustments.ts';

export const MAX_PERIOD_ADJUSTMENT = 10_000_000;
export const MAX_PERIOD_ADJUSTMENT_NAME = 80;
export const MAX_PERIOD_ADJUSTMENT_NOTE = 500;

/** What is added to or taken from the pay of one person once, such as a cash advance. */
export interface PayPeriodAdjustment {
  id: number;
  userId: number;
  /** Belongs to the pay period around this day. */
  effectiveDate: string;
  /** On the payslip. */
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

/** Whether the money leaves the store fund on that day: an advance is paid out in cash. */
export function isCashAdvance({ kind, name }: Pick<PayPeriodAdjustment, 'kind' | 'name'>): boolean {
  return kind === 'deduction' && /cash|advance|bale/i.test(name);
}
