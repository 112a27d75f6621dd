import { toCentavos } from '../money.ts';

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

export interface FundEntryForm extends Pick<FundEntry, 'date' | 'type' | 'category'> {
  /** Made by the screen: sent again after a lost answer, the entry counts once. */
  syncId?: string;
  description?: string;
  amount: number;
}

/** What an administrator may write down by hand. */
export const MANUAL_CATEGORIES: Record<FundEntry['type'], readonly FundCategory[]> = {
  in: ['replenishment', 'other'],
  out: ['pay_in', 'po_payment', 'cash_advance', 'expense', 'other'],
};

/** The entries, the oldest first, each with what they add up to until then. */
export function withBalances<Entry extends Pick<FundEntry, 'type' | 'amount'>>(newestFirst: readonly Entry[]) {
  let centavos = 0;
  return newestFirst.toReversed().map((entry) => {
    centavos += toCentavos(Number(entry.amount)) * (entry.type === 'in' ? 1 : -1);
    return { ...entry, balance: centavos / 100 };
  });
}
