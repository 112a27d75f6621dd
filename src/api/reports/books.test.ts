/*
 * Checks the accounting reports through their routes: the income statement, the balance, the sales
 * and purchase books, and the names of exported files. Most tests start their own device, enter
 * sales, shifts, expenses or pay through `ask`, and compare the report with sums that can be
 * worked out by hand. Rows that need a chosen date or status are written straight to the tables.
 * One test moves the clock and has to put the real one back, because the clock is shared by the
 * whole test run.
 */
import { eq } from 'drizzle-orm';
import { expect, test, vi } from 'vitest';
import { queries } from '../../database/drizzle.ts';
import { cashFundsTable, ordersTable, purchaseOrdersTable, usersTable } from '../../database/schema/index.ts';
import { todayLocalDate } from '../../domain/dates.ts';
import { monthDays } from '../../domain/period.ts';
import { startTestShop } from '../../server/testing.ts';
import { startTestDevice } from '../testing.ts';

const DAY = '2026-11-10';
/**
 * The offset is fixed, so the moment that is stored does not depend on the time zone of the
 * computer that runs the test.
 */
const at = (time: string) => new Date(`${time}+08:00`);

test('the books state what a month earned, and what the shop holds and owes', async () => {
  const { database, ask } = await startTestDevice();
  const db = queries(database);
  await ask('POST', '/products', { name: 'Rice', pricePiece: 54, costPrice: 40, stock: 10 });
  const fund = (await ask('POST', '/cash-funds/open', { openAmount: 1000 })).body;
  // The cost counts packs, not units: 2 units × 3 packs × 5 = 30. The line has no product id, so
  // the stock of 10 stays as it was.
  const line = {
    productName: 'Rice',
    quantity: 2,
    unitPrice: 5,
    costPrice: 5,
    priceType: 'wholesale',
    packsPerUnit: 3,
  };
  const order = { total: 95, subtotal: 110, discountTotal: 10, cashReceived: 95, items: [{ ...line, subtotal: 110 }] };
  await ask('POST', '/orders', order);
  await ask('POST', `/cash-funds/${fund.id}/expense`, {
    amount: 25,
    category: 'Utilities',
    salesInvoiceNumber: '0',
    recipient: 'Power',
  });
  const ordered = { orvekAccountId: 2, poNumber: 'PO-1', supplier: 'X', totalCost: '300', amountPaid: '100' };
  // Only the first order is owed, 300 - 100 = 200. The cancelled one has the same amounts and
  // would raise the debt to 400 if it were counted.
  await db.insert(purchaseOrdersTable).values([
    { ...ordered, syncId: 'po' },
    { ...ordered, syncId: 'nobody is owed for it', status: 'cancelled' },
  ]);
  // Without a pay type nobody costs anything, so the payroll stays 0 and the net income depends on
  // the sale and the expense alone.
  await db.update(usersTable).set({ payType: null });

  const { body } = await ask('GET', '/books/report');
  expect(body.incomeStatement).toMatchObject({ netSales: 95, cogs: 30, grossProfit: 65, payroll: 0 });
  expect(body.incomeStatement.totalOperatingExpenses).toBe(25);
  expect(body.incomeStatement.expenseCategories).toEqual([{ category: 'Utilities', amount: 25 }]);
  // Cash is 1000 opening + 95 sale - 25 expense = 1070, and the stock is worth 10 × 40 = 400. The
  // net position is 1070 + 400 - 200 = 1270.
  expect(body.financialPosition).toMatchObject({
    cashOnHand: 1070,
    inventoryValue: 400,
    accountsPayable: 200,
    netPosition: 1270,
  });
  expect(body.trend).toHaveLength(6);
  // The months run from old to new, so the last one is the current month: 65 gross profit - 25
  // expenses = 40.
  expect(body.trend[5]).toMatchObject({ month: expect.stringMatching(/^\d{4}-\d\d$/), netIncome: 40 });
  expect(body.dataSource).toBe('local');
});

