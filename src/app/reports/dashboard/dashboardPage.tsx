/*
 * Lets a signed-in user with the right to see the books in, then gathers a period, a branch and
 * the figures for them and hands these to the sections below. One `range`, the period's days plus
 * the branch, drives the figures, expenses, remittances and transactions, so they cover the same
 * slice of the business. Closing reports are fetched without that range, and the shortages drawn
 * from them have a filter of their own. Some values pass through three states: undefined while
 * loading, a text that says why they are withheld, or the data itself. The print and monthly
 * reports are fed from the same state as the screen.
 */
import { useState } from 'react';
import { Redirect } from 'wouter';
import { isPartial } from '../../../domain/deviceSync.ts';
import { type ChosenPeriod, periodText } from '../../../domain/period.ts';
import { outstandingShortages } from '../../../domain/register/closingReport.ts';
import { summarizeRemittances } from '../../../domain/register/remittance.ts';
import { EVERY_TRANSACTION, type TransactionFilter } from '../../../domain/reports/transactions.ts';
import type { Branch } from '../../../domain/store/branches.ts';
import type { ReportHead } from '../../print/reportHead.ts';
import { useClosingReports } from '../../register/api.ts';
import { useAuth } from '../../shell/auth.ts';
import { AppErrorBoundary } from '../../shell/errorBoundary.tsx';
import { Page } from '../../shell/page.tsx';
import { SectionTour } from '../../shell/tours/sectionTour.tsx';
import { useChosenBranch, useSettings } from '../../store/api.ts';
import { Loaded, Loading, PageHead, Period, Select, usePeriodDays } from '../../ui/index.ts';
import { dataOrReason, hasDays, useDashboard, useExpenses, useLoyaltySummary, usePeriodRemittances } from '../api.ts';
import { AsOf, asOfText } from '../asOf.tsx';
import { DataSourceBadge } from '../dataSourceBadge.tsx';
import { ClosingReports } from './closingReports.tsx';
import { Expenses } from './expenses.tsx';
import { HeadActions } from './headActions.tsx';
import { Overview } from './overview.tsx';
import { LoyaltyCard } from './overviewCards.tsx';
import { PayInOut } from './payInOut.tsx';
import { PrepaidLoads } from './prepaidLoads.tsx';
import { Remittances } from './remittances.tsx';
import { ShortageBanner, useSections } from './sections.tsx';
import { CashShortages, filteredShortages, type ShortageFilter } from './shortages.tsx';
import { DASHBOARD_TOUR_STEPS } from './tour.ts';
import { Transactions } from './transactions.tsx';

/** The dashboard, for admins and for managers of several branches. */
export default function DashboardPage() {
  const { user, may } = useAuth();
  if (!user) return null;
  // The check stays outside `Dashboard` so that the inner hooks, and the requests they start,
  // never run for a user who is turned away. `replace` keeps this address out of the history, so
  // the back button doesn't lead into the redirect again.
  if (!may('seeBooks')) return <Redirect to="/" replace />;
  return (
    <AppErrorBoundary failed="Dashboard failed to render">
      <Dashboard />
    </AppErrorBoundary>
  );
}

