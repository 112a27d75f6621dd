import { useState } from 'react';
import { flushSync } from 'react-dom';
import { Redirect } from 'wouter';
import { countOf, sum } from '../../../domain/numbers.ts';
import { type ChosenPeriod, periodDays, periodText } from '../../../domain/period.ts';
import { outstandingShortages } from '../../../domain/register/closingReport.ts';
import { summarizeRemittances } from '../../../domain/register/remittance.ts';
import { expensesByCategory } from '../../../domain/register/tally.ts';
import { EVERY_TRANSACTION, filterTransactions, type TransactionFilter } from '../../../domain/reports/transactions.ts';
import type { Branch } from '../../../domain/store/branches.ts';
import type { ReportHead } from '../../print/reportHead.ts';
import { useClosingReports } from '../../register/api.ts';
import { useAuth } from '../../shell/auth.ts';
import { AppErrorBoundary } from '../../shell/errorBoundary.tsx';
import { Page } from '../../shell/page.tsx';
import { SectionTour } from '../../shell/tours/sectionTour.tsx';
import { useBranches, useSettings } from '../../store/api.ts';
import { cx, Loaded, look, NotLoaded, PageHead, Period, Select, scrolling, useIsMobileApp } from '../../ui/index.ts';
import { fetchDashboardOrders, useDashboard, useExpenses, useLoyaltySummary, usePeriodRemittances } from '../api.ts';
import { DataSourceBadge } from '../dataSourceBadge.tsx';
import type { SectionState } from '../listSection.tsx';
import { RevenueCard } from '../revenueCard.tsx';
import { ClosingReports } from './closingReports.tsx';
import { Expenses } from './expenses.tsx';
import { HeadActions } from './headActions.tsx';
import { HeadlineTiles } from './headlineTiles.tsx';
import {
  CustomerCreditCard,
  EwalletAccounts,
  LoyaltyCard,
  RemittanceCard,
  SalesByCashier,
  TopProducts,
} from './overviewCards.tsx';
import { PayInOut } from './payInOut.tsx';
import { PrepaidLoads } from './prepaidLoads.tsx';
import { Remittances } from './remittances.tsx';
import { CashShortages, filteredShortages, type ShortageFilter } from './shortages.tsx';
import { DASHBOARD_TOUR_STEPS } from './tour.ts';
import { Transactions } from './transactions.tsx';

/** For administrators, and for managers of several branches. */
export default function DashboardPage() {
  const { user, isAdmin, isMultiBranchManager } = useAuth();
  if (!user) return null;
  if (!isAdmin && !isMultiBranchManager) return <Redirect to="/" replace />;
  return (
    <AppErrorBoundary failed="Dashboard failed to render">
      <Dashboard />
    </AppErrorBoundary>
  );
}

