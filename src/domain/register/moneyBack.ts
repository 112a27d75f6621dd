import { type CashFund, currentOpenings } from './register.ts';

/** The e-wallet account that pays a refund. */
export interface RefundingAccount {
  /** Null if neither the register nor the sale has one, as in a shop that has not set up any accounts. */
  accountId: string | null;
  /** Who has the account open. Without an account it is "own". */
  heldBy: 'own' | 'other' | 'nobody';
}

/**
 * Chooses the e-wallet account that pays a refund: the account of the sale if this register holds it, else the first
 * account of this register. If the register has none, the account of the sale pays, wherever it is.
 */
export function refundingAccount(
  saleAccount: string | null,
  register: CashFund,
  isHeldElsewhere: (accountId: string) => boolean,
): RefundingAccount {
  const held = currentOpenings(register).map(({ accountId }) => accountId);
  const own = held.find((accountId) => accountId === saleAccount) ?? held[0];
  if (own || !saleAccount) return { accountId: own ?? null, heldBy: 'own' };
  return { accountId: saleAccount, heldBy: isHeldElsewhere(saleAccount) ? 'other' : 'nobody' };
}
