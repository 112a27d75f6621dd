import { formatLocalDate } from '../dates.ts';
import { groupedBy } from '../groups.ts';
import { SMALLEST_COIN, toCentavos } from '../money.ts';
import type { PaidPart, PaymentPart, SalesByPart } from '../sales/orders.ts';
import type { AccountParts } from './expected.ts';
import type { CashFund, CashFundAdjustment } from './register.ts';

/** At most this many closing reports are listed: the latest ones. */
export const CLOSING_REPORTS_LISTED = 100;

/** The stored close of a register. Its figures never change. */
export interface ClosingReport {
  id: number;
  cashFundId: number;
  /** The cashier whose register it was, whoever closed it. */
  userId: number;
  userName: string;
  /** The day in UTC. For the shop's day use `closingDay`. */
  date: string;
  closedAt: string;
  snapshot: StoredClose;
  htmlReport: string;
  shortPaidAt: string | null;
  shortPaidBy: string | null;
}

/** The report that is sent and stored with the close of a register. */
export interface ClosingReportForm {
  snapshot: ClosingReportSnapshot;
  htmlReport: string;
}

type Entry = Pick<CashFundAdjustment, 'amount' | 'time'> & { reason: string | null };
type WalletEntry = Entry & { ewalletAccountLabel: string | null };

/** The figures of a close that the cashier did themselves. */
export interface ClosingReportSnapshot extends SalesByPart<PaidPart>, Record<`${PaymentPart}OrderCount`, number> {
  storeName: string;
  storeTin: string | null;
  cashierName: string;
  openTime: string | null;
  /** The sales without voided ones. Credit sales are the rest after cash and e-wallet sales. */
  totalSales: number;
  totalOrderCount: number;
  remittanceFees: number;
  remittanceCash: number;
  remittanceEwallet: number;
  remittanceCount: number;
  remittanceCashIn: number;
  remittanceCashOut: number;
  remittanceFeesCash: number;
  remittanceFeesEwallet: number;
  prepaidLoadFees: number;
  prepaidLoadCash: number;
  prepaidLoadEwallet: number;
  prepaidLoadCount: number;
  openAmount: number;
  openEwalletAmount: number;
  expenseTotal: number;
  nonExpenseAdjustmentTotal: number;
  pureEwalletAdjustmentTotal: number;
  payInOutEntries: Entry[];
  prepaidLoadEntries: Entry[];
  expenseEntries: {
    amount: number;
    category: string | null;
    note: string | null;
    salesInvoiceNumber: string | null;
    recipient: string | null;
    paymentSource: 'cash' | 'ewallet';
    referenceNumber: string | null;
    confirmed: boolean;
    time: string;
  }[];
  ewalletPayInOutEntries: WalletEntry[];
  prepaidLoadEwalletEntries: WalletEntry[];
  ewalletAccountSyncId: string | null;
  ewalletAccountLabel: string | null;
  adjustmentTotal: number;
  ewalletAdjustmentTotal: number;
  expectedCash: number;
  expectedEwallet: number;
  actualCash: number;
  /** Counted cash less expected cash. Negative is short. */
  variance: number;
  /** Null if nobody counted the e-wallets. */
  actualEwallet: number | null;
  ewalletVariance: number | null;
  ewalletAccounts: {
    accountId: string | null;
    accountLabel: string;
    opening: number;
    expected: number;
    actual: number | null;
    variance: number | null;
    breakdown?: AccountParts;
  }[];
  /** The typed numbers of bills and coins, by denomination key. */
  denomCounts: Record<string, string>;
  supervisorName: string | null;
  supervisorRole: string | null;
}

/** The people and the time of a take-over close. The server adds this to the snapshot. */
export interface TakeoverMark {
  mode: 'takeover';
  initiatorUserId: number;
  initiatorUserName: string;
  cashierUserId: number;
  cashierUserName: string;
  supervisorUserId: number;
  supervisorUserName: string;
  supervisorRole: string;
  at: string;
}

/** The figures of a take-over close, which two people sign. Most are pairs of cash and e-wallet. */
export interface TakeoverCloseSnapshot
  extends Pick<
    ClosingReportSnapshot,
    'denomCounts' | 'expectedEwallet' | 'ewalletAccounts' | 'ewalletAccountSyncId' | 'ewalletAccountLabel'
  > {
  opening: Pair & { openTime: string | null };
  sales: Record<PaymentPart | 'total', number>;
  utangPayments: Pair;
  adjustments: Pair;
  remittance: Pair;
  expected: Pair;
  actual: Pair;
  variance: Pair;
  actualEwallet: number;
  ewalletVariance: number;
  takeover?: TakeoverMark;
}

