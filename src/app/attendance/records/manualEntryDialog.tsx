/*
 * Records one or more segments of a day for a chosen person, each as its own attendance record.
 * The segments are kept as typed text, and the schedule of the person proposes times for them once
 * it has loaded. Saving works through them in order and refreshes the attendance queries after the
 * last one. Whether a later segment falls on the next day is worked out from the first, for the
 * form and the saving alike.
 */
import { useEffect, useState } from 'react';
import {
  isAfterMidnight,
  lastDayOf,
  localDateTimeToIso,
  NO_SHIFT,
  proposeShifts,
  shiftObstacle,
  type TypedShift,
} from '../../../domain/attendance/typedShifts.ts';
import { hoursForManualEntry } from '../../../domain/attendance/workingHours.ts';
import { addDays, todayLocalDate } from '../../../domain/dates.ts';
import { paidDayText } from '../../../domain/payroll/payrollTexts.ts';
import type { StaffUser } from '../../../domain/store/staff.ts';
import { usePaidDays } from '../../payroll/api.ts';
import { refresh } from '../../shell/queries.ts';
import { Button, Field, FormDialog, MobileDatePicker, Notice, TextArea } from '../../ui/index.ts';
import { createAttendance, useUserSchedules } from '../api.ts';
import { StaffSelect } from '../parts.tsx';
import { ShiftFields } from './shiftFields.tsx';

/** Adds a shift that the time clock has missed. */
export function ManualEntryModal({ staff, onClose }: { staff: readonly StaffUser[]; onClose: () => void }) {
  const [userId, setUserId] = useState<number | null>(null);
  const [day, setDay] = useState(todayLocalDate);
  // Starts with one blank segment. The button for a second is offered only while there is exactly
  // one.
  const [shifts, setShifts] = useState([NO_SHIFT]);
  const [notes, setNotes] = useState('');
  // `setShifts` is passed as it is, because React keeps its identity between renders. A new arrow
  // function here would run the effect each time.
  useProposedShifts({ person: staff.find(({ id }) => id === userId), day, propose: setShifts });
  // A notice only. It doesn't stop the entry from being saved.
  const paid = paidDayText(usePaidDays(userId, day), 'Add the day to the next pay as an addition.');
  // Gives the change handler for one segment. It builds a new array, so React notices the change,
  // and keeps the other segments as they are.
  const setShift = (changed: number) => (shift: TypedShift) =>
    setShifts(shifts.map((each, at) => (at === changed ? shift : each)));

  // The first segment is never moved, since it is the one the others are compared with.
  const isNextDay = (at: number) => at > 0 && isAfterMidnight(shifts[0]!, shifts[at]!);

  // The segments are awaited one by one, so a failure stops the loop before the later ones are
  // sent.
  async function save(entryId: string) {
    for (const [at, shift] of shifts.entries()) {
      // In an entry for the 5th, a second segment after midnight starts on the 6th. Its end is
      // then worked out from the 6th as well.
      const firstDay = isNextDay(at) ? addDays(day, 1) : day;
      const from = localDateTimeToIso(firstDay, shift.clockIn);
      // Skips a segment without a usable clock-in but goes on with the next, so a blank first
      // segment doesn't lose the second.
      if (!from) continue;
      await createAttendance({
        // If the second shift fails, a retry doesn't store the first one twice.
        syncId: `${entryId} ${userId} ${at}`,
        userId: userId!,
        clockIn: from,
        clockOut: localDateTimeToIso(lastDayOf(firstDay, shift), shift.clockOut) ?? null,
        notes: notes.trim() || undefined,
      });
    }
    // One refresh after the loop covers all the new records.
    await refresh('attendance');
  }

  return (
    <FormDialog
      title="Manual Attendance Entry"
      note="For retrofitting an old shift or fixing a forgotten clock-in. Add a second segment for split-shift days (morning + afternoon). Leave Clock Out blank to create an open record."
      act="Save Entry"
      stays
      obstacle={(!userId && 'Pick a staff member') || (!day && 'Date required') || shiftObstacle(shifts)}
      result={paid && <Notice tone="Amber">{paid}</Notice>}
      save={save}
      onClose={onClose}
    >
      <div className="space-y-4">
        <Field label="Staff">
          <StaffSelect
            staff={staff}
            labelOf={({ fullName, username }) => fullName || username}
            chosen={userId}
            onChange={setUserId}
          />
        </Field>
        <Field label="Date">
          <MobileDatePicker value={day} onChange={setDay} />
        </Field>
        {shifts.map((shift, at) => (
          // biome-ignore lint/suspicious/noArrayIndexKey: the parts of a day have nothing else to tell them apart
          <fieldset key={at} className="rounded-md border border-line p-3 pt-1">
            <legend className="px-1 text-sm font-semibold">Segment {at + 1}</legend>
            <ShiftFields shift={shift} isNextDay={isNextDay(at)} onChange={setShift(at)} />
            {at > 0 && (
              <Button kind="link" className="mt-2" onClick={() => setShifts(shifts.slice(0, at))}>
                Remove
              </Button>
            )}
          </fieldset>
        ))}
        {shifts.length === 1 && <Button onClick={() => setShifts([...shifts, NO_SHIFT])}>+ Add Segment 2</Button>}
        <Field label="Notes (optional)">
          <TextArea rows={2} placeholder="e.g. Covered for Ana" value={notes} onChange={setNotes} />
        </Field>
      </div>
    </FormDialog>
  );
}

/**
 * Proposes hours for the empty fields. It waits until the schedules have loaded, because it never replaces a time that
 * a field already has.
 */
function useProposedShifts({
  person,
  day,
  propose,
}: {
  /**
   * Undefined until someone is chosen. No schedule is then asked for by id, and nothing is
   * proposed.
   */
  person: StaffUser | undefined;
  day: string;
  /**
   * Takes a function of the typed shifts instead of a finished list. The effect thus sees the
   * latest fields without depending on them, and doesn't run again at every keystroke.
   */
  propose: (fill: (typed: TypedShift[]) => TypedShift[]) => void;
}) {
  const { data: weekly } = useUserSchedules(person?.id ?? null);
  useEffect(() => {
    // `weekly` has no default here, unlike in the edit dialog: an empty list would look like a
    // loaded schedule and fill the fields too early.
    if (!person || !day || !weekly) return;
    // Runs again when the person, the day or the schedule changes.
    propose((typed) => proposeShifts(typed, hoursForManualEntry(day, { weekly, person })));
  }, [person, day, weekly, propose]);
}
