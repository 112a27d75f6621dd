import type { DataSource } from '../deviceSync.ts';
import { groupedBy } from '../groups.ts';
import type { PaidPerson } from '../payroll/payRecords.ts';
import { daysPerMonthlyRate } from '../payroll/wages.ts';
import type { Order, PaidPart, PaymentPart, SalesByPart, SplitAmounts } from '../sales/orders.ts';
import type { PayType } from '../store/staff.ts';
import { grossProfitOf } from './profit.ts';

/** The money that the registers of a period should hold, computed from records, not from counts. */
export interface ExpectedCashEwallet {
  expectedCash: number;
  expectedEwallet: number;
  openingCash: number;
  openingEwallet: number;
  /** `accountId` is null for money that was recorded without an account. */
  ewalletByAccount: { accountId: string | null; balance: number }[];
}

type RevenueBy<Part extends PaymentPart> = Record<`${Part}Revenue`, number>;

/** The figures of a period, for the dashboard, the reports of a cashier, and their printed versions. */
export interface DashboardMetrics extends ExpectedCashEwallet, RevenueBy<PaymentPart> {
  totalRevenue: number;
  /** The profit before refunds. */
  totalProfit: number;
  grossSales: number;
  netSales: number;
  totalDiscounts: number;
  totalRefunds: number;
  totalTax: number;
  /** The profit after refunds, without the cost of the returned goods. */
  grossProfit: number;
  /** The estimated cost of the staff who were there. */
  totalLaborCost: number;
  netMargin: number;
  /** `depositCollected` less `depositCredited`: deposits that were not paid back yet, whatever the period. */
  depositLiability: number;
  depositCollected: number;
  depositCredited: number;
  totalOrders: number;
  avgOrderValue: number;
  creditOrders: number;
  /** The payments of customers' debts. */
  utangPaymentsTotal: number;
  utangPaymentsCash: number;
  utangPaymentsEwallet: number;
  utangPaymentsCount: number;
  /** Customers' debts less overpayments, whatever the period. */
  outstandingReceivables: number;
  topProducts: TopProduct[];
  /** Only for a single day, or for a period between two instants. */
  hourlyRevenue: HourlyRevenue[];
  dailyRevenue: DailyRevenue[];
  dailyLaborCost: { date: string; laborCost: number }[];
  /** The sales of the period, the newest first. Absent if the request has `recentOrders=false`. */
  recentOrders?: DashboardOrder[];
  userSales: UserSales[];
}

export type DashboardAnswer = DashboardMetrics & { dataSource: DataSource };

export interface TopProduct {
  productId: number | null;
  productName: string;
  /** The number of single pieces, cut to a whole number. Wholesale units are converted to pieces. */
  totalQty: number;
  totalRevenue: number;
  totalProfit: number;
}

export interface HourlyRevenue extends RevenueBy<PaidPart> {
  hour: number;
  revenue: number;
  orders: number;
}

export interface DailyRevenue extends RevenueBy<PaidPart> {
  date: string;
  revenue: number;
  profit: number;
  orders: number;
  laborCost: number;
  margin: number;
}

export interface UserSales extends SalesByPart {
  cashierId: number | null;
  cashierName: string | null;
  totalOrders: number;
  totalRevenue: number;
  totalProfit: number;
}

export type DashboardOrder = Pick<
  Order,
  | 'id'
  | 'refNumber'
  | 'status'
  | 'total'
  | 'subtotal'
  | 'discountTotal'
  | 'discountPct'
  | 'taxAmount'
  | 'paymentMethod'
  | 'cashReceived'
  | 'changeDue'
  | 'ewalletProvider'
  | 'ewalletRef'
  | 'cashierId'
  | 'cashierName'
  | 'priceMode'
  | 'customerName'
  | 'note'
  | 'createdAt'
  | 'refundStatus'
  | 'refundedTotal'
  | keyof SplitAmounts
>;

/** The sums of the sales of one cashier on one day, or in one hour of it if the report shows hours. */
export interface SalesGroup extends Record<PaymentPart, number> {
  day: string;
  hour: number;
  cashierId: number | null;
  cashierName: string | null;
  orders: number;
  revenue: number;
  creditOrders: number;
  discounts: number;
  refunds: number;
  tax: number;
  deposits: number;
  cost: number;
  /** The part of `cost` for goods that were returned. */
  costReturned: number;
  /** The sum of the lines, before the order discount. */
  lineTotals: number;
}

/**
 * The figures that are sums of sales. `startHour` is the first hour of `hourlyRevenue`; without `startHour`, that list
 * is empty.
 */
export function salesMetrics(
  groups: readonly SalesGroup[],
  laborByDay: ReadonlyMap<string, number>,
  startHour?: number,
) {
  const total = (field: Exclude<keyof SalesGroup, 'day' | 'cashierName'>) =>
    groups.reduce((sum, group) => sum + (group[field] ?? 0), 0);
  const [totalRevenue, totalOrders, cost] = [total('revenue'), total('orders'), total('cost')];
  const [totalDiscounts, totalRefunds] = [total('discounts'), total('refunds')];
  const totalLaborCost = [...laborByDay.values()].reduce((sum, cost) => sum + cost, 0);
  const { netSales, grossProfit } = grossProfitOf({
    revenue: totalRevenue,
    refunds: totalRefunds,
    cost,
    costReturned: total('costReturned'),
  });
  return {
    totalRevenue,
    totalProfit: totalRevenue - cost,
    // `deposits` is negative and already included in the revenue.
    grossSales: totalRevenue + totalDiscounts - total('deposits'),
    netSales,
    totalDiscounts,
    totalRefunds,
    totalTax: total('tax'),
    grossProfit,
    totalLaborCost,
    netMargin: grossProfit - totalLaborCost,
    totalOrders,
    avgOrderValue: totalOrders && totalRevenue / totalOrders,
    cashRevenue: total('cash'),
    ewalletRevenue: total('ewallet'),
    creditRevenue: total('credit'),
    creditOrders: total('creditOrders'),
    hourlyRevenue: startHour === undefined ? [] : hourlyRevenue(groups, startHour),
    dailyRevenue: dailyRevenue(groups, laborByDay),
    dailyLaborCost: [...laborByDay].map(([date, laborCost]) => ({ date, laborCost })),
    userSales: userSales(groups),
  } satisfies Partial<DashboardMetrics>;
}