test('an advance from the store fund is an expense, because it lowers the pay', async () => {
  const { database, ask } = await startTestDevice();
  const today = todayLocalDate();
  // The month is passed counted from 0, so the text `11` for November becomes 10.
  const { from, to } = monthDays(Number(today.slice(0, 4)), Number(today.slice(5, 7)) - 1);
  const ana = {
    payType: 'daily',
    payRate: '800',
    paySchedule: 'monthly_last',
    createdAt: at('2026-01-01T08:00'),
  } as const;
  // The pay of everybody is cleared first, so that the payroll has the pay of user 2 and nothing
  // else.
  await queries(database).update(usersTable).set({ payType: null });
  await queries(database).update(usersTable).set(ana).where(eq(usersTable.id, 2));
  await ask('POST', '/attendance/clock-in', { userId: 2 });
  // The name decides whether cash leaves the store fund: the expected results count `Bale` and
  // `Cash shortage` as advances, but not `Penalty`.
  const deduct = (name: string, amount: number) =>
    ask('POST', '/pay-period-adjustments', { userId: 2, effectiveDate: today, name, kind: 'deduction', amount });
  const spent = async () => {
    const { incomeStatement } = (await ask('GET', `/books/report?from=${from}&to=${to}`)).body;
    expect(incomeStatement.payrollRunsUntil.slice(0, 7)).toBe(today.slice(0, 7));
    const { payroll, expenseCategories, totalOperatingExpenses, netIncome } = incomeStatement;
    // Nothing is sold in this test, so the net income has to be the expenses with a minus sign.
    expect(netIncome).toBe(-totalOperatingExpenses);
    const advances = expenseCategories.find(
      ({ category }: { category: string }) => category === 'Cash advances on pay',
    );
    return [payroll, advances?.amount];
  };
  await deduct('Penalty', 100);
  // One day at 800 less the penalty of 100. No cash was paid out for it, so there is no category
  // for advances.
  expect(await spent()).toEqual([700, undefined]);
  await deduct('Bale', 500);
  // The advance moves 500 from the payroll to the expenses. Together they still cost 700.
  expect(await spent()).toEqual([200, 500]);
  // The deductions are now higher than the pay. The rest is deducted from a later pay.
  await deduct('Cash shortage', 300);
  // Deductions of 900 meet a pay of 800, so the payroll stops at 0. The pay period ends with the
  // month, so both advances count in full: 500 + 300.
  expect(await spent()).toEqual([0, 800]);
  const { entries } = (await ask('GET', '/fund/entries')).body;
  // The first entry is the one for 300. Deleting it takes that amount out of the advances, while
  // the deduction stays on the payslip and keeps the payroll at 0.
  await ask('DELETE', `/fund/entries/${entries[0].id}`);
  expect(await spent()).toEqual([0, 500]);
});

test('a month costs the pay that was earned in it, even if some of it was advanced in the month before', async () => {
  // Only `Date` is replaced. Real timers have to go on, because requests may wait for them.
  vi.useFakeTimers({ toFake: ['Date'], now: at('2026-11-30T18:00') });
  const { database, ask } = await startTestDevice();
  const ana = {
    payType: 'daily',
    payRate: '800',
    paySchedule: 'monthly_25',
    createdAt: at('2026-01-01T08:00'),
  } as const;
  await queries(database).update(usersTable).set({ payType: null });
  await queries(database).update(usersTable).set(ana).where(eq(usersTable.id, 2));
  // One day of work in October and three in November, at 800 a day, so the two months together
  // must cost 3200.
  for (const day of ['2026-10-30', '2026-11-02', '2026-11-03', '2026-11-04']) {
    await ask('POST', '/attendance', { userId: 2, clockIn: `${day}T08:00`, clockOut: `${day}T17:00` });
  }
  // By 30 October only 800 was earned, so 1200 of this advance has to come from the pay of
  // November.
  const advance = { userId: 2, effectiveDate: '2026-10-30', name: 'Bale', kind: 'deduction', amount: 2000 };
  await ask('POST', '/pay-period-adjustments', advance);
  const spentIn = async (days: string) =>
    (await ask('GET', `/books/report?${days}`)).body.incomeStatement.totalOperatingExpenses;
  // October takes the 800 that its own day earned, not the 2000 that was paid out. November then
  // has its full pay, 3 × 800 = 2400, although part of it went to the advance.
  expect(await spentIn('from=2026-10-01&to=2026-10-31')).toBe(800);
  expect(await spentIn('from=2026-11-01&to=2026-11-30')).toBe(2400);

  // The same must hold while the pay period is still running, for the statement and for the month
  // in the trend.
  vi.setSystemTime(at('2026-10-30T18:00'));
  const { incomeStatement, trend } = (await ask('GET', '/books/report?from=2026-10-01&to=2026-10-30')).body;
  // The real clock comes back before the check, so a failed check can't leave the false date to
  // later tests.
  vi.useRealTimers();
  expect([incomeStatement, trend[5]]).toMatchObject([{ netIncome: -800 }, { netIncome: -800 }]);
});

