/*
 * Shows one card per schedule and lets the user edit, add and delete them. A card keeps its edits
 * in a draft and passes up a function that lays the draft over a saved schedule, so the same edits
 * can be applied to the schedule on screen and to one read again just before saving. The editor
 * then decides whether a save or deletion runs at once or waits in a dialog, because new hours can
 * change pay for days already worked. Both ways call the same prepared `run`, and a card drops its
 * draft only after its request has succeeded.
 */
import { useMemo, useState } from 'react';
import {
  MAX_SCHEDULE_NAME,
  nextFreeSlot,
  type UserSchedule,
  type UserScheduleForm,
  WEEKDAYS,
  weekdaysIn,
} from '../../../domain/attendance/schedules.ts';
import { hasTimes, usualHours } from '../../../domain/attendance/workingHours.ts';
import { countOf } from '../../../domain/numbers.ts';
import type { PayrollItem } from '../../../domain/payroll/payroll.ts';
import { formatShortDay } from '../../../domain/period.ts';
import type { StaffUser } from '../../../domain/store/staff.ts';
import { createUserSchedule, deleteUserSchedule, listUserSchedules, useUserSchedules } from '../../attendance/api.ts';
import { usePayOfPerson } from '../../payroll/api.ts';
import { refresh } from '../../shell/queries.ts';
import {
  Button,
  ConfirmDialog,
  cx,
  ErrorLine,
  Field,
  Input,
  intoSight,
  Loaded,
  latestOf,
  look,
  partKeyHandler,
  TimeInput,
  useDraft,
  useReportUnsaved,
} from '../../ui/index.ts';
import { useListActions, type Waiting } from './ownSaves.ts';

/** The weekly schedules of a person, up to five. Each is saved separately. */
export function UserSchedulesEditor({ user }: { user: StaffUser }) {
  const userId = user.id;
  const schedules = useUserSchedules(userId);
  const { waiting, error, act } = useListActions('user-schedules');
  const { data: pay } = usePayOfPerson(userId);
  // The change that waits for an answer in the dialog. Undefined means that no dialog is open.
  const [asking, setAsking] = useState<HoursChange>();

  /** Warns before changing hours, because they also apply to past days. */
  function changeHours(change: HoursChange) {
    // While the pay is still unknown, the person counts as having worked, so the dialog shows
    // rather than being skipped. Once it is loaded, no item or 0 days means there is nothing to
    // warn about.
    const hasWorked = !pay || pay.items[0]?.daysInPeriod;
    // Keeping the usual hours is asked about even with 0 days worked, because that text is about
    // what remains after the deletion. This function returns without waiting for the request, so
    // work that must follow a success belongs inside `run`.
    if (change.effect !== 'usual hours' && !hasWorked) void act(change.run, change.otherwise);
    else setAsking(change);
  }

  async function add() {
    // Read the list again, because somebody else may have added a schedule.
    const slot = nextFreeSlot(await listUserSchedules(userId));
    // The button is hidden when the list on screen has no free slot, so this is reached only if
    // the list filled up in the meantime.
    if (!slot) throw new Error('All five schedules are already in use.');
    // The new schedule has neither weekdays nor times, so adding it needs no warning about hours.
    // Slot 3 starts out as "Schedule 3".
    await createUserSchedule({ userId, slot, name: `Schedule ${slot}`, daysOfWeek: '', ...NO_HOURS });
  }

  return (
    <section className="col-span-full">
      <h4 className="font-medium">Schedules (Slots 1–5)</h4>
      <p className="mt-0.5 mb-3 text-xs text-ink-3">
        Create up to five named schedules with weekday assignments. E.g. Schedule 1 Mon–Wed morning, Schedule 2 Thu–Sat
        closing. Overnight shifts (10 PM → 6 AM) are supported — just set the times that way. If a day has two segments,
        staff must clock in for each. If they clock in for only one, they are paid half a day.
      </p>
      {error && (
        <div ref={intoSight} className="mb-3">
          <ErrorLine>{error}</ErrorLine>
        </div>
      )}
      <Loaded query={schedules} failed="Couldn't load the schedules">
        {(schedules) => {
          // Taken from the list on screen, only to label or hide the button. `add` works out the
          // slot again from a fresh list, so the number that is saved can differ from the one on
          // the button.
          const next = nextFreeSlot(schedules);
          return (
            <div className="space-y-3">
              {schedules.map((schedule) => (
                <UserScheduleSlot
                  key={schedule.id}
                  schedule={schedule}
                  waiting={waiting}
                  onSave={async (formOver, onSaved) => {
                    const run = async () => {
                      // Read the schedule again, because saving replaces all its fields.
                      await createUserSchedule(formOver(latestOf(schedule, await listUserSchedules(userId))));
                      // Called here and not after `onSave`, which may return while the dialog is
                      // still open. If the dialog is cancelled or the request fails, the draft
                      // stays.
                      onSaved();
                    };
                    const otherwise = 'Failed to save schedule';
                    // Built from the schedule on screen, only to choose the warning. The form that
                    // is sent is built again in `run`.
                    const form = formOver(schedule);
                    // An hourly person whose four times are all cleared gets the text about
                    // removed deductions. Any other change of hours gets the general warning.
                    const effect = user.payType === 'hourly' && !hasTimes(form) ? 'no deductions' : 'new hours';
                    // A new name alone changes no pay, so it is saved without a question.
                    if (hasSameHours(schedule, form)) await act(run, otherwise);
                    else changeHours({ act: 'Save Schedule', run, otherwise, effect });
                  }}
                  onDelete={() => {
                    const run = () => deleteUserSchedule(schedule.id);
                    const otherwise = 'Failed to delete schedule';
                    // Deleting the last schedule does not clear the person's usual hours. If those
                    // have times, the dialog must say that they still apply. With two schedules
                    // left, the effect is "new hours".
                    const effect = schedules.length === 1 && hasTimes(usualHours(user)) ? 'usual hours' : 'new hours';
                    // A schedule without weekdays, such as one just added, is deleted without a
                    // question unless usual hours would remain.
                    if (schedule.daysOfWeek === '' && effect === 'new hours') void act(run, otherwise);
                    else changeHours({ act: 'Delete Schedule', run, otherwise, effect });
                  }}
                />
              ))}
              {next && (
                <Button {...waiting} onClick={() => act(add, 'Failed to save schedule')}>
                  + Add Schedule {next}
                </Button>
              )}
            </div>
          );
        }}
      </Loaded>
      {asking && (
        <ConfirmDialog
          over
          harmless
          title={
            asking.effect === 'usual hours'
              ? 'Delete the schedule and keep its hours?'
              : 'Change the hours of days already worked?'
          }
          act={asking.act}
          onConfirm={() => asking.run().finally(() => refresh('user-schedules'))}
          onClose={() => setAsking(undefined)}
        >
          {asking.effect !== 'usual hours' && workedText(pay?.items[0])} {EFFECTS[asking.effect]}
        </ConfirmDialog>
      )}
    </section>
  );
}

