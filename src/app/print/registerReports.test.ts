import { expect, test } from 'vitest';
import { cashVariance, toOwnCloseFields } from '../../domain/register/closingReport.ts';
import { closingSnapshot, type RegisterClose } from '../../domain/register/closingSnapshot.ts';
import { day } from '../../domain/register/day.fixtures.ts';
import { takeoverSnapshot } from '../../domain/register/takeover.ts';
import { compareCount, tallyRegister } from '../../domain/register/tally.ts';
import { computeReading, Z_NUMBER_PLACEHOLDER } from '../../domain/register/zReading.ts';
import type { PosSettings } from '../../domain/store/settings.ts';
import { closingReport } from './closingReport.ts';
import { salesReading } from './salesReading.ts';
import { storedReport } from './storedReport.ts';
import { takeoverReportHtml } from './takeoverReport.ts';
import { readPaper } from './testing.ts';

const settings = { storeName: 'Mini <b>Mart', storeTin: '000-1', ewalletAccounts: day.accounts } as PosSettings;
const tally = tallyRegister(day);
// These coins and notes are worth 1805.25, exactly the expected cash.
const denomCounts = { b1000: '1', b500: '1', b200: '1', b100: '1', c5: '1', c025: '1' };
const close: RegisterClose = {
  register: day.register,
  tally,
  count: compareCount(tally, { denomCounts, ewalletActuals: { A: '345' } }),
  denomCounts,
  settings,
  cashierName: 'Ana Reyes',
  supervisor: { id: 3, username: 'joel', fullName: null, role: 'manager' },
};

/** The lines between two headings. */
function part(lines: string[], from: string, to: string): string[] {
  return lines.slice(lines.indexOf(from) + 1, lines.indexOf(to));
}

test('a closing report explains the expected money and shows the count', () => {
  const lines = readPaper(closingReport(close));
  expect(lines[0]).toBe('Mini &lt;b&gt;Mart');
  expect(part(lines, 'Cash Drawer', 'E-Wallet Balance — Counter ··4821 (GCash)')).toEqual([
    'Opening Cash ₱1,000.00',
    '+ Cash Sales ₱305.25',
    '↳ POS sales + service fees ₱295.25 + ₱10.00',
    '+ Credit Cash Payments ₱70.00',
    '+ Cash In (remittance) ₱300.00',
    '− Cash Out (remittance) -₱120.00',
    '+Pay In/Out ₱305.00',
    '− Expenses ₱-50.00',
    '− Cash Refunds -₱5.00',
    '*= Expected Cash ₱1,805.25',
  ]);
  expect(part(lines, 'Cash Count', 'Authorization')).toEqual([
    '*Bills (4 pcs)',
    '₱1,000 × 1 pcs ₱1,000.00',
    '₱500 × 1 pcs ₱500.00',
    '₱200 × 1 pcs ₱200.00',
    '₱100 × 1 pcs ₱100.00',
    '*Bills Subtotal ₱1,800.00',
    '*Coins (2 pcs)',
    '₱5 × 1 pcs ₱5.00',
    '25¢ × 1 pcs ₱0.25',
    '*Coins Subtotal ₱5.25',
    'Expected Cash ₱1,805.25',
    '*Actual Cash ₱1,805.25',
    '*No Variance +₱0.00',
  ]);
  for (const line of [
    'Remittance (3 txns)',
    '*E-Wallet Short ₱-10.00',
    '*Authorized by joel (manager)',
    'Cashier: AR',
  ]) {
    expect(lines).toContain(line);
  }
});

test('a drawer with 25 centavos too much is reported as over', () => {
  const count = compareCount(tally, { denomCounts: { ...denomCounts, c025: '2' }, ewalletActuals: { A: '345' } });
  expect(readPaper(closingReport({ ...close, count }))).toContain('*Over +₱0.25');
});

test('the stored close has the figures of the printed report', () => {
  expect(closingSnapshot(close)).toMatchObject({
    totalSales: 495.25,
    remittanceCashIn: 300,
    prepaidLoadCount: 1,
    variance: 0,
    actualEwallet: 345,
    ewalletVariance: -10,
    ewalletAccounts: [{ accountId: 'A', actual: 345, variance: -10, breakdown: { handoff: 0 } }],
    prepaidLoadEwalletEntries: [{ ewalletAccountLabel: 'Counter ··4821' }],
    expenseEntries: [{ amount: -50, confirmed: true }, { confirmed: true }],
    supervisorName: 'joel',
  });
});

test('a stored take-over shows the same figures as any other close', () => {
  const count = compareCount(tally, { denomCounts, ewalletActuals: { A: '0' } });
  const snapshot = takeoverSnapshot(day, tally, count, denomCounts);
  expect(cashVariance(snapshot)).toBe(count.variance);
  expect(toOwnCloseFields(snapshot)).toMatchObject({ actualCash: 1805.25, variance: 0, openAmount: 1000 });
  const report = takeoverReportHtml({ fund: { ...day.register, userName: '<Ana>' }, snapshot });
  expect(report).toContain('<h2>Take-Over Close — &lt;Ana&gt;</h2>');
  expect(report).toContain('<td>Variance (cash)</td><td>₱0.00</td>');
  expect(readPaper(storedReport(report, settings)).slice(0, 2)).toEqual(['Mini &lt;b&gt;Mart', '000-1']);

  // Nobody counted the e-wallet.
  const uncounted = compareCount(tally, { denomCounts, ewalletActuals: {} });
  const { actual, variance } = takeoverSnapshot(day, tally, uncounted, denomCounts);
  expect([actual.ewallet, variance.ewallet]).toEqual([355, 0]);
});

test('a stored report is printed unchanged, and UTC times of old ones are converted', () => {
  const whole = closingReport(close);
  expect(storedReport(whole, settings)).toBe(whole);
  const old = '<p><b>Opened:</b> 2026-12-23T23:02:11.123Z</p>';
  expect(readPaper(storedReport(old))).toContain('*Opened: Dec 24, 2026, 7:02 AM');
});

test('a reading lists its receipts, deducts refunds and ignores voided sales', () => {
  const order = { refundedTotal: 0, voidedAt: null, vatableSales: 100, vatExemptSales: 0, zeroRatedSales: 0 };
  const orders = [
    { ...order, refNumber: 'C', taxAmount: 12, voidedAt: '2026-12-23' },
    { ...order, refNumber: 'B', taxAmount: 12, refundedTotal: 95.25 },
    { ...order, refNumber: 'A', taxAmount: 12 },
  ];
  const context = {
    grandTotal: 5000,
    lifetimeOrderCount: 40,
    lifetimeRefunds: 95.25,
    zCounter: 12,
    dataSource: 'local',
  } as const;
  const reading = computeReading(tally, orders, context, [{ at: '2026-12-23', amount: 75 }]);
  const lines = readPaper(
    salesReading({
      kind: 'Z',
      reading,
      openTime: day.register.openTime,
      cashierName: 'Ana Reyes',
      settings,
      min: '24001',
    }),
  );
  for (const line of [
    'MIN: 24001',
    'Refunds/voids of earlier shifts -₱75.00',
    Z_NUMBER_PLACEHOLDER,
    'Beginning OR # A',
    'Ending OR # C',
    '*NET SALES ₱400.00',
    'Voided (excluded above), 1 txn ₱1,000.00',
    'VAT before refunds',
    'VAT (12% inclusive) ₱24.00',
    '*GRAND TOTAL ₱5,000.00',
  ]) {
    expect(lines).toContain(line);
  }
  expect(computeReading(tally, [])).toMatchObject({ beginRef: '—', endRef: '—', grandTotal: 0 });
});
