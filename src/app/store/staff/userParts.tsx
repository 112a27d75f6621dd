/*
 * Draws the sections of the staff editor. They keep no copy of the form: UserEditor holds the
 * draft, passes it down as form, and takes edits back through change, so an edit here is not saved
 * until the dialog's own button is pressed. Several choices set more than one field in a single
 * change: a status sets the termination date, a position sets the role, and a pay type can set the
 * pay schedule. Branches, positions, departments, schedules and settings are loaded separately, so
 * the sections must also render while those are undefined.
 */
import type { ReactNode } from 'react';
import { useLocation } from 'wouter';
import type { Position } from '../../../domain/attendance/positions.ts';
import { hasTimes } from '../../../domain/attendance/workingHours.ts';
import { todayLocalDate } from '../../../domain/dates.ts';
import { currencySymbol } from '../../../domain/money.ts';
import { may, ROLE_ACCESS } from '../../../domain/people.ts';
import type { Branch } from '../../../domain/store/branches.ts';
import {
  DEFAULT_PAY_SCHEDULE_BY_PAY_TYPE,
  EMPLOYMENT_STATUSES,
  type EmploymentStatus,
  PAY_SCHEDULE_OPTION_LABELS,
  PAY_SCHEDULES,
  PAY_TYPE_LABELS,
  PAY_TYPES,
  type PayType,
  type StaffUser,
} from '../../../domain/store/staff.ts';
import { generateBadgeCode, type UserForm } from '../../../domain/store/userForm.ts';
import { useDepartments, usePositions, useUserSchedules } from '../../attendance/api.ts';
import { useAuth } from '../../shell/auth.ts';
import {
  Button,
  Checkbox,
  Field,
  FormPart,
  Input,
  MobileDatePicker,
  MoneyField,
  NotLoaded,
  PasswordInput,
  Segments,
  Select,
} from '../../ui/index.ts';
import { useBranches, useSettings } from '../api.ts';

/**
 * What the sections share. A section passes just the fields it changes, and fields that depend on
 * each other belong in the same call.
 */
export interface PartProps {
  form: UserForm;
  change: (changes: Partial<UserForm>) => void;
}

/**
 * For a new person the password is marked as required, while for a saved one a blank field means
 * keeping the current password. The marks are only a display: userFormError in UserEditor decides
 * whether the form can be sent.
 */
export function SignInFields({
  form,
  change,
  isNew,
  isMainAdmin,
}: PartProps & { isNew: boolean; isMainAdmin: boolean }) {
  const { employmentStatus, terminatedAt } = form;

  // Keeps the termination date in step with the status, so that a person who is back at work
  // doesn't carry an old date.
  function choose(status: EmploymentStatus) {
    // A date already in the form wins over today's. Any other status empties it, so going from
    // terminated to active and back gives today's date, not the earlier one.
    const day = status === 'terminated' ? terminatedAt || todayLocalDate() : '';
    change({ employmentStatus: status, terminatedAt: day });
  }

  // For the main admin the terminated status stays in the options but is disabled, with the reason
  // in its label. The date field appears only with that status, and choose has filled it by then.
  return (
    <FormPart title="Sign-in">
      <Field label="Full Name" required>
        <Input value={form.fullName} onChange={(fullName) => change({ fullName })} />
      </Field>
      <Field label="Username" required>
        <Input
          autoCapitalize="none"
          autoComplete="off"
          value={form.username}
          onChange={(username) => change({ username })}
        />
      </Field>
      <Field label="Password" required={isNew} beside={!isNew && '(leave blank to keep current)'}>
        <PasswordInput
          autoComplete="new-password"
          placeholder={isNew ? 'Min. 4 characters' : 'Leave blank to keep'}
          value={form.password}
          onChange={(password) => change({ password })}
        />
      </Field>
      <Field label="Employment Status" hint={STATUS_HINTS[employmentStatus]}>
        <Select
          options={EMPLOYMENT_STATUSES.map((status) =>
            status === 'terminated' && isMainAdmin
              ? { value: status, label: `${STATUS_CHOICES[status]} (blocked — Main Admin)`, disabled: true }
              : { value: status, label: STATUS_CHOICES[status] },
          )}
          value={employmentStatus}
          onChange={choose}
        />
      </Field>
      {employmentStatus === 'terminated' && (
        <Field
          label="Termination date"
          hint="Payroll will be pro-rated up to this date. The employee record is preserved but hidden from the main list."
        >
          <MobileDatePicker value={terminatedAt} onChange={(terminatedAt) => change({ terminatedAt })} />
        </Field>
      )}
    </FormPart>
  );
}

