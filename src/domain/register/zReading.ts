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

export interface ZReadingFigures {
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
  cashSales: number;
  ewalletSales: number;
  creditSales: number;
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
