/*
 * Checks which stored closes still count as an unpaid cash shortage, and how the e-wallet variance
 * is read from the different kinds of snapshot.
 */
import { expect, test } from 'vitest';
import { type ClosingReport, ewalletVariance, outstandingShortages, type StoredClose } from './closingReport.ts';

/**
 * The cast lets a report carry just the fields that the tested functions read.
 */
const close = (id: number, cashFundId: number, variance: number, more = {}) =>
  ({ id, cashFundId, snapshot: { variance }, shortPaidAt: null, ...more }) as ClosingReport;

test('a register that was closed twice has one shortage, until either report is settled', () => {
  const paid = { shortPaidAt: '2026-12-24T10:00:00.000Z' };
  const takenOver = { snapshot: { opening: {}, variance: { cash: -50 } } };
  const reports = [
    close(1, 1, -50),
    close(2, 2, -50, takenOver),
    close(3, 3, -50),
    close(4, 1, -50),
    close(5, 2, -90),
    close(6, 3, -50, paid),
    close(7, 4, 0),
    close(8, 5, -0.04),
    close(9, 6, -0.05),
  ];
  // Register 1 gives its first close, register 2 the cashier's own close 5 instead of the
  // take-over, and register 3 nothing, since close 6 is paid. A shortage of 0.04 is below the
  // smallest coin; 0.05 is not.
  expect(outstandingShortages(reports).map(({ id }) => id)).toEqual([1, 5, 9]);
});

test.each([
  ['counted', { ewalletVariance: -200 }, -200],
  ['off by the noise of its sums', { ewalletVariance: 1e-12 }, 0],
  ['not counted', { ewalletVariance: null }, 0],
  ['closed without its cashier', { mode: 'override' }, 0],
])('if an e-wallet was %s, the stored close %j has the variance %d', (_, snapshot, variance) => {
  expect(ewalletVariance(snapshot as StoredClose)).toBe(variance);
});