/**
 * The long wording for the select, while the staff list uses the shorter labels from the domain.
 * It may stand below the component, because it is read on rendering, when the module has already
 * run.
 */
const STATUS_CHOICES: Record<EmploymentStatus, string> = {
  active: 'Active — currently working',
  paid_leave: 'Paid Leave — on leave, still paid',
  unpaid_leave: 'Unpaid Leave — on leave, not paid',
  terminated: 'Terminated — no longer employed',
};

/**
 * Says how payroll treats scheduled days without a clock-in. The other two statuses have no hint,
 * and the one for terminated staff stands under the date field instead.
 */
const STATUS_HINTS: Partial<Record<EmploymentStatus, string>> = {
  paid_leave: 'Scheduled days without a clock-in are counted as Paid Leave (full pay, no deduction).',
  unpaid_leave: 'Scheduled days without a clock-in are counted as Unpaid Leave (same deduction as absent).',
};

/**
 * The birthday is limited to today or earlier. The hire date has no such limit, so somebody who
 * starts next week can be entered now.
 */
export function PersonalDetails({ form, change }: PartProps) {
  return (
    <FormPart title="Personal Details">
      <Field label="Birthday">
        <MobileDatePicker max={todayLocalDate()} value={form.birthday} onChange={(birthday) => change({ birthday })} />
      </Field>
      <Field
        label="Hire Date"
        hint="Used to compute leave-balance accrual. Monthly pay and 13th month pay are computed from this date. Without it, somebody new with a monthly rate is paid for the whole period."
      >
        <MobileDatePicker value={form.hireDate} onChange={(hireDate) => change({ hireDate })} />
      </Field>
      <Field label="Address" className="col-span-full">
        <Input placeholder="Home address" value={form.address} onChange={(address) => change({ address })} />
      </Field>
      <Field label="Emergency Contact">
        <Input
          placeholder="Full name"
          value={form.emergencyContactName}
          onChange={(emergencyContactName) => change({ emergencyContactName })}
        />
      </Field>
      <Field label="Contact Number">
        <Input
          type="tel"
          placeholder="e.g. 09175550101"
          className="money"
          value={form.emergencyContactPhone}
          onChange={(emergencyContactPhone) => change({ emergencyContactPhone })}
        />
      </Field>
    </FormPart>
  );
}

/**
 * There is no field for the role itself: it follows from the position. Because everything here
 * reads the role from the form and not from the saved person, the access summary and the list of
 * overseen branches change as soon as another position is picked.
 */
