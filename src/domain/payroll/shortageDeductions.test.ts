/*
 * Checks how a cash shortage is split into installments, and which pay adjustments still deduct
 * it. The amounts are compared as text with two decimals, because the parts must add up to the
 * shortage exactly.
 */
import { expect, test } from 'vitest';
import type { PayPeriodAdjustment } from './payPeriodAdjustments.ts';
import { adjustmentsOfShortage, installments, type ShortageDeduction } from './shortageDeductions.ts';

test('a shortage is taken in consecutive pay periods, and the last installment takes the rest', () => {
  const parts = (...[amount, count, from, schedule]: Parameters<typeof installments>) =>
    installments(amount, count, from, schedule).map(({ day, amount }) => `${day} ${amount}`);
  // 100000 centavos in three parts are 33333 each, rounded down, and the last takes 100000 - 66666
  // = 33334.
  expect(parts('1000.00', 3, '2024-05-01', null)).toEqual([
    '2024-05-01 333.33',
    '2024-06-01 333.33',
    '2024-07-01 333.34',
  ]);
  expect(parts('250.50', 2, '2024-12-20', 'kinsenas')).toEqual(['2024-12-20 125.25', '2025-01-01 125.25']);
  // Half a centavo rounds down to nothing, so the last part takes it all.
  expect(parts('0.01', 2, '2024-05-01', 'daily')).toEqual(['2024-05-01 0.00', '2024-05-02 0.01']);
  expect(parts('0.10', 1, '2024-05-01', 'daily')).toEqual(['2024-05-01 0.10']);
});

test('an approved shortage is deducted only by the adjustments that still exist', () => {
  const adjustments = [{ id: 4 }, { id: 5 }, { id: 7 }] as PayPeriodAdjustment[];
  const taken = (payPeriodAdjustmentId: number, installmentAdjustmentIds: string | null) =>
    adjustmentsOfShortage({ payPeriodAdjustmentId, installmentAdjustmentIds } as ShortageDeduction, adjustments).map(
      ({ id }) => id,
    );
  expect(taken(4, null)).toEqual([4]);
  expect(taken(6, null)).toEqual([]);
  // Adjustment 6 no longer exists and is left out without an error.
  expect(taken(5, '[5,6,7]')).toEqual([5, 7]);
});
