import type { AttendanceSummary } from '../../../domain/attendance/summary.ts';
import { formatMoney } from '../../../domain/money.ts';
import { sum } from '../../../domain/numbers.ts';
import { type Days, formatDateRange } from '../../../domain/period.ts';
import { usePayrollOfDays } from '../../payroll/api.ts';
import { useAuth } from '../../shell/auth.ts';
import { useUsers } from '../../store/api.ts';
import { type Figure, Figures, NotLoaded } from '../../ui/index.ts';
import { useAttendance, useAttendanceSummary } from '../api.ts';
import type { TabProps } from '../tabs.ts';
import { AttendanceLog } from './attendanceLog.tsx';
import { HoursCard } from './hoursCard.tsx';
import { OnDutyCard } from './onDutyCard.tsx';

/** How today is going: who is on duty, what people have worked, and the time records behind it. */
export function OverviewTab(props: TabProps) {
  const { may } = useAuth();
  const isSummed = may('seeBooks');
  const { summary, openRows, query } = useDuty(isSummed);
  const { data: staff = [] } = useUsers();
  const totalStaff = summary?.totalStaff ?? staff.filter(({ active }) => active).length;
  const onDuty = openRows?.length ?? 0;
  const figures: Figure[] = [
    ['On Duty Now', String(onDuty), `of ${totalStaff} staff`, 'text-good'],
    ...(summary ? sums(summary) : isSummed ? sums(NOT_YET) : []),
    ['Open Records', String(onDuty), onDuty > 0 ? 'currently clocked in' : '—', onDuty > 0 ? 'text-amber' : undefined],
    ...useEstimate(props.days),
  ];
  return (
    <div className="space-y-3">
      {query.error && !openRows ? (
        <NotLoaded line title="Couldn't load who is on duty." error={query.error} again={query.refetch} />
      ) : (
        <>
          <div className="att-kpi-grid">
            <Figures page loading={!openRows} figures={figures} />
          </div>
          <div className="att-side-grid flex gap-3 max-three:flex-col phone:flex-col">
            <OnDutyCard records={openRows} {...props} />
            {isSummed && <HoursCard summary={summary} />}
          </div>
        </>
      )}
      <AttendanceLog {...props} />
    </div>
  );
}

/** The people on duty. For users who may not see the summary, they are read from the open time records. */
function useDuty(isSummed: boolean) {
  const summary = useAttendanceSummary(isSummed);
  const open = useAttendance({ status: 'open' }, !isSummed);
  return {
    summary: summary.data,
    openRows: summary.data?.openRows ?? open.data,
    query: isSummed ? summary : open,
  };
}

type Sums = Pick<AttendanceSummary, 'hoursToday' | 'laborCostToday' | 'hoursPeriod' | 'uniformPeriod'>;

/** Stands in for the summary while it loads. The figures are drawn as grey shapes. */
const NOT_YET: Sums = { hoursToday: 0, laborCostToday: 0, hoursPeriod: 0, uniformPeriod: null };

const sums = ({ hoursToday, laborCostToday, hoursPeriod, uniformPeriod }: Sums): Figure[] => [
  ['Hours Today', hoursToday.toFixed(2), 'across all staff'],
  ['Labor Cost Today', formatMoney(laborCostToday), 'est. pay for today'],
  [
    'Hours This Period',
    hoursPeriod.toFixed(2),
    uniformPeriod ? formatDateRange(uniformPeriod.start, uniformPeriod.end) : 'current pay period(s)',
  ],
];

/** The estimated payroll of the chosen days. There is no figure if nobody has a pay rate. */
function useEstimate({ from, to }: Days): Figure[] {
  const { data, isLoading } = usePayrollOfDays({ from, to });
  if (isLoading) return [['Est. Payroll', '—', '…']];
  if (!data?.items.length) return [];
  // Non-breaking hyphens keep each date on one line.
  const days = (from === to ? from : `${from} – ${to}`).replaceAll('-', '\u2011');
  const total = formatMoney(sum(data.items, ({ salary }) => salary));
  return [['Est. Payroll', total, `${days} · ${data.items.length} staff`]];
}
