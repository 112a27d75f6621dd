import { withoutNoise } from '../numbers.ts';

/** What is deducted for minutes that somebody came late or left early, before the length of their shift limits it. */
export function deductedMinutes(minutes: number, multiplier: number, graceMinutes: number): number {
  return withoutNoise(Math.max(0, minutes - graceMinutes) * multiplier);
}
