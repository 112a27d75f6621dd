import { toCentavos } from '../money.ts';

/** The categories of entries in the store fund, the shop's cash outside of the registers. */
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
  /** Decimal text, always positive. */
  amount: string;
  /** What created the entry automatically; null if an admin wrote it. */
  sourceType: 'register' | 'po_payment' | 'pay_adjustment' | null;
  createdBy: number | null;
  createdAt: string;
}

export interface FundEntryForm extends Pick<FundEntry, 'date' | 'type' | 'category'> {
  /** Identifies the entry, so that a retry does not add it twice. The screen makes it. */
  syncId?: string;
  description?: string;
  amount: number;
}

/** The categories that an admin can choose for an entry. */
export const MANUAL_CATEGORIES: Record<FundEntry['type'], readonly FundCategory[]> = {
  in: ['replenishment', 'other'],
  out: ['pay_in', 'po_payment', 'cash_advance', 'expense', 'other'],
};

/** The entries, the oldest first, each with a running balance that starts at 0. */
export function withBalances<Entry extends Pick<FundEntry, 'type' | 'amount'>>(newestFirst: readonly Entry[]) {
  let centavos = 0;
  return newestFirst.toReversed().map((entry) => {
    centavos += toCentavos(Number(entry.amount)) * (entry.type === 'in' ? 1 : -1);
    return { ...entry, balance: centavos / 100 };
  });
}
