import { currencySymbol } from '../money.ts';

/** The step of a chart's value axis: 1, 2, 5 or 10 of a power of ten, four to the largest value or fewer. */
export function niceAxisStep(most: number): number {
  if (most <= 0) return 1000;
  const quarter = most / 4;
  const power = 10 ** Math.floor(Math.log10(quarter));
  return ([1, 2, 5].find((step) => step >= quarter / power) ?? 10) * power;
}

/** "₱0", "₱850", "₱1.5K", "₱12K", "₱1.3M", "₱2B"; a loss has its sign in front. */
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
