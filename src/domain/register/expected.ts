import { sum } from '../numbers.ts';
import type { Order } from '../sales/orders.ts';
import { givenBack, legOf, type SaleMoney } from '../sales/refunds.ts';
import {
  allOpenings,
  type CashFund,
  type CashFundAdjustment,
  currentOpenings,
  type EwalletOpening,
  isPrepaidLoad,
} from './register.ts';
import { type MovedMoney, summarizeRemittanceEffect } from './remittance.ts';

/** What registers have taken. */
export interface TakenMoney {
  /** The oldest first. */
  registers: readonly CashFund[];
  orders: readonly ShiftOrder[];
  remittances: readonly (MovedMoney & { ewalletAccountSyncId: string | null })[];
  /** What customers paid of their debts; by e-wallet into `accountAt` of the register that took it. */
  payments: { cash: number; ewallet: readonly { accountId: string | null | undefined; amount: number }[] };
}

/** Sales of which nothing came back may be added up to one for each way of paying and account. */
export type ShiftOrder = SaleMoney & Pick<Order, 'ewalletAccountSyncId'>;

export interface ExpectedMoney {
  openAmount: number;
  openEwalletAmount: number;
  expectedCash: number;
  expectedEwallet: number;
  ewalletAccounts: AccountMoney[];
}

export interface AccountMoney {
  /** Null for what belongs to no account. */
  accountId: string | null;
  parts: AccountParts;
  expected: number;
}

/** What moved an e-wallet account; the amounts add up to what is expected. */
export type AccountParts = Record<
  'opening' | 'sales' | 'remit' | 'payInOut' | 'load' | 'expense' | 'handoff' | 'utang' | 'refund',
  number
>;

/**
 * What the drawers and e-wallet accounts of registers should hold together: of one at its close, of all of a day on the
 * dashboard. Nobody's count enters it.
 */
export function expectedMoney({ registers, orders, remittances, payments }: TakenMoney): ExpectedMoney {
  const accounts = new Map<string | null, AccountParts>();
  const [only = null, ...others] = new Set(registers.map(onlyAccount));
  /** What names no account went through the only one there is; null is for what may be in any. */
  const add = (accountId: string | null | undefined, part: keyof AccountParts, amount: number) => {
    const key = accountId === undefined && others.length === 0 ? only : accountId?.trim() || null;
    const parts = accounts.get(key) ?? { ...NOTHING };
    parts[part] += amount || 0;
    accounts.set(key, parts);
  };
  const { first, again } = openingsOfAll(registers);
  for (const { accountId, openAmount } of first) add(accountId, 'opening', openAmount);
  for (const order of orders.filter(({ voidedAt }) => !voidedAt)) {
    const [paid, back] = [legOf(order, 'ewallet'), givenBack(order).ewallet];
    if (paid) add(named(order), 'sales', paid);
    if (back) add(named(order), 'refund', -back);
  }
  for (const remittance of remittances) {
    const { ewallet } = summarizeRemittanceEffect([remittance]);
    if (ewallet) add(named(remittance), 'remit', ewallet);
  }
  for (const register of registers) {
    for (const entry of register.ewalletAdjustments.filter((entry) => !again.has(entry))) {
      add(accountOf(register, entry), entry.type ?? (isPrepaidLoad(entry) ? 'load' : 'payInOut'), entry.amount);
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
      sum(orders, (order) => legOf(order, 'cash') - givenBack(order).cash) +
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

const named = ({ ewalletAccountSyncId }: { ewalletAccountSyncId: string | null }) =>
  ewalletAccountSyncId?.trim() || undefined;

export const sumAmounts = (entries: readonly CashFundAdjustment[]): number => sum(entries, ({ amount }) => amount || 0);

/** What names no account went through the only one that a register has, or had before it handed that off. */
export function onlyAccount(register: CashFund): string | null {
  return the(currentOpenings(register)) ?? the(allOpenings(register));
}

function the(openings: readonly EwalletOpening[]): string | null {
  const [only, ...others] = new Set(openings.map(({ accountId }) => accountId));
  return others.length === 0 ? only || null : null;
}

/** The only account that a register had open when it took e-money; null where there was none or more than one. */
export function accountAt(register: CashFund, time: string): string | null {
  // Payments carry whole seconds.
  const [from, to] = [Date.parse(time), Date.parse(time) + 1000];
  const wasOpen = ({ openedAt, handedOffAt }: ReturnType<typeof allOpenings>[number]) =>
    !(openedAt && Date.parse(openedAt) >= to) && !(handedOffAt && Date.parse(handedOffAt) < from);
  return the(allOpenings(register).filter(wasOpen));
}

const accountOf = (register: CashFund, entry: CashFundAdjustment): string | null =>
  entry.ewalletAccountSyncId || accountAt(register, entry.time);

/**
 * A shift passes its accounts on to the next one: what it opened them with is the same money once more, unless they were
 * handed off and so taken out of the registers in between. So is the pay-in by which an open register took one.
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

/** An account that a register took over, with what was in it; without an amount one that it handed off. */
interface Passing {
  accountId: string | null;
  time: string | null;
  openAmount?: number;
  /** By which an open register took it. */
  payIn?: CashFundAdjustment;
}

function takenAndHandedOff(register: CashFund): Passing[] {
  const { openTime, ewalletAdjustments } = register;
  const taken = openingsOf(register).map(({ accountId, openAmount, openedAt }) => {
    // An empty one may have joined the open register with an entry.
    const entries = openAmount ? [] : ewalletAdjustments.filter((entry) => accountOf(register, entry) === accountId);
    const payIn = entries.find((entry) => openedAt && entry.time === openedAt && isPayIn(entry));
    return { accountId, openAmount, payIn, time: openedAt ?? entries[0]?.time ?? openTime };
  });
  const handedOff = ewalletAdjustments
    .filter(({ type }) => type === 'handoff')
    .map((entry) => ({ accountId: accountOf(register, entry), time: entry.time }));
  return [...taken, ...handedOff];
}

const isPayIn = (entry: CashFundAdjustment) => entry.amount > 0 && !entry.type && !isPrepaidLoad(entry);

const byTime = (a: Passing, b: Passing) => (a.time && b.time ? a.time.localeCompare(b.time) : 0);

/** A register from before accounts had names has one sum, for none. */
function openingsOf(register: CashFund): { accountId: string | null; openAmount: number; openedAt?: string | null }[] {
  const openings = allOpenings(register);
  return openings.length > 0 ? openings : [{ accountId: null, openAmount: register.openEwalletAmount ?? 0 }];
}
