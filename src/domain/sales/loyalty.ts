import { withoutNoise } from '../numbers.ts';

/** Points for what was paid. */
export function pointsFor(amount: number, perUnit: number): number {
  return Math.max(0, Math.floor(withoutNoise(amount * perUnit)));
}
