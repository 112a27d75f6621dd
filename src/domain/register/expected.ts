import { sum } from '../numbers.ts';
import type { Order } from '../sales/orders.ts';
import { amountPaidBy, refundedByMethod, type SaleMoney } from '../sales/refunds.ts';
import {
  allOpenings,
  type CashFund,
  type CashFundAdjustment,
  currentOpenings,
  type EwalletOpening,
  isPrepaidLoad,
} from './register.ts';
import { type MovedMoney, summarizeRemittanceEffect } from './remittance.ts';

/** The records from which the expected money of registers is computed. */
export interface TakenMoney {
  /** The registers, the oldest first. */
  registers: readonly CashFund[];
  orders: readonly ShiftOrder[];
  remittances: readonly (MovedMoney & { ewalletAccountSyncId: string | null })[];
  /** Payments of debts. For an e-wallet payment, `accountId` is the `ewalletAccountAt` of the register that took it. */
  payments: { cash: number; ewallet: readonly { accountId: string | null | undefined; amount: number }[] };
}

/**
 * The fields of a sale that `expectedMoney` reads. It also accepts sums of sales without a refund or void, by payment
 * method and account.
 */
export type ShiftOrder = SaleMoney & Pick<Order, 'ewalletAccountSyncId'>;

export interface ExpectedMoney {
  openAmount: number;
  openEwalletAmount: number;
  expectedCash: number;
  expectedEwallet: number;
  ewalletAccounts: AccountMoney[];
}

export interface AccountMoney {
  /** Null for money that was recorded without an account. */
  accountId: string | null;
  parts: AccountParts;
  expected: number;
}

/** The changes of an e-wallet account by kind. Together they are the expected balance. */
export type AccountParts = Record<
  'opening' | 'sales' | 'remit' | 'payInOut' | 'load' | 'expense' | 'handoff' | 'utang' | 'refund',
  number
>;

/**
 * What the drawers and e-wallet accounts of these registers should hold together. The close uses it for one register,
 * reports for those of a period. Counted amounts have no influence on it.
 */
