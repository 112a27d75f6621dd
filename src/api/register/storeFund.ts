import { eq } from 'drizzle-orm';
import { revolvingFundEntriesTable as t } from '../../database/schema/index.ts';
import { formatLocalDate } from '../../domain/dates.ts';
import { insertRow } from '../frame/changes.ts';
import { describeError } from '../frame/response.ts';
import type { Work } from '../frame/work.ts';

export interface FundPosting {
  type: 'in' | 'out';
  category: 'pay_in' | 'po_payment' | 'cash_advance';
  description: string;
  amount: number;
  sourceType: 'register' | 'po_payment' | 'pay_adjustment';
  /** Names the event: posted once for ever, even when the entry was deleted since. */
  sourceRef: string;
  /** Today when absent. */
  date?: string;
}

/** Keeps the store fund in step with cash that leaves it elsewhere. What moved the cash stands even if this fails. */
export async function autoPostFund(work: Work, posting: FundPosting): Promise<void> {
  if (!(posting.amount > 0)) return;
  try {
    const posted = await work.db.select({ id: t.id }).from(t).where(eq(t.sourceRef, posting.sourceRef)).get();
    if (posted) return;
    await insertRow(work, t, {
      ...posting,
      date: posting.date ?? formatLocalDate(),
      description: posting.description.slice(0, 200),
      amount: posting.amount.toFixed(2),
      createdBy: work.session.userId ?? null,
    });
  } catch (error) {
    console.error('[storeFund] posting failed (non-fatal):', describeError(error));
  }
}
