/*
 * Checks the range and label of a cashier's report period, and the totals of the remittances that
 * count as their own.
 */
import { expect, test } from 'vitest';
import type { RemittanceTransaction } from '../register/remittance.ts';
import { periodToRange, reportPeriodLabel, summarizeOwnRemittances } from './ownSales.ts';

test('a shift lasts until now, and without an open register the report shows today', () => {
  const session = { period: 'session', from: '', to: '' } as const;
  const now = new Date('2026-12-23T14:47:00+08:00');
  const openedAt = '2026-12-22T13:30:00.000Z';
  expect(periodToRange(session, openedAt, now)).toEqual({ from: openedAt, to: now.toISOString() });
  // The instant is 13:30 in UTC, and the label shows it as local time at UTC+8.
  expect(reportPeriodLabel(session, openedAt)).toBe('Since 09:30 PM');
  expect(periodToRange(session, undefined, now)).toEqual({ from: '2026-12-23', to: '2026-12-23' });
  expect(reportPeriodLabel(session, undefined)).toBe('No open register — showing today');
});

test.each([
  ['send', 'cash', { cash: 1015, ewallet: -1000 }],
  ['send', 'ewallet', { cash: 0, ewallet: 15 }],
  ['receive', 'cash', { cash: -985, ewallet: 1000 }],
  ['receive', 'ewallet', { cash: -1000, ewallet: 1015 }],
] as const)(
  'the fee of a "%s" remittance that the customer paid by %s counts for the same payment method',
  (direction, method, effect) => {
    // The fee is marked as cash in each row, so the e-wallet rows show that this is overridden:
    // for "send", -1000 + 1000 + 15 = 15.
    const made = { direction, customerPaymentMethod: method, feePaymentMethod: 'cash', amount: 1000, serviceFee: 15 };
    const of = (cashierId: number | null) => ({ ...made, cashierId }) as RemittanceTransaction;
    // The remittance of cashier 8 is left out, hence a count of 1.
    expect(summarizeOwnRemittances([of(7), of(8)], 7)).toMatchObject({
      ...effect,
      count: 1,
      fees: 15,
      principal: 1000,
    });
    // One without a cashier counts for whoever asks.
    expect(summarizeOwnRemittances([of(null)], 7).count).toBe(1);
  },
);
