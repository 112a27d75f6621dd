import {
  type Order,
  PAYMENT_PARTS,
  type PaymentMethod,
  type PaymentPart,
  SPLIT_AMOUNTS,
  type SplitAmounts,
} from './orders.ts';

/**
 * Picks the value for a payment method. A stored sale may have a method that this version doesn't know. Such a sale
 * gets the value for cash.
 */
export const byMethod = <T>(method: PaymentMethod, each: Record<PaymentMethod, T>): T => each[method] ?? each.cash;

export type PaidOrder = Pick<Order, 'paymentMethod' | 'ewalletProvider' | keyof SplitAmounts>;

/** "Cash", "GCash", "Split (Cash+Credit)" */
export function paymentMethodLabel(order: PaidOrder): string {
  const names: Record<PaymentPart, string> = {
    cash: 'Cash',
    ewallet: order.ewalletProvider ?? 'E-Wallet',
    credit: 'Credit',
  };
  const parts = PAYMENT_PARTS.flatMap((part) => (order[SPLIT_AMOUNTS[part]] ? names[part] : []));
  return byMethod(order.paymentMethod, {
    ...names,
    split: parts.length > 0 ? `Split (${parts.join('+')})` : 'Split',
  });
}

/** The colour of a payment method in lists of sales. */
export const paymentMethodTone = (method: PaymentMethod) =>
  byMethod(method, { cash: 'Good', ewallet: 'Amber', credit: 'Violet', split: 'Info' } as const);
