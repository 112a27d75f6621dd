import { and, eq, gte, isNotNull, isNull, lte, or } from 'drizzle-orm';
import {
  purchaseOrdersTable as o,
  purchaseOrderPaymentsTable as p,
  cashFundsTable as t,
} from '../../database/schema/index.ts';
import { sum } from '../../domain/numbers.ts';
import { isPurchasePayment } from '../../domain/register/entries.ts';
import {
  type CashFundAdjustment,
  type ExpenseSummary,
  isPrepaidLoad,
  type PayInOutRow,
  type PrepaidLoadRow,
  phoneOfLoad,
  type RegisterExpenseRow,
} from '../../domain/register/register.ts';
import { expensesByCategory } from '../../domain/register/tally.ts';
import type { Expense } from '../../domain/reports/profit.ts';
import { BRANCH_DENIED, type BranchScope, branchPredicate, requestedBranchScope } from '../frame/branchScope.ts';
import { belongsToAccount } from '../frame/changes.ts';
import { requireRight } from '../frame/guards.ts';
import { parseLocalDayEnd, parseLocalDayStart, queryDay, timeZoneOf } from '../frame/localDays.ts';
import { longRead } from '../frame/longRead.ts';
import { queryNumber, type RouteRequest } from '../frame/request.ts';
import { refuse } from '../frame/response.ts';
import { Router } from '../frame/router.ts';
import type { Work } from '../frame/work.ts';
import { expenseIdsOfPayments } from './purchaseExpenses.ts';

/** Routes that report what went in and out of the registers without a sale. */
export const entryReports = Router();

entryReports.get('/expenses', requireRight('supervise'), longRead, async (req, res) => {
  const range = { ...rangeOf(req), cashierId: queryNumber(req, 'cashierId') };
  const entries = await readEntries(req, range, await scopeOf(req));
  const payments = await expenseIdsOfPayments(req);
  res.json<RegisterExpenseRow[]>(
    entries
      .filter(({ entry }) => entry.type === 'expense')
      .map((found) => {
        const isOrphan = isPurchasePayment(found.entry) && !payments.has(found.entry.id);
        return { ...expenseRow(found), ...(isOrphan && { poPaymentLink: undefined }) };
      }),
  );
});

entryReports.get('/pay-in-out', requireRight('runTheStore'), longRead, async (req, res) => {
  const entries = await readEntries(req, rangeOf(req), await scopeOf(req));
  res.json<PayInOutRow[]>(
    entries
      .filter(({ entry }) => entry.type !== 'expense' && !isPrepaidLoad(entry) && Number(entry.amount) !== 0)
      .map(({ entry, side: medium, deviceId, ...register }) => ({
        ...register,
        time: entry.time,
        amount: Number(entry.amount) || 0,
        reason: entry.reason ?? '',
        isHandoff: entry.type === 'handoff',
        isAutomatic: entry.isAutomatic === true,
        medium,
      })),
  );
});

entryReports.get('/prepaid-loads', requireRight('supervise'), longRead, async (req, res) => {
  const entries = await readEntries(req, rangeOf(req), await scopeOf(req));
  res.json<PrepaidLoadRow[]>(
    entries
      .filter(({ entry }) => isPrepaidLoad(entry) && entry.amount > 0)
      .map(({ entry, side: paymentMethod, ...register }) => ({
        ...register,
        time: entry.time,
        phone: phoneOfLoad(entry),
        amount: entry.amount,
        paymentMethod,
      })),
  );
});

entryReports.get('/expenses-summary', requireRight('supervise'), longRead, async (req, res) => {
  const range = { ...rangeOf(req), cashierId: queryNumber(req, 'cashierId') };
  const expenses = await readExpenses(req, await scopeOf(req), range);
  const byCategory = expensesByCategory(expenses);
  res.json<ExpenseSummary>({ total: sum(byCategory, ({ amount }) => amount), count: expenses.length, byCategory });
});

async function scopeOf(req: RouteRequest): Promise<BranchScope> {
  const scope = await requestedBranchScope(req);
  return scope.mode === 'deny' ? refuse(403, BRANCH_DENIED) : scope;
}

