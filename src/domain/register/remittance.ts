import { formatMoney, toCentavos } from '../money.ts';
import { sum } from '../numbers.ts';
import type { PosSettings } from '../store/settings.ts';

/** A cash-in ("send": the shop sends e-money for cash) or cash-out ("receive") at the counter. */
export interface RemittanceTransaction {
  id: number;
  txnNumber: string;
  direction: 'send' | 'receive';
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
  status: 'completed' | 'pending' | 'failed' | 'cancelled';
  notes: string | null;
  cashierId: number | null;
  cashierName: string | null;
  deviceId: string | null;
  /** The shop's e-wallet account that the money moved through. */
  ewalletAccountSyncId: string | null;
  branchId: number | null;
  createdAt: string;
}

/** The form of a remittance. An edit sends only the changed fields. */
export type RemittanceForm = Omit<
  RemittanceTransaction,
  'id' | 'txnNumber' | 'cashierId' | 'cashierName' | 'deviceId' | 'ewalletAccountSyncId' | 'branchId' | 'createdAt'
>;

export interface NewRemittance extends RemittanceForm {
  /** Only the desktop program's own server needs it. The routes here take the device from the open register. */
  deviceId?: string;
  ewalletAccountSyncId?: string | null;
}

export interface ReferenceUse {
  exists: boolean;
  txnNumber?: string;
}

export type MovedMoney = Pick<
  RemittanceTransaction,
  'direction' | 'customerPaymentMethod' | 'feePaymentMethod' | 'amount' | 'serviceFee'
> &
  Partial<Pick<RemittanceTransaction, 'status'>>;

/** Whether a remittance moved money. Failed and cancelled ones did not. */
export const hasMoved = ({ status }: Partial<Pick<RemittanceTransaction, 'status'>>): boolean =>
  status !== 'failed' && status !== 'cancelled';

/** The amount with the fee; 0 for a failed or cancelled remittance. */
export const remittanceTotal = (remittance: Pick<MovedMoney, 'amount' | 'serviceFee' | 'status'>): number =>
  hasMoved(remittance) ? remittance.amount + remittance.serviceFee : 0;

/** How remittances changed the drawer and the e-wallet. */
export interface RemittanceEffect {
  /**
   * The amounts that customers paid in cash, without fees. `cashOut` are the amounts that the shop paid out in cash.
   */
  cashIn: number;
  cashOut: number;
  feesCash: number;
  feesEwallet: number;
  cash: number;
  ewallet: number;
  fees: number;
  count: number;
}

export function summarizeRemittanceEffect(remittances: readonly MovedMoney[]): RemittanceEffect {
  const moved = remittances.filter(hasMoved);
  let [cashIn, cashOut, feesCash, feesEwallet] = [0, 0, 0, 0];
  for (const { direction, customerPaymentMethod, feePaymentMethod, amount, serviceFee } of moved) {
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
    count: moved.length,
  };
}

/** The totals of the remittances of a period. */
export interface RemittanceSummary extends Pick<RemittanceEffect, 'cash' | 'ewallet' | 'fees' | 'count'> {
  principal: number;
  sent: number;
  received: number;
}

export function summarizeRemittances(remittances: readonly MovedMoney[]): RemittanceSummary {
  const { cash, ewallet, fees, count } = summarizeRemittanceEffect(remittances);
  const moved = remittances.filter(hasMoved);
  const sent = moved.filter(({ direction }) => direction === 'send').length;
  return {
    cash,
    ewallet,
    fees,
    count,
    sent,
    received: count - sent,
    principal: sum(moved, ({ amount }) => amount),
  };
}

export const REMITTANCE_PLATFORMS = [
  'GCash',
  'Maya',
  'BPI',
  '7-Eleven CLiQQ',
  'Palawan Express',
  'M Lhuillier',
  'Other',
] as const;

type RemittanceFees = Pick<PosSettings, 'remitFeeLow' | 'remitFeeMid' | 'remitFeePerK'>;

/**
 * The service fee of a remittance: a fixed amount for each whole ₱1,000. A rest up to ₱500 adds the low fee, a larger
 * one the mid fee.
 */
export function remittanceServiceFee(
  amount: number,
  { remitFeeLow, remitFeeMid, remitFeePerK }: RemittanceFees,
): number {
  const centavos = Math.max(0, toCentavos(amount));
  const rest = centavos % 100_000;
  const ofRest = rest === 0 ? 0 : rest <= 50_000 ? remitFeeLow : remitFeeMid;
  return Math.floor(centavos / 100_000) * Number(remitFeePerK) + Number(ofRest);
}

/** The message that the shop lacks the money for a remittance now; undefined if it has enough. */
export function remittanceShortage(
  remittance: MovedMoney,
  { expectedCash, expectedEwallet }: { expectedCash: number; expectedEwallet: number },
): string | undefined {
  if (!hasMoved(remittance)) return;
  const { direction, customerPaymentMethod, feePaymentMethod, amount, serviceFee } = remittance;
  const isCashOut = direction === 'receive';
  const paid = isCashOut || customerPaymentMethod !== 'ewallet' ? amount : 0;
  const isFeeInCash = feePaymentMethod !== 'ewallet';
  const needed = paid - (isFeeInCash === isCashOut ? serviceFee : 0);
  const available = isCashOut ? expectedCash : expectedEwallet;
  if (toCentavos(needed) <= toCentavos(available)) return;
  const amounts = `needs ${formatMoney(needed)} but only ${formatMoney(Math.max(0, available))} is available.`;
  return isCashOut
    ? `Not enough cash in the drawer. This Cash Out ${amounts} A drawer can't go negative.`
    : `Not enough e-wallet balance. This Send ${amounts} The e-wallet float can't go negative.`;
}

/** Whether a stored remittance is the same as the typed one. The same reference number alone does not prove that. */
export function isSameRemittance(stored: RemittanceForm, typed: RemittanceForm): boolean {
  const moved = ['direction', 'customerPaymentMethod', 'feePaymentMethod', 'platform', 'amount', 'serviceFee'] as const;
  return (
    moved.every((field) => stored[field] === typed[field]) &&
    stored.recipientAccount.trim() === typed.recipientAccount.trim()
  );
}
