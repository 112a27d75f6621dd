/*
 * Sample data for one shift at a register: its adjustments, orders, remittances and credit ledger.
 * The parts refer to each other by the e-wallet account id "A", so an id has to be changed
 * everywhere at once. The amounts differ enough to show which entry went into a sum.
 */
import type { EwalletAccount } from '../store/settings.ts';
import type { ShiftOrder } from './expected.ts';
import type { CashFund } from './register.ts';
import type { RemittanceTransaction } from './remittance.ts';
import type { Shift } from './tally.ts';

/**
 * Takes a minute of two digits, 10 to 59; a single digit would not give a valid ISO time.
 */
const at = (minute: number) => `2026-12-23T01:${minute}:00.000Z`;
/**
 * Shared by two adjustments: 105 goes into the drawer and 100 leaves account A.
 */
const load = { reason: '📱 Load 0917' };

/**
 * The hand-off concerns account "B", which has neither an opening here nor an entry in the
 * accounts of the shift.
 */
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

/**
 * A plain cash sale of 100 without refund. `order` is spread last, so its fields replace these
 * defaults.
 */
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

/**
 * The parts of a split order add up to its total, as in 30 + 20 + 10 = 60. The credit sale is
 * refunded in full in cash, the sale of 15 only by 5. The large last order is voided, so it would
 * stand out in any total that wrongly included it: the others add up to 495.25.
 */
const orders = [
  sold({ total: 250.25 }),
  sold({ paymentMethod: 'ewallet', total: 80, ewalletAccountSyncId: 'A' }),
  sold({ paymentMethod: 'split', total: 60, splitCashAmount: 30, splitEwalletAmount: 20, splitCreditAmount: 10 }),
  sold({ paymentMethod: 'credit', total: 90, refundMethod: 'cash', refundedTotal: 90 }),
  sold({ total: 15, refundMethod: 'cash', refundedTotal: 5 }),
  sold({
    paymentMethod: 'split',
    total: 1000,
    splitCashAmount: 900,
    splitEwalletAmount: 100,
    ewalletAccountSyncId: 'A',
    voidedAt: at(20),
  }),
];

/**
 * Because of the cast, the compiler does not report fields that are left out here.
 */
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

/**
 * The charge of 90 equals the credit sale above and has no payment method. `as const` keeps the
 * literal types of `type` and `paymentMethod`.
 */
const ledger = [
  { type: 'payment', paymentMethod: 'cash', amount: 70, createdAt: at(18) },
  { type: 'payment', paymentMethod: 'ewallet', amount: 25, createdAt: at(18) },
  { type: 'charge', paymentMethod: null, amount: 90, createdAt: at(19) },
] as const;

const account: EwalletAccount = {
  id: 'A',
  label: 'Counter',
  provider: 'GCash',
  last4: '4821',
  phoneNumber: '',
  active: true,
  qrCodeBase64: '',
};
/** A shift with most of what can happen at a register. */
export const day: Shift = { register, orders, remittances, ledger, accounts: [account] };
