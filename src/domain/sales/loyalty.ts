import { withoutRoundingNoise } from '../numbers.ts';

/** The whole points that an amount earns. */
export function pointsFor(amount: number, perUnit: number): number {
  return Math.max(0, Math.floor(withoutRoundingNoise(amount * perUnit)));
}
