import { and, asc, eq, exists, inArray, isNotNull, min, type SQL, sql } from 'drizzle-orm';
import type { SQLiteColumn } from 'drizzle-orm/sqlite-core';
import {
  cashFundsTable as f,
  orderItemsTable as i,
  customerLedgerTable as l,
  ordersTable as o,
  remittanceTransactionsTable as r,
} from '../../database/schema/index.ts';
import { sum } from '../../domain/numbers.ts';
import { ewalletAccountAt, expectedMoney, type ShiftOrder } from '../../domain/register/expected.ts';
import type { ExpectedCashEwallet } from '../../domain/reports/dashboard.ts';
import { type PaymentPart, SPLIT_AMOUNTS } from '../../domain/sales/orders.ts';
import { OWED_SQL } from '../customers/debts.ts';
import { branchPredicate } from '../frame/branchScope.ts';
import { belongsToAccount } from '../frame/changes.ts';
import { isDuring } from '../frame/localDays.ts';
import { realCast } from '../frame/sql.ts';
import type { Work } from '../frame/work.ts';
import { registerRecord } from '../register/registerRecords.ts';
import { registerIdOf } from '../register/shiftTakings.ts';
import { type ReportRange, soldOrders } from './soldOrders.ts';

/** SQL: what a sale brought in by one payment method. For a split sale, it is the part paid that way. */
export const revenuePaidBy = (method: PaymentPart): SQL<number> => {
  return sql<number>`CASE ${o.paymentMethod} WHEN ${method} THEN ${realCast(o.total)} WHEN 'split' THEN coalesce(${realCast(o[SPLIT_AMOUNTS[method]])}, 0) ELSE 0 END`;
};

/** The cash and e-money that the registers of a period should hold. */
export async function computeExpectedCashEwallet(
  work: Work,
  range: ReportRange,
  payments?: DebtPaymentTotals,
): Promise<ExpectedCashEwallet> {
  const { scope, cashierId } = range;
  const by = (column: typeof f.userId | typeof r.cashierId) => (cashierId == null ? undefined : eq(column, cashierId));
  const registers = await work.db
    .select()
    .from(f)
    .where(
      and(belongsToAccount(work, f), isDuring(f.openTime, range), by(f.userId), branchPredicate(scope, f.branchId)),
    )
    .orderBy(asc(f.openTime));
  const isMeant = and(isDuring(r.createdAt, range), by(r.cashierId), branchPredicate(scope, r.branchId));
  const { utangPaymentsCash: cash } = payments ?? (await readDebtPaymentTotals(work, range));
  const expected = expectedMoney({
    registers: registers.map(registerRecord),
    orders: await addedUpSales(work, range),
    remittances: await addedUpRemittances(work, isMeant),
    payments: { cash, ewallet: await paidIntoAccounts(work, range) },
  });
  return {
    expectedCash: expected.expectedCash,
    expectedEwallet: expected.expectedEwallet,
    openingCash: expected.openAmount,
    openingEwallet: expected.openEwalletAmount,
    ewalletByAccount: expected.ewalletAccounts.map(({ accountId, expected: balance }) => ({ accountId, balance })),
  };
}

/**
 * The cash with which the tills were opened for the first time. Later shifts begin with money that their till has
 * already held.
 */
export async function firstOpeningCash(work: Work, range: ReportRange): Promise<number> {
  const till = sql`coalesce(nullif(${f.deviceId}, ''), ${f.branchId})`;
  const openings = await work.db
    // SQLite: next to a single min(), other columns come from the row that has the minimum.
    .select({ amount: realCast(f.openAmount), at: min(f.openTime) })
    .from(f)
    .where(
      and(
        belongsToAccount(work, f),
        isDuring(f.openTime, range),
        branchPredicate(range.scope, f.branchId),
        isNotNull(f.openAmount),
      ),
    )
    .groupBy(till);
  return sum(openings, ({ amount }) => amount);
}

const total = (column: SQLiteColumn) => sql<number>`total(${realCast(column)})`;

/** Sums of the remittances by direction, payment methods, status and e-wallet account. */
async function addedUpRemittances(work: Work, isMeant: SQL | undefined) {
  const { direction, customerPaymentMethod, feePaymentMethod, status, ewalletAccountSyncId } = r;
  const ways = { direction, customerPaymentMethod, feePaymentMethod, status, ewalletAccountSyncId };
  return work.db
    .select({ ...ways, amount: total(r.amount), serviceFee: total(r.serviceFee) })
    .from(r)
    .where(and(belongsToAccount(work, r), isMeant))
    .groupBy(...Object.values(ways));
}

