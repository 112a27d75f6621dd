import { type DataSource, isPartial } from '../deviceSync.ts';
import { toCentavos } from '../money.ts';
import { sum } from '../numbers.ts';
import type { Order, SalesByPart } from '../sales/orders.ts';
import type { RegisterCloseTally } from './tally.ts';

/** The totals of a shift for the tax office, up to the reading. The figures never change. */
export interface ZReading extends ZReadingFigures {
  id: number;
  /** Always the main branch, whichever branch the register is in. */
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
    /** Identifies the reading, so that a retry does not store it twice. The screen makes it. */
    syncId?: string;
  };

/** The data that the Z-readings of a shift need besides its sales. */
export interface ShiftReadings {
  lastReading: ZReading | null;
  /**
   * The refunds and voids in this shift for sales of closed shifts. Those sales belong in the readings of their own
   * shifts.
   */
  takenBackOfEarlier: { at: string; amount: number }[];
}

/** The totals of all time that a Z-reading states. */
export interface ZReportContext {
  grandTotal: number;
  lifetimeOrderCount: number;
  lifetimeRefunds: number;
  /** The number of the next reading. */
  zCounter: number;
  /** Tells whether the totals come from the store server, or only from this phone. */
  dataSource: DataSource;
}

type ReadOrder = Pick<
  Order,
  'refNumber' | 'refundedTotal' | 'voidedAt' | 'vatableSales' | 'vatExemptSales' | 'zeroRatedSales' | 'taxAmount'
>;

export interface SessionReading extends ZReadingFigures {
  /**
   * Refunds and voids for sales of closed shifts. Apart from this figure, only the totals of all time include them.
   */
  takenBackOfEarlier: number;
  beginRef: string;
  endRef: string;
  /** Whether the totals of all time come from this phone alone. */
  lacksOtherDevices: boolean;
}

/** Computes the figures of a reading. `orders` are sorted with the newest first. */
export function computeReading(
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
    lacksOtherDevices: isPartial(context?.dataSource),
    grandTotal: context?.grandTotal ?? 0,
  };
}

/**
 * The last reading of a shift, if the figures of the shift have not changed since. The totals of all time are not
 * compared, because other registers go on selling.
 */
export function currentReading(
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
 * The placeholder for the number in a new reading. It is replaced when the reading is stored, because two registers may
 * ask for a number at the same time.
 */
export const Z_NUMBER_PLACEHOLDER = 'Z-######';
/** Printed in place of the number if the reading could not be stored. */
export const NO_Z_NUMBER = 'Z-—';