export function PlaceAndAccess({
  form,
  change,
  isMainAdmin,
  onClose,
}: PartProps & { isMainAdmin: boolean; onClose: () => void }) {
  const branches = useBranches();
  const positions = usePositions();
  const departments = useDepartments();
  // Finds the first list that failed with nothing to show. A failed refresh of a list that is
  // still held is not reported, since its choices remain usable. With two failures, the retry
  // button loads the first, and the second is reported once that one has recovered.
  const lost = [branches, positions, departments].find(({ data, error }) => !data && error);
  const { role, branchId, positionId, departmentId } = form;
  const access = ROLE_ACCESS[role];

  // Picking a position that has the access level manager changes both positionId and role in one
  // step. Without the role, the person would get a new title but keep the old access.
  function choosePosition(id: number | null) {
    // Choosing none gives null, which matches no position. Then only positionId is cleared, and
    // the role stays as it was.
    const position = positions.data?.find((each) => each.id === id);
    change({ positionId: id, ...(position && { role: position.accessLevel }) });
  }

  // Each of the three lists offers active entries plus the one now in the form. Without that
  // exception, a person whose branch was closed would have a value with no matching option. The
  // exception follows the form, so the inactive entry drops out of the options once another is
  // picked.
  return (
    <FormPart title="Place and access">
      {lost && (
        <NotLoaded
          line
          title="Couldn't load some choices."
          error={lost.error}
          again={lost.refetch}
          className="col-span-full"
        />
      )}
      <Field
        label="Branch / Store"
        hint={
          role === 'admin'
            ? 'Admins typically have access to all branches.'
            : 'If set, this user can only open a register at this branch.'
        }
      >
        <ChooseEntry
          none="All branches (no restriction)"
          entries={branches.data?.filter(({ id, active }) => active || id === branchId)}
          label={branchLabel}
          chosen={branchId}
          onChange={(branchId) => change({ branchId })}
        />
      </Field>
      <Field
        label="Position"
        hint={
          isMainAdmin ? (
            "This is the account's Main Admin — their Position/Role can't be changed, and they can't be deactivated or deleted. Username and password can still be edited above."
          ) : (
            <>
              Choose a job title. Picking one sets the access role automatically. Manage positions in{' '}
              <WayToPositions onLeave={onClose} />. <b className="font-semibold text-ink-2">{access.label}:</b>{' '}
              {access.summary}
            </>
          )
        }
      >
        <ChooseEntry
          none="— no position assigned —"
          entries={positions.data?.filter(({ id, isActive }) => isActive || id === positionId)}
          label={positionLabel}
          disabled={isMainAdmin}
          chosen={positionId}
          onChange={choosePosition}
        />
      </Field>
      <Field
        label="Department"
        hint="Organizational grouping only — doesn't affect access. Manage in Attendance → Admin → Departments."
      >
        <ChooseEntry
          none="— no department assigned —"
          entries={departments.data?.filter(({ id, isActive }) => isActive || id === departmentId)}
          label={({ name }) => name}
          chosen={departmentId}
          onChange={(departmentId) => change({ departmentId })}
        />
      </Field>
      {!may(role, 'seeEveryBranch') && <OverseenBranches form={form} change={change} branches={branches.data} />}
    </FormPart>
  );
}

/** A link to the positions on the Attendance page, for admins. */
function WayToPositions({ onLeave }: { onLeave: () => void }) {
  // This checks the signed-in person. It hides the imported function of the same name, which takes
  // a role and is used above for the person being edited.
  const { may } = useAuth();
  const [, goTo] = useLocation();
  // The same words serve as plain text for those who can't open the page, so the sentence around
  // them reads alike in both cases.
  const name = 'Settings → Positions';
  if (!may('runTheStore')) return name;
  return (
    <Button
      kind="link"
      className="phone:-my-2.5"
      onClick={() => {
        // Calls the onClose that UserEditor was given, so the dialog doesn't stay open over the
        // page it leads to.
        onLeave();
        goTo('/attendance#positions');
      }}
    >
      {name}
    </Button>
  );
}

/**
 * Shared by the branch select and the overseen branches, so that a branch reads the same in both.
 */
const branchLabel = ({ name, isMain }: Branch) => (isMain ? `${name} (Main)` : name);

/**
 * A default position that can sell shows its bare name. A custom one called Baker with the access
 * level staff and no selling reads “Baker (custom) · staff · no till”.
 */
function positionLabel({ name, isDefault, accessLevel, canSell }: Position): string {
  return `${name}${isDefault ? '' : ` (custom) · ${accessLevel}`}${canSell ? '' : ' · no till'}`;
}

/** A field to choose an entry from one of the shop's own lists, such as its positions, or none. */
function ChooseEntry<Entry extends { id: number }>({
  none,
  entries = [],
  label,
  chosen,
  onChange,
  disabled,
}: {
  /**
   * The label of the first option, which stands for null.
   */
  none: string;
  /**
   * May be undefined while the list loads or after it failed. Then the first option is the only
   * one.
   */
  entries: readonly Entry[] | undefined;
  label: (entry: Entry) => string;
  /**
   * The id in the form, or null for none. It is passed on even when its entry isn't loaded yet, so
   * a slow list doesn't clear it.
   */
  chosen: number | null;
  onChange: (id: number | null) => void;
  disabled?: boolean;
}) {
  // The options use text values while the form holds numbers: id 7 becomes '7' and comes back
  // through Number as 7. Null becomes the empty string, and the empty string comes back as null
  // and not as 0.
  return (
    <Select
      disabled={disabled}
      options={[
        { value: '', label: none },
        ...entries.map((entry) => ({ value: String(entry.id), label: label(entry) })),
      ]}
      value={String(chosen ?? '')}
      onChange={(id) => onChange(id ? Number(id) : null)}
    />
  );
}

