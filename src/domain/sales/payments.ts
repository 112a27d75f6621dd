import type { Order } from './orders.ts';

export type PaidOrder = Pick<
  Order,
  'paymentMethod' | 'ewalletProvider' | 'splitCashAmount' | 'splitEwalletAmount' | 'splitCreditAmount'
>;

/** "Cash", "GCash", "Split (Cash+Credit)" */
export function paymentMethodLabel(order: PaidOrder): string {
  const wallet = order.ewalletProvider ?? 'E-Wallet';
  switch (order.paymentMethod) {
    case 'ewallet':
      return wallet;
    case 'credit':
      return 'Credit';
    case 'split': {
      const parts = [
        order.splitCashAmount && 'Cash',
        order.splitEwalletAmount && wallet,
        order.splitCreditAmount && 'Credit',
      ].filter(Boolean);
      return parts.length > 0 ? `Split (${parts.join('+')})` : 'Split';
    }
    default:
      return 'Cash';
  }
}

/** The colour in which lists of sales show the method. */
export function paymentMethodTone(method: string) {
  switch (method) {
    case 'ewallet':
      return 'Amber';
    case 'credit':
      return 'Violet';
    case 'split':
      return 'Info';
    default:
      return 'Good';
  }
}