/** How the business did over a period. */
function Dashboard() {
  const { user, may } = useAuth();
  // Decides both what is requested and what is rendered: expenses and loyalty are asked for with
  // this flag, and the admin sections below appear only when it is true.
  const seesAll = may('runTheStore');
  const { data: settings } = useSettings();
  const { branches, branch: chosenBranch, choose, everyBranch } = useChosenBranch();
  const branchId = chosenBranch?.id;
  // `from` and `to` stay empty for a named period. A custom one has to carry both days, as
  // `narrowTransactions` does when it sets them.
  const [chosen, setChosen] = useState<ChosenPeriod>({ period: 'today', from: '', to: '' });
  // On a page that stays open overnight, "today" becomes the next day.
  const days = usePeriodDays(chosen);
  const periodLabel = periodText(chosen);
  // With no branch chosen, `branchId` is undefined and the range isn't narrowed to one branch.
  const range = { ...days, branchId };
  const figures = useDashboard(range);
  const expenses = useExpenses(range, seesAll);
  const remittances = usePeriodRemittances(range);
  const reports = useClosingReports();
  // Stays undefined until the reports arrive, which differs from an empty list: an empty list is
  // truthy, so a period without shortages can still be printed, while a missing one holds printing
  // back.
  const shortages = reports.data && outstandingShortages(reports.data);
  const [shortageFilter, setShortageFilter] = useState<ShortageFilter>({ cashier: '', day: '' });
  // The filtered list feeds the banner's count and the printed report, so both follow the filter.
  // The shortages section and the monthly report get the unfiltered `shortages` instead.
  const listedShortages = shortages && filteredShortages(shortages, shortageFilter);
  const [transactionFilter, setTransactionFilter] = useState(EVERY_TRANSACTION);
  const sections = useSections();
  // The setting is stored as text, so it is compared with 'true'. Until the settings load the
  // comparison is false and the summary isn't asked for. Only the days are passed, so the loyalty
  // figures don't follow the chosen branch.
  const { data: loyalty } = useLoyaltySummary(days, seesAll && settings?.loyaltyEnabled === 'true');
  // Only admins get a total, because others get only their own remittances here.
  const remitted = dataOrReason(remittances, !seesAll && 'admins only');
  // Only an object is data to add up. A reason or undefined passes through unchanged, so the tiles
  // and the report can tell "withheld" from "still loading".
  const summary = typeof remitted === 'object' ? summarizeRemittances(remitted) : remitted;
  const spent = dataOrReason(expenses, !seesAll && 'see Books');
  const metrics = figures.data;
  // Without usable days there is no reading time to show, and the printed head then keeps the
  // plain period label.
  const readAt = hasDays(days) ? metrics?.readAt : undefined;
  const only = seesAll ? settings?.storeName : branches[0]?.name;
  // A chosen branch wins. Otherwise two or more branches give the `everyBranch` text, and a single
  // one gives the store's name to an admin or the branch's own name to others. `||` rather than
  // `??` makes a blank store name fall through to the built-in name as well.
  const branch = chosenBranch?.name ?? (branches.length > 1 ? everyBranch : only || 'Orvek POS');

  // Shared by the printed dashboard, the monthly report and the transactions section, so they name
  // the shop and period alike. A blank tax number becomes null through `||`.
  const head: ReportHead = {
    shop: settings?.storeName || 'Orvek POS',
    tin: settings?.storeTin || null,
    branch,
    periodLabel,
    days,
    printedBy: user?.fullName || user?.username,
    isPartial: isPartial(metrics?.dataSource),
  };

  /** Filters the transactions. A picked day outside the period becomes the new period. */
  function narrowTransactions(filter: TransactionFilter) {
    const { day } = filter;
    setTransactionFilter(filter);
    // Only a newly picked day may move the period. If the same day is still set when another
    // filter changes, a period chosen in the meantime stays as it is.
    const isPicked = day && day !== transactionFilter.day;
    // The days are compared as text, so they need a form that sorts by date. A day inside the
    // period only filters; one before the first day or after the last makes that single day the
    // custom period.
    if (isPicked && (day < days.from || day > days.to)) setChosen({ period: 'custom', from: day, to: day });
  }

  // The report is handed over once all four parts are truthy. A reason text counts as ready, so a
  // manager without the right to see expenses can still print, with the reason in their place. The
  // reading time is added to the period label only for this report, not for the shared `head`.
  return (
    <Page>
      <PageHead
        title="Admin Dashboard"
        mark={<DataSourceBadge of={metrics?.dataSource} />}
        note={`${branch} · All users · ${periodLabel}`}
      >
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
          before={branches.length > 1 && <BranchChoice branches={branches} chosen={branchId} onChange={choose} />}
          className="dash-period-pills"
        />
        <AsOf readAt={readAt} />
        <HeadActions
          report={
            metrics && summary && spent && listedShortages
              ? {
                  head: readAt ? { ...head, periodLabel: `${periodLabel} · ${asOfText(readAt)}` } : head,
                  metrics,
                  remittances: summary,
                  expenses: spent,
                  shortages: listedShortages,
                }
              : undefined
          }
          transactionRequest={{ period: range, filter: transactionFilter }}
          monthly={{ branchId, branch: chosenBranch?.name, head, shortages }}
        />
      </PageHead>
      <Loaded query={figures} failed="Couldn't load the figures" loading={<Loading page />}>
        {(metrics) => (
          <Overview
            metrics={metrics}
            expenses={spent}
            remittances={remittances}
            summary={summary}
            isOneDay={days.from === days.to}
            periodLabel={periodLabel}
          />
        )}
      </Loaded>
      {loyalty && <LoyaltyCard summary={loyalty} />}
      {seesAll && <ShortageBanner count={listedShortages?.length ?? 0} onReview={() => sections.show('shortages')} />}
      <Transactions
        section={sections.of('transactions')}
        period={range}
        metrics={metrics}
        filter={transactionFilter}
        onFilter={narrowTransactions}
        head={head}
      />
      {seesAll && (
        <>
          <Expenses section={sections.of('expenses')} query={expenses} period={range} />
          <PayInOut section={sections.of('payInOut')} period={range} />
          <Remittances section={sections.of('remittances')} query={remittances} period={range} />
          <PrepaidLoads section={sections.of('loads')} period={range} />
          <CashShortages
            section={sections.of('shortages')}
            query={reports}
            shortages={shortages ?? []}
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

/**
 * Translates between branch ids and the text values of a select: no branch is '' there and
 * undefined outside, and id 3 becomes "3" and returns as 3. The blank option is worded by the
 * user's rights, because "all" would be wrong for someone who manages only some branches.
 */
function BranchChoice({
  branches,
  chosen,
  onChange,
}: {
  branches: readonly Branch[];
  chosen: number | undefined;
  /**
   * Undefined means that no single branch is chosen.
   */
  onChange: (id: number | undefined) => void;
}) {
  const { may } = useAuth();
  return (
    <Select
      title="Filter by branch"
      aria-label="Branch"
      className="w-44 shrink-0"
      options={[
        { value: '', label: may('runTheStore') ? '🏪 All Branches' : '🏪 Your Branches' },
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
