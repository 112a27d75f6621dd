import type { CustomerLedgerEntry } from '../customers/customers.ts';
import { toCentavos } from '../money.ts';
import { readNumber, sum } from '../numbers.ts';
import type { Order, PaymentPart, SalesByPart } from '../sales/orders.ts';
import { amountPaidBy, refundedByMethod } from '../sales/refunds.ts';
import { type EwalletAccount, ewalletAccountLabel } from '../store/settings.ts';
import { CASH_COUNT_DENOMINATIONS } from './denominations.ts';
import {
  type AccountMoney,
  ewalletAccountAt,
  expectedMoney,
  type ShiftOrder,
  sumAmounts,
  type TakenMoney,
} from './expected.ts';
import {
  type CashFund,
  type CashFundAdjustment,
  currentOpenings,
  type EwalletOpening,
  isPrepaidLoad,
} from './register.ts';
import { type RemittanceTransaction, summarizeRemittanceEffect } from './remittance.ts';
import type { ShiftReadings } from './zReading.ts';

/** The sales, remittances and debt changes of a shift, the newest first. */
export interface ShiftTakings {
  orders: readonly Order[];
  remittances: readonly RemittanceTransaction[];
  /** Payments of customers' debts, and new debts. */
  ledger: readonly CustomerLedgerEntry[];
}

/** A register with what it took until its close. An older server does not send the readings. */
export interface ReadShift extends ShiftTakings, Partial<ShiftReadings> {
  register: CashFund;
  /** A text that changes whenever the register or its takings do. */
  state: string;
}

/** The data of a shift that its close is computed from. */
export interface Shift extends Pick<TakenMoney, 'remittances'> {
  register: CashFund;
  orders: readonly ShiftOrder[];
  ledger: readonly Pick<CustomerLedgerEntry, 'type' | 'paymentMethod' | 'amount' | 'createdAt'>[];
  /** The shop's e-wallet accounts, for their names. */
  accounts: readonly EwalletAccount[];
}

/**
 * What the drawer and the e-wallet accounts of a shift should hold, and how that came about. Money that came in is
 * positive, and so are the totals of expenses and refunds.
 */
export type RegisterCloseTally = ReturnType<typeof tallyRegister>;

export function tallyRegister({ register, orders, remittances, ledger, accounts }: Shift) {
  const utang = debtPaymentTotals(ledger);
  const payments = {
    cash: utang.utangCash,
    ewallet: paidDebts(ledger, 'ewallet').map(({ createdAt, amount }) => ({
      accountId: ewalletAccountAt(register, createdAt),
      amount,
    })),
  };
  const expected = expectedMoney({ registers: [register], orders, remittances, payments });
  const { openEwalletAmount } = expected;
  const hasHandedOff = register.ewalletAdjustments.some(({ type }) => type === 'handoff');
  const hasNamed = hasHandedOff || expected.ewalletAccounts.some(({ accountId }) => accountId !== null);
  const ewalletAccounts = expected.ewalletAccounts.map((account) => ({
    ...account,
    label: labelOf(account.accountId, accounts),
    isToCount: account.accountId !== null || !hasNamed,
  }));
  const isListed = ({ accountId }: EwalletOpening) => ewalletAccounts.some((row) => row.accountId === accountId);
  return {
    ...salesOf(orders),
    ...utang,
    ...entriesOf(register),
    remittance: summarizeRemittanceEffect(remittances),
    prepaidLoad: summarizePrepaidLoads(register.adjustments, register.ewalletAdjustments),
    ...expected,
    ewalletAccounts,
    /** Whether the shift had an account that is not counted, because it was handed off or should be empty. */
    hasUncounted: hasHandedOff || !currentOpenings(register).every(isListed),
    /** Whether the shift began with e-wallet money, or should hold some now. */
    showsEwallet:
      Math.abs(sum(ewalletAccounts, ({ expected }) => expected)) > 0.005 || Math.abs(openEwalletAmount) > 0.005,
  };
}

