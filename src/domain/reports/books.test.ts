/*
 * Checks the month range of the books against a fixed clock of 23 December 2026 at +08:00, so that
 * only December 2026 ends before its last day.
 */
import { expect, test } from 'vitest';
import { parseInstant } from '../dates.ts';
import { booksMonthRange } from './books.ts';

test.each([
  ['the range of the current month ends today', '2026-12-23T23:59', '2026-12-01', '2026-12-23'],
  ['the range of another month ends with its last day', '2026-02-10T08:00', '2026-02-01', '2026-02-28'],
  ['the range of this month in another year ends with its last day', '2025-12-01T00:00', '2025-12-01', '2025-12-31'],
])('%s', (_, month, from, to) => {
  expect(booksMonthRange(parseInstant(month), new Date('2026-12-23T10:00+08:00'))).toEqual({ from, to });
});
