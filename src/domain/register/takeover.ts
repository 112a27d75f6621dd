/*
 * Arranges the result of a register count into the snapshot that a takeover keeps. It adds up
 * nothing itself: expected money comes from the tally, counted money and variances from the count,
 * so both must belong to the shift that is passed in. The shift supplies only the opening time and
 * the e-wallet account.
 */
import { ewalletAccountLabel } from '../store/settings.ts';
import type { TakeoverCloseSnapshot } from './closingReport.ts';
import { accountSnapshot } from './closingSnapshot.ts';
import type { CountedDrawer, DrawerCount, RegisterCloseTally, Shift } from './tally.ts';

export function takeoverSnapshot(
  { register, accounts }: Pick<Shift, 'register' | 'accounts'>,
  tally: RegisterCloseTally,
  count: CountedDrawer,
  denomCounts: DrawerCount['denomCounts'],
): TakeoverCloseSnapshot {
  const { actualCash } = count;
  // Without an account to count, the e-wallet is taken to be as expected.
  const [actualEwallet, ewalletVariance] = [count.actualEwallet ?? tally.expectedEwallet, count.ewalletVariance ?? 0];
  // Nothing is found if the register names no account or the list lacks it. The snapshot then has
  // a null label but still keeps the register's account id.
  const primary = accounts.find(({ id }) => id === register.ewalletAccountSyncId);
  // The e-wallet figures appear both in the groups and at the top level, from the same values, so
  // a change to one place must reach the other.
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
    ewalletAccounts: count.accounts.map(accountSnapshot),
    ewalletAccountSyncId: register.ewalletAccountSyncId,
    ewalletAccountLabel: primary ? ewalletAccountLabel(primary) : null,
  };
}
