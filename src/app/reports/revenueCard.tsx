import { type ComponentProps, useState } from 'react';
import type { DashboardMetrics } from '../../domain/reports/dashboard.ts';
import { hasNoTakings, takingsByDay, takingsByHour } from '../../domain/reports/takings.ts';
import type { PaidPart } from '../../domain/sales/orders.ts';
import { Card, Chart, ChartForm, type ChartKind, Empty, Legend } from '../ui/index.ts';

/** A chart of the sales paid in cash and by e-wallet: by hour for a single day, by day for a longer period. */
export function RevenueCard({
  metrics: { hourlyRevenue, dailyRevenue },
  isOneDay,
  firstHour,
  periodLabel,
  className,
  ...chart
}: {
  metrics: DashboardMetrics;
  isOneDay: boolean;
  /** The hour in which the shift began. The chart begins there, because a shift may run past midnight. */
  firstHour?: number;
  periodLabel: string;
  className: string;
} & Pick<ComponentProps<typeof Chart>, 'height' | 'write'>) {
  const [form, setForm] = useState<ChartKind>('bars');
  const takings = isOneDay ? takingsByHour(hourlyRevenue, firstHour) : takingsByDay(dailyRevenue);
  const title = isOneDay ? 'Hourly Revenue' : 'Daily Revenue';
  const taken: Record<PaidPart, ComponentProps<typeof Chart>['series'][number]> = {
    cash: { name: 'Cash', tone: 'cash', amounts: takings.cash },
    ewallet: { name: 'E-Wallet', tone: 'ewallet', amounts: takings.ewallet },
  };
  const series = Object.values(taken);
  return (
    <Card
      className={className}
      title={title}
      note={periodLabel}
      beside={
        <>
          <Legend series={series} />
          <ChartForm form={form} onChange={setForm} />
        </>
      }
    >
      {hasNoTakings(takings) ? (
        <Empty title="No sales data for this period" />
      ) : (
        <div className="pt-3">
          <Chart {...chart} form={form} title={title} labels={takings.labels} axis={takings.axis} series={series} />
        </div>
      )}
    </Card>
  );
}