/**
 * Shown for roles that may not see every branch. The ids it sets limit what the person sees, so an
 * empty list means no branches, unlike an empty Branch field, which means no restriction.
 */
function OverseenBranches({ form, change, branches }: PartProps & { branches: Branch[] | undefined }) {
  const { branchScopeIds } = form;
  // Inactive branches get no checkbox. If the form already holds the id of one, it stays there,
  // because ticking changes the id of one branch and leaves the others.
  const active = branches?.filter((branch) => branch.active) ?? [];
  return (
    <fieldset>
      <legend className="mb-1.5 text-sm font-medium text-ink-2">Oversees Branches</legend>
      <div className="max-h-48 space-y-2 overflow-y-auto rounded-md border border-line p-3">
        {active.length === 0 && <p className="text-sm text-ink-3">No branches configured yet.</p>}
        {active.map((branch) => (
          <Checkbox
            key={branch.id}
            checked={branchScopeIds.includes(branch.id)}
            onChange={(isOverseen) => {
              // Taking the id out first means that it can't end up in the list twice. Starting
              // from [1, 3], unticking 1 gives [3], and ticking it again gives [3, 1], so the
              // order is that of ticking.
              const others = branchScopeIds.filter((id) => id !== branch.id);
              change({ branchScopeIds: isOverseen ? [...others, branch.id] : others });
            }}
          >
            {branchLabel(branch)}
          </Checkbox>
        ))}
      </div>
      <p className="mt-1.5 text-sm text-ink-3">
        Dashboard and Attendance data this user can see is limited to these branches. Unchecked = sees nothing (no
        accidental tenant-wide access).
      </p>
    </fieldset>
  );
}

/**
 * Turns the form's boolean into two named segments and back. The children are supplied by
 * UserEditor: the flexible hours fields or the saved schedules, and the pay adjustments. Switching
 * changes only the flag in the form, which PayFields also reads, and deletes no schedules.
 */
export function ScheduleType({ form, change, children }: PartProps & { children: ReactNode }) {
  return (
    <FormPart title="Schedule Type">
      <div className="col-span-full">
        <Segments
          label="Schedule Type"
          options={[
            { value: 'fixed', label: 'Fixed Schedule' },
            { value: 'flexible', label: 'Flexible Hours' },
          ]}
          chosen={form.isFlexibleHours ? 'flexible' : 'fixed'}
          onChange={(type) => change({ isFlexibleHours: type === 'flexible' })}
          className="max-w-sm"
        />
        <p className="mt-1.5 text-sm text-ink-3">
          Flexible Hours staff have no official working hours — no late/undertime is ever scored against them. They're
          paid by the hour instead: clock-in rounds up to the next hour, clock-out rounds down, per the settings below.
          {form.isFlexibleHours && (
            <span className="block">
              Holiday pay is not added automatically. Add it under Attendance → Payroll → Pay Adjustments.
            </span>
          )}
        </p>
      </div>
      {children}
    </FormPart>
  );
}

/** Whether a person with a monthly rate is paid more than once a month. */
const isPaidOften = ({ payType, paySchedule, isFlexibleHours }: UserForm) =>
  payType === 'monthly' && !isFlexibleHours && !/^monthly_(\d+|last)$/.test(paySchedule ?? 'monthly_last');

/**
 * Needs the saved person only to look up their schedules. For a new one, user is undefined and
 * everything else works from the form.
 */
