/*
 * Draws one row for each person in the attendance summary, with a bar scaled to whoever has the
 * most hours. The card has no state: an undefined summary shows the loading shape, an empty list a
 * short sentence, and anything else the rows. The caller decides when the summary is fetched.
 */
import type { AttendanceSummary, StaffHours } from '../../../domain/attendance/summary.ts';
import { formatDateRange } from '../../../domain/period.ts';
import { Bar, Card, cx, Loading } from '../../ui/index.ts';

/** The hours that people have worked in the current pay period. Few hours for a whole period are shown in amber. */
export function HoursCard({ summary }: { summary: AttendanceSummary | undefined }) {
  // The defaults let the lines below run before the summary has arrived. The empty list then
  // doesn't pass for "no attendance", because the JSX tests `summary` first.
  const { perUserPeriod = [], uniformPeriod } = summary ?? {};
  // The floor of 0.1 keeps the divisor above zero when nobody has hours yet. With 40 and 10 hours,
  // the bars get shares of 1 and 0.25.
  const most = Math.max(0.1, ...perUserPeriod.map(({ hours }) => hours));
  return (
    <Card
      title="Hours · Current Pay Period"
      note={uniformPeriod ? formatDateRange(uniformPeriod.start, uniformPeriod.end) : 'per staff · own schedule'}
      className="flex flex-1 flex-col"
    >
      {!summary ? (
        <Loading className="flex-1" />
      ) : perUserPeriod.length === 0 ? (
        <p className="flex-1 px-4 pb-3 text-sm text-ink-2 phone:px-3">No attendance recorded this period.</p>
      ) : (
        <ul className="grid flex-1 grid-cols-[fit-content(45%)_minmax(0,1fr)_auto] content-start items-center gap-x-4 gap-y-2.5 px-4 pt-1 pb-3 text-sm phone:px-3 wide:max-h-96 wide:overflow-y-auto">
          {perUserPeriod.map((person) => (
            <li key={person.userId} className="contents">
              <span className="truncate" title={nameWithPeriod(person)}>
                {person.userName}
              </span>
              <Bar share={Math.max(0.02, person.hours / most)} tone={person.lowHours ? 'bg-ewallet' : undefined} />
              <span className={cx('money text-right font-semibold', person.lowHours && 'text-amber')}>
                {person.hours.toFixed(1)}
              </span>
            </li>
          ))}
        </ul>
      )}
      <p className="border-t border-line px-4 py-2.5 text-xs text-ink-3 phone:px-3">
        Amber bars highlight staff under the expected hours for their current pay period — possible attendance gap.
      </p>
    </Card>
  );
}

/**
 * Pay periods can differ between people, so the tooltip adds the person's own. If either date is
 * missing, it is the name alone.
 */
const nameWithPeriod = ({ userName, periodStart, periodEnd }: StaffHours) =>
  periodStart && periodEnd ? `${userName} — ${formatDateRange(periodStart, periodEnd)}` : userName;