/**
 * A prepared save or deletion, together with what is needed to ask about it first.
 */
interface HoursChange {
  act: string;
  /**
   * Sends the request. It is called through `act` if no question is needed, otherwise by the
   * confirm button, which also refreshes the list whether the request succeeds or fails.
   */
  run: () => Promise<unknown>;
  /**
   * The message for a failure, passed on only when the change runs without the dialog.
   */
  otherwise: string;
  effect: keyof typeof EFFECTS;
}

/**
 * The dialog texts. The keys are also the allowed values of `effect`, so a new kind of change
 * needs its text here.
 */
const EFFECTS = {
  'new hours':
    'The new hours also apply to these days and to earlier pay periods not marked as paid. Someone may now be marked late, or absent on a day that was off, and be paid less. To change single days only, use Attendance → Schedules.',
  'no deductions': 'Late and undertime deductions for these days are removed.',
  // The person keeps the hours of the first schedule even if that is deleted.
  'usual hours':
    'Even after you delete it, the hours of Schedule 1 still apply, on every day. To stop them, clear the times instead and press Save Schedule.',
};

/**
 * There is no item while the pay is loading or could not be loaded, but `changeHours` asks even
 * then, so the second text makes no claim about days.
 */
const workedText = (item?: PayrollItem) =>
  item
    ? `${item.userName} has worked ${countOf(item.daysInPeriod, 'day')} since ${formatShortDay(item.periodStartBucket)}.`
    : 'They may have worked in this pay period.';

/**
 * Compares strictly, so an empty time must be null in the form as in the schedule. An empty string
 * would make a mere renaming look like a change of hours.
 */
const hasSameHours = (schedule: UserSchedule, form: UserScheduleForm) =>
  HOURS.every((field) => schedule[field] === form[field]);

/**
 * The fields that make a save count as a change of hours. The name is left out on purpose.
 */
const HOURS = ['daysOfWeek', 'morningClockIn', 'morningClockOut', 'afternoonClockIn', 'afternoonClockOut'] as const;

const NO_HOURS = { morningClockIn: null, morningClockOut: null, afternoonClockIn: null, afternoonClockOut: null };

/**
 * Label, start field and end field of each segment. The literal field names let one piece of
 * markup read and set both pairs in the draft.
 */
const SEGMENTS = [
  ['Segment 1', 'morningClockIn', 'morningClockOut'],
  ['Segment 2', 'afternoonClockIn', 'afternoonClockOut'],
] as const;

