import { formatMoney } from '../money.ts';
import { sum } from '../numbers.ts';
import type { ExpectedMoney } from './expected.ts';

export type DrawerSide = 'cash' | 'ewallet';

type Held = Pick<ExpectedMoney, 'expectedCash' | 'expectedEwallet' | 'ewalletAccounts'>;

/** Why this much can't be taken out of a register, or of one of its e-wallet accounts; undefined when it can. */
export function overdrawRefusal(
  held: Held,
  { amount, side, accountId }: { amount: number; side: DrawerSide; accountId?: string },
): string | undefined {
  const { expectedCash, expectedEwallet } = held;
  const inEwallet = accountId ? mostInAccount(held, accountId) : expectedEwallet;
  const balance = side === 'ewallet' ? inEwallet : expectedCash;
  if (amount <= balance + 0.001) return;
  const ewallet = inEwallet < expectedEwallet ? 'chosen e-wallet account' : 'e-wallet drawer';
  const drawer = side === 'ewallet' ? ewallet : 'cash drawer';
  return `Can't take ${formatMoney(amount)} — only ${formatMoney(Math.max(0, balance))} in the ${drawer}. A drawer can't go negative.`;
}

/** What may be in an e-wallet account: money that names none lies in one of them. */
export function mostInAccount({ ewalletAccounts }: Pick<Held, 'ewalletAccounts'>, accountId: string | null): number {
  const expectedIn = (id: string | null) =>
    sum(ewalletAccounts, (account) => (account.accountId === id ? account.expected : 0));
  return accountId === null ? expectedIn(null) : expectedIn(accountId) + Math.max(0, expectedIn(null));
}
