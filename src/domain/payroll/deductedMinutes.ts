import { withoutRoundingNoise } from '../numbers.ts';

/**
 * The minutes to deduct for coming late or leaving early. Payroll then limits them to the length of the shift, and to
 * what the day brings.
 */
export function deductedMinutes(minutes: number, multiplier: number, graceMinutes: number): number {
  return withoutRoundingNoise(Math.max(0, minutes - graceMinutes) * multiplier);
}
