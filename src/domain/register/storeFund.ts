/** What moves the shop's cash outside the registers. */
export const FUND_CATEGORIES = {
  replenishment: 'Replenishment',
  pay_in: 'Pay-In to Register',
  po_payment: 'PO Payment',
  cash_advance: 'Cash Advance',
  expense: 'Expense',
  other: 'Other',
};
export type FundCategory = keyof typeof FUND_CATEGORIES;

export interface FundEntry {
  id: number;
  syncId: string | null;
  /** A day, "2026-12-23". */
  date: string;
  type: 'in' | 'out';
  category: FundCategory;
  description: string | null;
  /** Decimal text, above zero. */
  amount: string;
  /** What posted it by itself; null when an administrator wrote it. */
  sourceType: 'register' | 'po_payment' | 'pay_adjustment' | null;
  createdBy: number | null;
  createdAt: string;
}

export type FundEntryForm = Pick<FundEntry, 'date' | 'type' | 'category' | 'description'> & { amount: number };