test('the opening cash of later shifts is not added to the cash on hand', async () => {
  const { database, ask } = await startTestDevice();
  // `day` is the last digit of the date, so 2 means 12 November. The sync id is built from device,
  // branch and day to differ for each row.
  const shift = (deviceId: string | null, day: number, openAmount: string, branchId = 1) => ({
    ...{ orvekAccountId: 2, syncId: `${deviceId} ${branchId} ${day}`, userId: 2, userName: 'Ana', date: DAY },
    ...{ deviceId, branchId, openAmount, openTime: at(`2026-11-1${day}T08:00:00`) },
  });
  // Device `a` has its later shift first, so taking the first row instead of the earliest shift
  // would give 2500 and fail. Shifts without a device are told apart by branch.
  await queries(database)
    .insert(cashFundsTable)
    .values([
      ...[shift('a', 2, '2500'), shift('a', 1, '2000'), shift('b', 3, '300')],
      ...[shift(null, 1, '40'), shift(null, 2, '50'), shift(null, 2, '7', 2)],
    ]);
  const cashOnHand = async (query: string) =>
    (await ask('GET', `/books/report${query}`)).body.financialPosition.cashOnHand;
  // The earliest shift of each register counts: 2000 + 300 + 40 + 7 = 2347.
  expect(await cashOnHand('')).toBe(2347);
  // The shift of `b` opens on 13 November, after the day asked for, so its 300 is missing.
  expect(await cashOnHand('?asOf=2026-11-12')).toBe(2047);
  // The dashboard does add up the opening cash of these open shifts: 2500 + 2000 + 300 + 40 + 50 +
  // 7 = 4897.
  expect((await ask('GET', '/dashboard')).body.expectedCash).toBe(4897);
});

test('a refund of goods also pays back the deposit for their bottles', async () => {
  const { ask } = await startTestDevice();
  await ask('POST', '/cash-funds/open', { openAmount: 1000 });
  const line = { productName: 'Beer', quantity: 2, unitPrice: 500, subtotal: 1000, depositUnitRate: 100 };
  const sale = (await ask('POST', '/orders', { total: 1000, subtotal: 1000, cashReceived: 1000, items: [line] })).body;
  const held = async () => (await ask('GET', '/books/report')).body.financialPosition.depositLiability;
  expect(await held()).toBe(200);
  // Two bottles at 100 are held at first. Refunding one piece at a time must lower the deposit by
  // 100 each time, down to 0.
  for (const left of [100, 0]) {
    const items = [{ orderItemId: sale.items[0].id, qty: 1 }];
    const { status } = await ask('POST', `/orders/${sale.id}/refund`, { items, refundMethod: 'cash' });
    expect([status, await held()]).toEqual([200, left]);
  }
});

