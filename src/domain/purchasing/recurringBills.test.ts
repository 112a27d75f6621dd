/*
 * Pins which months of a monthly bill are due at a given time, including short months, invalid
 * stored months and the catch-up limit.
 */
import { expect, test } from 'vitest';
import { calendarAt, parseInstant } from '../dates.ts';
import { addPeriod, duePeriods, periodDueDate } from './recurringBills.ts';

const bill = (createdAt: string, dayOfMonth: number, lastGeneratedPeriod: string | null = null) => ({
  createdAt: parseInstant(createdAt),
  dayOfMonth,
  lastGeneratedPeriod,
});

// "2026-0" fails `isPeriod`, so that bill starts again from its creation month, 2026-03. April is
// left out because day 5 has not come by 1 April.
test.each([
  ['made after its day', bill('2026-03-20T10:00', 5), '2026-03-20T10:00', ['2026-03']],
  ['made before its day', bill('2026-03-03T10:00', 5), '2026-03-04T23:59', []],
  ['on its day', bill('2026-03-03T10:00', 5), '2026-03-05T00:00', ['2026-03']],
  ['on the last day of a short month', bill('2026-01-01', 31, '2026-01'), '2026-02-28T00:00', ['2026-02']],
  ['whose last generated month is invalid', bill('2026-03-20', 5, '2026-0'), '2026-04-01', ['2026-03']],
  ['over the turn of the year', bill('2025-01-01', 1, '2025-11'), '2026-01-01T00:00', ['2025-12', '2026-01']],
])('the due months of a bill %s', (_, of, asOf, due) => {
  expect(duePeriods(of, parseInstant(asOf))).toEqual(due);
});

test('only the last twelve months of a forgotten bill are due', () => {
  // The loop collects 13 months, 2025-04 to 2026-04, and the final slice drops the oldest.
  const due = duePeriods(bill('2024-01-01', 1, '2025-01'), new Date('2026-04-02'));
  expect([due.length, due[0], due.at(-1)]).toEqual([12, '2025-05', '2026-04']);
  expect([addPeriod('2026-01', -1), calendarAt(periodDueDate('2028-02', 31)).day]).toEqual(['2025-12', 29]);
});
