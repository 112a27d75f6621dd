import { sum } from '../numbers.ts';
import { ewalletAccountLabel } from '../store/settings.ts';
import type { TakeoverCloseSnapshot } from './closingReport.ts';
import {
  type CountedDrawer,
  countAccount,
  countCash,
  type DrawerCount,
  ewalletExpectedByAccount,
  type RegisterCloseTally,
  type Shift,
  tallyRegister,
  variance,
} from './tally.ts';

/**
 * What a register should hold that somebody else closes for its cashier. Unlike the cashier's own close it counts voided
 * sales, passes over refunds, and takes every cash-in for paid in cash. An account shows the sales paid wholly by it, and
 * what names no account belongs to none.
 */
export function tallyTakeover(shift: Shift): RegisterCloseTally {
  const orders = shift.orders.map((order) => ({ ...order, voidedAt: null, refundMethod: null }));
  const remittances = shift.remittances.map((remittance) => ({
    ...remittance,
    customerPaymentMethod: 'cash' as const,
  }));
  const tally = tallyRegister({ ...shift, orders, remittances });
  const wholly = orders.filter(({ paymentMethod }) => paymentMethod === 'ewallet');
  const named = { ...shift, orders: wholly, remittances, isNamedOnly: true };
  return { ...tally, ewalletAccounts: ewalletExpectedByAccount(named, tally.utangEwallet) };
}

/** The count beside what was expected. Every account is asked for. */
export function compareTakeoverCount(
  { expectedCash, expectedEwallet, ewalletAccounts }: RegisterCloseTally,
  { denomCounts, ewalletActuals }: DrawerCount,
): CountedDrawer & { actualEwallet: number; ewalletVariance: number } {
  const accounts = ewalletAccounts.map((account) => countAccount(account, ewalletActuals));
  const actualCash = countCash(denomCounts);
  const actualEwallet = sum(accounts, ({ actual }) => actual ?? 0);
  return {
    actualCash,
    variance: variance(actualCash, expectedCash),
    accounts,
    actualEwallet,
    ewalletVariance: variance(actualEwallet, expectedEwallet),
  };
}

export function takeoverSnapshot(
  { register, accounts }: Pick<Shift, 'register' | 'accounts'>,
  tally: RegisterCloseTally,
  count: ReturnType<typeof compareTakeoverCount>,
  denomCounts: DrawerCount['denomCounts'],
): TakeoverCloseSnapshot {
  const { actualCash, actualEwallet, ewalletVariance } = count;
  const primary = accounts.find(({ id }) => id === register.ewalletAccountSyncId);
  return {
    opening: { cash: tally.openAmount, ewallet: tally.openEwalletAmount, openTime: register.openTime },
    sales: {
      cash: tally.cashSales,
      ewallet: tally.ewalletSales,
      credit: tally.creditSales,
      total: tally.totalSales,
    },
    utangPayments: { cash: tally.utangCash, ewallet: tally.utangEwallet },
    adjustments: { cash: tally.adjustmentTotal, ewallet: tally.ewalletAdjustmentTotal },
    remittance: { cash: tally.remittance.cash, ewallet: tally.remittance.ewallet },
    expected: { cash: tally.expectedCash, ewallet: tally.expectedEwallet },
    actual: { cash: actualCash, ewallet: actualEwallet },
    variance: { cash: count.variance, ewallet: ewalletVariance },
    denomCounts: { ...denomCounts },
    expectedEwallet: tally.expectedEwallet,
    actualEwallet,
    ewalletVariance,
    ewalletAccounts: count.accounts.map(({ accountId, label, parts, expected, actual, variance }) => ({
      accountId,
      accountLabel: label,
      opening: parts.opening,
      expected,
      actual,
      variance,
    })),
    ewalletAccountSyncId: register.ewalletAccountSyncId,
    ewalletAccountLabel: primary ? ewalletAccountLabel(primary) : null,
  };
}
