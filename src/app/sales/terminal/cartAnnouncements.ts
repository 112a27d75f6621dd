import { useEffect, useRef } from 'react';
import { formatMoney, formatSignedMoney } from '../../../domain/money.ts';
import { formatQuantity } from '../../../domain/sales/cart.ts';
import type { CartTotals } from '../../../domain/sales/pricing.ts';
import { announce } from '../../ui/index.ts';
import { currentTerminal, useTerminal } from './terminal.ts';

/**
 * Announces to screen readers what a scan or a key has changed in the cart. They would not notice it, because the focus
 * is usually elsewhere.
 */
export function useCartAnnouncements(totals: CartTotals) {
  const selected = useTerminal((terminal) => terminal.selected);
  const before = useRef({ totals, selected });
  useEffect(() => {
    const text = changeInWords(before.current, { totals, selected });
    before.current = { totals, selected };
    // After a sale, screen readers read the dialog with the change instead.
    if (text && !currentTerminal().completed) announce(text);
  }, [totals, selected]);
}

interface Seen {
  totals: Pick<CartTotals, 'lines' | 'amountDue'>;
  selected?: string;
}

/**
 * Says what has changed: "Premium Rice, 2 × ₱54.00, total ₱123.25". Undefined if no line was removed and the selected
 * line is still the same.
 */
export function changeInWords(before: Seen, now: Seen): string | undefined {
  const total = `total ${formatSignedMoney(now.totals.amountDue)}`;
  const removed = before.totals.lines.filter(({ item }) => !lineOf(now, item.cartKey));
  if (removed.length > 0) {
    const what = removed.length === 1 ? removed[0]?.item.name : `${removed.length} products`;
    return `${what} removed, ${now.totals.lines.length > 0 ? total : 'the cart is empty'}`;
  }

  const line = lineOf(now, now.selected);
  if (!line) return undefined;
  const { name, qty, cartKey } = line.item;
  const was = lineOf(before, cartKey);
  const isSame = before.selected === cartKey && was?.item.qty === qty && was.subtotal === line.subtotal;
  return isSame ? undefined : `${name}, ${formatQuantity(qty)} × ${formatMoney(line.unitPrice)}, ${total}`;
}

function lineOf({ totals }: Seen, cartKey?: string) {
  return totals.lines.find(({ item }) => item.cartKey === cartKey);
}
