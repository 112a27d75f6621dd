export const VALID_KINDS = ['deduction', 'addition'] as const;
export const VALID_AMOUNT_TYPES = ['percentage', 'fixed'] as const;

/** Of one person, paused ones included. */
export const MAX_PER_USER = 10;
export const MAX_ADJUSTMENT_NAME = 60;
export const MAX_ADJUSTMENT = 1_000_000;

/** What is added to or taken from every pay of one person. */
export interface UserPayAdjustment {
  id: number;
  userId: number;
  /** On the payslip. */
  name: string;
  kind: (typeof VALID_KINDS)[number];
  amountType: (typeof VALID_AMOUNT_TYPES)[number];
  /** Decimal text: money, or per cent of the gross pay. */
  amount: string;
  /** Else it is kept but not applied. */
  active: boolean;
  sortOrder: number;
  createdAt: string;
  updatedAt: string;
}

export type UserPayAdjustmentForm = Pick<UserPayAdjustment, 'name' | 'kind' | 'amountType' | 'active' | 'sortOrder'> & {
  amount: number;
};
