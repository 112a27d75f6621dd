import type { LoyaltyTier } from '../catalog/promotions.ts';
import { toCentavos } from '../money.ts';
import type { PosSettings, VatType } from '../store/settings.ts';
import { pointsFor } from './loyalty.ts';
import type { PaymentMethod } from './orders.ts';
import type { CartTotals, PricedLine } from './pricing.ts';
import { changeDue, type Payment, paysByEwallet } from './sale.ts';

type CashOrEwallet = 'cash' | 'ewallet';

/** Messages between the till's window and the customer display. */
export type DisplayMessage =
  | { type: 'cart'; cart: CustomerDisplayCart }
  | {
      type: 'sale-complete';
      total: number;
      cashReceived: number | null;
      changeDue: number | null;
      payMethod: PaymentMethod;
    }
  | { type: 'load-txn'; amount: number; fee: number; total: number; payMethod: CashOrEwallet }
  | {
      type: 'remittance-txn';
      direction: 'send' | 'receive';
      platform: string;
      amount: number;
      serviceFee: number;
      total: number;
      payMethod: CashOrEwallet;
    }
  /** The register is being closed, or the close was cancelled and the till sells again. */
  | { type: 'register-closing' | 'register-closing-cancelled' }
  /**
   * "request-state" asks the till for its current state, because the display may have missed messages. The display
   * answers a "ping" with a "pong".
   */
  | { type: 'request-state' | 'ping' | 'pong' };

/** The cart as the customer sees it. */
export interface CustomerDisplayCart {
  items: CustomerDisplayCartLine[];
  subtotal: number;
  promoSaved: number;
  itemDiscSaved: number;
  orderDiscount: number;
  /** Negative if the shop owes the customer money. */
  total: number;
  vatRate: number;
  vatType: VatType;
  tax: number;
  payMethod?: PaymentMethod;
  cashReceived?: number;
  changeDue?: number;
  showPayModal?: boolean;
  /** The account whose QR code is shown. */
  ewalletAccountId?: string | null;
  splitEwalletAmount?: number;
  loyalty?: CustomerDisplayLoyalty | null;
}

export interface CustomerDisplayCartLine {
  cartKey: string;
  name: string;
  qty: number;
  unitPrice: number;
  subtotal: number;
  unitLabel: string;
  promoSaved: number;
  depositUnitRate: number | null;
  depositQtyReturned: number;
  depositDeduction: number;
  depositMissingPieces: number;
}

export interface CustomerDisplayLoyalty {
  customerName: string;
  tier: LoyaltyTier;
  pointsBalance: number;
  earnPreview: number;
  redeemPending: number;
}

export const EMPTY_DISPLAY_CART: CustomerDisplayCart = {
  items: [],
  subtotal: 0,
  promoSaved: 0,
  itemDiscSaved: 0,
  orderDiscount: 0,
  total: 0,
  vatRate: 12,
  vatType: 'inclusive',
  tax: 0,
};

export interface CartForDisplay {
  totals: CartTotals;
  payment: Payment;
  isPaying: boolean;
  /** E-wallet accounts of the open register. */
  heldAccounts: readonly { id: string }[];
  customer?: { name: string; loyaltyTier: LoyaltyTier; loyaltyPointsBalance: number };
  settings?: Pick<PosSettings, 'loyaltyEnabled' | 'loyaltyEarnPerDollar'>;
}

