import type { CustomerLedgerEntry } from '../customers/customers.ts';
import { toCentavos } from '../money.ts';
import { readNumber, sum } from '../numbers.ts';
import type { Order } from '../sales/orders.ts';
import { legOf, moneyRefunded } from '../sales/refunds.ts';
import { type EwalletAccount, ewalletAccountLabel } from '../store/settings.ts';
import { CASH_COUNT_DENOMINATIONS } from './denominations.ts';
import { allOpenings, type CashFund, type CashFundAdjustment } from './register.ts';
import { type RemittanceTransaction, summarizeRemittanceEffect } from './remittance.ts';

/** What a shift has taken, the newest first. */
export interface ShiftTakings {
  orders: readonly Order[];
  remittances: readonly RemittanceTransaction[];
  /** What customers paid of their debts, and what was added to them. */
  ledger: readonly CustomerLedgerEntry[];
}

/** A register with all that it has taken by now. */
export interface ReadShift extends ShiftTakings {
  register: CashFund;
  /** Another one as soon as any of it is new, different or gone. */
  state: string;
}

/** A cashier's shift as its close looks at it. */
export interface Shift {
  register: CashFund;
  orders: readonly ShiftOrder[];
  remittances: readonly RemittanceTransaction[];
  ledger: readonly Pick<CustomerLedgerEntry, 'type' | 'paymentMethod' | 'amount'>[];
  /** The shop's e-wallet accounts, for their names. */
  accounts: readonly EwalletAccount[];
}

export type ShiftOrder = Pick<
  Order,
  | 'paymentMethod'
  | 'total'
  | 'splitCashAmount'
  | 'splitEwalletAmount'
  | 'splitCreditAmount'
  | 'voidedAt'
  | 'refundMethod'
  | 'refundedTotal'
  | 'ewalletAccountSyncId'
>;

/**
 * What the drawer and each e-wallet account of a shift should hold at its close, and what made it so. Money that came in
 * is above zero.
 */
export type RegisterCloseTally = ReturnType<typeof tallyRegister>;

export function tallyRegister({ register, orders, remittances, ledger, accounts }: Shift) {
  const sales = salesOf(orders);
  const utang = creditPayments(ledger);
  const entries = entriesOf(register);
  const remittance = summarizeRemittanceEffect(remittances);
  const prepaidLoad = summarizePrepaidLoads(register.adjustments, register.ewalletAdjustments);
  const openings = openingsOf(register);
  const openAmount = register.openAmount ?? 0;
  const openEwalletAmount = sum(openings, (opening) => opening.openAmount);
  const ewalletAccounts = ewalletExpectedByAccount({ register, orders, remittances, accounts }, utang.utangEwallet);
  const expectedEwallet =
    openEwalletAmount +
    sales.ewalletSales +
    utang.utangEwallet +
    entries.ewalletAdjustmentTotal +
    remittance.ewallet -
    sales.ewalletRefunds;
  return {
    ...sales,
    ...utang,
    ...entries,
    remittance,
    prepaidLoad,
    openAmount,
    openEwalletAmount,
    expectedCash:
      openAmount + sales.cashSales + utang.utangCash + entries.adjustmentTotal + remittance.cash - sales.cashRefunds,
    expectedEwallet,
    ewalletAccounts,
    /** Whether the shift has to do with e-money at all. */
    showsEwallet:
      Math.abs(sum(ewalletAccounts, ({ expected }) => expected)) > 0.005 || Math.abs(openEwalletAmount) > 0.005,
  };
}

