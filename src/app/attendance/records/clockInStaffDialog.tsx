/*
 * Asks for a person, a day and times, and creates one attendance record from them. The typed texts
 * are the only state: both timestamps are worked out from them on every render, so the check for
 * obstacles and the saving use the same values. Without a clock-out, the record stays open and the
 * person is on duty.
 */
import { useState } from 'react';
import { lastDayOf, localDateTimeToIso } from '../../../domain/attendance/typedShifts.ts';
import { formatClockTime, todayLocalDate } from '../../../domain/dates.ts';
import type { StaffUser } from '../../../domain/store/staff.ts';
import { refresh } from '../../shell/queries.ts';
import { Field, FormDialog, MobileDatePicker } from '../../ui/index.ts';
import { createAttendance } from '../api.ts';
import { StaffSelect } from '../parts.tsx';
import { ShiftFields } from './shiftFields.tsx';

/** Clocks in a person who can't do it themselves. */
export function ClockInStaffModal({
  staff,
  onDuty,
  onClose,
}: {
  staff: readonly StaffUser[];
  /** The ids of those who are clocked in. */
  onDuty: ReadonlySet<number>;
  onClose: () => void;
}) {
  const [userId, setUserId] = useState<number | null>(null);
  const [day, setDay] = useState(todayLocalDate);
  // Reads the clock once, when the dialog opens, so the proposed time doesn't move while someone
  // fills in the form.
  const [shift, setShift] = useState(() => ({ clockIn: formatClockTime(Date.now()), clockOut: '' }));
  const from = localDateTimeToIso(day, shift.clockIn);
  // The end gets its own day, because a shift needn't end on the date on which it began.
  const until = localDateTimeToIso(lastDayOf(day, shift), shift.clockOut);

  async function save(entryId: string) {
    // Trying the same entry again gives the same id. Choosing another person gives a new one, so
    // that record isn't taken for a repeat.
    const syncId = `${entryId} ${userId}`;
    // The `!` marks rely on `obstacle` below, which reports a missing person or an unusable
    // clock-in. A blank clock-out has no timestamp and is sent as null.
    await createAttendance({ syncId, userId: userId!, clockIn: from!, clockOut: until ?? null });
    await refresh('attendance');
  }

  // The first obstacle that applies is the one shown. A blank clock-out also leaves `until`
  // undefined, so its text is tested first to tell blank from invalid.
  return (
    <FormDialog
      title="Clock In Staff"
      note="Clocks a staff member in as of the specified time. Leave Clock Out blank to create an open / on-duty record."
      act="Clock In"
      obstacle={
        (!userId && 'Select a staff member') ||
        (!day && 'Date required') ||
        (!shift.clockIn && 'Clock-in time required') ||
        (!from && 'Invalid clock-in time') ||
        (shift.clockOut && !until && 'Invalid clock-out time')
      }
      save={save}
      onClose={onClose}
    >
      <div className="space-y-4">
        <Field label="Staff Member">
          <StaffSelect
            none="— Select staff —"
            staff={staff}
            labelOf={({ fullName, username }) => fullName || username}
            groupOf={({ id }) => (onDuty.has(id) ? 'Already on duty' : undefined)}
            chosen={userId}
            onChange={setUserId}
          />
        </Field>
        <Field label="Date">
          <MobileDatePicker value={day} onChange={setDay} />
        </Field>
        <ShiftFields shift={shift} onChange={setShift} />
      </div>
    </FormDialog>
  );
}
