import { and, desc, eq, gte, inArray, isNull, lte, sql } from 'drizzle-orm';
import { revolvingFundEntriesTable as t } from '../../database/schema/index.ts';
import { isCalendarDay, todayLocalDate } from '../../domain/dates.ts';
import { FUND_CATEGORIES, type FundCategory, type FundEntry } from '../../domain/register/storeFund.ts';
import { belongsToAccount, findBySyncId, insertRow, isAccountRow, updateRow, updateRows } from '../frame/changes.ts';
import { isNumeric, knownChoice, optionalText } from '../frame/fields.ts';
import { requireRight } from '../frame/guards.ts';
import { longRead } from '../frame/longRead.ts';
import { queryText } from '../frame/request.ts';
import { describeError, refuse } from '../frame/response.ts';
import { Router } from '../frame/router.ts';
import { realCast } from '../frame/sql.ts';
import type { Work } from '../frame/work.ts';

/** Routes for the store fund, the shop's cash outside the registers. */
export const storeFund = Router();

const CATEGORIES = Object.keys(FUND_CATEGORIES) as FundCategory[];

storeFund.get('/balance', requireRight('runTheStore'), async (req, res) => {
  res.json<{ balance: number }>({ balance: await storeFundBalance(req) });
});

/** The balance of the store fund now, or at the end of a day. */
export async function storeFundBalance(work: Work, day?: string): Promise<number> {
  const amount = realCast(t.amount);
  const sum = await work.db
    .select({ balance: sql<number>`round(total(CASE WHEN ${t.type} = 'in' THEN ${amount} ELSE -${amount} END), 2)` })
    .from(t)
    .where(and(belongsToAccount(work, t), isNull(t.deletedAt), day ? lte(t.date, day) : undefined))
    .get();
  return sum!.balance;
}

storeFund.get('/entries', requireRight('runTheStore'), longRead, async (req, res) => {
  const [from, to, category, type] = ['from', 'to', 'category', 'type'].map((name) => queryText(req, name));
  const entries = await req.db
    .select({
      id: t.id,
      syncId: t.syncId,
      date: t.date,
      type: t.type,
      category: t.category,
      description: t.description,
      amount: t.amount,
      sourceType: t.sourceType,
      createdBy: t.createdBy,
      createdAt: t.createdAt,
    })
    .from(t)
    .where(
      and(
        belongsToAccount(req, t),
        isNull(t.deletedAt),
        from ? gte(t.date, from) : undefined,
        to ? lte(t.date, to) : undefined,
        category ? sql`${t.category} = ${category}` : undefined,
        type ? sql`${t.type} = ${type}` : undefined,
      ),
    )
    .orderBy(desc(t.date), desc(t.createdAt), desc(t.id));
  res.json<{ entries: FundEntry[] }>({ entries });
});

storeFund.post('/entries', requireRight('runTheStore'), async (req, res) => {
  const { date, type, category, description, amount } = req.body;
  const syncId = optionalText(req.body.syncId) ?? undefined;
  const stored = await findBySyncId(req, t, syncId);
  if (stored) return res.json<FundEntry>(stored);
  const entry = await insertRow(req, t, {
    syncId,
    date: isCalendarDay(date) ? date : todayLocalDate(),
    type: knownChoice(['in', 'out'])(type) ?? refuse(400, "type must be 'in' or 'out'"),
    category: knownChoice(CATEGORIES)(category) ?? refuse(400, 'invalid category'),
    description: typeof description === 'string' ? description.trim().slice(0, 200) : null,
    amount: isNumeric(amount) && Number(amount) > 0 ? String(Number(amount)) : refuse(400, 'amount must be positive'),
    createdBy: req.session.userId ?? null,
  });
  res.status(201).json<FundEntry>(entry);
});

storeFund.delete('/entries/:id', requireRight('runTheStore'), async (req, res) => {
  const id = Number.parseInt(req.params.id ?? '', 10);
  if (Number.isNaN(id)) refuse(400, 'bad id');
  const entry = await req.db
    .select({ id: t.id })
    .from(t)
    .where(and(isAccountRow(req, t, id), isNull(t.deletedAt)))
    .get();
  if (!entry) refuse(404, 'Entry not found');
  await updateRow(req, t, id, { deletedAt: new Date() });
  res.json({ ok: true });
});

export interface FundPosting {
  type: 'in' | 'out';
  category: 'pay_in' | 'po_payment' | 'cash_advance';
  description: string;
  amount: number;
  sourceType: 'register' | 'po_payment' | 'pay_adjustment';
  /** Identifies the event that is posted. It is posted only once, even if the entry was deleted since. */
  sourceRef: string;
  /** The day of the entry. The default is today. */
  date?: string;
}

/**
 * Posts an entry to the store fund for another action, such as a pay-in to a register. Errors are logged, because they
 * should not stop that action.
 */
export async function autoPostFund(work: Work, posting: FundPosting): Promise<void> {
  try {
    await postFund(work, posting);
  } catch (error) {
    console.error('[storeFund] posting failed (non-fatal):', describeError(error));
  }
}

/**
 * Posts an entry to the store fund, once for each `sourceRef`. Use this for payments out of the fund itself, because an
 * error then also undoes the payment.
 */
export async function postFund(work: Work, posting: FundPosting): Promise<void> {
  if (!(posting.amount > 0)) return;
  const posted = await work.db.select({ id: t.id }).from(t).where(eq(t.sourceRef, posting.sourceRef)).get();
  if (posted) return;
  await insertRow(work, t, {
    ...posting,
    ...textAndAmount(posting),
    date: posting.date ?? todayLocalDate(),
    createdBy: work.session.userId ?? null,
  });
}

const textAndAmount = ({ description, amount }: Pick<FundPosting, 'description' | 'amount'>) => ({
  description: description.slice(0, 200),
  amount: amount.toFixed(2),
});

/** Updates the entry of an event that was corrected. */
export async function correctFundPosting(work: Work, posting: FundPosting): Promise<void> {
  await updateRows(work, t, and(eq(t.sourceRef, posting.sourceRef), isNull(t.deletedAt)), textAndAmount(posting));
}

/** Deletes the entries of events that were undone. */
export async function unpostFund(work: Work, ...sourceRefs: string[]): Promise<void> {
  await updateRows(work, t, and(inArray(t.sourceRef, sourceRefs), isNull(t.deletedAt)), { deletedAt: new Date() });
}
