import { expect, test } from 'vitest';
import type { StoredClose } from './closingReport.ts';
import type { CashFundAdjustment } from './register.ts';
import { varianceToday } from './varianceToday.ts';

const entry = (time: string, amount: number) => ({ time, amount });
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

test.each<[string, CashFundAdjustment[], CashFundAdjustment[], { cash: number; ewallet: number }]>([
  ['as it was', [payIn, expense], [byWallet], { cash: -765, ewallet: 143 }],
  ['with the expense as it was paid', [payIn, entry('10:00', -850)], [byWallet], { cash: 0, ewallet: 143 }],
  ['without money that never came in', [expense], [byWallet], { cash: -565, ewallet: 143 }],
  ['with an expense by e-wallet that was less', [payIn, expense], [entry('11:00', -10)], { cash: -765, ewallet: 123 }],
  [
    'with what it got for goods that came back elsewhere',
    [payIn, expense, { ...entry('12:00', 300), reason: 'Refund 261228-1, paid elsewhere', isAutomatic: true }],
    [byWallet, { ...entry('12:01', -300), isAutomatic: true }],
    { cash: -765, ewallet: 143 },
  ],
])('a register that was short, %s', (_, adjustments, ewalletAdjustments, variance) => {
  expect(varianceToday({ snapshot }, { adjustments, ewalletAdjustments })).toEqual(variance);
});

test('nobody has counted the e-wallets, and older closes keep no entries', () => {
  const register = { adjustments: [expense], ewalletAdjustments: [byWallet] };
  const uncounted = { ...snapshot, ewalletVariance: null } as StoredClose;
  expect(varianceToday({ snapshot: uncounted }, { ...register, ewalletAdjustments: [] }).ewallet).toBe(0);
  expect(varianceToday({ snapshot: { variance: -5 } }, register)).toEqual({ cash: -5, ewallet: 0 });
});
