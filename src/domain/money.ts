import { readNumber, sum } from './numbers.ts';

let symbol = '₱';

/** Nobody can hand out less. */
export const SMALLEST_COIN = 0.05;

export function currencySymbol(): string {
  return symbol;
}

/** Without a symbol it is the peso's again. */
export function setCurrencySymbol(next?: string | null) {
  symbol = next || '₱';
}

/** "₱1,234.50", "₱-20.00"; what is no number counts as nothing. */
export function formatMoney(value?: number | string | null): string {
  const amount = readNumber(String(value ?? 0)) ?? 0;
  const text = written(amount).replace(/^-(?=0\.00$)/, '');
  return symbol + text.replace(/\B(?=(\d{3})+\.)/g, ',');
}

/** From here on `toFixed` writes "1e+21". */
const HUGE = 1e21;
const written = (amount: number): string =>
  Math.abs(amount) < HUGE ? amount.toFixed(2) : grouped.format(amount).replaceAll(',', '');

/** The same with the minus sign in front, as screens write what may be negative: "−₱20.00". */
export function formatSignedMoney(value?: number | string | null): string {
  return formatMoney(value).replace(`${symbol}-`, () => `−${symbol}`);
}

/** "₱1234.50": where pesos are meant, whatever the shop's symbol is. */
export function pesos(amount: number): string {
  return `₱${amount.toFixed(2)}`;
}

/** "₱1,234.50", "-₱20.00": the same with thousands apart, on the papers of the office. */
export function groupedPesos(amount: number): string {
  const text = grouped.format(Math.abs(amount));
  return `${toCentavos(amount) < 0 ? '-' : ''}₱${text}`;
}

const grouped = new Intl.NumberFormat('en-PH', { minimumFractionDigits: 2, maximumFractionDigits: 2 });

/** What came in or went out: "+₱20.00", "−₱20.00". */
export function formatEffect(amount: number): string {
  return toCentavos(amount) >= 0 ? `+${formatMoney(Math.abs(amount))}` : formatSignedMoney(amount);
}

/**
 * Amounts keep their fractions of a centavo, people pay what they are shown: compare amounts in these.
 * ₱366.52 pays a sale of 366.525.
 */
export function toCentavos(amount: number): number {
  return Math.round(Number(amount.toFixed(2)) * 100);
}

/**
 * What is written between a price and what remains of it. Each amount is rounded by itself, and the last one takes the
 * centavo that is then too many or too few: ₱80.00 less ₱14.925 are paid with ₱65.08.
 */
export function takenOff(price: number, remains: number, amounts: readonly number[]): number[] {
  const written = amounts.map(toCentavos);
  const missing = toCentavos(price) - toCentavos(remains) - sum(written, Number);
  // More than a few come of something else.
  const last = Math.abs(missing) <= amounts.length ? written.findLastIndex((amount) => amount > 0) : -1;
  return written.map((amount, at) => (at === last ? amount + missing : amount) / 100);
}

export function covers(paid: number, due: number): boolean {
  return toCentavos(paid) >= toCentavos(due);
}

/** What goes back to a customer who paid more than was due. */
export function change(paid: number, due: number): number {
  return Math.max(0, toCentavos(paid) - toCentavos(due)) / 100;
}
