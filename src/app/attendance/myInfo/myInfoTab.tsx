/*
 * Shows signed-in people their own weekly schedule, upcoming exceptions, payslip and recent clock
 * records. Each part runs its own queries for the user's id, so one that fails or loads slowly
 * doesn't hold up the others. The weekly table combines the saved schedules with the person's
 * usual hours from the user list, and leaves the choice between them to `hoursForOwnWeek`. Nothing
 * here changes any data.
 */
import { Clock } from 'lucide-react';
import type { AttendanceRecord } from '../../../domain/attendance/records.ts';
import type { UserScheduleOverride } from '../../../domain/attendance/requests.ts';
import { WEEKDAY_NAMES, type WorkingHours } from '../../../domain/attendance/schedules.ts';
import { hoursForOwnWeek } from '../../../domain/attendance/workingHours.ts';
import { addDays, calendarAt, formatClockTime, todayLocalDate } from '../../../domain/dates.ts';
import type { SessionUser } from '../../../domain/people.ts';
import { MyPayslip } from '../../payroll/myPayslip.tsx';
import { useAuth } from '../../shell/auth.ts';
import { useUsers } from '../../store/api.ts';
import { Card, type Column, cx, Empty, Loaded, look, NotLoaded, PlainTable, Table, Td, Th } from '../../ui/index.ts';
import { useAttendance, usePositions, useScheduleOverrides, useUserSchedules } from '../api.ts';

/** What people see of their own work: their schedule, payslip and clock activity. */
export function MyInfoTab() {
  // Both hooks run before the early return, since their order must not depend on whether there is
  // a user. The payslip simply gets no position name while the positions load, or if the user has
  // none.
  const { user } = useAuth();
  const { data: positions = [] } = usePositions();
  if (!user) return null;
  return (
    <div className="grid grid-cols-[2fr_3fr] items-start gap-3 max-two:grid-cols-1 phone:grid-cols-1">
      <MySchedule user={user} />
      <div className="min-w-0 space-y-3">
        <MyPayslip userId={user.id} positionName={positions.find(({ id }) => id === user.positionId)?.name} />
        <RecentActivity userId={user.id} />
      </div>
    </div>
  );
}

/**
 * The two `Loaded` wrappers are nested because the week needs both answers: with the schedules
 * alone it could show hours that change once the usual hours arrive. `person` is undefined if the
 * user isn't in the list.
 */
function MySchedule({ user }: { user: SessionUser }) {
  const schedules = useUserSchedules(user.id);
  const staff = useUsers();
  return (
    <Card title="My Schedule">
      <Loaded query={schedules} failed="Couldn't load your schedule">
        {(weekly) => (
          <Loaded query={staff} failed="Couldn't load your usual hours">
            {(staff) => <Week weekly={weekly} person={staff.find(({ id }) => id === user.id)} />}
          </Loaded>
        )}
      </Loaded>
      <UpcomingChanges userId={user.id} />
    </Card>
  );
}

/**
 * The props are passed on whole as the second argument of `hoursForOwnWeek`, and their type is
 * taken from it. Renaming a prop here therefore means renaming it in that function too.
 */
function Week(schedules: Parameters<typeof hoursForOwnWeek>[1]) {
  // Compared with the index in `WEEKDAY_NAMES`, so both must number the days in the same way, or
  // the wrong row is marked as today.
  const today = calendarAt().weekday;
  return (
    <PlainTable className="*:last:*:last:*:border-b-0">
      <thead>
        <tr>
          <Th>Day</Th>
          <Th>Morning</Th>
          <Th>Afternoon</Th>
        </tr>
      </thead>
      <tbody>
        {WEEKDAY_NAMES.map((name, weekday) => {
          const hours = hoursForOwnWeek(weekday, schedules);
          return (
            <tr key={name} className={cx(look.tableRow, weekday === today && 'bg-selected font-semibold')}>
              <Td>
                {name}
                {weekday === today && <span className="phone:block phone:pb-1 phone:text-xs"> (today)</span>}
              </Td>
              <Td className="money">{span(hours.morningClockIn, hours.morningClockOut)}</Td>
              <Td className="money">{span(hours.afternoonClockIn, hours.afternoonClockOut)}</Td>
            </tr>
          );
        })}
      </tbody>
    </PlainTable>
  );
}