/** How the business did over a period, in all branches or in one. */
function Dashboard() {
  const { user, isAdmin } = useAuth();
  const { data: settings } = useSettings();
  const { data: branches = [] } = useBranches();
  const [chosen, setChosen] = useState<ChosenPeriod>({ period: 'today', from: '', to: '' });
  const [branchId, setBranchId] = useState<number>();
  const days = periodDays(chosen.period, chosen);
  const period = periodText(chosen);
  const figures = useDashboard({ ...days, branchId });
  const expenses = useExpenses(days, isAdmin);
  const remittances = usePeriodRemittances(days);
  const reports = useClosingReports();
  const shortages = outstandingShortages(reports.data ?? []);
  const [shortageFilter, setShortageFilter] = useState<ShortageFilter>({ cashier: '', day: '' });
  const listedShortages = filteredShortages(shortages, shortageFilter);
  const [transactions, setTransactions] = useState(EVERY_TRANSACTION);
  const sections = useSections();
  const { data: loyalty } = useLoyaltySummary(days, isAdmin && settings?.loyaltyEnabled === 'true');
  const summary = remittances.data && summarizeRemittances(remittances.data);
  const metrics = figures.data;
  // Whoever may not see them has none.
  const spent = isAdmin ? expenses.data : [];
  const chosenBranch = branches.find(({ id }) => id === branchId);
  const branch = chosenBranch?.name ?? (branches.length > 1 ? 'All branches' : settings?.storeName || 'Orvek POS');

  const head: ReportHead = {
    shop: settings?.storeName || 'Orvek POS',
    tin: settings?.storeTin || null,
    branch,
    period,
    days,
    printedBy: user?.fullName || user?.username,
  };

  /** A day outside the period becomes the period. */
  function narrowTransactions(filter: TransactionFilter) {
    const { day } = filter;
    setTransactions(filter);
    if (day && (day < days.from || day > days.to)) setChosen({ period: 'custom', from: day, to: day });
  }

  return (
    <Page>
      <PageHead
        title="Admin Dashboard"
        mark={<DataSourceBadge of={metrics?.dataSource} />}
        note={`· ${branch} · All users · ${period}`}
      >
        <div className="dash-period-pills flex flex-wrap items-center gap-2 phone:w-full">
          {branches.length > 1 && <BranchChoice branches={branches} chosen={branchId} onChange={setBranchId} />}
          <Period
            sheet
            options={[
              'today',
              { value: 'week', label: 'Week' },
              { value: 'month', label: 'Month' },
              { value: 'year', label: 'Year' },
              'custom',
            ]}
            chosen={chosen}
            onChange={setChosen}
          />
        </div>
        <HeadActions
          report={
            metrics &&
            summary &&
            spent && {
              head,
              metrics,
              remittances: summary,
              expenses: {
                total: sum(spent, ({ amount }) => amount),
                count: spent.length,
                byCategory: expensesByCategory(spent),
              },
              shortages: listedShortages,
            }
          }
          transactions={async () => filterTransactions(await fetchDashboardOrders({ ...days, branchId }), transactions)}
          monthly={{ branchId, branch: chosenBranch?.name, head, shortages }}
        />
      </PageHead>
      <Loaded query={figures} failed="The figures did not load">
        {(metrics) => (
          <>
            <HeadlineTiles metrics={metrics} expenses={spent} remittances={summary} settings={settings} />
            <EwalletAccounts metrics={metrics} settings={settings} />
            <RevenueCard
              className="dash-revenue-chart"
              metrics={metrics}
              isOneDay={days.from === days.to}
              period={period}
            />
            <div className="grid grid-cols-2 items-start gap-3 max-[62rem]:grid-cols-1">
              <TopProducts metrics={metrics} />
              <div className="min-w-0 space-y-3">
                {summary ? (
                  <RemittanceCard summary={summary} />
                ) : (
                  remittances.error && (
                    <NotLoaded
                      line
                      title="The remittances did not load."
                      error={remittances.error}
                      again={remittances.refetch}
                    />
                  )
                )}
                <CustomerCreditCard metrics={metrics} />
                <SalesByCashier metrics={metrics} />
              </div>
            </div>
          </>
        )}
      </Loaded>
      {loyalty && <LoyaltyCard summary={loyalty} />}
      {isAdmin && <ShortageBanner count={listedShortages.length} onReview={() => sections.show('shortages')} />}
      <Transactions
        section={sections.of('transactions')}
        period={{ ...days, branchId }}
        metrics={figures.data}
        filter={transactions}
        onFilter={narrowTransactions}
        head={head}
      />
      {isAdmin && (
        <>
          <Expenses section={sections.of('expenses')} query={expenses} days={days} />
          <PayInOut section={sections.of('payInOut')} days={days} />
          <Remittances section={sections.of('remittances')} query={remittances} days={days} />
          <PrepaidLoads section={sections.of('loads')} days={days} />
          <CashShortages
            section={sections.of('shortages')}
            query={reports}
            shortages={shortages}
            filter={shortageFilter}
            onFilter={setShortageFilter}
          />
          <ClosingReports section={sections.of('reports')} query={reports} />
        </>
      )}
      <SectionTour
        sectionKey="dashboard"
        title="Dashboard"
        intro="Your business at a glance — revenue, profit, labor cost, and cash-drawer health for whatever period you pick, plus drill-downs into top products and shortages."
        steps={DASHBOARD_TOUR_STEPS}
      />
    </Page>
  );
}

type SectionName = 'transactions' | 'expenses' | 'payInOut' | 'remittances' | 'loads' | 'shortages' | 'reports';

/** Which lists are open; on the phone one at a time. */
function useSections() {
  const isPhone = useIsMobileApp();
  const [open, setOpen] = useState<readonly SectionName[]>([]);
  return {
    of: (name: SectionName): SectionState => ({
      open: open.includes(name),
      onToggle: () =>
        setOpen(open.includes(name) ? open.filter((each) => each !== name) : [...(isPhone ? [] : open), name]),
    }),
    show: (name: SectionName) => setOpen([name]),
  };
}

/** On the phone the shortages are far down the page. */
function ShortageBanner({ count, onReview }: { count: number; onReview: () => void }) {
  const isPhone = useIsMobileApp();
  if (!isPhone || count === 0) return null;
  return (
    <button
      type="button"
      className={cx(look.notice, 'min-h-12 w-full items-center! bg-danger-soft text-left font-medium text-danger')}
      onClick={() => {
        // What opens and closes has its place before the page goes there.
        flushSync(onReview);
        document.querySelector('.dash-cash-shortages')?.scrollIntoView({ behavior: scrolling() });
      }}
    >
      <span className="flex-1">⚠ {countOf(count, 'cash shortage')} outstanding</span>
      Review ›
    </button>
  );
}

function BranchChoice({
  branches,
  chosen,
  onChange,
}: {
  branches: readonly Branch[];
  chosen: number | undefined;
  onChange: (id: number | undefined) => void;
}) {
  return (
    <Select
      title="Filter by branch"
      aria-label="Branch"
      className="w-44 phone:w-full"
      options={[
        { value: '', label: '🏪 All Branches' },
        ...branches.map(({ id, name, isMain }) => ({
          value: String(id),
          label: `🏪 ${name}${isMain ? ' (Main)' : ''}`,
        })),
      ]}
      value={String(chosen ?? '')}
      onChange={(id) => onChange(id ? Number(id) : undefined)}
    />
  );
}