function hourlyRevenue(groups: readonly SalesGroup[], startHour: number): HourlyRevenue[] {
  const place = ({ hour }: HourlyRevenue) => (hour - startHour + 24) % 24;
  return [...groupedBy(groups, ({ hour }) => hour)]
    .map(([hour, sales]) => ({ hour, ...takings(sales) }))
    .sort((one, other) => place(one) - place(other));
}

function dailyRevenue(groups: readonly SalesGroup[], laborByDay: ReadonlyMap<string, number>): DailyRevenue[] {
  return [...groupedBy(groups, ({ day }) => day)]
    .map(([date, sales]) => {
      const profit = profitOf(sales);
      const laborCost = laborByDay.get(date) ?? 0;
      return { date, ...takings(sales), profit, laborCost, margin: profit - laborCost };
    })
    .sort((one, other) => one.date.localeCompare(other.date));
}

function userSales(groups: readonly SalesGroup[]): UserSales[] {
  const profits = new Map(
    [...groupedBy(groups, ({ cashierId }) => cashierId)].map(([id, sales]) => [id, profitOf(sales)]),
  );
  return [...groupedBy(groups, ({ cashierId, cashierName }) => JSON.stringify([cashierId, cashierName])).values()]
    .map((sales) => {
      const { cashierId, cashierName } = sales[0]!;
      const { orders, revenue, cashRevenue, ewalletRevenue } = takings(sales);
      return {
        cashierId,
        cashierName,
        totalOrders: orders,
        totalRevenue: revenue,
        totalProfit: profits.get(cashierId) ?? 0,
        cashSales: cashRevenue,
        ewalletSales: ewalletRevenue,
        creditSales: sales.reduce((sum, { credit }) => sum + credit, 0),
      };
    })
    .sort((one, other) => other.totalRevenue - one.totalRevenue);
}

function takings(groups: readonly SalesGroup[]) {
  const sums = { revenue: 0, orders: 0, cashRevenue: 0, ewalletRevenue: 0 };
  for (const { revenue, orders, cash, ewallet } of groups) {
    sums.revenue += revenue;
    sums.orders += orders;
    sums.cashRevenue += cash;
    sums.ewalletRevenue += ewallet;
  }
  return sums;
}

const profitOf = (groups: readonly SalesGroup[]) =>
  groups.reduce((profit, { lineTotals, cost }) => profit + lineTotals - cost, 0);

/** The figures of a period without any days. */
export const NOTHING_SOLD: DashboardMetrics = {
  ...salesMetrics([], new Map()),
  expectedCash: 0,
  expectedEwallet: 0,
  openingCash: 0,
  openingEwallet: 0,
  ewalletByAccount: [],
  depositLiability: 0,
  depositCollected: 0,
  depositCredited: 0,
  utangPaymentsTotal: 0,
  utangPaymentsCash: 0,
  utangPaymentsEwallet: 0,
  utangPaymentsCount: 0,
  outstandingReceivables: 0,
  topProducts: [],
};

export interface ClockedRecord {
  userId: number;
  day: string;
  clockIn: Date;
  clockOut: Date | null;
  durationMinutes: number | null;
}

interface Paid extends Pick<PaidPerson, 'paySchedule' | 'isFlexibleHours'> {
  type: PayType;
  rate: number;
}

/** The estimated staff cost of each day, from pay rates and clocked time. */
export function laborCostByDay(
  records: readonly ClockedRecord[],
  pay: ReadonlyMap<number, Paid>,
  now: Date,
): Map<string, number> {
  const costs = new Map<string, number>();
  const paidDays = new Set<string>();
  for (const record of records) {
    const { userId, day } = record;
    const paid = pay.get(userId);
    if (!paid) continue;
    const cost =
      paid.type === 'hourly'
        ? hourlyCost(record, paid, now.getTime())
        : paid.rate / (paid.type === 'daily' ? 1 : daysPerMonthlyRate(paid, 30));
    const isAgain = paid.type !== 'hourly' && paidDays.has(`${userId} ${day}`);
    paidDays.add(`${userId} ${day}`);
    costs.set(day, (costs.get(day) ?? 0) + (isAgain ? 0 : cost));
  }
  return costs;
}

function hourlyCost({ clockIn, clockOut, durationMinutes }: ClockedRecord, paid: Paid, now: number): number {
  const worked = ((clockOut?.getTime() ?? now) - clockIn.getTime()) / 60_000;
  // Count at most a day, because somebody may have forgotten to clock out.
  return ((durationMinutes ?? Math.min(1440, Math.max(0, worked))) / 60) * paid.rate;
}
