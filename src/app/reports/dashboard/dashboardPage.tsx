import { type ReactNode, useState } from 'react';
import { Redirect } from 'wouter';
import type { DataSource } from '../../../domain/deviceSync.ts';
import { type ChosenPeriod, periodDays, periodText } from '../../../domain/period.ts';
import { summarizeRemittances } from '../../../domain/register/remittance.ts';
import type { Branch } from '../../../domain/store/branches.ts';
import { useAuth } from '../../shell/auth.ts';
import { AppErrorBoundary } from '../../shell/errorBoundary.tsx';
import { Page } from '../../shell/page.tsx';
import { SectionTour } from '../../shell/tours/sectionTour.tsx';
import { useBranches, useSettings } from '../../store/api.ts';
import { Badge, Loaded, NotLoaded, PageHead, Period, Select } from '../../ui/index.ts';
import { useDashboard, useExpenses, useLoyaltySummary, usePeriodRemittances } from '../api.ts';
import { HeadlineTiles } from './headlineTiles.tsx';
import {
  CustomerCreditCard,
  EwalletAccounts,
  LoyaltyCard,
  RemittanceCard,
  SalesByCashier,
  TopProducts,
} from './overviewCards.tsx';
import { RevenueCard } from './revenueCard.tsx';
import { DASHBOARD_TOUR_STEPS } from './tour.ts';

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
  const { isAdmin } = useAuth();
  const { data: settings } = useSettings();
  const { data: branches = [] } = useBranches();
  const [chosen, setChosen] = useState<ChosenPeriod>({ period: 'today', from: '', to: '' });
  const [branchId, setBranchId] = useState<number>();
  const days = periodDays(chosen.period, chosen);
  const period = periodText(chosen);
  const figures = useDashboard({ ...days, branchId });
  const expenses = useExpenses(days, isAdmin);
  const remittances = usePeriodRemittances(days);
  const { data: loyalty } = useLoyaltySummary(days, isAdmin && settings?.loyaltyEnabled === 'true');
  const summary = remittances.data && summarizeRemittances(remittances.data);
  const branch =
    branches.find(({ id }) => id === branchId)?.name ??
    (branches.length > 1 ? 'All branches' : settings?.storeName || 'Orvek POS');

  return (
    <Page>
      <PageHead
        title="Admin Dashboard"
        mark={figures.data && <SourceBadge source={figures.data.dataSource} />}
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
      </PageHead>
      <Loaded query={figures} failed="The figures did not load">
        {(metrics) => (
          <>
            <HeadlineTiles
              metrics={metrics}
              // Whoever may not see them has none.
              expenses={isAdmin ? expenses.data : []}
              remittances={summary}
              settings={settings}
            />
            <EwalletAccounts metrics={metrics} settings={settings} />
            <RevenueCard metrics={metrics} isOneDay={days.from === days.to} period={period} />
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
      <SectionTour
        sectionKey="dashboard"
        title="Dashboard"
        intro="Your business at a glance — revenue, profit, labor cost, and cash-drawer health for whatever period you pick, plus drill-downs into top products and shortages."
        steps={DASHBOARD_TOUR_STEPS}
      />
    </Page>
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

/** A phone holds the last weeks: older figures come from the store's server, or lack a part. */
function SourceBadge({ source }: { source: DataSource }): ReactNode {
  if (source === 'cloud') {
    return (
      <Badge title="This range isn't fully synced to this device yet, so these numbers were fetched live from the cloud.">
        ☁ From cloud
      </Badge>
    );
  }
  return (
    source === 'local-partial-cloud-unreachable' && (
      <Badge
        tone="Danger"
        title="This range isn't fully synced to this device, and the cloud couldn't be reached to fetch the rest — some older data may be missing."
      >
        ⚠ Data may be incomplete
      </Badge>
    )
  );
}
