/*
 * Edits one attendance record through a draft of plain text fields. `fieldsOf` turns the record
 * into local dates and times, and `formOf` turns the fields back into what the server stores. The
 * draft compares through `formOf`, so both the check for obstacles and the saving work with
 * changes to stored values, not with raw text. The weekly schedule can fill the time fields, and a
 * day that was already paid gives a notice.
 */
import { type AttendanceRecord, ENDS_TOO_EARLY } from '../../../domain/attendance/records.ts';
import { isTimeOfDay } from '../../../domain/attendance/schedules.ts';
import { lastDayOf, localDateTimeToIso, shiftsOfDay, type TypedShift } from '../../../domain/attendance/typedShifts.ts';
import { hoursForManualEntry } from '../../../domain/attendance/workingHours.ts';
import { formatClockTime, formatLocalDate } from '../../../domain/dates.ts';
import { paidDayText } from '../../../domain/payroll/payrollTexts.ts';
import { shortDayLabel } from '../../../domain/period.ts';
import { usePaidDays } from '../../payroll/api.ts';
import { refresh } from '../../shell/queries.ts';
import {
  Button,
  type Draft,
  Facts,
  Field,
  FormDialog,
  MobileDatePicker,
  Notice,
  TextArea,
  TimeInput,
  useDraft,
} from '../../ui/index.ts';
import { updateAttendance, useUserSchedules } from '../api.ts';

/** Corrects a time record, or reopens it. `record` is its latest version. */
export function EditAttendanceModal({ record, onClose }: { record: AttendanceRecord; onClose: () => void }) {
  const draft = useDraft(fieldsOf(record));
  const { firstDay, clockIn, lastDay, clockOut, notes } = draft.values;
  // While the clock-in date is blank, the schedule and the paid days are looked up for the day of
  // the record.
  const day = firstDay || record.dayBucket;
  // Only a notice: it is passed as `result`, not as `obstacle`, so a paid day can still be
  // corrected.
  const paid = paidDayText(usePaidDays(record.userId, day), 'Add the difference to the next pay as an adjustment.');

  async function save() {
    // Sends the changes, not the whole form.
    await updateAttendance(record.id, draft.changesOf(formOf));
    await refresh('attendance');
  }

  // Copies only the times that the schedule has. A part without a clock-out leaves the typed one
  // as it is.
  function take(shift: TypedShift) {
    if (shift.clockIn) draft.set({ clockIn: shift.clockIn });
    // The date is set together with the time, because `obstacleOf` refuses one without the other,
    // and an open record has no clock-out date yet.
    if (shift.clockOut) draft.set({ clockOut: shift.clockOut, lastDay: lastDayOf(day, shift) });
  }

  return (
    <FormDialog
      title="Edit Attendance"
      note={
        <>
          <b className="font-semibold text-ink">{record.userName}</b> · {shortDayLabel(formatLocalDate(record.clockIn))}
          {record.editedByName && <span className="block">Last edited by {record.editedByName}</span>}
        </>
      }
      act="Save Changes"
      obstacle={obstacleOf(draft)}
      result={paid && <Notice tone="Amber">{paid}</Notice>}
      save={save}
      onClose={onClose}
    >
      <div className="space-y-4">
        <ScheduledHours userId={record.userId} day={day} onTake={take} />
        <fieldset className={MOMENT}>
          <legend className="sr-only">Clock In</legend>
          <Field label="Clock In">
            <MobileDatePicker value={firstDay} onChange={(firstDay) => draft.set({ firstDay })} />
          </Field>
          <Field label="Time">
            <TimeInput value={clockIn} onChange={(clockIn) => draft.set({ clockIn })} />
          </Field>
        </fieldset>
        <fieldset className={MOMENT}>
          <legend className="sr-only">Clock Out</legend>
          <Field label="Clock Out">
            <MobileDatePicker value={lastDay} onChange={(lastDay) => draft.set({ lastDay })} />
          </Field>
          <Field label="Time">
            <TimeInput
              value={clockOut}
              onChange={(clockOut) =>
                // An open record has no day for its clock-out yet, so fill in the day on which the shift ends.
                draft.set({
                  clockOut,
                  ...(!lastDay && isTimeOfDay(clockOut) && { lastDay: lastDayOf(day, { clockIn, clockOut }) }),
                })
              }
            />
          </Field>
          <p className="col-span-2 text-sm text-ink-3">Leave both blank to reopen as on duty.</p>
        </fieldset>
        <Field label="Notes">
          <TextArea rows={2} value={notes} onChange={(notes) => draft.set({ notes })} />
        </Field>
      </div>
    </FormDialog>
  );
}