/**
 * Needs both ends. "08:00" with `null` gives a dash, not half a span, and so does an empty string.
 */
const span = (from: string | null, to: string | null) => (from && to ? `${from} – ${to}` : '—');

/**
 * Looks from today to 30 days ahead. The dates are rebuilt on each render, but React Query
 * compares keys by content, so it fetches again only when the day changes.
 */
function UpcomingChanges({ userId }: { userId: number }) {
  const days = { from: todayLocalDate(), to: addDays(todayLocalDate(), 30) };
  const { data: changes = [], error, refetch } = useScheduleOverrides(userId, days);
  // Hides the whole section, heading included, while loading and when there are no changes. An
  // error keeps it visible, because otherwise a failed load would look like an unchanged schedule
  // and offer no way to retry.
  if (changes.length === 0 && !error) return null;
  return (
    <div className="border-t border-line px-4 py-3 phone:px-3">
      <h3 className="mb-1 text-sm font-semibold">Upcoming Changes</h3>
      {error && <NotLoaded line title="Couldn't load the changes." error={error} again={refetch} />}
      {changes.map((change) => (
        <p key={change.id} className="py-0.5 text-ink-2 tabular-nums">
          <span className="font-medium text-ink">{change.date}:</span> {describe(change)}
        </p>
      ))}
    </div>
  );
}

/**
 * Joins the complete halves of the day: 08:00 to 12:00 and 13:00 to 17:00 become "08:00–12:00 ·
 * 13:00–17:00". A half that lacks either end turns into an empty array, which `flatMap` drops.
 */
function describe(hours: UserScheduleOverride & WorkingHours): string {
  const parts = [
    [hours.morningClockIn, hours.morningClockOut],
    [hours.afternoonClockIn, hours.afternoonClockOut],
  ].flatMap(([from, to]) => (from && to ? `${from}–${to}` : []));
  // With no complete half the join gives an empty string, which is falsy, so an override without
  // hours reads "Day off".
  return parts.join(' · ') || 'Day off';
}

const COLUMNS: readonly Column<AttendanceRecord>[] = [
  { name: 'Date', width: 'minmax(7rem, 2fr)', names: true, className: 'money', cell: ({ dayBucket }) => dayBucket },
  {
    name: 'In',
    width: 'minmax(4rem, 1fr)',
    phone: 'named',
    className: 'money',
    cell: ({ clockIn }) => formatClockTime(clockIn),
  },
  {
    name: 'Out',
    width: 'minmax(4rem, 1fr)',
    phone: 'named',
    className: 'money',
    // A record without a clock-out is still running, so it shows "open" instead of a time.
    cell: ({ clockOut }) =>
      clockOut ? formatClockTime(clockOut) : <span className="font-medium text-good">open</span>,
  },
  {
    name: 'Hours',
    width: '5rem',
    number: true,
    phone: 'amount',
    // Tests for `null` and not for a falsy value, so a record of 0 minutes shows "0.00" and only
    // one without a duration shows a dash. Hours are decimal: 95 minutes give "1.58", not 1:35.
    cell: ({ durationMinutes }) => (durationMinutes === null ? '—' : (durationMinutes / 60).toFixed(2)),
  },
];

/**
 * Covers the 30 days before today and today itself. The inner `records` is the loaded list and
 * hides the query of the same name, so the table never has to deal with missing data.
 */
function RecentActivity({ userId }: { userId: number }) {
  const records = useAttendance({ userId, from: addDays(todayLocalDate(), -30), to: todayLocalDate() });
  return (
    <Card title="Recent Clock Activity · Last 30 Days">
      <Loaded query={records} failed="Couldn't load your clock activity">
        {(records) => (
          <Table
            label="Recent Clock Activity"
            rows={records}
            rowKey={({ id }) => id}
            columns={COLUMNS}
            empty={<Empty icon={Clock} title="No clock activity in the last 30 days." />}
          />
        )}
      </Loaded>
    </Card>
  );
}
