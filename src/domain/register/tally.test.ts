import { expect, test } from 'vitest';
import { drawerBalance, overdrawRefusal } from './drawer.ts';
import type { CashFund } from './register.ts';
import type { RemittanceTransaction } from './remittance.ts';
import { compareCount, countedAccounts, expensesByCategory, type ShiftOrder, tallyRegister } from './tally.ts';

const at = (minute: number) => `2026-12-23T01:${minute}:00.000Z`;
const load = { reason: '📱 Load 0917' };

/** One day with all that can happen at a register. */
const register: CashFund = {
  id: 1,
  branchId: 2,
  deviceId: 'till',
  userId: 2,
  userName: 'Ana Reyes',
  date: '2026-12-23',
  openAmount: 1000,
  openEwalletAmount: 500,
  openTime: at(10),
  closeAmount: null,
  closeTime: null,
  adjustments: [
    { time: at(11), amount: 200, reason: 'Change' },
    { time: at(12), amount: 105, ...load },
    { time: at(13), amount: -50, type: 'expense', category: 'Supplies' },
  ],
  ewalletAdjustments: [
    { time: at(14), amount: -100, ...load, ewalletAccountSyncId: 'A' },
    { time: at(15), amount: -30, type: 'expense', ewalletAccountSyncId: 'A' },
    { time: at(16), amount: 20, ewalletAccountSyncId: 'A' },
    { time: at(17), amount: -40, type: 'handoff', ewalletAccountSyncId: 'B', handoffBalance: 40, openAmount: 40 },
  ],
  ewalletAccountSyncId: 'A',
  ewalletOpenings: [{ accountId: 'A', openAmount: 500, openedAt: at(10) }],
};

const sold = (order: Partial<ShiftOrder>): ShiftOrder => ({
  paymentMethod: 'cash',
  total: 100,
  splitCashAmount: null,
  splitEwalletAmount: null,
  splitCreditAmount: null,
  voidedAt: null,
  refundMethod: null,
  refundedTotal: 0,
  ewalletAccountSyncId: null,
  ...order,
});

const orders = [
  sold({ total: 250.25 }),
  sold({ paymentMethod: 'ewallet', total: 80, ewalletAccountSyncId: 'A' }),
  sold({ paymentMethod: 'split', total: 60, splitCashAmount: 30, splitEwalletAmount: 20, splitCreditAmount: 10 }),
  sold({ paymentMethod: 'credit', total: 90, refundMethod: 'cash', refundedTotal: 90 }),
  sold({ total: 15, refundMethod: 'cash', refundedTotal: 5 }),
  sold({ total: 1000, voidedAt: at(20) }),
];

const moved = (remittance: Partial<RemittanceTransaction>) =>
  ({
    direction: 'send',
    customerPaymentMethod: 'cash',
    feePaymentMethod: 'cash',
    ewalletAccountSyncId: 'A',
    ...remittance,
  }) as RemittanceTransaction;

const remittances = [
  moved({ amount: 300, serviceFee: 10 }),
  moved({ direction: 'receive', amount: 120, serviceFee: 5, feePaymentMethod: 'ewallet' }),
  moved({ customerPaymentMethod: 'ewallet', amount: 999, serviceFee: 15, feePaymentMethod: 'ewallet' }),
];

const ledger = [
  { type: 'payment', paymentMethod: 'cash', amount: 70 },
  { type: 'payment', paymentMethod: 'ewallet', amount: 25 },
  { type: 'charge', paymentMethod: null, amount: 90 },
] as const;

const account = {
  id: 'A',
  label: 'Counter',
  provider: 'GCash',
  last4: '4821',
  phoneNumber: '',
  active: true,
  qrCodeBase64: '',
};
const tally = tallyRegister({ register, orders, remittances, ledger, accounts: [account] });

