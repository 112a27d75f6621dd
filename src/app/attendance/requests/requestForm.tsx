/*
 * Files a new attendance request or changes a pending one, with fields that depend on the type of
 * request. All fields share one draft: `RequestForm` owns it, and `Details` passes it with `set`
 * to the part for the chosen type. Those parts load schedules to compute overtime hours or to
 * point out days off within a leave. On saving, `requestBody` turns the draft into the body that
 * is sent, and the lists of requests are refreshed. The parent starts or cancels an edit by giving
 * the form a new key, which resets its state.
 */
import { useEffect, useState } from 'react';
import {
  draftOf,
  endOfWorkingHours,
  leaveDays,
  NO_DETAILS,
  overtimeHours,
  paidDaysOff,
  type RequestDraft,
  requestBody,
  requestObstacle,
} from '../../../domain/attendance/requestForm.ts';
import { type AttendanceRequest, MAX_REQUEST_TEXT, VALID_TYPES } from '../../../domain/attendance/requests.ts';
import { REQUEST_TYPE_LABELS } from '../../../domain/attendance/requestTexts.ts';
import { timeOfMinute } from '../../../domain/attendance/shifts.ts';
import { hoursForManualEntry } from '../../../domain/attendance/workingHours.ts';
import { countOf } from '../../../domain/numbers.ts';
import { may, type SessionUser } from '../../../domain/people.ts';
import type { StaffUser } from '../../../domain/store/staff.ts';
import { refresh } from '../../shell/queries.ts';
import {
  cx,
  Field,
  InlineForm,
  intoSight,
  latestOf,
  MobileDatePicker,
  NumberField,
  Select,
  TextArea,
  TimeInput,
  useDraft,
} from '../../ui/index.ts';
import {
  createAttendanceRequest,
  listPendingRequests,
  updateAttendanceRequest,
  useLeaveBalance,
  useScheduleOverrides,
  useUserSchedules,
} from '../api.ts';
import { HoursFields, StaffSelect } from '../parts.tsx';

/** The form for a new request, or for a pending one that is being changed. */
export function RequestForm({
  edited,
  staff,
  user,
  onCancel,
}: {
  /** The request that is being changed, in its latest version. */
  edited?: AttendanceRequest;
  staff: readonly StaffUser[];
  user: SessionUser;
  onCancel: () => void;
}) {
  // The right to see pay stands for being an approver here. It decides the first type, when the
  // leave balance loads and whether a message follows a new request.
  const isApprover = may(user.role, 'seePay');
  // After a saved edit the parent still passes the same `edited` under the same key, so this flag
  // is what turns the form back into one for new requests.
  const [isSaved, setSaved] = useState(false);
  // From here on, undefined means a new request. Only the first type and the scrolling still look
  // at `edited`.
  const editing = isSaved ? undefined : edited;
  // The message after a save. It is also cleared through this state when the list itself shows the
  // new request.
  const [done, setDone] = useState('');
  // After an edit, the empty form keeps the type, because the next request often has the same one.
  const firstType = edited?.type ?? (isApprover ? 'overtime' : 'leave');
  // During an edit the draft starts from the saved request. Otherwise it starts blank, for the
  // user's own account and with overtime set to "Post-submission".
  const form = useDraft<RequestDraft>(
    editing ? draftOf(editing) : { ...NO_DETAILS, userId: user.id, type: firstType, targetDate: '', otMode: 'post' },
  );
  const { values: draft, set } = form;
  // The balance matters for leave alone. An approver also has to have a person chosen first, while
  // for others a missing `userId` doesn't hold the query back.
  const { data: leave } = useLeaveBalance(
    draft.userId,
    draft.type === 'leave' && (draft.userId !== null || !isApprover),
  );

  // Fields are reset only after the server has accepted the request, so a failed save leaves
  // everything typed in place.
  async function save(syncId: string) {
    if (editing) {
      // Read the request again, because the route clears fields that are left out.
      const latest = latestOf(editing, await listPendingRequests());
      // The user's changes go on top of the latest version, so fields they didn't touch keep what
      // somebody else may have saved in the meantime.
      await updateAttendanceRequest(editing.id, requestBody(form.over(draftOf(latest))));
      // Forgetting the changes and setting `isSaved` belong together: the first drops what was
      // typed, the second replaces the edited request with a blank one underneath.
      form.forget();
      setSaved(true);
      setDone('Changes saved.');
    } else {
      // Person and type are sent only here, because they can't change in an edit. Their fields are
      // disabled then.
      await createAttendanceRequest({ ...requestBody(draft), syncId, userId: draft.userId, type: draft.type });
      // Clears the details for the next request. `draft` still holds the values of the render that
      // started the save, so the message below can use them.
      set(NO_DETAILS);
      // The person may be missing from `staff`, for example while that list is still loading and
      // therefore empty.
      const name = staff.find(({ id }) => id === draft.userId)?.fullName ?? 'the selected staff member';
      const filed = `${REQUEST_TYPE_LABELS[draft.type]} request submitted for ${name} — pending manager/admin approval.`;
      // No message for a request that appears in the list below. Approvers of some branches may not see it there.
      const isListed = draft.userId === user.id || (isApprover && may(user.role, 'seeEveryBranch'));
      // Somebody without approval rights who files for a co-worker gets the message. If they file
      // for themselves, it is empty, which also removes an older "Changes saved."
      setDone(isListed ? '' : filed);
    }
    // Serves both branches, since a new request and a changed one each make the loaded lists out
    // of date.
    await refresh('all-attendance-requests', 'all-pending-attendance-requests');
  }

  return (
    <div className="px-4 pb-4 phone:px-3">
      {/* The pressed "Edit" button may be far below, so scroll to the form. */}
      <p ref={edited && intoSight} className="mb-3 text-sm text-ink-2">
        {editing
          ? "Editing a pending request. Its type and who it's for can't change — cancel and refile instead if that's what you need."
          : 'File for yourself or any co-worker — overtime, offset hours, a schedule change, a shift swap, or leave. Only the admin can approve.'}
      </p>
      <InlineForm
        act={editing ? 'Save Changes' : 'Submit Request'}
        doing={editing ? 'Saving…' : 'Submitting…'}
        done={done}
        obstacle={requestObstacle(draft, leave?.balance)}
        save={save}
        onCancel={editing && onCancel}
        cancel="Cancel Edit"
        className="flex-col gap-4 phone:[&_[type=submit]]:flex-1"
      >
        <div className={GRID}>
          <Field label="For Staff">
            <StaffSelect
              staff={staff}
              labelOf={({ id, fullName, role }) => `${fullName} (${role})${id === user.id ? ' · me' : ''}`}
              disabled={editing !== undefined}
              chosen={draft.userId}
              onChange={(userId) => set({ userId })}
            />
          </Field>
          <Field label="Request Type">
            <Select
              options={VALID_TYPES.map((type) => ({ value: type, label: REQUEST_TYPE_LABELS[type] }))}
              disabled={editing !== undefined}
              value={draft.type}
              onChange={(type) => set({ ...NO_DETAILS, type })}
            />
          </Field>
          <Field label={draft.type === 'leave' ? 'Start Date' : 'Target Date'}>
            <MobileDatePicker value={draft.targetDate} onChange={(targetDate) => set({ targetDate })} />
          </Field>
        </div>
        <Details draft={draft} set={set} staff={staff} balance={leave?.balance} />
        <Field label="Reason / Notes (optional)">
          <TextArea rows={2} maxLength={MAX_REQUEST_TEXT} value={draft.reason} onChange={(reason) => set({ reason })} />
        </Field>
      </InlineForm>
    </div>
  );
}