export function PayFields({ form, change, user }: PartProps & { user: StaffUser | undefined }) {
  const { payType, paySchedule } = form;
  // These are the saved schedules. Times typed in the schedules editor count here only after they
  // are saved there.
  const schedules = useUserSchedules(user?.id ?? null).data;
  // While the settings are loading this is false, so the note on late deductions can appear before
  // the multiplier is known.
  const isLatenessFree = useSettings().data?.lateMultiplier === 0;
  // True for somebody paid by the hour who still has set times: not on flexible hours, and at
  // least one saved schedule with times. Until the schedules load it is undefined, and the note
  // stays hidden.
  const isDueAtATime = payType === 'hourly' && !form.isFlexibleHours && schedules?.some(hasTimes);

  // Clearing the type keeps the rate and the schedule in the form, though the rate is then
  // disabled and the schedule hidden. Choosing a type again brings them back.
  function chooseType(type: PayType | '') {
    // The default schedule fills a gap only. With no schedule, choosing monthly sets the default
    // for monthly. A later switch to hourly keeps that schedule, because it is no longer null.
    if (!type) change({ payType: null });
    else change({ payType: type, paySchedule: paySchedule ?? DEFAULT_PAY_SCHEDULE_BY_PAY_TYPE[type] });
  }

  // The note on entering the pay for one payday follows isPaidOften. A schedule such as monthly_15
  // or monthly_last is one payday a month, and a missing schedule counts as monthly_last, so none
  // of these shows the note. Flexible hours never show it, as those people are paid by the hour.
  return (
    <FormPart title="Pay">
      <Field
        label="Pay Type"
        hint={
          isDueAtATime &&
          !isLatenessFree &&
          'Late staff are not paid for the minutes they miss, and the late deduction is taken too. To pay only for hours worked, clear the times above and press Save Schedule.'
        }
      >
        <Select
          options={[
            { value: '', label: '— not set —' },
            ...PAY_TYPES.map((type) => ({ value: type, label: PAY_TYPE_LABELS[type] })),
          ]}
          value={payType ?? ''}
          onChange={chooseType}
        />
      </Field>
      <Field
        label={`Pay Rate (${currencySymbol()})`}
        hint={
          <>
            A new rate applies to the whole pay period, and to earlier pay periods not marked as paid.
            {isPaidOften(form) && (
              <b className="block font-semibold">
                Enter the pay for one payday. For {currencySymbol()}15,000 a month paid twice, enter {currencySymbol()}
                7,500.
              </b>
            )}
          </>
        }
      >
        <MoneyField
          placeholder="e.g. 75.00"
          disabled={!payType}
          title={payType ? undefined : 'Choose a pay type first'}
          value={form.payRate}
          onChange={(payRate) => change({ payRate })}
        />
      </Field>
      <Field
        label="Time-Clock Barcode (optional)"
        hint="Scanning this barcode on the login screen toggles the staff's clock-in / clock-out without requiring them to sign in. Print onto a badge or sticker (any barcode font that handles letters + digits works)."
      >
        <BadgeCode form={form} change={change} />
      </Field>
      {payType && (
        <Field
          label="Pay Schedule"
          hint="When this staff member gets paid. Drives the Payroll panel on the Attendance page."
        >
          <Select
            options={[
              { value: '', label: '— not set —' },
              ...PAY_SCHEDULES.map((value) => ({ value, label: PAY_SCHEDULE_OPTION_LABELS[value] })),
            ]}
            value={paySchedule ?? ''}
            onChange={(chosen) => change({ paySchedule: chosen || null })}
          />
        </Field>
      )}
    </FormPart>
  );
}

/**
 * Spaces at either end are dropped on every change, so a pasted “ AB12 ” is stored as “AB12”.
 * Generate replaces whatever is in the field, but the new code takes effect only when the dialog
 * is saved.
 */
function BadgeCode({ form, change }: PartProps) {
  return (
    <div className="flex gap-2">
      <Input
        data-takes-scans
        maxLength={64}
        placeholder="e.g. STAFF-A4F2K9"
        className="min-w-0 flex-1 font-mono"
        value={form.barcode}
        onChange={(text) => change({ barcode: text.trim() })}
      />
      <Button title="Mint a random 8-char code" onClick={() => change({ barcode: generateBadgeCode() })}>
        Generate
      </Button>
    </div>
  );
}

/**
 * Fixed text, not derived from ROLE_ACCESS, which feeds the hint under Position. A change to what
 * a role may do has to be made here by hand too.
 */
const LEGEND = [
  ['Cashier:', 'Sell + own reports'],
  ['Manager:', 'Full access'],
  ['Admin:', 'Full access + manage users'],
  ['Staff:', 'Cannot use the cashier (till access blocked)'],
];

/**
 * Each pair sits in a div with display: contents, which has no box of its own. This lets the terms
 * and descriptions line up in the two grid columns. The role text is the key, so it must be
 * unique.
 */
export function RoleLegend() {
  return (
    <dl className="mt-2 grid grid-cols-[auto_1fr] gap-x-2 rounded-md bg-surface-2 px-4 py-3 text-xs text-ink-2">
      {LEGEND.map(([role, access]) => (
        <div key={role} className="contents">
          <dt className="font-semibold">{role}</dt>
          <dd>{access}</dd>
        </div>
      ))}
    </dl>
  );
}
