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
  const passedOn = { registers: [register({ a: 500 }), register({ a: 650 })] };
  expect(expectedCashEwallet({ ...nothing, ...passedOn })).toMatchObject({ openingCash: 2000, openingEwallet: 500 });

  const handOff = { type: 'handoff', ewalletAccountSyncId: 'a', amount: -300, openAmount: 200 } as const;
  const sales = [{ accountId: 'a', cash: 0, ewallet: 100 }];
  const handedOff = { sales, registers: [register({}, [handOff])] };
  expect(expectedCashEwallet({ ...nothing, ...handedOff })).toMatchObject({ expectedEwallet: 0 });
  const takenOver = { sales, registers: [...handedOff.registers, register({ a: 300 })] };
  expect(expectedCashEwallet({ ...nothing, ...takenOver })).toMatchObject({
    expectedEwallet: 300,
    ewalletByAccount: [{ accountId: 'a', balance: 300 }],
  });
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
  expect(expectedCashEwallet({ ...money, remittances: [cashIn, byEwallet] })).toMatchObject({
    expectedCash: 135,
    expectedEwallet: -84.996,
    ewalletByAccount: [{ accountId: 'a', balance: -85 }],
  });
});
