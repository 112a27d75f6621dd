import { type CashFund, currentOpenings } from './register.ts';

/** The e-wallet account that money for returned goods goes out of. */
export interface RefundingAccount {
  /** Null for the e-wallet of a shop that has given it no name. */
  accountId: string | null;
  /** Which register has it open. */
  heldBy: 'own' | 'other' | 'nobody';
}

/** The account that the sale was paid to, if this register holds it, else its first; without any the sale's, wherever it is. */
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
