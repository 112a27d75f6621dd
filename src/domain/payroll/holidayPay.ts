import type { Holiday } from '../attendance/holidays.ts';

export type PaidHoliday = Pick<Holiday, 'date' | 'name' | 'branchId' | 'multiplier' | 'recurrence'>;

/**
 * Finds the holiday on a day for somebody of this branch. If there are several, the one with the highest pay applies.
 */
export function resolveHoliday(
  holidays: readonly PaidHoliday[],
  day: string,
  branchId: number | null,
): { name: string; multiplier: number } | undefined {
  const [best] = holidays
    .filter((holiday) => holidayMatchesDate(holiday, day) && (holiday.branchId ?? branchId) === branchId)
    .map(({ name, multiplier }) => ({ name, multiplier: Number(multiplier) || 1 }))
    .sort((one, other) => other.multiplier - one.multiplier);
  return best;
}

export function holidayMatchesDate({ date, recurrence }: Pick<Holiday, 'date' | 'recurrence'>, day: string): boolean {
  const compared = { none: 0, yearly: 5, monthly: 8 }[recurrence] ?? 0;
  return date.slice(compared) === day.slice(compared);
}
