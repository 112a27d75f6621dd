import { readNumber, sum } from './numbers.ts';

let symbol = '₱';

/** The smallest amount that can be paid in cash. */
export const SMALLEST_COIN = 0.05;

export function currencySymbol(): string {
  return symbol;
}

/** Sets the shop's currency symbol. Without an argument, it is the peso sign. */
export function setCurrencySymbol(next?: string | null) {
  symbol = next || '₱';
}

/** "₱1,234.50", "₱-20.00". A value that is not a number is written as zero. */
export function formatMoney(value?: number | string | null): string {
  const amount = readNumber(String(value ?? 0)) ?? 0;
  const text = written(amount).replace(/^-(?=0\.00$)/, '');
  return symbol + text.replace(/\B(?=(\d{3})+\.)/g, ',');
}

/** From this number on, `toFixed` writes "1e+21". */
const HUGE = 1e21;
const written = (amount: number): string =>
  Math.abs(amount) < HUGE ? amount.toFixed(2) : grouped.format(amount).replaceAll(',', '');

/** "₱1,234.50", "−₱20.00": with the minus sign in front, for amounts on screens that may be negative. */
export function formatSignedMoney(value?: number | string | null): string {
  return formatMoney(value).replace(`${symbol}-`, () => `−${symbol}`);
}

/** "₱1234.50": always in pesos, whatever the shop's currency symbol is. */
export function pesos(amount: number): string {
  return `₱${amount.toFixed(2)}`;
}

/** "₱1,234.50", "-₱20.00": always in pesos, with commas. */
export function groupedPesos(amount: number): string {
  const text = grouped.format(Math.abs(amount));
  return `${toCentavos(amount) < 0 ? '-' : ''}₱${text}`;
}

const grouped = new Intl.NumberFormat('en-PH', { minimumFractionDigits: 2, maximumFractionDigits: 2 });

/** "+₱20.00", "−₱20.00": always with a sign. */
export function formatPlusMinus(amount: number): string {
  return toCentavos(amount) >= 0 ? `+${formatMoney(Math.abs(amount))}` : formatSignedMoney(amount);
}

/**
 * Rounds an amount to whole centavos. Compare amounts in centavos, because stored amounts have fractions of a centavo
 * that nobody pays: ₱366.52 pays a sale of 366.525.
 */
export function toCentavos(amount: number): number {
  return Math.round(Number(amount.toFixed(2)) * 100);
}

/**
 * Rounds the discounts shown between subtotal and total. The last one absorbs the rounding difference:
 * ₱80.00 − ₱14.92 = ₱65.08.
 */
export function roundedDiscounts(price: number, remains: number, amounts: readonly number[]): number[] {
  const written = amounts.map(toCentavos);
  const missing = toCentavos(price) - toCentavos(remains) - sum(written, Number);
  // A larger difference is not from rounding, and stays visible.
  const last = Math.abs(missing) <= amounts.length ? written.findLastIndex((amount) => amount > 0) : -1;
  return written.map((amount, at) => (at === last ? amount + missing : amount) / 100);
}

export function coversAmount(paid: number, due: number): boolean {
  return toCentavos(paid) >= toCentavos(due);
}

/** The change for a customer who paid more than was due. */
export function changeFor(paid: number, due: number): number {
  return Math.max(0, toCentavos(paid) - toCentavos(due)) / 100;
}