/**
 * Shared by the top row and the details, so their columns line up. `Overtime` has four fields and
 * overrides the three columns on wide screens.
 */
const GRID = 'grid grid-cols-3 gap-x-3 gap-y-4 phone:grid-cols-1';

interface DetailsProps {
  draft: RequestDraft;
  /**
   * Takes only the fields that change, so each input can report its own value without knowing the
   * rest of the draft.
   */
  set: (changes: Partial<RequestDraft>) => void;
  staff: readonly StaffUser[];
  /** The person's remaining days of paid leave. Undefined while they load, and for users who may not see them. */
  balance?: number;
}

/** The fields that depend on the type of the request. */
function Details({ draft, set, staff, balance }: DetailsProps) {
  // `Overtime` and `Leave` are components of their own, so their schedule queries run only while
  // that type is chosen. Calling those hooks inside a branch here would break React's rule that
  // hooks run in the same order on every render.
  switch (draft.type) {
    case 'overtime':
      return <Overtime draft={draft} set={set} staff={staff} />;
    case 'offset':
      return (
        <div className={GRID}>
          <Hours draft={draft} set={set} />
        </div>
      );
    case 'schedule_change':
      // The draft itself serves as the hours, and `set` receives the changes directly, so the
      // names of the fields in `HoursFields` have to match those of the draft.
      return (
        <div className="flex flex-wrap gap-3 phone:grid phone:grid-cols-2">
          <HoursFields hours={draft} onChange={set} />
        </div>
      );
    case 'shift_swap':
      return <Swap draft={draft} set={set} staff={staff} />;
    case 'leave':
      return <Leave draft={draft} set={set} staff={staff} balance={balance} />;
  }
}

/**
 * Used for offset and overtime. In an overtime request the same value can also be filled in from
 * the end time.
 */
function Hours({ draft, set }: Pick<DetailsProps, 'draft' | 'set'>) {
  return (
    <Field label="Hours">
      <NumberField placeholder="e.g. 1.5" value={draft.hours} onChange={(hours) => set({ hours })} />
    </Field>
  );
}

