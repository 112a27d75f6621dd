import { currencySymbol } from '../money.ts';

/** The step of a chart's value axis: 1, 2, 5 or 10 of a power of ten, four to the largest value or fewer. */
export function niceAxisStep(most: number): number {
  if (most <= 0) return 1000;
  const quarter = most / 4;
  const power = 10 ** Math.floor(Math.log10(quarter));
  return ([1, 2, 5].find((step) => step >= quarter / power) ?? 10) * power;
}

/** "₱0", "₱850", "₱1.5K", "₱12K", "₱1.3M", "₱120M"; a loss has its sign in front. */
export function formatAxisMoney(value: number): string {
  const size = Math.abs(value);
  const text =
    size >= 1e9
      ? `${Number((size / 1e9).toFixed(1))}B`
      : size >= 1e6
        ? `${(size / 1e6).toFixed(size >= 1e8 ? 0 : 1)}M`
        : size >= 1000
          ? `${Number((size / 1000).toFixed(1))}K`
          : size.toFixed(0);
  return `${value < 0 ? '−' : ''}${currencySymbol()}${text}`;
}
