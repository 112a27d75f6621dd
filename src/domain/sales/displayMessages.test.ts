import { expect, test } from 'vitest';
import { indexPromotions } from '../catalog/promotions.ts';
import { displayCart, formatDisplayMoney, readDisplayCompletion } from './displayMessages.ts';
import { line } from './pricing.fixtures.ts';
import { calcTotals } from './pricing.ts';

test.each([
  [
    { type: 'sale-complete', total: 54, cashReceived: 100, changeDue: 46, payMethod: 'cash' },
    { kind: 'sale', total: 54, cashReceived: 100, changeDue: 46, payMethod: 'cash' },
  ],
  [
    { type: 'sale-complete', total: '54', cashReceived: '100' },
    { kind: 'sale', total: 0, cashReceived: null, changeDue: null, payMethod: null },
  ],
  [
    { type: 'remittance-txn', direction: 'out', amount: 1500, serviceFee: 30, total: 1530, payMethod: 'card' },
    {
      kind: 'remittance',
      direction: 'send',
      platform: 'GCash',
      amount: 1500,
      serviceFee: 30,
      total: 1530,
      payMethod: 'cash',
    },
  ],
  [
    { type: 'load-txn', payMethod: 'ewallet' },
    { kind: 'load', amount: 0, fee: 0, total: 0, payMethod: 'ewallet' },
  ],
  [{ type: 'pong' }, undefined],
  [{}, undefined],
])('%j is read as %j, whatever version of the page sent it', (message, completion) => {
  expect(readDisplayCompletion(message)).toEqual(completion);
});

test.each([
  [1234.5, '₱1,234.50'],
  [-12, '-₱12.00'],
  [-0.001, '₱0.00'],
])('%d is written as %s', (amount, text) => {
  expect(formatDisplayMoney(amount, '₱')).toBe(text);
});

test.each([
  ['true', 30],
  ['false', 0],
] as const)('a sale of ₱30 on credit, with the loyalty programme set to %s, announces %d points', (isOn, points) => {
  const terms = { promotions: indexPromotions([]), orderDiscPct: 0, tier: null, redeemPoints: 0 };
  const cart = displayCart({
    totals: calcTotals([line(1, 1)], terms),
    payment: { method: 'credit', cashReceived: 0, ewalletProvider: 'GCash', ewalletRef: '', split: {} },
    isPaying: true,
    heldAccounts: [],
    customer: { name: 'Ben', loyaltyTier: 'bronze', loyaltyPointsBalance: 0 },
    settings: { loyaltyEnabled: isOn, loyaltyEarnPerDollar: 1 },
  });
  expect(cart.loyalty).toMatchObject({ customerName: 'Ben', earnPreview: points });
});