function Overtime({ draft, set, staff }: DetailsProps) {
  const { data: weekly } = useUserSchedules(draft.userId);
  const person = staff.find(({ id }) => id === draft.userId);
  // The end of the person's working hours in minutes of the day, so 18:00 is 1080. It is 0 while
  // the schedule, the person or the date is missing, and then the hint below is hidden.
  const end =
    weekly && person && draft.targetDate
      ? endOfWorkingHours(hoursForManualEntry(draft.targetDate, { weekly, person }))
      : 0;
  // biome-ignore lint/correctness/useExhaustiveDependencies: not for each new `set`
  useEffect(() => {
    // Runs when the fields appear and whenever the schedule's end or the OT end time changes.
    // Hours typed by hand therefore stay until one of those two changes.
    const hours = overtimeHours(end, draft.otEnd);
    // Without a usable result the field is left alone, so an empty end time doesn't wipe hours
    // that were typed.
    if (hours) set({ hours });
  }, [end, draft.otEnd]);
  return (
    <>
      {end > 0 && (
        <p className="text-sm text-ink-2">
          Schedule ends at {timeOfMinute(end)} — OT starts after this. Enter OT end time to auto-compute hours.
        </p>
      )}
      <div className={cx(GRID, 'wide:grid-cols-4!')}>
        <Field label="OT End Time">
          <TimeInput value={draft.otEnd} onChange={(otEnd) => set({ otEnd })} />
        </Field>
        <Hours draft={draft} set={set} />
        <Field label="Mode">
          <Select
            options={[
              { value: 'pre', label: 'Pre-request' },
              { value: 'post', label: 'Post-submission' },
            ]}
            value={draft.otMode}
            onChange={(otMode) => set({ otMode })}
          />
        </Field>
        <Field label="Multiplier (optional)">
          <NumberField
            placeholder="default"
            value={draft.otMultiplier}
            onChange={(otMultiplier) => set({ otMultiplier })}
          />
        </Field>
      </div>
    </>
  );
}

function Swap({ draft, set, staff }: DetailsProps) {
  // Undefined until a co-worker is picked, and the label then says "Co-worker's date". The list of
  // co-workers leaves out the person the request is for, so nobody is offered a swap with
  // themselves.
  const partner = staff.find(({ id }) => id === draft.swapWithUserId);
  return (
    <div className={GRID}>
      <Field label="Swap with">
        <StaffSelect
          none="— pick co-worker —"
          staff={staff.filter(({ id }) => id !== draft.userId)}
          chosen={draft.swapWithUserId}
          onChange={(swapWithUserId) => set({ swapWithUserId })}
        />
      </Field>
      <Field label={`${partner?.fullName ?? 'Co-worker'}'s date`}>
        <MobileDatePicker
          value={draft.swapWithTargetDate}
          onChange={(swapWithTargetDate) => set({ swapWithTargetDate })}
        />
      </Field>
    </div>
  );
}

function Leave({ draft, set, staff, balance }: DetailsProps) {
  // Counted from the draft on each render, so the hint follows every change of the dates.
  const days = leaveDays(draft);
  const { userId, targetDate: from, endDate } = draft;
  const { data: weekly } = useUserSchedules(userId);
  // Without an end date the range is the start date alone, because the leave then lasts one day.
  const { data: overrides } = useScheduleOverrides(userId, { from, to: endDate || from });
  // People with flexible hours have no days off, even if old hours are still saved for them.
  const isFlexible = staff.find(({ id }) => id === userId)?.isFlexibleHours;
  // Stays 0 until both the weekly schedule and the overrides have loaded, so the note about days
  // off never appears on the basis of half the data.
  const daysOff = weekly && overrides && !isFlexible ? paidDaysOff(draft, weekly, overrides) : 0;
  // Asking for 3 paid days with a balance of 2.5 is short, and asking for 2 with a balance of 2
  // isn't. Unpaid leave is never short, nor is an unknown balance. This only changes the hint.
  // `requestObstacle` gets the same balance separately.
  const isShort = draft.leaveKind === 'paid' && balance !== undefined && days > balance;
  return (
    <>
      <div className={GRID}>
        <Field label="End Date">
          <MobileDatePicker min={draft.targetDate} value={draft.endDate} onChange={(endDate) => set({ endDate })} />
        </Field>
        <Field label="Paid / Unpaid">
          <Select
            options={[
              { value: 'paid', label: 'Paid' },
              { value: 'unpaid', label: 'Unpaid' },
            ]}
            value={draft.leaveKind}
            onChange={(leaveKind) => set({ leaveKind })}
          />
        </Field>
      </div>
      {balance !== undefined && (
        <p className="text-sm text-ink-2">
          Requesting {countOf(days, 'day')} · balance{' '}
          <span className={cx(isShort && 'font-semibold text-danger')}>{countOf(balance, 'day')}</span>
          {isShort && ' — not enough paid leave balance'}
        </p>
      )}
      {daysOff > 0 && (
        <p className="text-sm text-ink-2">
          This also uses up paid leave for {countOf(daysOff, 'day')} off. To keep it, make separate requests for the
          days before and after.
        </p>
      )}
    </>
  );
}
