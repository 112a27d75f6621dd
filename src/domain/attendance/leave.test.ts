/*
 * Checks how computeAutoAccrued turns whole months of service into days of leave, around the
 * minimum service and the yearly anniversary.
 */
import { expect, test } from 'vitest';
import { computeAutoAccrued } from './leave.ts';

// The day before the anniversary makes only 11 whole months, so nothing is earned; 18 months hold
// one whole year, so 5 days.
test.each([
  ['2024-03-14', 12, 0],
  ['2024-03-15', 12, 5],
  ['2026-03-15', 12, 15],
  ['2024-08-15', 18, 0],
  ['2024-09-15', 18, 5],
  ['2025-03-15', 18, 10],
])(
  'after a start on 2023-03-15, by %s and with a minimum of %i months, %i days of leave are earned',
  (day, minServiceMonths, days) => {
    const [start, asOf] = [new Date('2023-03-15T00:00+08:00'), new Date(`${day}T09:00+08:00`)];
    expect(computeAutoAccrued(start, asOf, { daysPerYear: 5, minServiceMonths })).toBe(days);
  },
);
