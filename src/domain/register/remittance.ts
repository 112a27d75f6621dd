/** A cash-in ("send": the shop sends e-money for cash) or cash-out ("receive") at the counter. */
export interface RemittanceTransaction {
  id: number;
  txnNumber: string;
  direction: 'send' | 'receive';
  /** How the customer pays the amount. */
  customerPaymentMethod: 'cash' | 'ewallet';
  feePaymentMethod: 'cash' | 'ewallet';
  platform: string;
  senderName: string | null;
  senderContact: string | null;
  recipientName: string | null;
  recipientContact: string | null;
  recipientAccount: string;
  amount: number;
  serviceFee: number;
  referenceNumber: string | null;
  status: 'completed' | 'pending' | 'failed';
  notes: string | null;
  cashierId: number | null;
  cashierName: string | null;
  deviceId: string | null;
  /** The shop's account that the money moved through. */
  ewalletAccountSyncId: string | null;
  branchId: number | null;
  createdAt: string;
}

/** What the desk sends; an edit names only what changes. */
export type RemittanceForm = Omit<
  RemittanceTransaction,
  'id' | 'txnNumber' | 'cashierId' | 'cashierName' | 'deviceId' | 'ewalletAccountSyncId' | 'branchId' | 'createdAt'
>;

export interface NewRemittance extends RemittanceForm {
  deviceId?: string;
  ewalletAccountSyncId?: string | null;
}

export interface ReferenceUse {
  exists: boolean;
  txnNumber?: string;
}

type Moved = Pick<
  RemittanceTransaction,
  'direction' | 'customerPaymentMethod' | 'feePaymentMethod' | 'amount' | 'serviceFee'
>;

/** What remittances did to the drawer and to the e-wallet. */
export interface RemittanceEffect {
  /** Amounts that customers paid in cash, and that they were paid in cash. */
  cashIn: number;
  cashOut: number;
  feesCash: number;
  feesEwallet: number;
  cash: number;
  ewallet: number;
  fees: number;
  count: number;
}

export function summarizeRemittanceEffect(remittances: readonly Moved[]): RemittanceEffect {
  let [cashIn, cashOut, feesCash, feesEwallet] = [0, 0, 0, 0];
  for (const { direction, customerPaymentMethod, feePaymentMethod, amount, serviceFee } of remittances) {
    if (direction !== 'send') cashOut += amount;
    else if (customerPaymentMethod !== 'ewallet') cashIn += amount;
    if (feePaymentMethod === 'ewallet') feesEwallet += serviceFee;
    else feesCash += serviceFee;
  }
  return {
    cashIn,
    cashOut,
    feesCash,
    feesEwallet,
    cash: cashIn - cashOut + feesCash,
    ewallet: cashOut - cashIn + feesEwallet,
    fees: feesCash + feesEwallet,
    count: remittances.length,
  };
}
