import { useState } from 'react';
import type { UserScheduleOverride } from '../../../domain/attendance/requests.ts';
import { isTimeOfDay } from '../../../domain/attendance/schedules.ts';
import { hasTimes } from '../../../domain/attendance/workingHours.ts';
import { useAuth } from '../../shell/auth.ts';
import { refresh } from '../../shell/queries.ts';
import { useUsers } from '../../store/api.ts';
import {
  actionsColumn,
  Button,
  Card,
  type Column,
  ConfirmDialog,
  Field,
  InlineForm,
  Loaded,
  look,
  MobileDatePicker,
  NotLoaded,
  Table,
} from '../../ui/index.ts';
import { createUserScheduleOverride, deleteUserScheduleOverride, useScheduleOverrides } from '../api.ts';
import { HoursFields, StaffSelect } from '../parts.tsx';

/** Working hours for one day, in place of the weekly ones. */
export function ScheduleOverridesPanel() {
  const { may } = useAuth();
  return may('manageStaff') && <OverridesCard />;
}

const NO_HOURS = { morningClockIn: '', morningClockOut: '', afternoonClockIn: '', afternoonClockOut: '' };

function OverridesCard() {
  const staff = useUsers();
  const [userId, setUserId] = useState<number | null>(null);
  const [date, setDate] = useState('');
  const [hours, setHours] = useState(NO_HOURS);
  const [done, setDone] = useState('');
  const times = Object.values(hours);
  const isDayOff = times.every((time) => !time);

  async function save() {
    const typed = {
      morningClockIn: hours.morningClockIn || null,
      morningClockOut: hours.morningClockOut || null,
      afternoonClockIn: hours.afternoonClockIn || null,
      afternoonClockOut: hours.afternoonClockOut || null,
    };
    // If no time was typed, send none. The server then stores a day off, or keeps the override that this date already
    // has.
    const saved = await createUserScheduleOverride({ userId: userId!, date, ...(!isDayOff && typed) });
    const kept = isDayOff && ((saved.isLeave && 'is a leave day') || (hasTimes(saved) && 'already has hours'));
    setDone(
      kept
        ? `This date ${kept}, so nothing was changed. To make it a day off, delete it below and save again.`
        : 'Saved.',
    );
    await refresh('scheduleOverrides');
    setHours(NO_HOURS);
  }

  return (
    <Card title="Schedule Overrides · per-date custom shifts">
      <div className="space-y-3 px-4 pb-4 phone:px-3">
        <p className="text-sm text-ink-2">
          Pick a staff + date + fill the shift times. Override takes priority over the staff's default schedule.
        </p>
        {staff.error && (
          <NotLoaded line title="Couldn't load the staff." error={staff.error} again={() => staff.refetch()} />
        )}
        <InlineForm
          act="Save Override"
          done={done}
          obstacle={
            (!userId && 'Pick a staff member') ||
            (!date && 'Pick a date') ||
            (!times.every((time) => !time || isTimeOfDay(time)) && 'Times are HH:MM, such as 06:00 or 22:30')
          }
          save={save}
          className="flex-wrap items-end gap-3 phone:grid phone:grid-cols-2"
        >
          <Field label="Staff" className="w-64 phone:col-span-2 phone:w-auto">
            <StaffSelect staff={staff.data ?? []} chosen={userId} onChange={setUserId} />
          </Field>
          <Field label="Date" className="w-40 phone:col-span-2 phone:w-auto">
            <MobileDatePicker value={date} onChange={setDate} />
          </Field>
          <HoursFields hours={hours} onChange={(changes) => setHours({ ...hours, ...changes })} />
        </InlineForm>
      </div>
      {userId && <Overrides key={userId} userId={userId} />}
    </Card>
  );
}

function Overrides({ userId }: { userId: number }) {
  const overrides = useScheduleOverrides(userId);
  const [deleting, setDeleting] = useState<UserScheduleOverride>();
  const action = actionsColumn<UserScheduleOverride>({
    width: '7rem',
    phone: 'amount',
    cell: (override) => (
      <Button
        kind="quiet"
        size="small"
        className={look.rowDelete}
        aria-label={`Delete ${override.date}`}
        onClick={() => setDeleting(override)}
      >
        Delete
      </Button>
    ),
  });
  return (
    <Loaded query={overrides} failed="Couldn't load the overrides">
      {(overrides) =>
        overrides.length > 0 && (
          <>
            <h3 className="border-t border-line px-4 py-2.5 text-sm font-semibold phone:px-3">
              Existing overrides for this staff
            </h3>
            <Table
              label="Existing overrides for this staff"
              rows={overrides}
              rowKey={({ id }) => id}
              columns={[...COLUMNS, action]}
              empty={null}
            />
            {deleting && (
              <ConfirmDialog
                title={`Delete the override of ${deleting.date}?`}
                act="Delete"
                doing="Deleting…"
                onConfirm={async () => {
                  await deleteUserScheduleOverride(deleting.id);
                  await refresh('scheduleOverrides');
                }}
                onClose={() => setDeleting(undefined)}
              >
                The weekly schedule applies on that day again{deleting.isLeave && ', and it is no longer a leave day'}.
                {deleting.leaveKind === 'paid' && ' Then add the day back under Requests → Leave Balances.'}
              </ConfirmDialog>
            )}
          </>
        )
      }
    </Loaded>
  );
}

const COLUMNS: readonly Column<UserScheduleOverride>[] = [
  { name: 'Date', width: '8rem', names: true, className: 'money', cell: ({ date }) => date },
  {
    name: 'Morning',
    width: 'minmax(8rem, 1fr)',
    phone: 'named',
    className: 'money',
    cell: ({ morningClockIn, morningClockOut }) => span(morningClockIn, morningClockOut),
  },
  {
    name: 'Afternoon',
    width: 'minmax(8rem, 1fr)',
    phone: 'named',
    className: 'money',
    cell: ({ afternoonClockIn, afternoonClockOut }) => span(afternoonClockIn, afternoonClockOut),
  },
];

const span = (from: string | null, to: string | null) => (from && to ? `${from} – ${to}` : '—');
