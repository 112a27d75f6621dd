import { withoutNoise } from '../numbers.ts';

/**
 * The minutes that are deducted for coming late or leaving early. Payroll never deducts more than the length of the
 * shift.
 */
export function deductedMinutes(minutes: number, multiplier: number, graceMinutes: number): number {
  return withoutNoise(Math.max(0, minutes - graceMinutes) * multiplier);
}
