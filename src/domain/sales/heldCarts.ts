import { countOf, sum, withoutRoundingNoise } from '../numbers.ts';
import type { CartItem } from './cart.ts';

/** A cart that was put on hold while the next customer is served. */
export interface HeldCart {
  id: string;
  label: string;
  cart: CartItem[];
  discPct: number;
  /** The customer who collects the points, and whose loyalty tier gives the discount. */
  loyaltyCustomerId?: number;
  /** The time when it was put on hold, in milliseconds. */
  savedAt: number;
}

/** The label for the next held cart: "Customer 4" if the highest held one is "Customer 3". */
export function nextHeldLabel(held: readonly Pick<HeldCart, 'label'>[]): string {
  const numbers = held.map(({ label }) => Number(/^Customer (\d+)$/.exec(label)?.[1] ?? 0));
  return `Customer ${Math.max(0, ...numbers) + 1}`;
}

/** "3.5 items" */
export function itemCountText({ cart }: Pick<HeldCart, 'cart'>): string {
  return countOf(withoutRoundingNoise(sum(cart, ({ qty }) => qty)), 'item');
}

/** "just now", "90m ago" */
export function heldSinceText({ savedAt }: Pick<HeldCart, 'savedAt'>, now = Date.now()): string {
  const minutes = Math.round((now - savedAt) / 60_000);
  return minutes < 1 ? 'just now' : `${minutes}m ago`;
}
