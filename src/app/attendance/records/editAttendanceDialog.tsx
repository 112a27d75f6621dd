import { useState } from 'react';
import type { AttendanceRecord } from '../../../domain/attendance/records.ts';
import { isTimeOfDay } from '../../../domain/attendance/schedules.ts';
import { lastDayOf, localDateTimeToIso, shiftsOfDay, type TypedShift } from '../../../domain/attendance/typedShifts.ts';
import { hoursForManualEntry } from '../../../domain/attendance/workingHours.ts';
import { formatClockTime, formatLocalDate } from '../../../domain/dates.ts';
import { shortDayLabel } from '../../../domain/period.ts';
import { refresh } from '../../shell/queries.ts';
import { Button, Facts, Field, FormDialog, Input, TextArea, TimeInput } from '../../ui/index.ts';
import { updateAttendance, useUserSchedules } from '../api.ts';

/** Corrects a time record, or opens it again. */
export function EditAttendanceModal({ record, onClose }: { record: AttendanceRecord; onClose: () => void }) {
  const [from, setFrom] = useState(() => typedMoment(record.clockIn));
  const [until, setUntil] = useState(() => typedMoment(record.clockOut));
  const [notes, setNotes] = useState(record.notes ?? '');
  const day = from.day || record.dayBucket;

  async function save() {
    const clockIn = instantOf(from, record.clockIn);
    await updateAttendance(record.id, { clockIn, clockOut: instantOf(until, record.clockOut) ?? null, notes });
    await refresh('attendance');
  }

  function take(shift: TypedShift) {
    const { clockIn, clockOut } = shift;
    if (clockIn) setFrom({ ...from, time: clockIn });
    setUntil({ day: until.day || lastDayOf(day, shift), time: clockOut || until.time });
  }

  return (
    <FormDialog
      title="Edit Attendance"
      note={
        <>
          <b className="font-semibold text-ink">{record.userName}</b> ·{' '}
          {shortDayLabel(formatLocalDate(new Date(record.clockIn)))}
          {record.editedByName && <span className="block">Last edited by {record.editedByName}</span>}
        </>
      }
      act="Save Changes"
      obstacle={(isMalformed(from) && 'Invalid clock-in time') || (isMalformed(until) && 'Invalid clock-out time')}
      save={save}
      onClose={onClose}
    >
      <div className="space-y-4">
        <ScheduledHours userId={record.userId} day={day} onTake={take} />
        <MomentFields label="Clock In" moment={from} onChange={setFrom} />
        <MomentFields
          label="Clock Out"
          hint="Leave both blank to reopen as on duty."
          moment={until}
          // Who types a time for an open record means the day on which it began.
          onChange={(next) => setUntil(next.time && !until.time ? { ...next, day: next.day || day } : next)}
        />
        <Field label="Notes">
          <TextArea rows={2} value={notes} onChange={setNotes} />
        </Field>
      </div>
    </FormDialog>
  );
}

/** An instant as it is typed. */
interface Moment {
  day: string;
  time: string;
}

function typedMoment(instant: string | null): Moment {
  if (!instant) return { day: '', time: '' };
  return { day: formatLocalDate(new Date(instant)), time: formatClockTime(instant) };
}

const isMalformed = ({ day, time }: Moment) => day !== '' && time !== '' && !isTimeOfDay(time);

/** What nobody has touched keeps its seconds. */
function instantOf({ day, time }: Moment, saved: string | null): string | undefined {
  const shown = typedMoment(saved);
  return saved && day === shown.day && time === shown.time ? saved : localDateTimeToIso(day, time || '00:00');
}

function MomentFields({
  label,
  hint,
  moment,
  onChange,
}: {
  label: string;
  hint?: string;
  moment: Moment;
  onChange: (moment: Moment) => void;
}) {
  return (
    <fieldset className="grid grid-cols-2 gap-x-3 gap-y-1.5">
      <legend className="sr-only">{label}</legend>
      <Field label={label}>
        <Input type="date" className="money" value={moment.day} onChange={(day) => onChange({ ...moment, day })} />
      </Field>
      <Field label="Time">
        <TimeInput value={moment.time} onChange={(time) => onChange({ ...moment, time })} />
      </Field>
      {hint && <p className="col-span-2 text-sm text-ink-3">{hint}</p>}
    </fieldset>
  );
}

/** What the weekly schedules say, to take over with one press. */
function ScheduledHours({ userId, day, onTake }: { userId: number; day: string; onTake: (shift: TypedShift) => void }) {
  const { data: weekly = [] } = useUserSchedules(userId);
  const shifts = shiftsOfDay(hoursForManualEntry(day, { weekly }));
  if (shifts.length === 0) return null;
  return (
    <div className="rounded-md bg-surface-2 px-3 py-2.5 text-sm">
      <p className="money whitespace-normal!">
        Scheduled:{' '}
        <Facts>
          {shifts.map(({ name, clockIn, clockOut }) => `${name} ${clockIn || '—'}–${clockOut || '—'}`).join(' · ')}
        </Facts>
      </p>
      <div className="mt-2 flex gap-2">
        {shifts.map((shift) => (
          <Button key={shift.name} size="small" onClick={() => onTake(shift)}>
            Use {shift.name.toLowerCase()}
          </Button>
        ))}
      </div>
    </div>
  );
}
