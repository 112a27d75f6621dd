import type { Order, PaymentMethod } from './orders.ts';

/** What differs by the way to pay. A stored sale may have been paid in a way that is not known here: it looks like cash. */
export const byMethod = <T>(method: PaymentMethod, each: Record<PaymentMethod, T>): T => each[method] ?? each.cash;

export type PaidOrder = Pick<
  Order,
  'paymentMethod' | 'ewalletProvider' | 'splitCashAmount' | 'splitEwalletAmount' | 'splitCreditAmount'
>;

/** "Cash", "GCash", "Split (Cash+Credit)" */
export function paymentMethodLabel(order: PaidOrder): string {
  const wallet = order.ewalletProvider ?? 'E-Wallet';
  const parts = [
    order.splitCashAmount && 'Cash',
    order.splitEwalletAmount && wallet,
    order.splitCreditAmount && 'Credit',
  ].filter(Boolean);
  return byMethod(order.paymentMethod, {
    cash: 'Cash',
    ewallet: wallet,
    credit: 'Credit',
    split: parts.length > 0 ? `Split (${parts.join('+')})` : 'Split',
  });
}

/** The colour in which lists of sales show the method. */
export const paymentMethodTone = (method: PaymentMethod) =>
  byMethod(method, { cash: 'Good', ewallet: 'Amber', credit: 'Violet', split: 'Info' } as const);