interface Range {
  from?: Date;
  to?: Date;
  cashierId?: number;
}

function rangeOf(req: RouteRequest): Range {
  const [from, to] = [queryDay(req, 'from'), queryDay(req, 'to')];
  const tz = timeZoneOf(req);
  return { from: from ? parseLocalDayStart(from, tz) : undefined, to: to ? parseLocalDayEnd(to, tz) : undefined };
}

/** Expenses of the registers, and payable expenses that the store fund has paid. */
export async function readExpenses(work: Work, scope: BranchScope, range: Range): Promise<Expense[]> {
  const entries = await readEntries(work, range, scope);
  const expenses = entries.flatMap(({ entry }) => (entry.type === 'expense' ? entry : []));
  return [...expenses, ...(await storeFundPayments(work, scope, range))];
}

async function storeFundPayments(work: Work, scope: BranchScope, { from, to, cashierId }: Range) {
  const rows = await work.db
    .select({ amount: p.amount, category: o.expenseCategory })
    .from(p)
    .innerJoin(o, and(eq(o.id, p.poId), belongsToAccount(work, o)))
    .where(
      and(
        belongsToAccount(work, p),
        eq(p.method, 'fund'),
        isNull(p.deletedAt),
        isNotNull(o.expenseCategory),
        or(isNull(p.status), eq(p.status, 'approved')),
        cashierId === undefined ? undefined : eq(p.paidByUserId, cashierId),
        branchPredicate(scope, o.branchId),
        from ? gte(p.paidAt, from) : undefined,
        to ? lte(p.paidAt, to) : undefined,
      ),
    );
  return rows.map(({ amount, category }) => ({ amount: Number(amount), category: category ?? undefined }));
}

interface Found {
  fundId: number;
  cashierId: number | null;
  cashierName: string | null;
  deviceId: string | null;
  side: 'cash' | 'ewallet';
  entry: CashFundAdjustment;
}

/** Reads the entries that were made within a range, the newest first. */
async function readEntries(work: Work, { from, to, cashierId }: Range, scope: BranchScope): Promise<Found[]> {
  const registers = await work.db
    .select({
      fundId: t.id,
      cashierId: t.userId,
      cashierName: t.userName,
      deviceId: t.deviceId,
      cash: t.adjustments,
      ewallet: t.ewalletAdjustments,
    })
    .from(t)
    .where(
      and(
        belongsToAccount(work, t),
        branchPredicate(scope, t.branchId),
        cashierId === undefined ? undefined : eq(t.userId, cashierId),
        from ? or(isNull(t.closeTime), gte(t.closeTime, from)) : undefined,
        to ? or(isNull(t.openTime), lte(t.openTime, to)) : undefined,
      ),
    );
  const isInRange = ({ time }: CashFundAdjustment) => {
    const at = Date.parse(time);
    return !Number.isNaN(at) && !(from && at < from.getTime()) && !(to && at > to.getTime());
  };
  return registers
    .flatMap(({ cash, ewallet, ...register }): Found[] => [
      ...(cash ?? []).filter(isInRange).map((entry): Found => ({ ...register, side: 'cash', entry })),
      ...(ewallet ?? []).filter(isInRange).map((entry): Found => ({ ...register, side: 'ewallet', entry })),
    ])
    .sort((a, b) => (a.entry.time < b.entry.time ? 1 : a.entry.time > b.entry.time ? -1 : 0));
}

function expenseRow({ entry, side, deviceId, ...register }: Found): RegisterExpenseRow {
  const {
    time,
    note,
    salesInvoiceNumber,
    recipient,
    referenceNumber,
    convertedToPoId,
    convertedToPoNumber,
    poPaymentLink,
  } = entry;
  return {
    ...register,
    time,
    category: entry.category?.trim() ? entry.category : 'Uncategorised',
    amount: Math.abs(Number(entry.amount) || 0),
    note,
    salesInvoiceNumber,
    recipient,
    referenceNumber,
    confirmed: entry.confirmed !== false,
    convertedToPoId,
    convertedToPoNumber,
    poPaymentLink,
    paymentSource: side,
  };
}