function UserScheduleSlot({
  schedule,
  waiting,
  onSave,
  onDelete,
}: {
  schedule: UserSchedule;
  waiting: Waiting;
  /**
   * Gets a function instead of a finished form, so that the caller can apply the edits to a newer
   * version of the schedule. `onSaved` must be called only after the request succeeded.
   */
  onSave: (formOver: (latest: UserSchedule) => UserScheduleForm, onSaved: () => void) => Promise<unknown>;
  onDelete: () => void;
}) {
  const { userId, slot } = schedule;
  const usualName = `Schedule ${slot}`;
  // `draftOf` builds a new object at each call, so this keeps the same one until the schedule
  // itself changes.
  const saved = useMemo(() => draftOf(schedule), [schedule]);
  const { values, set, changed, over, forget } = useDraft(saved);
  const days = weekdaysIn(values.daysOfWeek);
  const isChanged = changed.length > 0;
  useReportUnsaved(isChanged && `${values.name || usualName} is not saved yet: press Save Schedule.`);

  // Turns the draft back into a form: inputs hold an empty string for no time, but the form needs
  // null. The inner `values` are the edits over the latest schedule, while `forget` below gets the
  // outer ones, as they were when Save was pressed.
  async function save() {
    const formOver = (latest: UserSchedule) => {
      const values = over(draftOf(latest));
      return {
        userId,
        slot,
        name: values.name,
        daysOfWeek: values.daysOfWeek,
        morningClockIn: values.morningClockIn || null,
        morningClockOut: values.morningClockOut || null,
        afternoonClockIn: values.afternoonClockIn || null,
        afternoonClockOut: values.afternoonClockOut || null,
      };
    };
    await onSave(formOver, () => forget(values));
  }

  function toggle(day: number) {
    const chosen = days.includes(day) ? days.filter((each) => each !== day) : [...days, day];
    // Stored as day indexes with commas: if "0,2" is saved and day 2 is pressed, "0" remains. Only
    // the draft changes until Save is pressed.
    set({ daysOfWeek: weekdaysIn(chosen).join() });
  }

  return (
    // biome-ignore lint/a11y/useSemanticElements: a fieldset would bring its own layout
    <div
      role="group"
      aria-label={usualName}
      className="rounded-md border border-line p-4 phone:p-3"
      onKeyDown={partKeyHandler({ onEnter: isChanged && save })}
    >
      <div className="mb-3 flex flex-wrap items-center gap-3">
        <span className="text-xs font-semibold text-ink-3">SLOT {slot}</span>
        <Input
          aria-label="Name"
          placeholder={usualName}
          maxLength={MAX_SCHEDULE_NAME}
          className="w-52! phone:w-auto! phone:min-w-0 phone:flex-1"
          value={values.name}
          onChange={(name) => set({ name })}
        />
        <div className="flex gap-1 phone:order-1 phone:w-full">
          {WEEKDAYS.map((name, day) => (
            <button
              key={name}
              type="button"
              aria-pressed={days.includes(day)}
              className={cx(
                look.button,
                look.choice,
                'h-9 w-11 text-xs phone:h-10 phone:w-auto phone:min-w-0 phone:flex-1',
              )}
              onClick={() => toggle(day)}
            >
              {name}
            </button>
          ))}
        </div>
        <Button kind="dangerQuiet" size="small" className="ml-auto" {...waiting} onClick={onDelete}>
          Delete
        </Button>
      </div>
      <div className="flex items-end gap-3 phone:flex-wrap">
        {SEGMENTS.map(([segment, from, to]) => (
          <fieldset key={segment} className="grid min-w-0 flex-1 grid-cols-2 gap-x-3 phone:basis-full">
            <legend className="mb-1 text-xs font-semibold text-ink-3">{segment}</legend>
            <Field label="Clock In">
              <TimeInput value={values[from]} onChange={(time) => set({ [from]: time })} />
            </Field>
            <Field
              label="Clock Out"
              beside={
                values[from] && values[to] && values[to] < values[from] && <span className="text-xs">+1 day</span>
              }
            >
              <TimeInput value={values[to]} onChange={(time) => set({ [to]: time })} />
            </Field>
          </fieldset>
        ))}
        <Button className="phone:w-full" {...waiting} onClick={save}>
          Save Schedule
        </Button>
      </div>
    </div>
  );
}

/**
 * Gives inputs a string for each field, with an empty one for a missing time. A schedule without a
 * name gets its usual one, for example "Schedule 2" for slot 2, and the same default is used when
 * the latest version is read for saving.
 */
function draftOf({ slot, name, daysOfWeek, ...hours }: UserSchedule) {
  return {
    name: name || `Schedule ${slot}`,
    daysOfWeek,
    morningClockIn: hours.morningClockIn ?? '',
    morningClockOut: hours.morningClockOut ?? '',
    afternoonClockIn: hours.afternoonClockIn ?? '',
    afternoonClockOut: hours.afternoonClockOut ?? '',
  };
}