export function expectedMoney({ registers, orders, remittances, payments }: TakenMoney): ExpectedMoney {
  const accounts = new Map<string | null, AccountParts>();
  const [only = null, ...others] = new Set(registers.map(onlyEwalletAccount));
  /**
   * Adds money to an account, or under null if the account is unknown. An undefined account means the
   * `onlyEwalletAccount` that all these registers share.
   */
  const add = (accountId: string | null | undefined, part: keyof AccountParts, amount: number) => {
    const key = accountId === undefined && others.length === 0 ? only : accountId?.trim() || null;
    const parts = accounts.get(key) ?? { ...NOTHING };
    parts[part] += amount || 0;
    accounts.set(key, parts);
  };
  const { first, again } = openingsOfAll(registers);
  for (const { accountId, openAmount } of first) add(accountId, 'opening', openAmount);
  for (const order of orders.filter(({ voidedAt }) => !voidedAt)) {
    const [paid, back] = [amountPaidBy(order, 'ewallet'), refundedByMethod(order).ewallet];
    if (paid) add(accountIdOf(order), 'sales', paid);
    if (back) add(accountIdOf(order), 'refund', -back);
  }
  for (const remittance of remittances) {
    const { ewallet } = summarizeRemittanceEffect([remittance]);
    if (ewallet) add(accountIdOf(remittance), 'remit', ewallet);
  }
  for (const register of registers) {
    for (const entry of register.ewalletAdjustments.filter((entry) => !again.has(entry))) {
      add(accountOfEntry(register, entry), entry.type ?? (isPrepaidLoad(entry) ? 'load' : 'payInOut'), entry.amount);
    }
  }
  for (const { accountId, amount } of payments.ewallet) if (amount) add(accountId, 'utang', amount);

  const rows = [...accounts].map(([accountId, parts]) => ({
    accountId,
    parts,
    expected: sum(Object.values(parts), Number),
  }));
  const openAmount = sum(registers, (register) => register.openAmount ?? 0);
  return {
    openAmount,
    openEwalletAmount: sum(rows, ({ parts }) => parts.opening),
    expectedCash:
      openAmount +
      sum(orders, (order) => amountPaidBy(order, 'cash') - refundedByMethod(order).cash) +
      payments.cash +
      sum(registers, ({ adjustments }) => sumAmounts(adjustments)) +
      summarizeRemittanceEffect(remittances).cash,
    expectedEwallet: sum(rows, ({ expected }) => expected),
    ewalletAccounts: rows.length === 1 ? rows : rows.filter(({ expected }) => Math.abs(expected) > 0.005),
  };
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

const accountIdOf = ({ ewalletAccountSyncId }: { ewalletAccountSyncId: string | null }) =>
  ewalletAccountSyncId?.trim() || undefined;

export const sumAmounts = (entries: readonly CashFundAdjustment[]): number => sum(entries, ({ amount }) => amount || 0);

/**
 * The only e-wallet account that a register holds or, if it holds none any more, the only one that it had. Null if
 * there were none or several.
 */
export function onlyEwalletAccount(register: CashFund): string | null {
  return singleAccount(currentOpenings(register)) ?? singleAccount(allOpenings(register));
}

function singleAccount(openings: readonly EwalletOpening[]): string | null {
  const [only, ...others] = new Set(openings.map(({ accountId }) => accountId));
  return others.length === 0 ? only || null : null;
}

/** The only e-wallet account that a register had open at a time. Null if there were none or several. */
export function ewalletAccountAt(register: CashFund, time: string): string | null {
  // The times of payments are whole seconds.
  const [from, to] = [Date.parse(time), Date.parse(time) + 1000];
  const wasOpen = ({ openedAt, handedOffAt }: ReturnType<typeof allOpenings>[number]) =>
    !(openedAt && Date.parse(openedAt) >= to) && !(handedOffAt && Date.parse(handedOffAt) < from);
  return singleAccount(allOpenings(register).filter(wasOpen));
}

const accountOfEntry = (register: CashFund, entry: CashFundAdjustment): string | null =>
  entry.ewalletAccountSyncId || ewalletAccountAt(register, entry.time);

/**
 * Finds the opening balances that count when several registers are added up. A shift passes its e-wallet accounts on to
 * the next one, so the balance at the next opening is the same money and must not count again. It does count if the
 * account was handed off in between, because a hand-off takes the money out. `first` has the balances that count.
 * `again` has the pay-ins by which open registers took over an account: they are the same money, too.
 */
function openingsOfAll(registers: readonly CashFund[]) {
  const held = new Set<string | null>();
  const first: { accountId: string | null; openAmount: number }[] = [];
  const again = new Set<CashFundAdjustment>();
  for (const { accountId, openAmount, payIn } of registers.flatMap(takenAndHandedOff).sort(byTime)) {
    if (openAmount === undefined) held.delete(accountId);
    else if (!held.has(accountId)) {
      held.add(accountId);
      first.push({ accountId, openAmount });
    } else if (payIn) again.add(payIn);
  }
  return { first, again };
}

/**
 * A moment at which a register took over an e-wallet account with `openAmount` in it. If `openAmount` is missing, the
 * register handed the account off.
 */
interface Passing {
  accountId: string | null;
  time: string | null;
  openAmount?: number;
  /** The pay-in by which an open register took over the account. */
  payIn?: CashFundAdjustment;
}

function takenAndHandedOff(register: CashFund): Passing[] {
  const { openTime, ewalletAdjustments } = register;
  const taken = openingsOf(register).map(({ accountId, openAmount, openedAt }) => {
    // An account that was opened with 0 may have joined the open register by a pay-in.
    const entries = openAmount
      ? []
      : ewalletAdjustments.filter((entry) => accountOfEntry(register, entry) === accountId);
    const payIn = entries.find((entry) => openedAt && entry.time === openedAt && isPayIn(entry));
    return { accountId, openAmount, payIn, time: openedAt ?? entries[0]?.time ?? openTime };
  });
  const handedOff = ewalletAdjustments
    .filter(({ type }) => type === 'handoff')
    .map((entry) => ({ accountId: accountOfEntry(register, entry), time: entry.time }));
  return [...taken, ...handedOff];
}

const isPayIn = (entry: CashFundAdjustment) => entry.amount > 0 && !entry.type && !isPrepaidLoad(entry);

const byTime = (a: Passing, b: Passing) => (a.time && b.time ? a.time.localeCompare(b.time) : 0);

/** The opening balances of a register. Old registers have a single sum without an account. */
function openingsOf(register: CashFund): { accountId: string | null; openAmount: number; openedAt?: string | null }[] {
  const openings = allOpenings(register);
  return openings.length > 0 ? openings : [{ accountId: null, openAmount: register.openEwalletAmount ?? 0 }];
}