function salesOf(orders: readonly ShiftOrder[]) {
  const sold = orders.filter(({ voidedAt }) => !voidedAt);
  const voided = orders.filter(({ voidedAt }) => voidedAt);
  const paidBy = (method: PaymentPart) => {
    const parts = sold.map((order) => amountPaidBy(order, method));
    return {
      amount: sum(parts, Number),
      count: sold.filter((order, at) => isPaidBy(order, method, parts[at]!)).length,
    };
  };
  const paid: Record<PaymentPart, { amount: number; count: number }> = {
    cash: paidBy('cash'),
    ewallet: paidBy('ewallet'),
    credit: paidBy('credit'),
  };
  const { cash, ewallet, credit } = paid;
  return {
    cashSales: cash.amount,
    ewalletSales: ewallet.amount,
    creditSales: credit.amount,
    totalSales: sum(Object.values(paid), ({ amount }) => amount),
    cashOrderCount: cash.count,
    ewalletOrderCount: ewallet.count,
    creditOrderCount: credit.count,
    totalOrderCount: orders.length,
    voidCount: voided.length,
    voidsTotal: sum(voided, ({ total }) => total),
    cashRefunds: sum(sold, (order) => refundedByMethod(order).cash),
    ewalletRefunds: sum(sold, (order) => refundedByMethod(order).ewallet),
  } satisfies SalesByPart & Record<`${PaymentPart}OrderCount`, number> & Record<string, number>;
}

const isPaidBy = (order: ShiftOrder, method: string, leg: number) => order.paymentMethod === method || leg > 0;

const paidDebts = (ledger: Shift['ledger'], method: string) =>
  ledger.filter(({ type, paymentMethod }) => type === 'payment' && paymentMethod === method);

function debtPaymentTotals(ledger: Shift['ledger']) {
  const payments = ledger.filter(({ type }) => type === 'payment');
  const by = (method: string) => sum(paidDebts(ledger, method), ({ amount }) => amount);
  const [utangCash, utangEwallet] = [by('cash'), by('ewallet')];
  return { utangCash, utangEwallet, utangTotal: utangCash + utangEwallet, utangPaymentCount: payments.length };
}

export interface ExpenseEntry extends CashFundAdjustment {
  paymentSource: 'cash' | 'ewallet';
}

const isExpense = ({ type }: CashFundAdjustment) => type === 'expense';

function entriesOf({ adjustments, ewalletAdjustments }: Pick<CashFund, 'adjustments' | 'ewalletAdjustments'>) {
  const others = adjustments.filter((entry) => !isExpense(entry));
  const payInOutEntries = others.filter((entry) => !isPrepaidLoad(entry));
  const prepaidLoadEntries = others.filter(isPrepaidLoad);
  const prepaidLoadEwalletEntries = ewalletAdjustments.filter(isPrepaidLoad);
  const ewalletPayInOutEntries = ewalletAdjustments.filter((entry) => !entry.type && !isPrepaidLoad(entry));
  const expenseEntries: ExpenseEntry[] = [
    ...adjustments.filter(isExpense).map((entry) => ({ ...entry, paymentSource: 'cash' as const })),
    ...ewalletAdjustments.filter(isExpense).map((entry) => ({ ...entry, paymentSource: 'ewallet' as const })),
  ];
  return {
    adjustmentTotal: sumAmounts(adjustments),
    ewalletAdjustmentTotal: sumAmounts(ewalletAdjustments),
    expenseEntries,
    expenseTotal: sum(expenseEntries, ({ amount }) => Math.abs(amount)),
    nonExpenseAdjustmentTotal: sumAmounts(others),
    payInOutEntries,
    netPayInOut: sumAmounts(payInOutEntries),
    prepaidLoadEntries,
    netPrepaidLoadCash: sumAmounts(prepaidLoadEntries),
    ewalletPayInOutEntries,
    pureEwalletAdjustmentTotal: sumAmounts(ewalletPayInOutEntries),
    prepaidLoadEwalletEntries,
    netPrepaidLoadEwallet: sumAmounts(prepaidLoadEwalletEntries),
  };
}

/** The expenses of each category, the largest first. */
export function expensesByCategory(
  entries: readonly Pick<CashFundAdjustment, 'amount' | 'category'>[],
): { category: string; amount: number }[] {
  const amounts = new Map<string, number>();
  for (const { category, amount } of entries) {
    const name = category?.trim() ? category : 'Uncategorised';
    amounts.set(name, (amounts.get(name) ?? 0) + Math.abs(amount));
  }
  return [...amounts].map(([category, amount]) => ({ category, amount })).sort((a, b) => b.amount - a.amount);
}

export interface PrepaidLoadSummary {
  cash: number;
  ewallet: number;
  fees: number;
  /** The number of phone numbers that got a load. Two loads to the same number count as one. */
  count: number;
}

export function summarizePrepaidLoads(
  adjustments: readonly CashFundAdjustment[],
  ewalletAdjustments: readonly CashFundAdjustment[],
): PrepaidLoadSummary {
  const [inCash, inEwallet] = [adjustments.filter(isPrepaidLoad), ewalletAdjustments.filter(isPrepaidLoad)];
  const [cash, ewallet] = [sumAmounts(inCash), sumAmounts(inEwallet)];
  const count = new Set([...inCash, ...inEwallet].map(({ reason }) => reason)).size;
  return { cash, ewallet, fees: cash + ewallet, count };
}