function salesOf(orders: readonly ShiftOrder[]) {
  const sold = orders.filter(({ voidedAt }) => !voidedAt);
  const voided = orders.filter(({ voidedAt }) => voidedAt);
  const paidBy = (method: 'cash' | 'ewallet' | 'credit') => {
    const parts = sold.map((order) => legOf(order, method));
    return {
      amount: sum(parts, Number),
      count: sold.filter((order, at) => isPaidBy(order, method, parts[at]!)).length,
    };
  };
  const [cash, ewallet, credit] = [paidBy('cash'), paidBy('ewallet'), paidBy('credit')];
  const refunds = (method: Order['refundMethod']) =>
    sum(
      orders.filter(({ refundMethod }) => refundMethod === method),
      moneyRefunded,
    );
  return {
    cashSales: cash.amount,
    ewalletSales: ewallet.amount,
    creditSales: credit.amount,
    totalSales: cash.amount + ewallet.amount + credit.amount,
    cashOrderCount: cash.count,
    ewalletOrderCount: ewallet.count,
    creditOrderCount: credit.count,
    totalOrderCount: orders.length,
    voidCount: voided.length,
    voidsTotal: sum(voided, ({ total }) => total),
    cashRefunds: refunds('cash'),
    ewalletRefunds: refunds('ewallet'),
  };
}

const isPaidBy = (order: ShiftOrder, method: string, leg: number) => order.paymentMethod === method || leg > 0;

function creditPayments(ledger: Shift['ledger']) {
  const payments = ledger.filter(({ type }) => type === 'payment');
  const by = (method: string) =>
    sum(
      payments.filter(({ paymentMethod }) => paymentMethod === method),
      ({ amount }) => amount,
    );
  const [utangCash, utangEwallet] = [by('cash'), by('ewallet')];
  return { utangCash, utangEwallet, utangTotal: utangCash + utangEwallet, utangPaymentCount: payments.length };
}

export interface ExpenseEntry extends CashFundAdjustment {
  paymentSource: 'cash' | 'ewallet';
}

const isExpense = ({ type }: CashFundAdjustment) => type === 'expense';
export const isPrepaidLoad = ({ reason }: CashFundAdjustment): boolean => reason?.startsWith('📱 Load ') === true;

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

/** What was spent on each category, the largest first. */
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
  /** Both entries of a load have the same reason. */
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

/** What moved an e-wallet account; the amounts add up to what is expected. */
export type AccountParts = Record<
  'opening' | 'sales' | 'remit' | 'payInOut' | 'load' | 'expense' | 'handoff' | 'utang' | 'refund',
  number
>;

export interface EwalletAccountExpected {
  /** Null for what belongs to no account of the shift. */
  accountId: string | null;
  label: string;
  parts: AccountParts;
  expected: number;
}

export function ewalletExpectedByAccount(
  { register, orders, remittances, accounts, isNamedOnly }: Omit<Shift, 'ledger'> & { isNamedOnly?: boolean },
  utangEwallet: number,
): EwalletAccountExpected[] {
  const openings = openingsOf(register);
  const held = new Set(openings.flatMap(({ accountId }) => accountId || []));
  // What names no account went through the only one of the shift, unless names alone count.
  const only = held.size === 1 && !isNamedOnly ? [...held][0]! : null;
  const buckets = new Map<string | null, AccountParts>();
  const add = (accountId: string | null | undefined, part: keyof AccountParts, amount: number) => {
    const key = accountId?.trim() || only;
    const parts = buckets.get(key) ?? { ...NOTHING };
    parts[part] += amount || 0;
    buckets.set(key, parts);
  };
  for (const { accountId, openAmount } of openings) add(accountId, 'opening', openAmount);
  for (const order of orders) {
    const { ewalletAccountSyncId, refundMethod, voidedAt } = order;
    const isByWallet = order.paymentMethod === 'ewallet' || order.paymentMethod === 'split';
    if (isByWallet && !voidedAt) add(ewalletAccountSyncId, 'sales', legOf(order, 'ewallet'));
    if (refundMethod === 'ewallet') add(ewalletAccountSyncId, 'refund', -moneyRefunded(order));
  }
  for (const remittance of remittances) {
    const { ewallet } = summarizeRemittanceEffect([remittance]);
    if (ewallet) add(remittance.ewalletAccountSyncId, 'remit', ewallet);
  }
  for (const entry of register.ewalletAdjustments) {
    const part = entry.type ?? (isPrepaidLoad(entry) ? 'load' : 'payInOut');
    add(entry.ewalletAccountSyncId, part, entry.amount);
  }
  if (utangEwallet) add(null, 'utang', utangEwallet);
  const rows = [...buckets].map(([accountId, parts]) => ({
    accountId,
    label: labelOf(accountId, accounts),
    parts,
    expected: sum(Object.values(parts), Number),
  }));
  return rows.length === 1 ? rows : rows.filter(({ expected }) => Math.abs(expected) > 0.005);
}

