/** The number at the start of a text, as `12` in "12 pcs"; undefined when there is none. */
export function readNumber(text: string): number | undefined {
  const number = Number.parseFloat(text);
  return Number.isFinite(number) ? number : undefined;
}

export interface NumberRules {
  allowDecimal?: boolean;
  allowNegative?: boolean;
}

/**
 * What stands in a number field once somebody has typed, "", "-", "1." and ".5" on the way too; undefined for what is no
 * number. An amount may be pasted as it is written: "₱1,234.50". Of a whole number the point may be typed, but nothing
 * behind it counts: else 2.5 would become 25.
 */
export function typedNumber(
  text: string,
  { allowDecimal = true, allowNegative = false }: NumberRules = {},
): string | undefined {
  const [, before, after, whole, rest = ''] = writtenAmount.exec(text) ?? [];
  const plain = whole ? (before || after ? '-' : '') + whole.replaceAll(',', '') + rest : text;
  const number = allowDecimal ? plain : plain.replace(/\..*/, '.');
  return (allowNegative ? /^-?\d*(\.\d*)?$/ : /^\d*(\.\d*)?$/).test(number) ? number : undefined;
}

/** With a sign on either side of the currency. */
const writtenAmount = /^\s*([-−]?)(?:\p{Sc}|\p{L}{1,3})?\s*([-−]?)(\d{1,3}(?:,\d{3})+|\d+)(\.\d*)?\s*$/u;

/** What a number field stands for: an empty one for `empty`, and so does one with less than `least`. */
export function fieldNumber(text: string, { empty = 0, least = -Infinity } = {}): number {
  const number = readNumber(text) ?? empty;
  return number < least ? empty : number;
}

/** What a number field shows once its owner holds `value`: the typed text as long as it still says the same. */
export function numberFieldText(typed: string, value: number, meaning?: Parameters<typeof fieldNumber>[1]): string {
  return fieldNumber(typed, meaning) === value ? typed : String(value);
}

/** A number, or a text that is one; anything else counts as nothing. */
export function figure(value: unknown): number {
  const number = Number(value);
  return Number.isFinite(number) ? number : 0;
}

/** 0.1 + 0.2 kg are 0.3 kg, and three times 0.1 kg less leaves nothing. */
export function withoutNoise(quantity: number): number {
  return Math.round(quantity * 1e6) / 1e6;
}

/** To two decimals, halves up: money, hours and days. */
export const hundredths = (value: number): number => Math.round(withoutNoise(value * 100)) / 100;

export function sum<T>(list: readonly T[], amountOf: (entry: T) => number): number {
  return list.reduce((total, entry) => total + amountOf(entry), 0);
}

/** "12.5% of sales"; "—" of nothing. */
export function shareOf(part: number, whole: number, name = ''): string {
  return whole > 0 ? `${((part / whole) * 100).toFixed(1)}%${name && ` of ${name}`}` : '—';
}

/** "1 order", "3 orders"; "3 new categories" with its own plural. */
export function countOf(count: number, one: string, many = `${one}s`): string {
  return `${count} ${count === 1 ? one : many}`;
}
