import { formatMoney } from '../money.ts';
import { sum } from '../numbers.ts';
import type { ExpectedMoney } from './expected.ts';

export type DrawerSide = 'cash' | 'ewallet';

/**
 * The reason why this amount can't be taken out of a register; undefined if it can. All e-wallet accounts count
 * together.
 */
export function overdrawRefusal(
  { expectedCash, expectedEwallet }: Pick<ExpectedMoney, 'expectedCash' | 'expectedEwallet'>,
  { amount, side }: { amount: number; side: DrawerSide },
): string | undefined {
  const balance = side === 'ewallet' ? expectedEwallet : expectedCash;
  if (amount <= balance + 0.001) return;
  const drawer = side === 'ewallet' ? 'e-wallet drawer' : 'cash drawer';
  return `Can't take ${formatMoney(amount)} — only ${formatMoney(Math.max(0, balance))} in the ${drawer}. A drawer can't go negative.`;
}

/**
 * The highest balance that an e-wallet account may have now. Money that was recorded without an account may be in any
 * of them, so it is added.
 */
export function maxInEwalletAccount(
  { ewalletAccounts }: Pick<ExpectedMoney, 'ewalletAccounts'>,
  accountId: string | null,
): number {
  const expectedIn = (id: string | null) =>
    sum(ewalletAccounts, (account) => (account.accountId === id ? account.expected : 0));
  return accountId === null ? expectedIn(null) : expectedIn(accountId) + Math.max(0, expectedIn(null));
}
