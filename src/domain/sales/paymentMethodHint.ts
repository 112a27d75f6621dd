import { toCentavos } from '../money.ts';
import type { PaymentMethod } from './orders.ts';

/**
 * Returns a hint that names another payment method if the text looks meant for that one. Sometimes the method of the
 * last sale is still chosen, and the cashier types cash into the field for a reference number, or a reference number
 * into the field for cash.
 */
export function paymentMethodHint(method: PaymentMethod, typed: string, amountDue: number): string | undefined {
  return hints[method]?.(typed.trim(), amountDue);
}

const hints: Record<PaymentMethod, ((text: string, amountDue: number) => string | undefined) | undefined> = {
  cash: (text, amountDue) =>
    isReference(text, amountDue) ? 'Check the amount. For a reference number, choose E-Wallet (F11).' : undefined,
  ewallet(text, amountDue) {
    if (isMoneyFor(amountDue, text)) return 'For cash, choose Cash (F10). A reference number needs more digits.';
    return /^\D{3,}$/.test(text) ? 'A reference number has digits. To sell on credit, choose Credit (F9).' : undefined;
  },
  credit: (text, amountDue) => (isMoneyFor(amountDue, text) ? 'For cash, choose Cash (F10).' : undefined),
  split: undefined,
};

/**
 * Whether a text in the cash field looks like a reference number. Its last four digits may begin with a zero, which no
 * amount of four digits does. Nobody hands over ₱1,000 too much, unless it is in round notes.
 */
function isReference(text: string, amountDue: number): boolean {
  const cash = Number(text);
  return /^0\d{3}/.test(text) || (cash - amountDue >= 1000 && cash % 100 !== 0);
}

/**
 * Whether a text looks like the cash for this amount: the amount to the peso, up to ₱50 more in coins and notes, or
 * less than ₱1,000 more in notes.
 */
function isMoneyFor(amountDue: number, text: string): boolean {
  if (!/^[1-9]\d*(\.\d*)?$/.test(text)) return false;
  const cash = toCentavos(Number(text));
  const over = cash - toCentavos(amountDue);
  return (
    Math.abs(over) < 1_00 ||
    (over > 0 && ((over <= 50_00 && cash % 5_00 === 0) || (over < 1000_00 && cash % 100_00 === 0)))
  );
}