test('the sales book lists voided sales without adding them, and the purchase book has only received orders', async () => {
  const { database, ask } = await startTestDevice();
  const db = queries(database);
  const sale = { orvekAccountId: 2, branchId: 2, total: '112', taxAmount: '12', vatableSales: '100' };
  // A is half an hour before midnight and C exactly at midnight, so they check the end of the day.
  // B is voided.
  await db.insert(ordersTable).values([
    {
      ...sale,
      syncId: 'a',
      refNumber: 'A',
      siNumber: 123,
      birMin: '24001',
      customerName: '=Lorna "L", Cruz',
      createdAt: at(`${DAY}T23:30:00`),
    },
    { ...sale, syncId: 'b', refNumber: 'B', voidedAt: new Date(), createdAt: at(`${DAY}T08:00:00`) },
    { ...sale, syncId: 'c', refNumber: 'C', createdAt: at('2026-11-11T00:00:00') },
  ]);
  const range = `from=${DAY}&to=${DAY}`;
  const { body } = await ask('GET', `/books/sales?${range}`);
  // The rows are in order of time, not of insertion. C belongs to the next day and is left out.
  expect(body.rows.map(({ refNumber, date, voided }: Record<string, unknown>) => [refNumber, date, voided])).toEqual([
    ['B', DAY, true],
    ['A', DAY, false],
  ]);
  expect(body.totals).toMatchObject({ vatableSales: 100, vatAmount: 12, total: 112 });
  // The number of the invoice is filled up to ten digits. The apostrophe before `=` keeps a
  // spreadsheet from running the name as a formula, and quotes inside a quoted field are doubled.
  expect((await ask('GET', `/books/sales/export.csv?${range}`)).body.split('\n')).toEqual([
    `Sales Book,${DAY} to ${DAY}`,
    '',
    'Date,SI No.,Ref No.,Customer,VATable Sales,VAT-Exempt Sales,Zero-Rated Sales,VAT,Total,Voided,MIN',
    `${DAY},,B,,100.00,0.00,0.00,12.00,112.00,VOID,`,
    `${DAY},0000000123,A,"'=Lorna ""L"", Cruz",100.00,0.00,0.00,12.00,112.00,,MIN 24001`,
    '',
    'TOTAL,,,,100.00,0.00,0.00,12.00,112.00,,',
  ]);

  const order = { orvekAccountId: 2, supplier: 'Northgate', totalCost: '300', receivedAt: at(`${DAY}T10:00:00`) };
  // The cancelled order has a day of receipt too, so having one is not enough to be in the book.
  await db.insert(purchaseOrdersTable).values([
    { ...order, syncId: 'x', poNumber: 'PO-1', status: 'received' },
    { ...order, syncId: 'y', poNumber: 'PO-2', status: 'partially_received', receivedAt: null },
    { ...order, syncId: 'z', poNumber: 'PO-3', status: 'cancelled' },
  ]);
  expect((await ask('GET', '/books/purchases/export.csv')).body).toContain(
    `${DAY},PO-1,Northgate,Inventory,300.00\n\nTOTAL,,,,300.00`,
  );
});

test('the file name of an export has the name of its branch', async () => {
  const shop = await startTestShop();
  const owner = await shop.signedIn();
  const overseer = await shop.signedIn('multibranch');
  const [main, annex] = shop.branchIds;
  await owner.put(`/api/branches/${annex}`, { name: 'Las Piñas (old)' });
  // Gives undefined if the answer has no file name, so a refused request fails the comparison.
  const fileOf = async (reader: typeof owner, path: string) =>
    /filename="(.*)"/.exec((await reader.get(`/api/${path}`)).headers.get('content-disposition') ?? '')?.[1];
  const oversee = (branchScopeIds: number[]) => owner.put(`/api/users/${overseer.user.id}`, { branchScopeIds });

  expect(await fileOf(owner, 'books/export.csv')).toBe('books-all-to-now.csv');
  // `ñ` becomes `n`, and a run of other characters such as ` (` becomes a single underscore.
  expect(await fileOf(owner, `books/export.csv?branchId=${annex}`)).toBe('books-all-to-now-Las_Pinas_old_.csv');
  // With two branches in reach the file covers more than one, so no name is added. With one branch
  // left, its name appears though the request names none.
  await oversee([main, annex]);
  expect(await fileOf(overseer, 'books/sales/export.csv')).toBe('sales-book-all-to-now.csv');
  await oversee([main]);
  expect(await fileOf(overseer, 'books/sales/export.csv')).toBe('sales-book-all-to-now-Main.csv');
  expect(await fileOf(overseer, 'attendance/export.csv')).toBe('attendance-all-to-now-Main.csv');
  await shop.close();
});
