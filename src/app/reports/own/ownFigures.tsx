import { formatEffect, formatMoney, formatSignedMoney } from '../../../domain/money.ts';
import { countOf } from '../../../domain/numbers.ts';
import type { RemittanceSummary } from '../../../domain/register/remittance.ts';
import type { DashboardMetrics } from '../../../domain/reports/dashboard.ts';
import { Figures } from '../../ui/index.ts';
import { FigureCard } from '../figureCard.tsx';
import { TopProducts } from '../topProducts.tsx';

const accent = 'text-accent-strong';
const amber = 'text-amber';
const danger = 'text-danger';
const outcome = (amount: number) => (amount >= 0 ? accent : danger);

/** What the period brought the shop through one seller, in eight figures. */
export function OwnFigures({
  metrics,
  remittances,
  expenses,
}: {
  metrics: DashboardMetrics;
  remittances: RemittanceSummary;
  expenses: { total: number; count: number };
}) {
  const { totalRevenue, totalOrders, totalProfit, cashRevenue, ewalletRevenue } = metrics;
  const share = (part: number) => (totalRevenue ? `${((part / totalRevenue) * 100).toFixed(1)}% of sales` : '—');
  const netProfit = totalProfit - expenses.total;
  return (
    <Figures
      page
      className="reports-figures wide:grid! wide:grid-cols-8 wide:max-[75rem]:grid-cols-4 *:first:shadow-[inset_0_3px_var(--accent)] *:px-3! *:tracking-tight"
      figures={[
        [
          'Total Income',
          formatMoney(totalRevenue + remittances.fees),
          countOf(totalOrders + remittances.count, 'transaction'),
          accent,
        ],
        ['Sales Revenue', formatMoney(totalRevenue), countOf(totalOrders, 'order'), accent],
        ['Gross Profit', formatSignedMoney(totalProfit), 'Revenue − cost', outcome(totalProfit)],
        [
          'My Expenses',
          `−${formatMoney(expenses.total)}`,
          countOf(expenses.count, 'entry', 'entries'),
          expenses.total > 0 ? danger : 'text-ink-3',
        ],
        ['Net Profit', formatSignedMoney(netProfit), 'Profit − expenses', outcome(netProfit)],
        ['Remittance Fees', formatMoney(remittances.fees), countOf(remittances.count, 'txn'), amber],
        ['Cash Payments', formatMoney(cashRevenue), share(cashRevenue), accent],
        ['E-Wallet Payments', formatMoney(ewalletRevenue), share(ewalletRevenue), amber],
      ]}
    />
  );
}

export function SideCards({ metrics, remittances }: { metrics: DashboardMetrics; remittances: RemittanceSummary }) {
  const { count, sent, received, fees, principal, cash, ewallet } = remittances;
  const { creditRevenue, creditOrders, utangPaymentsTotal, utangPaymentsCash, utangPaymentsCount } = metrics;
  const { outstandingReceivables: owed } = metrics;
  const payments = countOf(utangPaymentsCount, 'payment');
  return (
    <div className="reports-side-cards grid grid-cols-2 items-start gap-3 max-three:grid-cols-1">
      <TopProducts metrics={metrics} most={5} />
      <div className="min-w-0 space-y-3">
        <FigureCard
          title="Remittance"
          note={`${countOf(count, 'txn')} · ${sent} sent / ${received} received`}
          figures={[
            ['Fees Earned', formatMoney(fees), 'Service fees collected', amber],
            ['Principal Volume', formatMoney(principal), 'Total send / receive'],
            ['Cash Drawer Effect', formatEffect(cash), 'Net cash change', outcome(cash)],
            ['E-Wallet Effect', formatEffect(ewallet), 'Net e-wallet change', ewallet >= 0 ? amber : danger],
          ]}
        />
        <FigureCard
          title="Customer Credit"
          note={`${countOf(creditOrders, 'sale')} · ${payments}`}
          figures={[
            ['Credit Sales (period)', formatMoney(creditRevenue), `${creditOrders} on credit`, danger],
            ['Payments Received', formatMoney(utangPaymentsTotal), payments, accent],
            ['↳ via Cash', formatMoney(utangPaymentsCash), 'Counted in Cash Payments'],
            ['Outstanding (Total)', formatMoney(owed), 'All-time unpaid credit', owed > 0 ? danger : undefined],
          ]}
        />
      </div>
    </div>
  );
}
