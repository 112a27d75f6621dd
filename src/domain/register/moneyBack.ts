import { type CashFund, currentOpenings } from './register.ts';

/** The e-wallet account that money for returned goods goes out of. */
export interface PayingAccount {
  accountId: string | null;
  /** Another register has it open. */
  isElsewhere: boolean;
}

/** The account that the sale was paid to, if this register holds it, else its first; without any whoever has the sale's. */
export function payingAccount(
  saleAccount: string | null,
  register: CashFund,
  isHeldElsewhere: (accountId: string) => boolean,
): PayingAccount {
  const held = currentOpenings(register).map(({ accountId }) => accountId);
  const own = held.find((accountId) => accountId === saleAccount) ?? held[0];
  if (own) return { accountId: own, isElsewhere: false };
  return saleAccount && isHeldElsewhere(saleAccount)
    ? { accountId: saleAccount, isElsewhere: true }
    : { accountId: null, isElsewhere: false };
}
