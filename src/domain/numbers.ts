/** The number at the start of a text, such as 12 in "12 pcs"; undefined if there is none. */
export function readNumber(text: string): number | undefined {
  const number = Number.parseFloat(text);
  return Number.isFinite(number) ? number : undefined;
}

export interface NumberRules {
  allowDecimal?: boolean;
  allowNegative?: boolean;
  /** Accepts fractions, too, such as "1/4" and "1 1/2". */
  allowSlash?: boolean;
}

/**
 * The new text of a number field after somebody has typed or pasted; undefined if that is not a number. Unfinished
 * numbers such as "", "1." and ".5" are allowed, and so is a pasted "₱1,234.50". A field for whole numbers accepts the
 * point but drops what follows it, because 2.5 would otherwise become 25.
 */
export function typedNumber(
  text: string,
  { allowDecimal = true, allowNegative = false, allowSlash = false }: NumberRules = {},
): string | undefined {
  if (allowSlash && /^(\d+ +)?(\d+(\/\d*)?)?$/.test(text)) return text;
  const [, before, after, whole, rest = ''] = writtenAmount.exec(text) ?? [];
  const plain = whole ? (before || after ? '-' : '') + whole.replaceAll(',', '') + rest : text;
  const number = allowDecimal ? plain : plain.replace(/\..*/, '.');
  return (allowNegative ? /^-?\d*(\.\d*)?$/ : /^\d*(\.\d*)?$/).test(number) ? number : undefined;
}

/** An amount with its currency. The minus sign may stand before or after the currency. */
const writtenAmount = /^\s*([-−]?)(?:\p{Sc}|\p{L}{1,3})?\s*([-−]?)(\d{1,3}(?:,\d{3})+|\d+)(\.\d*)?\s*$/u;

/**
 * The value of a number field. An empty field has the value `empty`, and so has a number below `least`. A number above
 * `most` means `most`.
 */
export function fieldNumber(text: string, { empty = 0, least = -Infinity, most = Infinity } = {}): number {
  const number = readNumber(text) ?? empty;
  return number < least ? empty : Math.min(number, most);
}

/**
 * The text that a number field shows: what was typed if it means `value` ("2."), else the value without rounding noise.
 */
export function numberFieldText(typed: string, value: number, meaning?: Parameters<typeof fieldNumber>[1]): string {
  return fieldNumber(typed, meaning) === value ? typed : String(withoutRoundingNoise(value));
}

/** Reads a number, or a text that is one. Anything else is 0. */
export function numberOrZero(value: unknown): number {
  const number = Number(value);
  return Number.isFinite(number) ? number : 0;
}

/** Removes the rounding noise of decimal sums: 0.1 + 0.2 is 0.3. */
export function withoutRoundingNoise(quantity: number): number {
  return Math.round(quantity * 1e6) / 1e6;
}

/** Rounds money, hours and days to two decimals, halves up. */
export const roundToHundredths = (value: number): number => Math.round(withoutRoundingNoise(value * 100)) / 100;

export function sum<T>(list: readonly T[], amountOf: (entry: T) => number): number {
  return list.reduce((total, entry) => total + amountOf(entry), 0);
}

/** "12.5% of sales"; "—" if the whole is 0 or less. */
export function shareOf(part: number, whole: number, name = ''): string {
  return whole > 0 ? `${((part / whole) * 100).toFixed(1)}%${name && ` of ${name}`}` : '—';
}

/** "1 order", "3 orders"; with `many` also "3 new categories". */
export function countOf(count: number, one: string, many = `${one}s`): string {
  return `${count} ${count === 1 ? one : many}`;
}
