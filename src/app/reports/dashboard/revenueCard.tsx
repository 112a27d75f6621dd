/*
 * Draws the takings of a period as one card with a legend, a chart and a switch for the chart's
 * form. The takings are worked out once per render, and the empty notice, the chart and its labels
 * read that one result, so they can't disagree. The chosen form is local state, so a new period or
 * new metrics leave it as it is.
 */
import { useState } from 'react';
import type { DashboardMetrics } from '../../../domain/reports/dashboard.ts';
import { isNothingTaken, takingsByDay, takingsByHour } from '../../../domain/reports/takings.ts';
import { Card, Chart, ChartForm, type ChartKind, Empty, Legend } from '../../ui/index.ts';

/** What came in by cash and by e-wallet: over the hours of one day, else over the days. */
export function RevenueCard({
  metrics: { hourlyRevenue, dailyRevenue },
  isOneDay,
  period,
}: {
  metrics: DashboardMetrics;
  isOneDay: boolean;
  period: string;
}) {
  const [form, setForm] = useState<ChartKind>('bars');
  // Both helpers must return the same shape, because everything below reads `labels`, `cash` and
  // `ewallet` without asking which one ran.
  const takings = isOneDay ? takingsByHour(hourlyRevenue) : takingsByDay(dailyRevenue);
  const title = isOneDay ? 'Hourly Revenue' : 'Daily Revenue';
  // `as const` keeps each tone a literal type. Without it they would widen to plain strings.
  const series = [
    { name: 'Cash', tone: 'cash', amounts: takings.cash },
    { name: 'E-Wallet', tone: 'ewallet', amounts: takings.ewallet },
  ] as const;
  return (
    <Card
      className="dash-revenue-chart"
      title={title}
      note={period}
      beside={
        <>
          <Legend series={series} />
          <ChartForm form={form} onChange={setForm} />
        </>
      }
    >
      {isNothingTaken(takings) ? (
        <Empty title="No sales data for this period" />
      ) : (
        <div className="pt-3">
          <Chart form={form} title={title} labels={takings.labels} series={series} />
        </div>
      )}
    </Card>
  );
}
