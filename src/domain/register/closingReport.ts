import { formatLocalDate } from '../dates.ts';
import { groupedBy } from '../groups.ts';
import { SMALLEST_COIN, toCentavos } from '../money.ts';
import type { PaidPart, PaymentPart, SalesByPart } from '../sales/orders.ts';
import type { AccountParts } from './expected.ts';
import type { CashFund, CashFundAdjustment } from './register.ts';

/** The close of a register as it is kept: never edited, but for a shortage that was settled. */
export interface ClosingReport {
  id: number;
  cashFundId: number;
  /** The cashier whose register it was, whoever closed it. */
  userId: number;
  userName: string;
  /** In the UTC calendar: people read `closingDay`. */
  date: string;
  closedAt: string;
  snapshot: StoredClose;
  htmlReport: string;
  shortPaidAt: string | null;
  shortPaidBy: string | null;
}

/** Sent with the close of a register, and kept together with it. */
export interface ClosingReportForm {
  snapshot: ClosingReportSnapshot;
  htmlReport: string;
}

type Entry = Pick<CashFundAdjustment, 'amount' | 'time'> & { reason: string | null };
type WalletEntry = Entry & { ewalletAccountLabel: string | null };

/** What a cashier's own close keeps. */
export interface ClosingReportSnapshot extends SalesByPart<PaidPart>, Record<`${PaidPart}OrderCount`, number> {
  storeName: string;
  storeTin: string | null;
  cashierName: string;
  openTime: string | null;
  /** Credit sales are what the others leave of it. */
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
  /** Below zero is short. */
  variance: number;
  /** Null when nobody counted. */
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
  /** As typed. */
  denomCounts: Record<string, string>;
  supervisorName: string | null;
  supervisorRole: string | null;
}

/** Added by the server to what a take-over close sends. */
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

/** A close by two signatures, with its figures in pairs. */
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

/** A close without its cashier and without a count. */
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
  /** What drawer and e-wallets should hold, for whoever counts them later. Older closes don't tell. */
  expected?: Pair;
}

/** Any of the three; older ones lack what was added since. */
export type StoredClose = Partial<ClosingReportSnapshot> | TakeoverCloseSnapshot | OverrideCloseSnapshot;

/** The day of a close in the shop's calendar: who closes before eight in the morning has not closed yesterday. */
export const closingDay = ({ closedAt, date }: ClosingReport): string => (closedAt ? formatLocalDate(closedAt) : date);

/** By how much the cash was over, or short when below zero; null when nobody counted. */
export function cashVariance(snapshot: StoredClose): number | null {
  const variance = 'variance' in snapshot ? snapshot.variance : undefined;
  const cash = typeof variance === 'object' ? variance?.cash : variance;
  // Older reports were stored with the noise of their sums.
  return typeof cash === 'number' ? toCentavos(cash) / 100 : null;
}

/** The same of its e-wallets together; 0 also when nobody counted them. */
export function ewalletVariance(snapshot: StoredClose): number {
  const variance = 'ewalletVariance' in snapshot ? snapshot.ewalletVariance : 0;
  return toCentavos(variance ?? 0) / 100;
}

/** The cash of a column `snapshot` in SQL. */
export const CASH_VARIANCE = `round(coalesce(snapshot ->> '$.variance.cash', snapshot ->> '$.variance'), 2)`;

/** Whether somebody can make up for what was missing: less than the smallest coin is noise of the sums. */
const isShort = ({ snapshot }: ClosingReport): boolean => (cashVariance(snapshot) ?? 0) <= -SMALLEST_COIN;

/**
 * Closes that came up short, and that nobody has paid for. A register that two devices have closed apart has two reports,
 * and still one shortage: as its cashier has counted it, if they have.
 */
export function outstandingShortages(reports: readonly ClosingReport[]): ClosingReport[] {
  const registers = [...groupedBy(reports, ({ cashFundId }) => cashFundId).values()];
  return registers.flatMap((closes) => {
    if (closes.some(({ shortPaidAt }) => shortPaidAt)) return [];
    const short = closes.filter(isShort);
    return short.find(({ snapshot }) => !('opening' in snapshot)) ?? short.slice(0, 1);
  });
}

/** A stored close under the names of a cashier's own one, as far as it tells the same. */
export function asOwnClose(snapshot: StoredClose): Partial<ClosingReportSnapshot> {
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

/** What a close that somebody else performs answers. */
export interface RegisterCloseResult {
  fund: CashFund;
  reportId: number;
}
