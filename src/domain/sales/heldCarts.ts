import { countOf, sum, withoutNoise } from '../numbers.ts';
import type { CartItem } from './cart.ts';

/** A cart that waits while the next customer is served. */
export interface HeldCart {
  id: string;
  label: string;
  cart: CartItem[];
  discPct: number;
  /** Who collects the points, and whose loyalty prices it. */
  loyaltyCustomerId?: number;
  /** Milliseconds. */
  savedAt: number;
}

/** "Customer 4", one above the highest that waits. */
export function nextHeldLabel(held: readonly Pick<HeldCart, 'label'>[]): string {
  const numbers = held.map(({ label }) => Number(/^Customer (\d+)$/.exec(label)?.[1] ?? 0));
  return `Customer ${Math.max(0, ...numbers) + 1}`;
}

/** "3.5 items" */
export function itemsIn({ cart }: Pick<HeldCart, 'cart'>): string {
  return countOf(withoutNoise(sum(cart, ({ qty }) => qty)), 'item');
}

/** "just now", "90m ago" */
export function waitingSince({ savedAt }: Pick<HeldCart, 'savedAt'>, now = Date.now()): string {
  const minutes = Math.round((now - savedAt) / 60_000);
  return minutes < 1 ? 'just now' : `${minutes}m ago`;
}
