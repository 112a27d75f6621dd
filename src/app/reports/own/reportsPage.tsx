import { useState } from 'react';
import { calendarAt } from '../../../domain/dates.ts';
import { isPartial } from '../../../domain/deviceSync.ts';
import type { SessionUser } from '../../../domain/people.ts';
import type { ChosenPeriod } from '../../../domain/period.ts';
import { shiftStart } from '../../../domain/register/register.ts';
import { formatAxisMoney } from '../../../domain/reports/chartAxis.ts';
import {
  periodToRange,
  type ReportPeriod,
  reportPeriodLabel,
  summarizeOwnRemittances,
} from '../../../domain/reports/ownSales.ts';
import { INCOMPLETE } from '../../print/reportHead.ts';
import { salesReport } from '../../print/salesReport.ts';
import { useRegisterGate } from '../../register/gate.ts';
import { useAuth } from '../../shell/auth.ts';
import { Page } from '../../shell/page.tsx';
import { SectionTour } from '../../shell/tours/sectionTour.tsx';
import { useSettings } from '../../store/api.ts';
import { Button, Loaded, Loading, PageHead, Period, useNow } from '../../ui/index.ts';
import { dataOrReason, hasDays, useDashboard, useExpenses, usePeriodRemittances } from '../api.ts';
import { AsOf, asOfText } from '../asOf.tsx';
import { CustomReportBuilder } from '../builder/customReportBuilder.tsx';
import { DataSourceBadge } from '../dataSourceBadge.tsx';
import { printReport } from '../printReport.ts';
import { RemittanceCard } from '../remittanceCard.tsx';
import { RevenueCard } from '../revenueCard.tsx';
import { MyExpenses } from './myExpenses.tsx';
import { OwnFigures, SideCards } from './ownFigures.tsx';
import { REPORTS_TOUR_STEPS } from './tour.ts';
import { TransactionHistory } from './transactionHistory.tsx';

export default function ReportsPage() {
  const { user } = useAuth();
  return user && <Reports user={user} />;
}

/** What a member of staff has sold in a period. */
function Reports({ user }: { user: SessionUser }) {
  const { may } = useAuth();
  const { data: settings } = useSettings();
  const { ownFund } = useRegisterGate();
  const [chosen, setChosen] = useState<ChosenPeriod<ReportPeriod>>({ period: 'today', from: '', to: '' });
  const isSession = chosen.period === 'session';
  // An open page must notice the end of the day, too. The two intervals differ on purpose: `useNow` updates the time at
  // once when its interval changes, so that "This Session" includes the latest sales.
  const now = useNow(isSession ? 60_000 : 30_000);
  const openedAt = ownFund ? shiftStart(ownFund) : undefined;
  const days = periodToRange(chosen, openedAt, now);
  const label = reportPeriodLabel(chosen, openedAt);
  const own = { ...days, cashierId: user.id };

  const figures = useDashboard(own);
  const recorded = usePeriodRemittances(days);
  const remitted = dataOrReason(recorded);
  const remittances = typeof remitted === 'object' ? summarizeOwnRemittances(remitted, user.id) : remitted;
  const spending = useExpenses(own, may('supervise'));
  const expenses = dataOrReason(spending, !may('supervise') && 'managers only');
  const storeName = settings?.storeName || 'Orvek POS';
  const metrics = figures.data;
  const readAt = hasDays(days) ? metrics?.readAt : undefined;
  const printedLabel = [label, readAt && asOfText(readAt), isPartial(metrics?.dataSource) && INCOMPLETE]
    .filter(Boolean)
    .join(' · ');

  return (
    <Page>
      <PageHead
        title="Reports"
        mark={<DataSourceBadge of={metrics?.dataSource} />}
        note="Your own sales"
        className="reports-period"
      >
        <Period
          options={['today', { value: 'session', label: 'This Session' }, 'week', 'month', 'year', 'custom']}
          chosen={chosen}
          onChange={setChosen}
          className="phone:order-1"
        />
        <span className="flex items-center gap-x-4">
          <AsOf readAt={readAt} />
          {metrics && expenses && hasDays(days) && (
            <Button
              onClick={() =>
                printReport(
                  salesReport({ storeName, storeTin: settings?.storeTin ?? '' }, printedLabel, { metrics, expenses }),
                )
              }
            >
              🖨 Print
            </Button>
          )}
        </span>
      </PageHead>
      <Loaded query={figures} failed="Couldn't load the figures" loading={<Loading page />}>
        {(metrics) => (
          <>
            <OwnFigures metrics={metrics} remittances={remittances} expenses={expenses} />
            <RevenueCard
              className="reports-revenue"
              metrics={metrics}
              isOneDay={isSession || days.from === days.to}
              firstHour={isSession && openedAt ? calendarAt(openedAt).hour : 0}
              periodLabel={label}
              height={200}
              write={formatAxisMoney}
            />
            <SideCards metrics={metrics}>
              <RemittanceCard summary={remittances} query={recorded} />
            </SideCards>
            <MyExpenses query={spending} />
          </>
        )}
      </Loaded>
      <TransactionHistory period={own} count={metrics?.totalOrders} />
      <CustomReportBuilder
        days={days}
        user={{ id: user.id, name: user.fullName || user.username }}
        storeName={storeName}
        seesAll={may('supervise')}
      />
      <SectionTour
        sectionKey="reports"
        title="Reports"
        intro="See your sales, profit, and cash-flow numbers for today or any period — revenue trends, top products, and full transaction history."
        steps={REPORTS_TOUR_STEPS}
      />
    </Page>
  );
}
