export const VALID_KINDS = ['deduction', 'addition'] as const;
export const VALID_AMOUNT_TYPES = ['percentage', 'fixed'] as const;

/** No more standing adjustments can be added to a person who has this many, paused ones included. */
export const MAX_PER_USER = 10;
export const MAX_ADJUSTMENT_NAME = 60;
export const MAX_ADJUSTMENT = 1_000_000;

/** What is regularly added to or taken from the pay of one person. */
export interface UserPayAdjustment {
  id: number;
  userId: number;
  /** The text on the payslip. */
  name: string;
  kind: (typeof VALID_KINDS)[number];
  amountType: (typeof VALID_AMOUNT_TYPES)[number];
  /** Decimal text: money, or per cent of the gross pay. */
  amount: string;
  /** If false, the adjustment is paused: it is stored but not applied. */
  active: boolean;
  sortOrder: number;
  createdAt: string;
  updatedAt: string;
}

export type UserPayAdjustmentForm = Pick<UserPayAdjustment, 'name' | 'kind' | 'amountType' | 'active' | 'sortOrder'> & {
  amount: number;
};

/** The adjustments that most shops need. The screen offers them as a start. */
export const payAdjustmentPresets: readonly Pick<UserPayAdjustment, 'name' | 'kind' | 'amountType'>[] = [
  { name: 'Social Security', kind: 'deduction', amountType: 'percentage' },
  { name: 'Health Insurance', kind: 'deduction', amountType: 'percentage' },
  { name: 'Housing/Retirement Fund', kind: 'deduction', amountType: 'fixed' },
  { name: 'Income Tax', kind: 'deduction', amountType: 'percentage' },
  { name: 'Allowance', kind: 'addition', amountType: 'fixed' },
  { name: 'Bonus', kind: 'addition', amountType: 'fixed' },
];

/** The presets that a person does not have yet. */
export function missingPresets(items: readonly Pick<UserPayAdjustment, 'name'>[]) {
  const names = new Set(items.map(({ name }) => name.toLowerCase()));
  return payAdjustmentPresets.filter(({ name }) => !names.has(name.toLowerCase()));
}
