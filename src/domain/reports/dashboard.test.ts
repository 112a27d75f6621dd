/*
 * Checks the dashboard figures that are computed from grouped sales, and the estimated staff cost
 * per day. The tests vary one base sales group and one base shift, so each case states only what
 * differs. The cost of a day reaches the sales figures as a map from day to amount, the same form
 * that the labor estimate returns.
 */
import { expect, test } from 'vitest';
import type { PaidPerson } from '../payroll/payRecords.ts';
import { type ClockedRecord, laborCostByDay, type SalesGroup, salesMetrics } from './dashboard.ts';

/**
 * The lines of 110 less the discount of 10 make the revenue of 100. Profit per day and per cashier
 * is taken from the lines, so it is 50 here, not 40.
 */
const group: SalesGroup = {
  day: '2026-12-23',
  hour: 9,
  cashierId: 1,
  cashierName: 'Ana',
  orders: 1,
  revenue: 100,
  cash: 100,
  ewallet: 0,
  credit: 0,
  creditOrders: 0,
  discounts: 10,
  refunds: 0,
  tax: 0,
  deposits: 0,
  cost: 60,
  costReturned: 0,
  lineTotals: 110,
};

test('refunds lower net sales and gross profit, and deposits of empties are not deducted from gross sales', () => {
  // Gross sales are 200 + 20 + 15 = 235, because the revenue already contains the negative
  // deposits. Gross profit is 180 less the cost of 120 - 12, which gives 72.
  const groups = [group, { ...group, refunds: 20, costReturned: 12, deposits: -15 }];
  expect(salesMetrics(groups, new Map([['2026-12-23', 30]]))).toMatchObject({
    totalRevenue: 200,
    grossSales: 235,
    netSales: 180,
    totalProfit: 80,
    grossProfit: 72,
    netMargin: 42,
    avgOrderValue: 100,
    dailyRevenue: [{ date: '2026-12-23', profit: 100, laborCost: 30, margin: 70 }],
  });
  // Without orders the average must be 0, not the NaN of a division by zero.
  expect(salesMetrics([], new Map())).toMatchObject({ avgOrderValue: 0, dailyRevenue: [], userSales: [] });
});

test('the hours of a night shift begin with its first hour', () => {
  // Counted from 20, these hours have the places 2, 7, 0 and 4.
  const groups = [22, 3, 20, 0].map((hour) => ({ ...group, hour }));
  expect(salesMetrics(groups, new Map(), 20).hourlyRevenue.map(({ hour }) => hour)).toEqual([20, 22, 0, 3]);
});

test('a renamed cashier has two rows, each with their whole profit', () => {
  // Rows are split by id and name, but profit is summed by id alone, so both rows of cashier 1
  // show 50 + 50.
  const groups = [group, { ...group, cashierName: 'Ana Reyes', revenue: 300 }, { ...group, cashierId: 2 }];
  expect(salesMetrics(groups, new Map()).userSales).toMatchObject([
    { cashierName: 'Ana Reyes', totalRevenue: 300, totalProfit: 100 },
    { cashierId: 1, cashierName: 'Ana', totalProfit: 100 },
    { cashierId: 2, totalProfit: 50 },
  ]);
});

const now = new Date('2026-12-23T18:00:00+08:00');
const hoursAgo = (hours: number) => new Date(now.getTime() - hours * 3_600_000);
const shift: ClockedRecord = {
  userId: 1,
  day: '2026-12-23',
  clockIn: hoursAgo(8),
  clockOut: now,
  durationMinutes: 480,
};

// An open shift counts up to now, but at most 24 hours, so 90 hours cost 2400. Daily and monthly
// pay counts once per person and day, however often they clock in.
test.each<[string, 'hourly' | 'daily' | 'monthly', Partial<ClockedRecord>[], number, Partial<PaidPerson>?]>([
  ['by the hour', 'hourly', [{}], 800],
  ['by the hour and is still at work', 'hourly', [{ clockOut: null, durationMinutes: null }], 800],
  [
    'by the hour and forgot to clock out',
    'hourly',
    [{ clockIn: hoursAgo(90), clockOut: null, durationMinutes: null }],
    2400,
  ],
  [
    'by the hour and has an assumed clock-out',
    'hourly',
    [{ clockIn: hoursAgo(20), clockOut: hoursAgo(8), durationMinutes: null }],
    1200,
  ],
  [
    'by the hour and has a clock-in in the future',
    'hourly',
    [{ clockIn: hoursAgo(-9), clockOut: null, durationMinutes: null }],
    0,
  ],
  ['by the day and came twice', 'daily', [{}, {}], 100],
  ['by the month', 'monthly', [{}, {}], 100 / 30],
  ['a monthly rate twice a month', 'monthly', [{}], 200 / 30, { paySchedule: 'kinsenas' }],
  ['a monthly rate every day', 'monthly', [{}], 100, { paySchedule: 'daily' }],
  ['twice a month for flexible hours', 'monthly', [{}], 100 / 30, { paySchedule: 'kinsenas', isFlexibleHours: true }],
])('the labor cost is right for somebody who is paid %s', (_, type, records, cost, person) => {
  const attended = records.map((record) => ({ ...shift, ...record }));
  const pay = new Map([[1, { type, rate: 100, paySchedule: null, isFlexibleHours: false, ...person }]]);
  expect(laborCostByDay(attended, pay, now)).toEqual(new Map([['2026-12-23', cost]]));
  // Somebody without a pay rate adds no entry for the day, not even a zero.
  expect(laborCostByDay(attended, new Map(), now)).toEqual(new Map());
});
