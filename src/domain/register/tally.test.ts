/*
 * Runs the tally of a register and the comparison with a typed count on one shared sample day.
 * Most tests replace parts of that day, so that a single rule decides the result, and work out the
 * expected money by hand. The tally is computed once for the tests that use the whole day, and the
 * others make their own. A change to the sample day therefore moves the numbers in several tests.
 */
import { expect, test } from 'vitest';
import { day } from './day.fixtures.ts';
import { overdrawRefusal } from './drawer.ts';
import { accountsToCount, compareCount, expensesByCategory, tallyRegister } from './tally.ts';

const { register } = day;
const tally = tallyRegister(day);

test('a day with every kind of entry adds up', () => {
  // An order paid in parts counts under each method, and the total also includes voided orders, so
  // the three counts need not add up to 6. Expenses of 80 are 50 from the drawer, 305 - 255, and
  // 30 from the e-wallet.
  expect(tally).toMatchObject({
    cashSales: 295.25,
    ewalletSales: 100,
    creditSales: 100,
    cashOrderCount: 3,
    ewalletOrderCount: 2,
    creditOrderCount: 2,
    totalOrderCount: 6,
    voidsTotal: 1000,
    // The refund of the credit sale lowers the debt, not the drawer.
    cashRefunds: 5,
    adjustmentTotal: 255,
    nonExpenseAdjustmentTotal: 305,
    expenseTotal: 80,
    remittance: { cash: 190, ewallet: -160, fees: 30, count: 3 },
    prepaidLoad: { cash: 105, ewallet: -100, fees: 5, count: 1 },
    // Includes the account that was handed off.
    openEwalletAmount: 540,
    expectedCash: 1000 + 295.25 + 70 + 255 + 190 - 5,
    expectedEwallet: 540 + 100 + 25 - 150 - 160,
    showsEwallet: true,
  });
  expect(tally.ewalletAccounts).toMatchObject([
    // Includes money without an account, because the other account was handed off.
    { accountId: 'A', label: 'Counter ··4821 (GCash)', expected: 500 + 80 - 160 - 110 + 20 + 25 },
  ]);
  expect(expensesByCategory(tally.expenseEntries)).toEqual([
    { category: 'Supplies', amount: 50 },
    { category: 'Uncategorised', amount: 30 },
  ]);
});

test('an e-wallet payment of a debt is expected in the only account of the shift', () => {
  // Dropping the e-wallet entries also drops the handoff, which leaves A as the only account and
  // its opening 500 untouched.
  const one = { ...register, ewalletAdjustments: [] };
  const { ewalletAccounts } = tallyRegister({ ...day, register: one, orders: [], remittances: [] });
  expect(ewalletAccounts).toMatchObject([{ accountId: 'A', parts: { utang: 25 }, expected: 525 }]);
});

test('a count is compared with the expected money to the centavo', () => {
  // These pieces are worth 1805.25.
  const denomCounts = { b1000: '1', b500: '1', b200: '1', b100: '1', c5: '1', c025: '1', b20: 'x' };
  expect(accountsToCount(tally.ewalletAccounts).map(({ accountId }) => accountId)).toEqual(['A']);
  // A blank balance is not a count of zero: the e-wallet results stay null. The unreadable "x"
  // adds nothing to the cash.
  const noWallet = compareCount(tally, { denomCounts, ewalletActuals: { A: ' ' } });
  expect(noWallet).toMatchObject({ actualCash: 1805.25, variance: 0, actualEwallet: null, ewalletVariance: null });
  // No pieces at all count as 0 in cash, so the whole 1805.25 is short. Account A should hold 355,
  // so 345 is 10 short.
  const counted = compareCount(tally, { denomCounts: {}, ewalletActuals: { A: '345' } });
  expect(counted).toMatchObject({ actualCash: 0, variance: -1805.25, actualEwallet: 345, ewalletVariance: -10 });
  expect(counted.accounts.map(({ variance }) => variance)).toEqual([-10]);
});

test('with two accounts, a debt payment may be in either, and is short only if it is in neither', () => {
  // Returns the variance of each account row and then that of the whole e-wallet. The null among
  // them is the row for the 25 that was recorded without an account, which nobody can count.
  const count = (ewalletActuals: Record<string, string>, openAmount = 300) => {
    const ewalletOpenings = [...register.ewalletOpenings, { accountId: 'B', openAmount, openedAt: null }];
    const two = { ...register, adjustments: [], ewalletAdjustments: [], ewalletOpenings };
    const tally = tallyRegister({ ...day, register: two, orders: [], remittances: [] });
    const { accounts, ewalletVariance } = compareCount(tally, { denomCounts: {}, ewalletActuals });
    return [...accounts.map(({ variance }) => variance), ewalletVariance];
  };
  expect(count({ A: '500', B: '325' })).toEqual([0, 0, null, 0]);
  // Only 25 of the 30 too much in B can be the debt payment, so 5 remains as a surplus.
  expect(count({ A: '500', B: '330' })).toEqual([0, 5, null, 5]);
  // Each account matches its own expected amount, but both were counted and the 25 turned up in
  // neither, so only the total is short: 800 - 825.
  expect(count({ A: '500', B: '300' })).toEqual([0, 0, null, -25]);
  // Nobody is asked to count B, because it should be empty.
  expect(count({ A: '500' }, 0)).toEqual([0, null, 0]);
});

test('a debt payment is expected in the account that was open at the time', () => {
  const sales = { orders: [], remittances: [] };
  const count = (createdAt: string, actual: string) => {
    const ledger = [{ type: 'payment', paymentMethod: 'ewallet', amount: 25, createdAt }] as const;
    return compareCount(tallyRegister({ ...day, ...sales, ledger }), {
      denomCounts: {},
      ewalletActuals: { A: actual },
    });
  };
  // Account A has 390 without the payment. B was handed off at minute 17.
  const [whileBoth, afterwards] = ['2026-12-23T01:16:00.000Z', '2026-12-23T01:18:00.000Z'];
  // While two accounts were open the payment belongs to neither, and the 25 may have left with B.
  // A is therefore right both without it and with it, 390 + 25 = 415.
  expect(count(whileBoth, '390').ewalletVariance).toBe(0);
  expect(count(whileBoth, '415').ewalletVariance).toBe(0);
  expect(count(whileBoth, '389').ewalletVariance).toBe(-1);
  // After the handoff only A could receive the payment, so A should hold 415.
  expect(count(afterwards, '390').ewalletVariance).toBe(-25);
});

test('a drawer can pay out no more than it should hold', () => {
  const held = { expectedCash: 1200, expectedEwallet: -5 };
  const refusal = overdrawRefusal(held, { amount: 1200.01, side: 'cash' });
  expect(refusal).toBe("Can't take ₱1,200.01 — only ₱1,200.00 in the cash drawer. A drawer can't go negative.");
  // The amounts are compared in centavos, so a fraction of one is no overdraft.
  expect(overdrawRefusal(held, { amount: 1200.0005, side: 'cash' })).toBeUndefined();
  expect(overdrawRefusal(held, { amount: 1, side: 'ewallet' })).toContain('only ₱0.00 in the e-wal');
});

test('an old register without named accounts counts its one e-wallet', () => {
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
  // Without named accounts, the row with a null account is the one to count, and compareCount
  // finds its typed balance through accountKey.
  const counted = compareCount({ ...rest, ewalletAccounts }, { denomCounts: {}, ewalletActuals: { '': '500' } });
  expect(counted).toMatchObject({ actualEwallet: 500, ewalletVariance: 0 });
});
