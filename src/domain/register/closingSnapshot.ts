/*
 * Builds the flat record that is stored with a cashier's own close. It does no sums: expected
 * amounts and sales come from the tally, counted amounts and variances from the count, and names
 * from the settings. E-wallet accounts are looked up by id and their labels are written into the
 * record, so a stored report can be read without the settings. Absent values become null or an
 * empty store name.
 */
import type { Supervisor } from '../people.ts';
import { type EwalletAccount, ewalletAccountLabel, type PosSettings } from '../store/settings.ts';
import type { ClosingReportSnapshot } from './closingReport.ts';
import type { CashFund, CashFundAdjustment } from './register.ts';
import type { CountedAccount, CountedDrawer, DrawerCount, RegisterCloseTally } from './tally.ts';

/** What a cashier's own closing report is made from. */
export interface RegisterClose {
  register: CashFund;
  tally: RegisterCloseTally;
  /**
   * Holds the counted amounts with their variances, which are copied as they are. They must
   * therefore come from the same tally as the expected amounts.
   */
  count: CountedDrawer;
  denomCounts: DrawerCount['denomCounts'];
  /**
   * Without settings the close still works: the store name is empty, and the account labels taken
   * from the settings are null.
   */
  settings?: Pick<PosSettings, 'storeName' | 'storeTin' | 'ewalletAccounts'>;
  cashierName: string;
  /** The supervisor who signed the close. */
  supervisor?: Supervisor;
}

export function closingSnapshot(close: RegisterClose): ClosingReportSnapshot {
  const { register, tally, count, denomCounts, settings, cashierName, supervisor } = close;
  const { remittance, prepaidLoad } = tally;
  // Adds the account's label to an e-wallet entry. The provider is blanked on a copy, so the label
  // is built without it, unlike that of the register's own account below. An entry whose account
  // is not in the settings keeps its amount and gets a null label.
  const walletEntry = (entry: CashFundAdjustment) => {
    const account = findEwalletAccount(entry.ewalletAccountSyncId, settings);
    return {
      ...plainEntry(entry),
      ewalletAccountLabel: account ? ewalletAccountLabel({ ...account, provider: '' }) : null,
    };
  };
  const primary = findEwalletAccount(register.ewalletAccountSyncId, settings);
  // Expense texts use `||`, so an empty text is stored as null. An expense without a `confirmed`
  // flag counts as confirmed; only an explicit false does not. The denomination counts and account
  // parts are copied, so that later changes to the originals don't reach the snapshot.
  return {
    storeName: settings?.storeName ?? '',
    storeTin: settings?.storeTin || null,
    cashierName,
    openTime: register.openTime,
    cashSales: tally.cashSales,
    ewalletSales: tally.ewalletSales,
    totalSales: tally.totalSales,
    cashOrderCount: tally.cashOrderCount,
    ewalletOrderCount: tally.ewalletOrderCount,
    creditOrderCount: tally.creditOrderCount,
    totalOrderCount: tally.totalOrderCount,
    remittanceFees: remittance.fees,
    remittanceCash: remittance.cash,
    remittanceEwallet: remittance.ewallet,
    remittanceCount: remittance.count,
    remittanceCashIn: remittance.cashIn,
    remittanceCashOut: remittance.cashOut,
    remittanceFeesCash: remittance.feesCash,
    remittanceFeesEwallet: remittance.feesEwallet,
    prepaidLoadFees: prepaidLoad.fees,
    prepaidLoadCash: prepaidLoad.cash,
    prepaidLoadEwallet: prepaidLoad.ewallet,
    prepaidLoadCount: prepaidLoad.count,
    openAmount: tally.openAmount,
    openEwalletAmount: tally.openEwalletAmount,
    expenseTotal: tally.expenseTotal,
    nonExpenseAdjustmentTotal: tally.nonExpenseAdjustmentTotal,
    pureEwalletAdjustmentTotal: tally.pureEwalletAdjustmentTotal,
    payInOutEntries: tally.payInOutEntries.map(plainEntry),
    prepaidLoadEntries: tally.prepaidLoadEntries.map(plainEntry),
    expenseEntries: tally.expenseEntries.map((entry) => ({
      amount: entry.amount,
      category: entry.category || null,
      note: entry.note || null,
      salesInvoiceNumber: entry.salesInvoiceNumber || null,
      recipient: entry.recipient || null,
      paymentSource: entry.paymentSource,
      referenceNumber: entry.referenceNumber || null,
      confirmed: entry.confirmed !== false,
      time: entry.time,
    })),
    ewalletPayInOutEntries: tally.ewalletPayInOutEntries.map(walletEntry),
    prepaidLoadEwalletEntries: tally.prepaidLoadEwalletEntries.map(walletEntry),
    ewalletAccountSyncId: register.ewalletAccountSyncId,
    ewalletAccountLabel: primary ? ewalletAccountLabel(primary) : null,
    adjustmentTotal: tally.adjustmentTotal,
    ewalletAdjustmentTotal: tally.ewalletAdjustmentTotal,
    expectedCash: tally.expectedCash,
    expectedEwallet: tally.expectedEwallet,
    actualCash: count.actualCash,
    variance: count.variance,
    actualEwallet: count.actualEwallet,
    ewalletVariance: count.ewalletVariance,
    ewalletAccounts: count.accounts.map((account) => ({
      ...accountSnapshot(account),
      breakdown: { ...account.parts },
    })),
    denomCounts: { ...denomCounts },
    supervisorName: supervisor ? supervisor.fullName || supervisor.username : null,
    supervisorRole: supervisor?.role ?? null,
  };
}

/** The fields of an e-wallet account that are stored with a counted close. */
export const accountSnapshot = ({ accountId, label, parts, expected, actual, variance }: CountedAccount) => ({
  accountId,
  accountLabel: label,
  opening: parts.opening,
  expected,
  actual,
  variance,
});

/**
 * Reduces an adjustment to the three stored fields. A missing reason becomes null, but an empty
 * one stays empty.
 */
const plainEntry = ({ amount, reason, time }: CashFundAdjustment) => ({ amount, reason: reason ?? null, time });

export function findEwalletAccount(
  id: string | null | undefined,
  settings?: Pick<PosSettings, 'ewalletAccounts'>,
): EwalletAccount | undefined {
  // A null or undefined id matches no account, and missing settings give undefined, so callers
  // have to handle the absence.
  return settings?.ewalletAccounts.find((account) => account.id === id);
}