interface Pair {
  cash: number;
  ewallet: number;
}

/** The figures of a close without the cashier and without a count. */
export interface OverrideCloseSnapshot {
  mode: 'override';
  reason: string;
  cashierUserId: number;
  cashierUserName: string;
  supervisorUserId: number;
  supervisorUserName: string;
  supervisorRole: string;
  initiatorUserId: number;
  initiatorUserName: string;
  openTime: string | null;
  openAmount: number | null;
  openEwalletAmount: number | null;
  closedAt: string;
  /** What the drawer and the e-wallets should hold, for a later count. Older closes don't have it. */
  expected?: Pair;
}

/** A stored close of any kind. Older ones lack fields that were added later. */
export type StoredClose = Partial<ClosingReportSnapshot> | TakeoverCloseSnapshot | OverrideCloseSnapshot;

/** The day of a close in the shop's calendar. `date` would be the day before for closes before 8:00. */
export const closingDay = ({ closedAt, date }: ClosingReport): string => (closedAt ? formatLocalDate(closedAt) : date);

/** The amount by which the cash was over at a close. A negative amount was missing. Null for an override close. */
export function cashVariance(snapshot: StoredClose): number | null {
  const variance = 'variance' in snapshot ? snapshot.variance : undefined;
  const cash = typeof variance === 'object' ? variance?.cash : variance;
  // Older reports were stored with rounding noise.
  return typeof cash === 'number' ? toCentavos(cash) / 100 : null;
}

/** The `actualEwallet` of a close less its `expectedEwallet`, or 0 if nobody counted the e-wallets. */
export function ewalletVariance(snapshot: StoredClose): number {
  const variance = 'ewalletVariance' in snapshot ? snapshot.ewalletVariance : 0;
  return toCentavos(variance ?? 0) / 100;
}

/** SQL: the `cashVariance` of the column `snapshot`. */
export const CASH_VARIANCE = `round(coalesce(snapshot ->> '$.variance.cash', snapshot ->> '$.variance'), 2)`;

/** Whether cash was missing. Less than the smallest coin is rounding noise, which nobody can pay. */
const isShort = ({ snapshot }: ClosingReport): boolean => (cashVariance(snapshot) ?? 0) <= -SMALLEST_COIN;

/**
 * Closes with a shortage that is not marked as paid, even if it is deducted from somebody's pay. If two devices closed
 * the same register, only one of the two is returned: the cashier's own close, if it is short.
 */
export function outstandingShortages(reports: readonly ClosingReport[]): ClosingReport[] {
  const registers = [...groupedBy(reports, ({ cashFundId }) => cashFundId).values()];
  return registers.flatMap((closes) => {
    if (closes.some(({ shortPaidAt }) => shortPaidAt)) return [];
    const short = closes.filter(isShort);
    return short.find(({ snapshot }) => !('opening' in snapshot)) ?? short.slice(0, 1);
  });
}

/** Converts any stored close to the fields of a cashier's own close, as far as it has them. */
export function toOwnCloseFields(snapshot: StoredClose): Partial<ClosingReportSnapshot> {
  if ('opening' in snapshot) {
    const { opening, sales, adjustments, expected, actual, takeover, ...same } = snapshot;
    return {
      ...same,
      openTime: opening.openTime,
      openAmount: opening.cash,
      openEwalletAmount: opening.ewallet,
      cashSales: sales.cash,
      ewalletSales: sales.ewallet,
      totalSales: sales.total,
      adjustmentTotal: adjustments.cash,
      ewalletAdjustmentTotal: adjustments.ewallet,
      expectedCash: expected.cash,
      actualCash: actual.cash,
      variance: snapshot.variance.cash,
      supervisorName: takeover?.supervisorUserName,
      supervisorRole: takeover?.supervisorRole,
    };
  }
  if ('mode' in snapshot) {
    const { openTime, openAmount, openEwalletAmount, supervisorUserName, supervisorRole, expected } = snapshot;
    return {
      openTime,
      openAmount: openAmount ?? 0,
      openEwalletAmount: openEwalletAmount ?? 0,
      expectedCash: expected?.cash,
      expectedEwallet: expected?.ewallet,
      supervisorName: supervisorUserName,
      supervisorRole,
    };
  }
  return snapshot;
}

/** The response to a close that somebody other than the cashier did. */
export interface RegisterCloseResult {
  fund: CashFund;
  reportId: number;
}