const MOMENT = 'grid grid-cols-2 gap-x-3 gap-y-1.5';

/**
 * An open record gets two blank clock-out fields, which `formOf` turns back into null. Opening the
 * dialog on it therefore doesn't count as a change to its clock-out.
 */
function fieldsOf({ clockIn, clockOut, notes }: AttendanceRecord) {
  return {
    firstDay: formatLocalDate(clockIn),
    clockIn: formatClockTime(clockIn),
    lastDay: clockOut ? formatLocalDate(clockOut) : '',
    clockOut: clockOut ? formatClockTime(clockOut) : '',
    notes: notes ?? '',
  };
}

/**
 * Derived from `fieldsOf`, so a field added there must also be handled where the type is used.
 */
type Fields = ReturnType<typeof fieldsOf>;

/**
 * A blank clock-in time is read as 00:00, the start of the chosen day. A blank clock-out becomes
 * null, which reopens the record.
 */
const formOf = ({ firstDay, clockIn, lastDay, clockOut, notes }: Fields) => ({
  clockIn: localDateTimeToIso(firstDay, clockIn || '00:00'),
  clockOut: localDateTimeToIso(lastDay, clockOut) ?? null,
  notes,
});

/**
 * Returns the first reason not to save, or undefined. The formats are checked before the order of
 * the times, which can only be compared once both are readable.
 */
function obstacleOf({ values, changesOf }: Draft<Fields>): string | undefined {
  const { firstDay, clockIn, lastDay, clockOut } = values;
  if (firstDay && clockIn && !isTimeOfDay(clockIn)) return 'Invalid clock-in time';
  if (clockOut && !isTimeOfDay(clockOut)) return 'Invalid clock-out time';
  // True if exactly one of the two is blank. With a date but no time, `!lastDay` is false and
  // `!clockOut` is true, so saving stops. Two blanks pass, as they reopen the record.
  if (!lastDay !== !clockOut) return 'Enter both the date and the time of the clock-out';
  const [changes, { clockIn: from = '', clockOut: until }] = [changesOf(formOf), formOf(values)];
  // The order is checked only if a time was changed. A record whose stored times are already out
  // of order can then still have its notes edited.
  const isRetimed = 'clockIn' in changes || 'clockOut' in changes;
  // Compares the timestamps as text, which works because `formOf` builds both in the same format.
  // Equal times are refused too: 08:00 to 08:00 on one day is no shift.
  return isRetimed && until && until <= from
    ? `${ENDS_TOO_EARLY} If the shift ended after midnight, choose the next day as the clock-out date.`
    : undefined;
}

/** The hours of the weekly schedule, with a button for each part that copies them into the fields. */
function ScheduledHours({ userId, day, onTake }: { userId: number; day: string; onTake: (shift: TypedShift) => void }) {
  const { data: weekly = [] } = useUserSchedules(userId);
  // A day without scheduled shifts gives an empty list, and the box is left out.
  const shifts = shiftsOfDay(hoursForManualEntry(day, { weekly }));
  if (shifts.length === 0) return null;
  // A part can lack one of its times, which is shown as a dash. Its button still works, because
  // `take` skips what is blank.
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
