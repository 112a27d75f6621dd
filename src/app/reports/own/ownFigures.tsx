/*
 * Works out the headline figures of one seller and lays out the cards beside them. The metrics
 * must be present, but remittances and expenses may still be loading or be replaced by a reason.
 * Only the figures that depend on them then turn into a dash. Each helper returns two figures in
 * either case, so the strip keeps its eight places.
 */
import type { ReactNode } from 'react';
import { formatMoney, formatSignedMoney } from '../../../domain/money.ts';
import { countOf } from '../../../domain/numbers.ts';
import type { RegisterExpenseRow } from '../../../domain/register/register.ts';
import type { RemittanceSummary } from '../../../domain/register/remittance.ts';
import type { DashboardMetrics } from '../../../domain/reports/dashboard.ts';
import type { DataOrReason } from '../../../domain/reports/orReason.ts';
import { splitExpenses } from '../../../domain/reports/profit.ts';
import { type Figure, Figures } from '../../ui/index.ts';
import { CustomerCreditCard } from '../customerCreditCard.tsx';
import { missingFigure, paymentFigures } from '../figureCard.tsx';
import { TopProducts } from '../topProducts.tsx';

const good = 'text-good';
const amber = 'text-amber';
const danger = 'text-danger';
/**
 * Zero counts as good, so only a real loss is shown in red.
 */
const outcome = (amount: number) => (amount >= 0 ? good : danger);

/** What one seller brought the shop in a period, in eight figures. */
export function OwnFigures({
  metrics,
  remittances,
  expenses,
}: {
  metrics: DashboardMetrics;
  /** Undefined while they load, like `expenses`. */
  remittances: DataOrReason<RemittanceSummary> | undefined;
  expenses: DataOrReason<readonly RegisterExpenseRow[]> | undefined;
}) {
  const { totalRevenue, totalOrders, grossProfit } = metrics;
  // Taken apart because the two don't stand together: the income opens the strip, and the fees
  // follow the expenses.
  const [income, fees] = remittanceFigures(metrics, remittances);
  return (
    <Figures
      page
      className="reports-figures wide:grid! wide:grid-cols-8 wide:max-[75rem]:grid-cols-4 *:first:shadow-[inset_0_3px_var(--accent)] *:px-3! *:tracking-tight"
      figures={[
        income,
        ['Sales Revenue', formatMoney(totalRevenue), countOf(totalOrders, 'order'), good],
        ['Gross Profit', formatSignedMoney(grossProfit), 'Revenue − refunds − cost', outcome(grossProfit)],
        ...expenseFigures(grossProfit, expenses),
        fees,
        ...paymentFigures(metrics),
      ]}
    />
  );
}

function remittanceFigures(
  { totalRevenue, totalOrders }: DashboardMetrics,
  remittances: DataOrReason<RemittanceSummary> | undefined,
): [income: Figure, fees: Figure] {
  const names = ['Total Income', 'Remittance Fees'] as const;
  // A summary is an object, while a reason and undefined are not. The income gets the dash too,
  // because without the fees it would be too low.
  if (typeof remittances !== 'object')
    return [missingFigure(names[0], remittances), missingFigure(names[1], remittances)];
  // With sales of 5,000 from 40 orders and fees of 150 from 6 remittances, the income is 5,150
  // from 46 transactions.
  const { fees, count } = remittances;
  return [
    [names[0], formatMoney(totalRevenue + fees), countOf(totalOrders + count, 'transaction'), good],
    [names[1], formatMoney(fees), countOf(count, 'txn'), amber],
  ];
}

function expenseFigures(
  grossProfit: number,
  expenses: DataOrReason<readonly RegisterExpenseRow[]> | undefined,
): Figure[] {
  const names = ['My Expenses', 'Net Profit'] as const;
  // An empty list is an object as well, so it passes: the expenses are then 0 and the net profit
  // equals the gross profit.
  if (typeof expenses !== 'object') return names.map((name) => missingFigure(name, expenses));
  // Goods bought are left out, because the gross profit already has the cost of what was sold
  // taken off.
  const { entries, total } = splitExpenses(expenses).running;
  // May fall below zero: 2,000 of gross profit less 2,300 of expenses gives −300, shown in red.
  const profit = grossProfit - total;
  const count = countOf(entries.length, 'entry', 'entries');
  return [
    [names[0], `−${formatMoney(total)}`, count, total > 0 ? danger : 'text-ink-3'],
    [names[1], formatSignedMoney(profit), 'Profit − expenses', outcome(profit)],
  ];
}

/** Two columns of cards: the top products, and `children` with the customer credit below them. */
export function SideCards({ metrics, children }: { metrics: DashboardMetrics; children: ReactNode }) {
  // When the two columns become one, the products come first, then `children`, then the credit.
  return (
    <div className="reports-side-cards grid grid-cols-2 items-start gap-3 max-three:grid-cols-1">
      <TopProducts metrics={metrics} most={5} />
      <div className="min-w-0 space-y-3">
        {children}
        <CustomerCreditCard metrics={metrics} periodIn="name" />
      </div>
    </div>
  );
}
