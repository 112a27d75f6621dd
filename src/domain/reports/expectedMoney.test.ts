/*
 * Checks the cash and e-money that registers should hold, mainly when accounts pass from shift to
 * shift. Such money must count once while it stays in the registers, and again after a hand-off
 * took it out. The tests override parts of the empty record `nothing`, so other sources add zero.
 */
import { expect, test } from 'vitest';
import type { CashFund, CashFundAdjustment } from '../register/register.ts';
import { expectedCashEwallet, type RecordedMoney } from './expectedMoney.ts';

const nothing: RecordedMoney = { sales: [], creditPayments: { cash: 0, ewallet: 0 }, registers: [], remittances: [] };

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

test('nothing recorded is nothing expected', () => {
  expect(expectedCashEwallet(nothing)).toEqual({
    expectedCash: 0,
    expectedEwallet: 0,
    openingCash: 0,
    openingEwallet: 0,
    ewalletByAccount: [],
  });
});

test('the next shift opens an account with the same money, also after a hand-off', () => {
  // The second shift finds `a` still held, so its 650 is ignored and 500 remains. Opening cash has
  // no such rule: 1000 + 1000.
  const passedOn = { registers: [register({ a: 500 }), register({ a: 650 })] };
  expect(expectedCashEwallet({ ...nothing, ...passedOn })).toMatchObject({ openingCash: 2000, openingEwallet: 500 });

  const handOff = { type: 'handoff', ewalletAccountSyncId: 'a', amount: -300, openAmount: 200 } as const;
  const sales = [{ accountId: 'a', cash: 0, ewallet: 100 }];
  // No opening is listed, so the 200 comes from the hand-off entry: 200 + 100 - 300 = 0.
  const handedOff = { sales, registers: [register({}, [handOff])] };
  expect(expectedCashEwallet({ ...nothing, ...handedOff })).toMatchObject({ expectedEwallet: 0 });
  const takenOver = { sales, registers: [...handedOff.registers, register({ a: 300 })] };
  expect(expectedCashEwallet({ ...nothing, ...takenOver })).toMatchObject({
    expectedEwallet: 300,
    ewalletByAccount: [{ accountId: 'a', balance: 300 }],
  });
});

test('an account that changes hands in the middle of two shifts keeps what it held', () => {
  const at = (hour: number) => `2026-12-24T0${hour}:00:00.000Z`;
  const entry = (hour: number, amount: number, more = {}) => ({
    ewalletAccountSyncId: 'a',
    time: at(hour),
    amount,
    ...more,
  });
  const ben = { ...register({}, [entry(3, -1000, { type: 'handoff', openAmount: 1000 })]), openTime: at(2) };
  // She opened before him, took the account after him, and hands it off herself later.
  const ana = { ...register({}, [entry(4, 1000)]), openTime: at(1) };
  // Taken at hour 4, after Ben's hand-off at 3. If her opening of 0 counted from hour 1, it would
  // hold the account first and Ben's 1000 would be skipped.
  ana.ewalletOpenings = [{ accountId: 'a', openAmount: 0, openedAt: at(4) }];
  const expected = {
    openingEwallet: 1000,
    expectedEwallet: 1000,
    ewalletByAccount: [{ accountId: 'a', balance: 1000 }],
  };
  expect(expectedCashEwallet({ ...nothing, registers: [ana, ben] })).toMatchObject(expected);
  const entries = [entry(4, 1000), entry(5, -1000, { type: 'handoff', openAmount: 0 })];
  // She gains 1000 and hands it off again, as Ben did with his opening 1000, so nothing is left.
  const gone = { ...register({}, entries), openTime: at(1) };
  expect(expectedCashEwallet({ ...nothing, registers: [gone, ben] })).toMatchObject({ expectedEwallet: 0 });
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
  const money = { ...nothing, creditPayments: { cash: 20, ewallet: 0.004 } };
  // Cash is 20 + 100 + 15. E-money is -100 + 15 + 0.004; the last part names no account and is too
  // small to be listed, but stays in the total.
  expect(expectedCashEwallet({ ...money, remittances: [cashIn, byEwallet] })).toMatchObject({
    expectedCash: 135,
    expectedEwallet: -84.996,
    ewalletByAccount: [{ accountId: 'a', balance: -85 }],
  });
});