test('a day with every kind of entry adds up', () => {
  expect(tally).toMatchObject({
    cashSales: 295.25,
    ewalletSales: 100,
    creditSales: 100,
    cashOrderCount: 3,
    ewalletOrderCount: 2,
    creditOrderCount: 2,
    totalOrderCount: 6,
    voidsTotal: 1000,
    // The credit sale that came back lowers the debt, not the drawer.
    cashRefunds: 5,
    adjustmentTotal: 255,
    nonExpenseAdjustmentTotal: 305,
    expenseTotal: 80,
    remittance: { cash: 190, ewallet: -160, fees: 30, count: 3 },
    prepaidLoad: { cash: 105, ewallet: -100, fees: 5, count: 1 },
    // With the account that was handed off.
    openEwalletAmount: 540,
    expectedCash: 1000 + 295.25 + 70 + 255 + 190 - 5,
    expectedEwallet: 540 + 100 + 25 - 150 - 160,
    showsEwallet: true,
  });
  expect(tally.ewalletAccounts).toMatchObject([
    { accountId: 'A', label: 'Counter ··4821 (GCash)', expected: 500 + 80 - 160 - 110 },
    { accountId: null, label: 'Unassigned / legacy', expected: 20 + 25 },
  ]);
  expect(expensesByCategory(tally.expenseEntries)).toEqual([
    { category: 'Supplies', amount: 50 },
    { category: 'Uncategorised', amount: 30 },
  ]);
});

test('what was counted is compared to the centavo; money without an account is taken as present', () => {
  // 1805.25
  const denomCounts = { b1000: '1', b500: '1', b200: '1', b100: '1', c5: '1', c025: '1', b20: 'x' };
  expect(countedAccounts(tally.ewalletAccounts).map(({ accountId }) => accountId)).toEqual(['A']);
  const noWallet = compareCount(tally, { denomCounts, ewalletActuals: { A: ' ' } });
  expect(noWallet).toMatchObject({ actualCash: 1805.25, variance: 0, actualEwallet: null, ewalletVariance: null });
  const counted = compareCount(tally, { denomCounts: {}, ewalletActuals: { A: '300' } });
  expect(counted).toMatchObject({ actualCash: 0, variance: -1805.25, actualEwallet: 345, ewalletVariance: -10 });
  expect(counted.accounts.map(({ variance }) => variance)).toEqual([-10, null]);
});

test('a drawer pays out what it should hold and no more; beside the till voided sales count as well', () => {
  const refusal = overdrawRefusal({ expectedCash: 1200, expectedEwallet: -5 }, 1200.01, 'cash');
  expect(refusal).toBe("Can't take ₱1,200.01 — only ₱1,200.00 in the cash drawer. A drawer can't go negative.");
  expect(overdrawRefusal({ expectedCash: 1200, expectedEwallet: -5 }, 1200.0005, 'cash')).toBeUndefined();
  expect(overdrawRefusal({ expectedCash: 1200, expectedEwallet: -5 }, 1, 'ewallet')).toContain(
    'only ₱0.00 in the e-wal',
  );
  const balance = drawerBalance({ register, orders, remittances, ledger, accounts: [] });
  expect(balance).toEqual({ expectedCash: tally.expectedCash + 1000, expectedEwallet: tally.expectedEwallet });
});

test('a register from before accounts had names counts its one e-wallet', () => {
  const old = { ...register, adjustments: [], ewalletAdjustments: [], ewalletOpenings: [], ewalletAccountSyncId: null };
  const { ewalletAccounts, ...rest } = tallyRegister({
    register: old,
    orders: [],
    remittances: [],
    ledger: [],
    accounts: [],
  });
  expect([rest.expectedEwallet, rest.expectedCash]).toEqual([500, 1000]);
  expect(ewalletAccounts).toMatchObject([{ accountId: null, expected: 500 }]);
  const counted = compareCount({ ...rest, ewalletAccounts }, { denomCounts: {}, ewalletActuals: { '': '500' } });
  expect(counted).toMatchObject({ actualEwallet: 500, ewalletVariance: 0 });
});
