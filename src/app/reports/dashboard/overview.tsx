/*
 * Lays out figures that the caller has already loaded; the only thing it asks for itself is the
 * store's settings. The same `metrics` go to each tile and card, while expenses go to the headline
 * tiles alone. The remittance totals are shown twice, in the tiles and in their own card.
 */
import type { RegisterExpenseRow } from '../../../domain/register/register.ts';
import type { RemittanceSummary } from '../../../domain/register/remittance.ts';
import type { DashboardMetrics } from '../../../domain/reports/dashboard.ts';
import type { DataOrReason } from '../../../domain/reports/orReason.ts';
import { useSettings } from '../../store/api.ts';
import type { usePeriodRemittances } from '../api.ts';
import { CustomerCreditCard } from '../customerCreditCard.tsx';
import { RemittanceCard } from '../remittanceCard.tsx';
import { RevenueCard } from '../revenueCard.tsx';
import { TopProducts } from '../topProducts.tsx';
import { HeadlineTiles } from './headlineTiles.tsx';
import { EwalletAccounts, SalesByCashier } from './overviewCards.tsx';

/** The upper part of the dashboard: its figures, the revenue over time, the top products and the sales by cashier. */
export function Overview({
  metrics,
  expenses,
  remittances,
  summary,
  isOneDay,
  periodLabel,
}: {
  metrics: DashboardMetrics;
  expenses: DataOrReason<readonly RegisterExpenseRow[]> | undefined;
  /**
   * The query itself goes only to `RemittanceCard`, next to the totals. `HeadlineTiles` has a prop
   * of the same name, but that one takes `summary`, so the two mustn't be mixed up.
   */
  remittances: ReturnType<typeof usePeriodRemittances>;
  /** The totals of the remittances. */
  summary: DataOrReason<RemittanceSummary> | undefined;
  isOneDay: boolean;
  periodLabel: string;
}) {
  // The settings can still be undefined on the first renders. They are passed on as they are, so
  // the components below have to cope with that, as `EwalletAccounts` does with a general name.
  const { data: settings } = useSettings();
  return (
    <>
      <HeadlineTiles metrics={metrics} expenses={expenses} remittances={summary} settings={settings} />
      <EwalletAccounts metrics={metrics} settings={settings} />
      <RevenueCard className="dash-revenue-chart" metrics={metrics} isOneDay={isOneDay} periodLabel={periodLabel} />
      <div className="grid grid-cols-2 items-start gap-3 max-[75rem]:grid-cols-1">
        <TopProducts className="dash-top-products" metrics={metrics} most={10} withProfit />
        <div className="min-w-0 space-y-3">
          <RemittanceCard summary={summary} query={remittances} />
          <CustomerCreditCard metrics={metrics} periodIn="notes" />
          <SalesByCashier metrics={metrics} />
        </div>
      </div>
    </>
  );
}
