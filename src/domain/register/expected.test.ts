import { expect, test } from 'vitest';
import { expectedMoney, type ShiftOrder, type TakenMoney } from './expected.ts';
import type { CashFund, CashFundAdjustment } from './register.ts';

const nothing: TakenMoney = { orders: [], payments: { cash: 0, ewallet: [] }, registers: [], remittances: [] };

function register(openings: Record<string, number>, ewalletAdjustments: Partial<CashFundAdjustment>[] = []): CashFund {
  const ewalletOpenings = Object.entries(openings).map(([accountId, openAmount]) => ({ accountId, openAmount }));
  return {
    openAmount: 1000,
    openEwalletAmount: null,
    ewalletAccountSyncId: null,
    adjustments: [],
    ewalletAdjustments,
    ewalletOpenings,
  } as unknown as CashFund;
}

test('without records nothing is expected', () => {
  expect(expectedMoney(nothing)).toEqual({
    expectedCash: 0,
    expectedEwallet: 0,
    openAmount: 0,
    openEwalletAmount: 0,
    ewalletAccounts: [],
  });
});

test('an account that passes to the next shift counts once, also after a hand-off', () => {
  const passedOn = { registers: [register({ a: 500 }), register({ a: 650 })] };
  expect(expectedMoney({ ...nothing, ...passedOn })).toMatchObject({ openAmount: 2000, openEwalletAmount: 500 });

  const handOff = { type: 'handoff', ewalletAccountSyncId: 'a', amount: -300, openAmount: 200 } as const;
  const orders = [{ paymentMethod: 'ewallet', total: 100, refundedTotal: 0, ewalletAccountSyncId: 'a' } as ShiftOrder];
  const handedOff = { orders, registers: [register({}, [handOff])] };
  expect(expectedMoney({ ...nothing, ...handedOff })).toMatchObject({ expectedEwallet: 0 });
  const takenOver = { orders, registers: [...handedOff.registers, register({ a: 300 })] };
  expect(expectedMoney({ ...nothing, ...takenOver })).toMatchObject({
    expectedEwallet: 300,
    ewalletAccounts: [{ accountId: 'a', expected: 300 }],
  });
});

test('an account that changes hands between two open registers counts once', () => {
  const at = (hour: number) => `2026-12-24T0${hour}:00:00.000Z`;
  const entry = (hour: number, amount: number, more = {}) => ({
    ewalletAccountSyncId: 'a',
    time: at(hour),
    amount,
    ...more,
  });
  const ben = { ...register({}, [entry(3, -1000, { type: 'handoff', openAmount: 1000 })]), openTime: at(2) };
  // Ana opened her register before Ben, and took over the account after him. In `gone`, she has handed it off again.
  const ana = { ...register({}, [entry(4, 1000)]), openTime: at(1) };
  ana.ewalletOpenings = [{ accountId: 'a', openAmount: 0, openedAt: at(4) }];
  const expected = {
    openEwalletAmount: 1000,
    expectedEwallet: 1000,
    ewalletAccounts: [{ accountId: 'a', expected: 1000 }],
  };
  expect(expectedMoney({ ...nothing, registers: [ana, ben] })).toMatchObject(expected);
  const entries = [entry(4, 1000), entry(5, -1000, { type: 'handoff', openAmount: 0 })];
  const gone = { ...register({}, entries), openTime: at(1) };
  expect(expectedMoney({ ...nothing, registers: [gone, ben] })).toMatchObject({ expectedEwallet: 0 });
});

test('the pay-in by which an open register takes over an account is not new money', () => {
  const at = (hour: number) => `2026-12-24T0${hour}:00:00.000Z`;
  const before = { ...register({ a: 500 }), openTime: at(1) };
  const after = (entry: Partial<CashFundAdjustment>, ...more: Partial<CashFundAdjustment>[]) => ({
    ...register({}, [{ ewalletAccountSyncId: 'a', time: at(3), ...entry }, ...more]),
    openTime: at(2),
    ewalletOpenings: [{ accountId: 'a', openAmount: 0, openedAt: at(3) }],
  });
  const expected = (...registers: CashFund[]) => expectedMoney({ ...nothing, registers }).expectedEwallet;
  const taken = after({ amount: 500 }, { ewalletAccountSyncId: 'a', time: at(4), amount: 20 });
  expect(expected(taken)).toBe(520);
  expect(expected(before, taken, after({ amount: 520 }))).toBe(520);
  // A pay-out as the first entry really takes money out.
  expect(expected(before, after({ amount: -100, reason: '📱 Load 0917' }))).toBe(400);
  expect(expected(before, after({ amount: 105, reason: '📱 Load 0917' }))).toBe(605);
  // Very old registers stored neither accounts nor times, so their pay-ins count as new money.
  expect(expected(register({}, [{ amount: 500 }]), register({}, [{ amount: 20 }]))).toBe(520);
});

test('a cash-in moves e-money out and cash in; a fee stays where it was paid', () => {
  const cashIn = {
    direction: 'send',
    customerPaymentMethod: 'cash',
    feePaymentMethod: 'cash',
    amount: 100,
    serviceFee: 15,
    ewalletAccountSyncId: 'a',
  } as const;
  const byEwallet = { ...cashIn, customerPaymentMethod: 'ewallet', feePaymentMethod: 'ewallet' } as const;
  const money = { ...nothing, payments: { cash: 20, ewallet: [{ accountId: null, amount: 0.004 }] } };
  expect(expectedMoney({ ...money, remittances: [cashIn, byEwallet] })).toMatchObject({
    expectedCash: 135,
    expectedEwallet: -84.996,
    ewalletAccounts: [{ accountId: 'a', expected: -85 }],
  });
});
