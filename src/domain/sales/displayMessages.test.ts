import { expect, test } from 'vitest';
import { indexPromotions } from '../catalog/promotions.ts';
import { allSavings, displayCart, formatDisplayMoney, readDisplayCompletion } from './displayMessages.ts';
import { line, settings } from './pricing.fixtures.ts';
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

const terms = { promotions: indexPromotions([]), orderDiscPct: 0, tier: null, redeemPoints: 0 };
const sale = {
  payment: { method: 'credit', cashReceived: 0, ewalletProvider: 'GCash', ewalletRef: '', split: {} },
  isPaying: true,
  heldAccounts: [],
} as const;

test.each([
  ['true', 30],
  ['false', 0],
] as const)('a sale of ₱30 on credit, with the loyalty programme set to %s, announces %d points', (isOn, points) => {
  const cart = displayCart({
    ...sale,
    totals: calcTotals([line(1, 1)], terms),
    customer: { name: 'Ben', loyaltyTier: 'bronze', loyaltyPointsBalance: 0 },
    settings: { loyaltyEnabled: isOn, loyaltyEarnPerDollar: 1 },
  });
  expect(cart.loyalty).toMatchObject({ customerName: 'Ben', earnPreview: points });
});

test('the savings of a customer include redeemed points and the discount of their tier', () => {
  const loyal = { ...terms, settings, orderDiscPct: 10, tier: 'gold', redeemPoints: 400 } as const;
  // ₱120 less 10 % is ₱108, less 400 points is ₱104, less 5 % is ₱98.80.
  const cart = displayCart({ ...sale, totals: calcTotals([line(1, 4)], loyal) });
  expect([cart.subtotal, allSavings(cart), cart.total]).toEqual([120, 21.2, 98.8]);
});