export function displayCart(sale: CartForDisplay): CustomerDisplayCart {
  const { totals, payment, isPaying, heldAccounts, customer, settings } = sale;
  const { method, split, ewalletAccountSyncId } = payment;
  const account = heldAccounts.find(({ id }) => id === ewalletAccountSyncId) ?? heldAccounts[0];
  return {
    items: totals.lines.map(displayLine),
    subtotal: totals.sub,
    promoSaved: totals.promoSaved,
    itemDiscSaved: totals.itemDiscSaved,
    orderDiscount: totals.orderDisc,
    total: totals.amountDue,
    vatRate: totals.vatRate,
    vatType: totals.vatType,
    tax: totals.tax,
    payMethod: method,
    cashReceived: payment.cashReceived,
    changeDue: changeDue(totals, payment),
    showPayModal: isPaying,
    ewalletAccountId: (method === 'split' || paysByEwallet(payment)) && account ? account.id : null,
    ...(method === 'split' && { splitEwalletAmount: split.ewallet ?? 0 }),
    loyalty: customer
      ? {
          customerName: customer.name,
          tier: customer.loyaltyTier,
          pointsBalance: customer.loyaltyPointsBalance,
          // A customer who buys on credit is greeted even if the loyalty programme is off. Then no sale earns points.
          earnPreview:
            settings?.loyaltyEnabled === 'true' ? pointsFor(totals.amountDue, settings.loyaltyEarnPerDollar) : 0,
          redeemPending: totals.redeemPoints,
        }
      : null,
  };
}

function displayLine({ item, unitPrice, subtotal, promoSaved, depositRefund }: PricedLine): CustomerDisplayCartLine {
  const { cartKey, name, qty, unitLabel, depositUnitRate, depositQtyReturned } = item;
  return {
    cartKey,
    name,
    qty,
    unitPrice,
    subtotal,
    unitLabel,
    promoSaved,
    depositUnitRate: depositUnitRate ?? null,
    depositQtyReturned: depositUnitRate ? depositQtyReturned : 0,
    depositDeduction: depositRefund,
    depositMissingPieces: item.priceType === 'wholesale' ? item.depositMissingPieces : 0,
  };
}

/** What the customer saves in all, with redeemed points and the discount of their loyalty tier. */
export const allSavings = ({ subtotal, total }: CustomerDisplayCart): number =>
  (toCentavos(subtotal) - toCentavos(total)) / 100;

/** The result of a finished sale or transaction. It stays on the customer display until the next item is scanned. */
export type DisplayCompletion =
  | { kind: 'sale'; total: number; cashReceived: number | null; changeDue: number | null; payMethod: string | null }
  | {
      kind: 'remittance';
      direction: 'send' | 'receive';
      platform: string;
      amount: number;
      serviceFee: number;
      total: number;
      payMethod: CashOrEwallet;
    }
  | { kind: 'load'; amount: number; fee: number; total: number; payMethod: CashOrEwallet };

/**
 * Reads the result from a message. It checks each field, because the other window may run another version of the page.
 */
export function readDisplayCompletion(message: Readonly<Record<string, unknown>>): DisplayCompletion | undefined {
  const number = (field: string) => (typeof message[field] === 'number' ? message[field] : null);
  const amount = (field: string) => number(field) ?? 0;
  const payMethod = message.payMethod === 'ewallet' ? 'ewallet' : 'cash';
  switch (message.type) {
    case 'sale-complete':
      return {
        kind: 'sale',
        total: amount('total'),
        cashReceived: number('cashReceived'),
        changeDue: number('changeDue'),
        payMethod: typeof message.payMethod === 'string' ? message.payMethod : null,
      };
    case 'remittance-txn':
      return {
        kind: 'remittance',
        direction: message.direction === 'receive' ? 'receive' : 'send',
        platform: typeof message.platform === 'string' ? message.platform : 'GCash',
        amount: amount('amount'),
        serviceFee: amount('serviceFee'),
        total: amount('total'),
        payMethod,
      };
    case 'load-txn':
      return { kind: 'load', amount: amount('amount'), fee: amount('fee'), total: amount('total'), payMethod };
    default:
      return undefined;
  }
}

/** "₱1,234.50", "-₱12.00" */
export function formatDisplayMoney(amount: number, symbol: string): string {
  const rounded = Math.round(amount * 100) / 100;
  const text = Math.abs(rounded).toLocaleString('en-PH', { minimumFractionDigits: 2, maximumFractionDigits: 2 });
  return `${rounded < 0 ? '-' : ''}${symbol}${text}`;
}
