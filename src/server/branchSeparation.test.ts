import { eq } from 'drizzle-orm';
import { expect, onTestFinished, test, vi } from 'vitest';
import { insertRow } from '../api/frame/changes.ts';
import type { Work } from '../api/frame/work.ts';
import { startTestDevice } from '../api/testing.ts';
import { queries } from '../database/drizzle.ts';
import {
  cashFundsTable,
  closingReportsTable,
  ordersTable,
  purchaseOrderPaymentsTable,
  purchaseOrdersTable,
  remittanceTransactionsTable,
  zReadingsTable,
} from '../database/schema/index.ts';
import { reasonOfLoad } from '../domain/register/register.ts';

/** Reports, each with a text that only a row of the main branch puts into it. */
const REPORTS = {
  '/books/report': '"accountsPayable":70',
  '/books/sales': 'Sale of Main',
  '/books/purchases': 'Order of Main',
  '/z-readings': 'Cashier of Main',
  '/closing-reports': 'Cashier of Main',
  '/remittance': 'Cashier of Main',
  '/cash-funds/expenses': 'Ice for Main',
  '/cash-funds/pay-in-out': 'Change for Main',
  '/cash-funds/prepaid-loads': 'Cashier of Main',
  '/cash-funds/expenses-summary': 'Rent of Main',
};

test('reports on a branch stay the same when another branch loses its rows', async () => {
  vi.useFakeTimers({ toFake: ['Date'], now: new Date('2026-06-15T18:00+08:00') });
  onTestFinished(() => void vi.useRealTimers());
  const { ask, write, database, branchIds } = await startTestDevice();
  const [main, annex] = branchIds;
  const theirReport = await write(async (work) => {
    await addRows(work, main, 'Main', 100);
    return addRows(work, annex, 'Annex', 2000);
  });
  const read = async () => {
    // The other branch's own report is not found, even while it exists.
    const paths = [...Object.keys(REPORTS), `/closing-reports/${theirReport}`];
    const answers = paths.map(async (path) => [path, (await ask('GET', `${path}?branchId=${main}`)).body]);
    return Object.fromEntries(await Promise.all(answers));
  };
  const before = await read();
  for (const [path, own] of Object.entries(REPORTS)) expect(JSON.stringify(before[path]), path).toContain(own);

  for (const table of [
    ordersTable,
    purchaseOrdersTable,
    cashFundsTable,
    zReadingsTable,
    closingReportsTable,
    remittanceTransactionsTable,
  ]) {
    await queries(database).delete(table).where(eq(table.branchId, annex));
  }
  expect(await read()).toEqual(before);
});

/** Adds a row of each kind to a branch, and returns the id of its closing report. */
async function addRows(work: Work, branchId: number, name: string, cost: number): Promise<number> {
  const cashier = { userId: 2, userName: `Cashier of ${name}` };
  const amount = String(cost);
  await insertRow(work, ordersTable, { branchId, refNumber: `Sale of ${name}`, total: amount });

  const time = new Date().toISOString();
  const register = await insertRow(work, cashFundsTable, {
    ...cashier,
    branchId,
    date: '2026-06-15',
    adjustments: [
      { time, amount: -cost, type: 'expense', category: `Ice for ${name}` },
      { time, amount: cost, reason: `Change for ${name}` },
      { time, amount: cost, reason: reasonOfLoad('0917') },
    ],
  });
  const close = { ...cashier, branchId, cashFundId: register.id, htmlReport: '<p>' };
  await insertRow(work, zReadingsTable, { ...close, zNumber: branchId });
  const report = await insertRow(work, closingReportsTable, { ...close, date: '2026-06-15', snapshot: {} });

  await insertRow(work, remittanceTransactionsTable, {
    branchId,
    cashierName: cashier.userName,
    txnNumber: name,
    platform: 'Lawin',
    recipientAccount: '0917',
    amount,
    serviceFee: '10',
  });

  const order = await insertRow(work, purchaseOrdersTable, {
    branchId,
    poNumber: `Order of ${name}`,
    supplier: 'Northgate',
    totalCost: amount,
    amountPaid: '30',
    expenseCategory: `Rent of ${name}`,
    receivedAt: new Date(),
  });
  await insertRow(work, purchaseOrderPaymentsTable, { poId: order.id, amount: '30', method: 'fund' });
  return report.id;
}
