import { type DataSource, isPartial } from '../deviceSync.ts';
import { toCentavos } from '../money.ts';
import { sum } from '../numbers.ts';
import type { Order, SalesByPart } from '../sales/orders.ts';
import type { RegisterCloseTally } from './tally.ts';

/** The end-of-day reading for the tax office. Written once, never changed. */
export interface ZReading extends ZReadingFigures {
  id: number;
  /** The main branch, wherever the register stood. */
  branchId: number | null;
  cashFundId: number;
  userId: number;
  userName: string;
  zNumber: number;
  openedAt: string | null;
  closedAt: string;
  beginRef: string | null;
  endRef: string | null;
  htmlReport: string;
  createdAt: string;
}

export interface ZReadingFigures extends SalesByPart {
  transactionCount: number;
  grossSales: number;
  refundsTotal: number;
  voidsTotal: number;
  voidCount: number;
  netSales: number;
  vatableSales: number;
  vatAmount: number;
  vatExemptSales: number;
  zeroRatedSales: number;
  utangPaymentsTotal: number;
  lifetimeOrderCount: number;
  lifetimeRefunds: number;
  grandTotal: number;
}

export type ZReadingRequest = Partial<ZReadingFigures> &
  Partial<Pick<ZReading, 'openedAt' | 'beginRef' | 'endRef'>> &
  Pick<ZReading, 'cashFundId' | 'htmlReport'> & {
    /** Made by the screen: sent again after a lost answer, the reading is stored once. */
    syncId?: string;
  };

/** What the readings of a shift have to know beside what it took. */
export interface ShiftReadings {
  lastReading: ZReading | null;
  /** Given back in this shift for sales that stood in the readings of earlier ones. */
  takenBackOfEarlier: { at: string; amount: number }[];
}

/** All sales that the shop ever made, as a reading states them. */
export interface ZReportContext {
  grandTotal: number;
  lifetimeOrderCount: number;
  lifetimeRefunds: number;
  /** The number of the next reading. */
  zCounter: number;
  /** A phone that does not reach the shop's server counts only what it holds. */
  dataSource: DataSource;
}

type ReadOrder = Pick<
  Order,
  'refNumber' | 'refundedTotal' | 'voidedAt' | 'vatableSales' | 'vatExemptSales' | 'zeroRatedSales' | 'taxAmount'
>;

export interface SessionReading extends ZReadingFigures {
  /** Of sales that are none of this session: in no other figure but the sums of all time. */
  takenBackOfEarlier: number;
  beginRef: string;
  endRef: string;
  /** The sums of all time lack what the shop sold elsewhere. */
  isOfThisDevice: boolean;
}

/** The figures of a reading. The orders come as they are listed, the newest first. */
export function readSession(
  tally: RegisterCloseTally,
  orders: readonly ReadOrder[],
  context?: ZReportContext,
  takenBackOfEarlier: ShiftReadings['takenBackOfEarlier'] = [],
): SessionReading {
  const sold = orders.filter(({ voidedAt }) => !voidedAt);
  const references = orders.map(({ refNumber }) => refNumber).filter(Boolean);
  const refundsTotal = sum(sold, ({ refundedTotal }) => refundedTotal || 0);
  return {
    beginRef: references.at(-1) ?? '—',
    endRef: references[0] ?? '—',
    transactionCount: tally.totalOrderCount,
    grossSales: tally.totalSales,
    refundsTotal,
    voidsTotal: tally.voidsTotal,
    voidCount: tally.voidCount,
    netSales: tally.totalSales - refundsTotal,
    vatableSales: sum(sold, ({ vatableSales }) => vatableSales || 0),
    vatAmount: sum(sold, ({ taxAmount }) => taxAmount || 0),
    vatExemptSales: sum(sold, ({ vatExemptSales }) => vatExemptSales || 0),
    zeroRatedSales: sum(sold, ({ zeroRatedSales }) => zeroRatedSales || 0),
    cashSales: tally.cashSales,
    ewalletSales: tally.ewalletSales,
    creditSales: tally.creditSales,
    utangPaymentsTotal: tally.utangTotal,
    takenBackOfEarlier: sum(takenBackOfEarlier, ({ amount }) => amount),
    lifetimeOrderCount: context?.lifetimeOrderCount ?? 0,
    lifetimeRefunds: context?.lifetimeRefunds ?? 0,
    isOfThisDevice: isPartial(context?.dataSource),
    grandTotal: context?.grandTotal ?? 0,
  };
}

/**
 * The last reading of a shift, while that has sold and taken back nothing since. What the shop has sold in all doesn't count:
 * other registers go on.
 */
export function readingInForce(
  { lastReading, takenBackOfEarlier = [] }: Partial<ShiftReadings>,
  reading: Pick<ZReadingFigures, (typeof SOLD)[number]>,
): ZReading | undefined {
  if (!lastReading || SOLD.some((figure) => toCentavos(lastReading[figure]) !== toCentavos(reading[figure]))) return;
  return takenBackOfEarlier.some(({ at }) => at > lastReading.closedAt) ? undefined : lastReading;
}

const SOLD = [
  'transactionCount',
  'grossSales',
  'refundsTotal',
  'voidsTotal',
  'voidCount',
  'utangPaymentsTotal',
] as const;

/** "Z-000012" */
export const zNumberText = (number: number): string => `Z-${String(number).padStart(6, '0')}`;

/**
 * Stands for the number in a reading that is sent to be stored: only the one that stores it knows the number, and two
 * registers may take a reading at once.
 */
export const Z_NUMBER_TO_COME = 'Z-######';
/** On a paper that could not be stored. */
export const NO_Z_NUMBER = 'Z-—';
