import { optionalText } from '../frame/fields.ts';
import { refuse } from '../frame/response.ts';

// Readers for the fields of pay adjustments, both standing ones and those of one pay period.

export function readName(longest: number) {
  return (value: unknown): string => optionalText(value)?.slice(0, longest) ?? refuse(400, 'name is required');
}

export function oneOfThese<T extends string>(key: string, choices: readonly T[]) {
  const refusal = `${key} must be ${choices.map((choice) => `'${choice}'`).join(' or ')}`;
  return (value: unknown): T => choices.find((choice) => choice === String(value)) ?? refuse(400, refusal);
}

/** Makes a reader for an amount, which may also be a text that begins with a number. */
export function readAmount(most: number, decimals: number) {
  return (value: unknown): string => {
    const amount = typeof value === 'number' ? value : Number.parseFloat(String(value));
    if (!(amount >= 0 && amount <= most)) refuse(400, 'amount must be a non-negative number');
    return amount.toFixed(decimals);
  };
}
