import { formatMoney } from '../money.ts';
import type { RegisterCloseTally } from './tally.ts';

export type DrawerSide = 'cash' | 'ewallet';

/** Why this much can't be taken out of a register; undefined when it can. */
export function overdrawRefusal(
  { expectedCash, expectedEwallet }: Pick<RegisterCloseTally, 'expectedCash' | 'expectedEwallet'>,
  amount: number,
  side: DrawerSide,
): string | undefined {
  const balance = side === 'ewallet' ? expectedEwallet : expectedCash;
  if (amount <= balance + 0.001) return;
  const drawer = side === 'ewallet' ? 'e-wallet drawer' : 'cash drawer';
  return `Can't take ${formatMoney(amount)} — only ${formatMoney(Math.max(0, balance))} in the ${drawer}. A drawer can't go negative.`;
}
