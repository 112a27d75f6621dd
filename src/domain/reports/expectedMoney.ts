import { sum } from '../numbers.ts';
import { allOpenings, type CashFund, type CashFundAdjustment } from '../register/register.ts';
import { type RemittanceTransaction, summarizeRemittanceEffect } from '../register/remittance.ts';

/** What the registers of a period should hold, from what was recorded; nobody's count enters it. */
export interface ExpectedCashEwallet {
  expectedCash: number;
  expectedEwallet: number;
  openingCash: number;
  openingEwallet: number;
  /** Without an id: money that names no account. */
  ewalletByAccount: { accountId: string | null; balance: number }[];
}

export interface RecordedMoney {
  /** Sales by the e-wallet account that they were paid to. */
  sales: readonly { accountId: string | null; cash: number; ewallet: number }[];
  creditPayments: { cash: number; ewallet: number };
  /** The shifts that began in the period, the oldest first. */
  registers: readonly CashFund[];
  remittances: readonly Pick<
    RemittanceTransaction,
    'direction' | 'customerPaymentMethod' | 'feePaymentMethod' | 'amount' | 'serviceFee' | 'ewalletAccountSyncId'
  >[];
}

export function expectedCashEwallet(money: RecordedMoney): ExpectedCashEwallet {
  const { sales, creditPayments, registers, remittances } = money;
  const balances = new Map<string | null, number>();
  const move = (accountId: string | null | undefined, amount: number) => {
    const account = accountId || null;
    balances.set(account, (balances.get(account) ?? 0) + amount);
  };

  let openingEwallet = 0;
  let ewalletAdjustments = 0;
  // A shift passes its accounts on to the next one: what it opened them with is the same money once more, unless they
  // were handed off and so taken out of the registers in between.
  const held = new Set<string | null>();
  for (const { accountId, openAmount } of registers.flatMap(takenAndHandedOff).sort(byTime)) {
    if (openAmount === undefined) held.delete(accountId);
    if (openAmount === undefined || held.has(accountId)) continue;
    held.add(accountId);
    openingEwallet += openAmount;
    move(accountId, openAmount);
  }
  for (const register of registers) {
    for (const entry of register.ewalletAdjustments) {
      ewalletAdjustments += entry.amount;
      move(accountOf(register, entry), entry.amount);
    }
  }
  for (const remittance of remittances)
    move(remittance.ewalletAccountSyncId, summarizeRemittanceEffect([remittance]).ewallet);
  for (const { accountId, ewallet } of sales) if (ewallet !== 0) move(accountId, ewallet);
  if (creditPayments.ewallet !== 0) move(null, creditPayments.ewallet);

  const remittance = summarizeRemittanceEffect(remittances);
  const openingCash = sum(registers, ({ openAmount }) => openAmount ?? 0);
  const cashAdjustments = sum(registers, ({ adjustments }) => sum(adjustments, ({ amount }) => amount));
  const accounts = [...balances].map(([accountId, balance]) => ({ accountId, balance }));
  return {
    expectedCash:
      openingCash + sum(sales, ({ cash }) => cash) + creditPayments.cash + remittance.cash + cashAdjustments,
    expectedEwallet:
      openingEwallet +
      sum(sales, ({ ewallet }) => ewallet) +
      creditPayments.ewallet +
      remittance.ewallet +
      ewalletAdjustments,
    openingCash,
    openingEwallet,
    ewalletByAccount: accounts.filter(({ balance }) => accounts.length === 1 || Math.abs(balance) > 0.005),
  };
}

/** The accounts that a register took over, each with what was in it, and those that it handed off. */
function takenAndHandedOff(register: CashFund) {
  const { openTime, ewalletAdjustments } = register;
  const taken = openingsOf(register).map(({ accountId, openAmount, openedAt }) => {
    // An empty one may have joined the open register with its first entry.
    const first = openAmount ? undefined : ewalletAdjustments.find((entry) => accountOf(register, entry) === accountId);
    return { accountId, openAmount, time: openedAt ?? first?.time ?? openTime };
  });
  const handedOff = ewalletAdjustments
    .filter(({ type }) => type === 'handoff')
    .map((entry) => ({ accountId: accountOf(register, entry), openAmount: undefined, time: entry.time }));
  return [...taken, ...handedOff];
}

const byTime = (a: { time?: string | null }, b: { time?: string | null }) =>
  a.time && b.time ? a.time.localeCompare(b.time) : 0;

const accountOf = (register: CashFund, entry: CashFundAdjustment): string | null =>
  entry.ewalletAccountSyncId || register.ewalletAccountSyncId || null;

/** A register from before there were several accounts has one sum, for the account that it names or for none. */
function openingsOf(register: CashFund): { accountId: string | null; openAmount: number; openedAt?: string | null }[] {
  const openings = allOpenings(register);
  if (openings.length > 0 || register.openEwalletAmount === null) return openings;
  return [{ accountId: null, openAmount: register.openEwalletAmount }];
}
