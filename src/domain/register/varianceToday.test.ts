/*
 * Covers two helpers that explain the variance of a closed register afterwards. The first compares
 * the entries saved at the close with the present ones and corrects the stored variance; the
 * second looks among later entries for a sale that could account for missing cash.
 */
import { expect, test } from 'vitest';
import type { StoredClose } from './closingReport.ts';
import type { CashFundAdjustment } from './register.ts';
import { correctedVariance, possibleDoubleSale } from './varianceToday.ts';

const entry = (time: string, amount: number) => ({ time, amount });
/**
 * Holds just the fields that these tests need, hence the cast. The payment source tells which of
 * the two present lists an expense belongs to.
 */
const snapshot = {
  variance: -765,
  ewalletVariance: 143,
  payInOutEntries: [entry('09:00', 200)],
  expenseEntries: [
    { ...entry('10:00', -85), paymentSource: 'cash' },
    { ...entry('11:00', -30), paymentSource: 'ewallet' },
  ],
} as unknown as StoredClose;
const [payIn, expense, byWallet] = [entry('09:00', 200), entry('10:00', -85), entry('11:00', -30)];

// A variance moves against the change in expected money. Raising the expense from 85 to 850 lowers
// the expected cash by 765, so -765 becomes 0; shrinking the e-wallet expense by 20 turns 143 into
// 123.
test.each<[string, CashFundAdjustment[], CashFundAdjustment[], { cash: number; ewallet: number }]>([
  ['none', [payIn, expense], [byWallet], { cash: -765, ewallet: 143 }],
  ['an expense got its correct amount', [payIn, entry('10:00', -850)], [byWallet], { cash: 0, ewallet: 143 }],
  ['a pay-in was deleted', [expense], [byWallet], { cash: -565, ewallet: 143 }],
  ['an e-wallet expense got smaller', [payIn, expense], [entry('11:00', -10)], { cash: -765, ewallet: 123 }],
  [
    'another register paid a refund, which is ignored',
    [payIn, expense, { ...entry('12:00', 300), reason: 'Refund 261228-1, paid elsewhere', isAutomatic: true }],
    [byWallet, { ...entry('12:01', -300), isAutomatic: true }],
    { cash: -765, ewallet: 143 },
  ],
])(
  'the variance of a closed register is right after later changes: %s',
  (_, adjustments, ewalletAdjustments, variance) => {
    expect(correctedVariance({ snapshot }, { adjustments, ewalletAdjustments })).toEqual(variance);
  },
);

test('uncounted e-wallets and older closes without entries have no correction', () => {
  const register = { adjustments: [expense], ewalletAdjustments: [byWallet] };
  const uncounted = { ...snapshot, ewalletVariance: null } as StoredClose;
  expect(correctedVariance({ snapshot: uncounted }, { ...register, ewalletAdjustments: [] }).ewallet).toBe(0);
  // Without saved entries there is nothing to compare, so the present expense must not change the
  // -5.
  expect(correctedVariance({ snapshot: { variance: -5 } }, register)).toEqual({ cash: -5, ewallet: 0 });
});

// A sale fits from half to double its amount, so 300 fits from 150 and 495 up to 990. If both fit,
// the nearer one is expected.
test.each<[missing: number, number | undefined]>([
  [500, 495],
  [280, 300],
  [990, 495],
  [990.05, undefined],
  [150, 300],
  [149.95, undefined],
  [0, undefined],
])('if %d is missing, the sale that may have been entered twice is the one of %s', (missing, amount) => {
  // The first and last entries have exactly 500 but must not be chosen: one is from before the
  // close, the other is automatic.
  const adjustments = [
    { ...entry('2026-12-28T09:00:00.000Z', 500), cashSaleBack: 500 },
    { ...entry('2026-12-28T11:00:00.000Z', 0), cashSaleBack: 300 },
    { ...entry('2026-12-28T12:00:00.000Z', 495), cashSaleBack: 495 },
    { ...entry('2026-12-28T13:00:00.000Z', 500), isAutomatic: true },
  ];
  expect(possibleDoubleSale(missing, { closedAt: '2026-12-28T10:00:00.000Z' }, { adjustments })).toBe(amount);
});
