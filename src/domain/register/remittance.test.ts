/*
 * Pins down the fee, the shortage message and the totals of remittances with small fixed amounts.
 * One table walks the fee boundaries, another holds a ₱5,000 remittance against one fixed balance,
 * and the last test sums single remittances.
 */
import { expect, test } from 'vitest';
import {
  type RemittanceTransaction,
  remittanceServiceFee,
  remittanceShortage,
  summarizeRemittances,
} from './remittance.ts';

// The rest above whole thousands is judged in centavos: 1000.5 leaves 50 centavos, which already
// cost the low fee, 20 + 10 = 30, and 1501 leaves ₱501, which costs the mid fee, 20 + 15 = 35.
test.each([
  [0, 0],
  [500, 10],
  [1000, 20],
  [1000.5, 30],
  [1500, 30],
  [1501, 35],
  [2000, 40],
])('the service fee of %d is %d', (amount, fee) => {
  expect(remittanceServiceFee(amount, { remitFeeLow: 10, remitFeeMid: 15, remitFeePerK: 20 })).toBe(fee);
});

type Moved = Pick<RemittanceTransaction, 'direction' | 'customerPaymentMethod' | 'feePaymentMethod'> &
  Partial<Pick<RemittanceTransaction, 'status'>>;
test.each<[Moved, string | undefined]>([
  [{ direction: 'receive', customerPaymentMethod: 'cash', feePaymentMethod: 'cash' }, '₱4,900.00 but only ₱0.00'],
  [{ direction: 'receive', customerPaymentMethod: 'ewallet', feePaymentMethod: 'ewallet' }, '₱5,000.00 but only ₱0.00'],
  [{ direction: 'send', customerPaymentMethod: 'cash', feePaymentMethod: 'cash' }, '₱5,000.00 but only ₱4,999.99'],
  [{ direction: 'send', customerPaymentMethod: 'ewallet', feePaymentMethod: 'cash' }, undefined],
  [{ direction: 'receive', customerPaymentMethod: 'cash', feePaymentMethod: 'cash', status: 'failed' }, undefined],
])('the remittance %o is refused only if the shop lacks the money', (moved, shortage) => {
  // Negative cash must be shown as ₱0.00, and the e-wallet is one centavo short of 5000. A fee
  // paid in cash reduces what a cash-out takes from the drawer, 5000 - 100 = 4900.
  const balance = { expectedCash: -20, expectedEwallet: 4999.99 };
  const told = remittanceShortage({ ...moved, amount: 5000, serviceFee: 100 }, balance);
  if (shortage) expect(told).toContain(shortage);
  else expect(told).toBeUndefined();
});

test('a send adds cash and takes e-money, a receive does the opposite, and fees stay where they were paid', () => {
  const send = { direction: 'send', customerPaymentMethod: 'cash', feePaymentMethod: 'cash' } as const;
  const receive = { direction: 'receive', customerPaymentMethod: 'cash', feePaymentMethod: 'ewallet' } as const;
  const byEwallet = { ...send, customerPaymentMethod: 'ewallet' } as const;
  const of = (...moved: Parameters<typeof summarizeRemittances>[0]) => summarizeRemittances(moved);
  expect(of({ ...send, amount: 1000, serviceFee: 20 })).toMatchObject({
    cash: 1020,
    ewallet: -1000,
    fees: 20,
    sent: 1,
  });
  expect(of({ ...receive, amount: 500, serviceFee: 10 })).toMatchObject({ cash: -500, ewallet: 510, received: 1 });
  // The customer's e-money comes in and goes out again, so only the cash fee changes a balance,
  // while the principal still counts the 700.
  expect(of({ ...byEwallet, amount: 700, serviceFee: 15 })).toMatchObject({ cash: 15, ewallet: 0, principal: 700 });
});