export interface EwalletAccountExpected extends AccountMoney {
  label: string;
  /**
   * Whether the cashier counts this account. Money without an account is not counted if there are named accounts: it is
   * in one of them, or was handed off with one.
   */
  isToCount: boolean;
}

function labelOf(accountId: string | null, accounts: readonly EwalletAccount[]): string {
  if (accountId === null) return 'Unassigned / legacy';
  const account = accounts.find(({ id }) => id === accountId);
  return account ? ewalletAccountLabel(account) : 'E-Wallet';
}

/** The typed count: pieces by denomination, e-wallet balances by `accountKey`. */
export interface DrawerCount {
  denomCounts: Readonly<Record<string, string>>;
  ewalletActuals: Readonly<Record<string, string>>;
}

export const accountKey = (accountId: string | null): string => accountId ?? '';

export const accountsToCount = <Account extends EwalletAccountExpected>(accounts: readonly Account[]): Account[] =>
  accounts.filter(({ isToCount }) => isToCount);

export interface CountedAccount extends EwalletAccountExpected {
  /** Null until an amount was typed. */
  actual: number | null;
  variance: number | null;
}

/** The result of a count. A negative variance is short. */
export interface CountedDrawer {
  actualCash: number;
  variance: number;
  accounts: CountedAccount[];
  /** Null until an amount was typed. */
  actualEwallet: number | null;
  ewalletVariance: number | null;
}

/** Compares a count with the expected money. */
export function compareCount(
  { expectedCash, expectedEwallet, ewalletAccounts, hasUncounted }: RegisterCloseTally,
  { denomCounts, ewalletActuals }: DrawerCount,
): CountedDrawer {
  const asked = accountsToCount(ewalletAccounts);
  let unnamed = sum(ewalletAccounts, ({ isToCount, expected }) => (isToCount ? 0 : expected));
  const accounts = ewalletAccounts.map((account) => {
    const typed = account.isToCount && ewalletActuals[accountKey(account.accountId)]?.trim();
    if (!typed) return { ...account, actual: null, variance: null };
    const actual = readNumber(typed) ?? 0;
    // Money that was recorded without an account is in one of the counted accounts. So a surplus in this account is
    // taken for a part of that money.
    const found = within(variance(actual, account.expected), unnamed);
    unnamed -= found;
    return { ...account, actual, variance: variance(actual, account.expected + found) };
  });
  const counted = accounts.filter(({ actual }) => actual !== null);
  // The rest of the money without an account may be in an account that nobody counts, or that is not counted yet.
  const isElsewhere = hasUncounted || counted.length < asked.length;
  const countedEwallet = sum(counted, ({ actual }) => actual ?? 0) + (isElsewhere ? unnamed : 0);
  const actualCash = countCash(denomCounts);
  return {
    actualCash,
    variance: variance(actualCash, expectedCash),
    accounts,
    actualEwallet: counted.length > 0 ? countedEwallet : null,
    ewalletVariance: counted.length > 0 ? variance(countedEwallet, expectedEwallet) : null,
  };
}

/** Whether the drawer should hold cash but nobody has typed a count. A typed 0 is a count. */
export const isCashCountMissing = (
  { expectedCash }: Pick<RegisterCloseTally, 'expectedCash'>,
  { denomCounts }: Pick<DrawerCount, 'denomCounts'>,
): boolean => toCentavos(expectedCash) > 0 && !Object.values(denomCounts).some((typed) => typed.trim());

/** The part of a difference that an amount can explain. */
const within = (difference: number, amount: number): number =>
  amount > 0 ? Math.min(Math.max(difference, 0), amount) : Math.max(Math.min(difference, 0), amount);

export function countCash(denomCounts: DrawerCount['denomCounts']): number {
  const centavos = CASH_COUNT_DENOMINATIONS.map(({ key, value }) =>
    Math.round((readNumber(denomCounts[key] ?? '') ?? 0) * value * 100),
  );
  return sum(centavos, Number) / 100;
}

/** Counted less expected money, rounded to centavos, because the sums have rounding noise. */
export const variance = (actual: number, expected: number): number => (toCentavos(actual) - toCentavos(expected)) / 100;

/** "Over", "Short" or "No Variance". */
export function varianceLabel(variance: number): string {
  return variance === 0 ? 'No Variance' : variance > 0 ? 'Over' : 'Short';
}
