export const MAX_MONEY = 100_000_000;
export const MAX_QTY = 1_000_000;

/** Thrown for an amount so large that it must be a typing mistake. The request is answered with 400. */
export class SaneValueError extends Error {
  override name = 'SaneValueError';
  readonly status = 400;
}

export function assertSaneMoney(value: unknown, label: string): void {
  const amount = numberIn(value);
  if (amount === undefined || Math.abs(amount) < MAX_MONEY) return;
  throw new SaneValueError(
    `${label} looks too large (₱${written(amount)}). Please recheck — you may have typed an extra digit.`,
  );
}

export function assertSaneQty(value: unknown, label: string): void {
  const quantity = numberIn(value);
  if (quantity === undefined || Math.abs(quantity) < MAX_QTY) return;
  throw new SaneValueError(`${label} looks too large (${written(quantity)}). Please recheck.`);
}

/**
 * Reads a value as a number. Undefined if it is not a number, because the route checks that itself. "1e999" becomes
 * infinity, which is refused as too large.
 */
function numberIn(value: unknown): number | undefined {
  if (value === undefined || value === null || value === '') return undefined;
  const number = Number(value);
  return Number.isNaN(number) ? undefined : number;
}

function written(value: number): string {
  return value.toLocaleString('en-PH', { maximumFractionDigits: 3 });
}
