import { currencySymbol } from '../money.ts';

/**
 * The step of a chart's value axis: 1, 2 or 5 times a power of ten, so that at most four steps reach the largest value.
 */
export function niceAxisStep(most: number): number {
  if (most <= 0) return 1000;
  const quarter = most / 4;
  const power = 10 ** Math.floor(Math.log10(quarter));
  return ([1, 2, 5].find((step) => step >= quarter / power) ?? 10) * power;
}

/** "₱0", "₱850", "₱1.5K", "₱12K", "₱1.3M", "₱2B", "−₱850". */
export function formatAxisMoney(value: number): string {
  const size = Math.abs(value);
  const [unit, letter] = UNITS.find(([unit]) => size >= unit) ?? [1, ''];
  const text = unit === 1 ? size.toFixed(0) : Number((size / unit).toFixed(1)) + letter;
  return `${value < 0 ? '−' : ''}${currencySymbol()}${text}`;
}

const UNITS = [
  [1e9, 'B'],
  [1e6, 'M'],
  [1e3, 'K'],
] as const;
