export const RECURRENCE_VALUES = ['none', 'yearly', 'monthly'] as const;
export type Recurrence = (typeof RECURRENCE_VALUES)[number];

export const MAX_HOLIDAY_NAME = 80;
export const MAX_HOLIDAY_DESCRIPTION = 500;

/** A day on which work is paid better. */
export interface Holiday {
  id: number;
  /** "2026-12-25"; for a holiday that repeats, one of its dates. */
  date: string;
  name: string;
  description: string | null;
  /** The only branch that has this holiday; null for all branches. */
  branchId: number | null;
  /** How many times the usual pay, as decimal text: "2.000" is double. */
  multiplier: string;
  recurrence: Recurrence;
  isActive: boolean;
  createdAt: string;
  updatedAt: string;
}

export type HolidayForm = Partial<Omit<Holiday, 'id' | 'multiplier' | 'createdAt' | 'updatedAt'>> & {
  multiplier?: number;
};