/**
 * Sums of the sales by payment method, refund method and e-wallet account. Sales with a refund stay separate, because a
 * refund first cancels the credit part of its own sale, which sums can't show.
 */
async function addedUpSales(work: Work, range: ReportRange): Promise<ShiftOrder[]> {
  const { paymentMethod, ewalletAccountSyncId, refundMethod } = o;
  const sales = await work.db
    .select({
      paymentMethod,
      ewalletAccountSyncId,
      refundMethod,
      total: total(o.total),
      splitCashAmount: total(o.splitCashAmount),
      splitEwalletAmount: total(o.splitEwalletAmount),
      splitCreditAmount: total(o.splitCreditAmount),
      refundedTotal: total(o.refundedTotal),
    })
    .from(o)
    .where(soldOrders(work, range))
    .groupBy(
      paymentMethod,
      ewalletAccountSyncId,
      refundMethod,
      sql`CASE WHEN ${realCast(o.refundedTotal)} > 0 THEN ${o.id} END`,
    );
  return sales.map((sale) => ({ ...sale, voidedAt: null }));
}

/** Debt payments by e-wallet. They don't name an account, but the register that took them may have had only one. */
async function paidIntoAccounts(work: Work, range: ReportRange) {
  const payments = await work.db
    .select({ registerId: sql<number | null>`${registerIdOf(l)}`, createdAt: l.createdAt, amount: realCast(l.amount) })
    .from(l)
    .where(and(paidDebts(work, range), eq(l.paymentMethod, 'ewallet')));
  const ids = new Set(payments.flatMap(({ registerId }) => registerId ?? []));
  const stored = await work.db
    .select()
    .from(f)
    .where(and(belongsToAccount(work, f), inArray(f.id, [...ids])));
  const registers = new Map(stored.map((register) => [register.id, registerRecord(register)]));
  return payments.map(({ registerId, createdAt, amount }) => {
    const register = registers.get(registerId ?? 0);
    return { accountId: register && ewalletAccountAt(register, createdAt.toISOString()), amount };
  });
}

type DebtPaymentTotals = Awaited<ReturnType<typeof readDebtPaymentTotals>>;

/**
 * What customers paid of their debts. A payment belongs to the branch and the cashier of the register that took it,
 * whoever signed for it.
 */
export async function readDebtPaymentTotals(work: Work, range: ReportRange) {
  const paid = (method?: string) =>
    sql<number>`total(${l.amount})${method ? sql` FILTER (WHERE ${l.paymentMethod} = ${method})` : sql``}`;
  const payments = await work.db
    .select({
      utangPaymentsTotal: paid(),
      utangPaymentsCash: paid('cash'),
      utangPaymentsEwallet: paid('ewallet'),
      utangPaymentsCount: sql<number>`count(*)`,
    })
    .from(l)
    .where(paidDebts(work, range))
    .get();
  return payments!;
}

function paidDebts(work: Work, range: ReportRange): SQL | undefined {
  const { scope, cashierId } = range;
  const atRegister = and(branchPredicate(scope, f.branchId), cashierId == null ? undefined : eq(f.userId, cashierId));
  const register = work.db.select({ id: f.id }).from(f);
  return and(
    belongsToAccount(work, l),
    eq(l.type, 'payment'),
    isDuring(l.createdAt, range),
    atRegister && exists(register.where(and(eq(f.id, registerIdOf(l)), atRegister))),
  );
}

/** What customers owe, less what the shop owes them, in all branches and since the beginning. */
export async function outstandingReceivables(work: Work): Promise<number> {
  const debts = await work.db
    .select({ owed: sql<number>`${sql.raw(OWED_SQL)}` })
    .from(l)
    .where(belongsToAccount(work, l))
    .get();
  return debts!.owed;
}

/**
 * Deposits that customers have paid for bottles and crates and not got back yet, since the beginning. A refund of goods
 * also pays back their deposit.
 */
export async function computeDepositLiability(work: Work, { scope }: Pick<ReportRange, 'scope'>) {
  const isSold = soldOrders(work, { scope, tz: '' });
  const sale = work.db.select({ id: o.id }).from(o);
  const deposits = await work.db
    .select({
      depositCollected: sql<number>`total(${i.depositUnitRate} * (${i.quantity} - ${i.refundedQty}))`,
      depositCredited: sql<number>`total(-${i.depositAmount})`,
    })
    .from(i)
    // Not a join, because that may read all sales first. Only few lines have a deposit.
    .where(and(isNotNull(i.depositUnitRate), exists(sale.where(and(eq(o.id, i.orderId), isSold)))))
    .get();
  const { depositCollected, depositCredited } = deposits!;
  return { depositCollected, depositCredited, depositLiability: depositCollected - depositCredited };
}