const NOTHING: AccountParts = {
  opening: 0,
  sales: 0,
  remit: 0,
  payInOut: 0,
  load: 0,
  expense: 0,
  handoff: 0,
  utang: 0,
  refund: 0,
};

function labelOf(accountId: string | null, accounts: readonly EwalletAccount[]): string {
  if (accountId === null) return 'Unassigned / legacy';
  const account = accounts.find(({ id }) => id === accountId);
  return account ? ewalletAccountLabel(account) : 'E-Wallet';
}

/** A register from before accounts had names has one opening without any. */
function openingsOf(register: CashFund): { accountId: string | null; openAmount: number }[] {
  const openings = allOpenings(register);
  return openings.length > 0 ? openings : [{ accountId: null, openAmount: register.openEwalletAmount ?? 0 }];
}

/** What the cashier typed: counts by denomination, amounts by account (`accountKey`). */
export interface DrawerCount {
  denomCounts: Readonly<Record<string, string>>;
  ewalletActuals: Readonly<Record<string, string>>;
}

export const accountKey = (accountId: string | null): string => accountId ?? '';

/** Accounts to be counted: money that names none is taken as present, unless there is nothing else. */
export function countedAccounts<Account extends EwalletAccountExpected>(accounts: readonly Account[]): Account[] {
  const named = accounts.filter(({ accountId }) => accountId !== null);
  return named.length > 0 ? named : [...accounts];
}

export interface CountedAccount extends EwalletAccountExpected {
  /** Null until an amount was typed. */
  actual: number | null;
  variance: number | null;
}

/** Below zero is short. */
export interface CountedDrawer {
  actualCash: number;
  variance: number;
  accounts: CountedAccount[];
  /** Null until an amount was typed. */
  actualEwallet: number | null;
  ewalletVariance: number | null;
}

/** The count beside what was expected. */
export function compareCount(
  { expectedCash, expectedEwallet, ewalletAccounts }: RegisterCloseTally,
  { denomCounts, ewalletActuals }: DrawerCount,
): CountedDrawer {
  const asked = countedAccounts(ewalletAccounts);
  const accounts = ewalletAccounts.map((account) =>
    countAccount(account, asked.includes(account) ? ewalletActuals : {}),
  );
  const isEntered = accounts.some(({ actual }) => actual !== null);
  const countedEwallet = sum(accounts, (account) =>
    asked.some(({ accountId }) => accountId === account.accountId) ? (account.actual ?? 0) : account.expected,
  );
  const actualCash = countCash(denomCounts);
  return {
    actualCash,
    variance: variance(actualCash, expectedCash),
    accounts,
    actualEwallet: isEntered ? countedEwallet : null,
    ewalletVariance: isEntered ? variance(countedEwallet, expectedEwallet) : null,
  };
}

export function countAccount(
  account: EwalletAccountExpected,
  ewalletActuals: DrawerCount['ewalletActuals'],
): CountedAccount {
  const typed = ewalletActuals[accountKey(account.accountId)]?.trim();
  const actual = typed ? (readNumber(typed) ?? 0) : null;
  return { ...account, actual, variance: actual === null ? null : variance(actual, account.expected) };
}

export function countCash(denomCounts: DrawerCount['denomCounts']): number {
  const centavos = CASH_COUNT_DENOMINATIONS.map(({ key, value }) =>
    Math.round((readNumber(denomCounts[key] ?? '') ?? 0) * value * 100),
  );
  return sum(centavos, Number) / 100;
}

/** Counted less expected, to the centavo: an exactly counted drawer is never short. */
export const variance = (actual: number, expected: number): number => (toCentavos(actual) - toCentavos(expected)) / 100;

/** "Over", "Short" or "No Variance". */
export function varianceLabel(variance: number): string {
  return variance === 0 ? 'No Variance' : variance > 0 ? 'Over' : 'Short';
}

const sumAmounts = (entries: readonly CashFundAdjustment[]) => sum(entries, ({ amount }) => amount || 0);
