/*
 * Lists the one-time additions to and deductions from pay for a range of days, and lets people
 * with the runPayroll right add and delete them. The person chosen at the top both filters the
 * list and receives a new entry, so adding is blocked while all staff are shown. AddAdjustment
 * sends the entry through the panel's recording and then reports its day, which widens the range
 * if needed. Deleting waits for a confirmation and then refreshes the adjustments and the
 * attendance.
 */
import { useState } from 'react';
import { earliest, formatLocalDate, latest } from '../../domain/dates.ts';
import { currencySymbol, formatMoney } from '../../domain/money.ts';
import { countOf, readNumber } from '../../domain/numbers.ts';
import {
  isCashAdvance,
  MAX_PERIOD_ADJUSTMENT_NAME,
  MAX_PERIOD_ADJUSTMENT_NOTE,
  type PayPeriodAdjustment,
} from '../../domain/payroll/payPeriodAdjustments.ts';
import { hasPayRate } from '../../domain/payroll/payRecords.ts';
import { SHORTAGE_NAME } from '../../domain/payroll/shortageDeductions.ts';
import type { Days } from '../../domain/period.ts';
import type { StaffUser } from '../../domain/store/staff.ts';
import { StaffSelect } from '../attendance/parts.tsx';
import { useAuth } from '../shell/auth.ts';
import { refresh } from '../shell/queries.ts';
import { useRecording } from '../shell/recording.ts';
import { useAllStaff } from '../store/api.ts';
import {
  actionsColumn,
  Button,
  type Column,
  ConfirmDialog,
  cx,
  DateRange,
  Empty,
  Field,
  Fold,
  InlineForm,
  Input,
  Loaded,
  look,
  MobileDatePicker,
  Notice,
  NumberField,
  Select,
  Table,
  useToday,
} from '../ui/index.ts';
import { createPayPeriodAdjustment, deletePayPeriodAdjustment, usePaidDays, usePayPeriodAdjustments } from './api.ts';

/**
 * An empty full name falls back to the username as well, which ?? would not do.
 */
const nameOf = ({ fullName, username }: StaffUser) => fullName || username;

const hasLeft = ({ employmentStatus }: StaffUser) => employmentStatus === 'terminated';

/**
 * Whether somebody can be chosen. For former staff, this needs a last payslip that the viewer may see. The server leaves
 * out pay rates that the viewer may not see. Deleted people, whom a phone still lists, have no last day.
 */
const isOffered = (person: StaffUser) => !hasLeft(person) || (person.terminatedAt !== null && hasPayRate(person));

/** The one-time additions and deductions of pay: advances, penalties, a bonus. */
export function PayAdjustmentsPanel() {
  const { may } = useAuth();
  const { data: everybody = [] } = useAllStaff();
  // Null means all staff: the list is then not narrowed to one person, and AddAdjustment refuses
  // to add.
  const [userId, setUserId] = useState<number | null>(null);
  const today = useToday();
  // Undefined until a range is picked or showDay widens it. Until then the range is worked out
  // from today on each render, so it moves on with the date.
  const [chosenDays, setDays] = useState<Days>();
  // The first eight characters of a YYYY-MM-DD day are the year and month with both hyphens, so
  // adding 01 gives the first day of the current month.
  const days = chosenDays ?? { from: `${today.slice(0, 8)}01`, to: today };
  const adjustments = usePayPeriodAdjustments({ userId, ...days });
  // Kept here because the panel needs it too: while mayBeStored is set, the staff choice is locked
  // along with the presets and fields of the form. The entry therefore cannot be turned into a
  // different one, or one for somebody else, in the meantime.
  const recording = useRecording('pay-period-adjustments', 'attendance');
  const [deleting, setDeleting] = useState<PayPeriodAdjustment>();
  // Built from everybody, including people who are not offered in the select, so that their old
  // entries still show a name. An id that is not in the list, say 12, shows as #12.
  const names = new Map(everybody.map((person) => [person.id, nameOf(person)]));
  const columns = columnsOf((id) => names.get(id) ?? `#${id}`);

  /** Extends the period of the list to the day of a new entry, so that people see it and do not add it again. */
  function showDay(day: string) {
    // Days in this form sort as text in the order of time. A range from the 10th to the 20th and
    // an entry on the 25th give the 10th to the 25th. An entry on the 15th leaves the state alone,
    // so a default range keeps following today. An end that is not set counts as open and stays
    // so.
    const { from, to } = days;
    if ((from && day < from) || (to && day > to))
      setDays({ from: from && earliest(from, day), to: to && latest(to, day) });
  }

  return (
    <Fold
      title="Pay Adjustments · cash advance / penalty / breakage"
      note={adjustments.data && countOf(adjustments.data.length, 'entry', 'entries')}
    >
      <div className="space-y-4 px-4 pb-4 phone:px-3">
        <p className="text-sm text-ink-2">
          One-off entries per pay period. The amount applies to whichever pay period the effective date falls in.
        </p>
        <div className="flex flex-wrap items-center gap-3">
          <StaffSelect
            aria-label="Staff"
            staff={everybody.filter(isOffered)}
            none="— all staff —"
            labelOf={nameOf}
            groupOf={(person) => (hasLeft(person) ? 'Former staff' : undefined)}
            disabled={recording.mayBeStored}
            chosen={userId}
            onChange={setUserId}
            className="w-64 phone:w-full"
          />
          <DateRange named days={days} onChange={setDays} />
        </div>
        {may('runPayroll') && (
          <AddAdjustment
            userId={userId}
            lastDay={everybody.find(({ id }) => id === userId)?.terminatedAt}
            recording={recording}
            onAdded={showDay}
          />
        )}
      </div>
      <Loaded query={adjustments} failed="Couldn't load the adjustments">
        {(adjustments) => (
          <Table
            label="Pay Adjustments"
            rows={adjustments}
            rowKey={({ id }) => id}
            columns={may('runPayroll') ? [...columns, deleteColumn(setDeleting)] : columns}
            phoneHeight={80}
            empty={<Empty title="No adjustments in this range." />}
          />
        )}
      </Loaded>
      {deleting && (
        <ConfirmDialog
          title={`Delete ${deleting.name} ${formatMoney(deleting.amount)}?`}
          act="Delete"
          doing="Deleting…"
          onConfirm={async () => {
            // The refresh has to wait for the deletion, or it could fetch the entry once more. If
            // the deletion fails, the refresh is skipped and the error goes on to ConfirmDialog.
            await deletePayPeriodAdjustment(deleting.id);
            // The same two names as in useRecording above.
            await refresh('pay-period-adjustments', 'attendance');
          }}
          onClose={() => setDeleting(undefined)}
        >
          {isCashAdvance(deleting) &&
            !deleting.name.startsWith(SHORTAGE_NAME) &&
            'The Store Fund stays as it is. If this took cash out that nobody was given, delete the entry under Fund, too.'}
        </ConfirmDialog>
      )}
    </Fold>
  );
}

type Kind = PayPeriodAdjustment['kind'];

/**
 * Serves both the select in the form and the labels in the Kind column.
 */
const KINDS: { value: Kind; label: string }[] = [
  { value: 'deduction', label: 'Deduction (−)' },
  { value: 'addition', label: 'Addition (+)' },
];

/**
 * The name is more than a label: isCashAdvance is given the kind and the name, so another name
 * here can change whether the hint about the Store Fund appears.
 */
const PRESETS: readonly [act: string, name: string, kind: Kind][] = [
  ['Cash Advance', 'Cash Advance', 'deduction'],
  ['Penalty', 'Penalty', 'deduction'],
  ['Breakage', 'Breakage', 'deduction'],
  ['One-time bonus', 'Bonus', 'addition'],
];

/**
 * The form for a new entry. The person comes from the panel, and the rest is local state. A preset
 * fills in only the name and the kind, and both can still be edited.
 */
function AddAdjustment({
  userId,
  lastDay,
  recording: { record, mayBeStored },
  onAdded,
}: {
  /**
   * Null while the panel shows all staff.
   */
  userId: number | null;
  /** When the person left; null or undefined for current staff. */
  lastDay: string | null | undefined;
  recording: ReturnType<typeof useRecording>;
  /**
   * Called with the day of the entry, and only after `record` has resolved.
   */
  onAdded: (day: string) => void;
}) {
  const today = useToday();
  // Undefined until a date is picked, so the default changes with the chosen person. A picked date
  // stays when another person is chosen.
  const [chosenDate, setDate] = useState<string>();
  // Former staff have no pay after their last pay period, so a deduction of today would have no effect.
  const usualDate = lastDay ? earliest(formatLocalDate(lastDay), today) : today;
  // An empty string from the picker is kept, since ?? replaces only null and undefined. The form
  // then asks for a date and does not fall back to the usual one.
  const effectiveDate = chosenDate ?? usualDate;
  const [kind, setKind] = useState<Kind>('deduction');
  const [name, setName] = useState('');
  const [typed, setTyped] = useState('');
  const [note, setNote] = useState('');
  // Text without a readable number counts as 0, which the check for an amount above 0 turns away.
  const amount = readNumber(typed) ?? 0;
  const paid = usePaidDays(userId, effectiveDate);

  async function save() {
    // The values are gathered once, before `record` runs, so its callback sends the same entry
    // each time it is called. The obstacles rule out a missing person, which the `!` relies on. A
    // blank note becomes null.
    const form = { userId: userId!, effectiveDate, name: name.trim(), kind, amount, note: note.trim() || null };
    // If this throws, the lines below do not run and the typed values stay for another try.
    await record((syncId) => createPayPeriodAdjustment({ syncId, ...form }));
    // Only the name, amount and note are cleared. The kind and a picked date stay for the next
    // entry.
    setName('');
    setTyped('');
    setNote('');
    onAdded(effectiveDate);
  }

  // The first obstacle that applies is the one passed on: with neither a person nor an amount, the
  // form asks for the person. When none applies, the chain ends in false.
  return (
    <section className="space-y-3 rounded-md bg-surface-2 p-4 phone:p-3" aria-label="Add Adjustment">
      <h3 className="font-semibold">Add Adjustment</h3>
      <div className="flex gap-2 phone:scroll-quiet">
        {PRESETS.map(([act, preset, presetKind]) => (
          <Button
            key={act}
            size="small"
            disabled={mayBeStored}
            onClick={() => {
              // An amount or note that is already typed stays.
              setName(preset);
              setKind(presetKind);
            }}
          >
            {act}
          </Button>
        ))}
      </div>
      <InlineForm
        act="Add"
        obstacle={
          (!userId && 'Pick a staff first') ||
          (!effectiveDate && 'Choose the date') ||
          (!(amount > 0) && 'Amount must be > 0') ||
          (!name.trim() && 'Name is required')
        }
        save={save}
        className="flex-wrap items-end gap-3 phone:grid phone:grid-cols-2"
      >
        <fieldset disabled={mayBeStored} className="contents">
          <Field label="Date" className="w-40 phone:w-auto">
            <MobileDatePicker value={effectiveDate} onChange={setDate} />
          </Field>
          <Field label="Kind" className="w-40 phone:w-auto">
            <Select options={KINDS} value={kind} onChange={setKind} />
          </Field>
          <Field label="Name" className="min-w-40 flex-1 phone:min-w-0">
            <Input
              maxLength={MAX_PERIOD_ADJUSTMENT_NAME}
              placeholder="e.g. Bale, Penalty, Bonus"
              value={name}
              onChange={setName}
            />
          </Field>
          <Field label={`Amount (${currencySymbol()})`} className="w-32 phone:w-auto">
            <NumberField placeholder="0.00" value={typed} onChange={setTyped} />
          </Field>
          <Field label="Note (optional)" className="min-w-40 flex-1 phone:col-span-2">
            <Input maxLength={MAX_PERIOD_ADJUSTMENT_NOTE} value={note} onChange={setNote} />
          </Field>
        </fieldset>
      </InlineForm>
      {!userId && <p className={look.hint}>Pick a staff above to enable Add.</p>}
      {isCashAdvance({ kind, name }) && (
        <p className={look.hint}>
          This also takes the cash out of the Store Fund. If it was paid from a drawer, record a Pay Out on the Sell
          page, then add the same amount as Replenishment under Fund. If the cash is already recorded as an expense, or
          no cash was given, delete the new entry under Fund.
        </p>
      )}
      {(paid.until || paid.openUntil) && (
        <Notice tone="Amber">This period is paid. Choose a date in the next one.</Notice>
      )}
    </section>
  );
}

/**
 * Takes the lookup of names as an argument, because an entry holds only the id of its person. The
 * Delete column is separate, since the panel adds it only for people who may run payroll.
 */
const columnsOf = (nameOfUser: (id: number) => string): Column<PayPeriodAdjustment>[] => [
  { name: 'Date', width: '7rem', phone: 'below', className: 'money', cell: ({ effectiveDate }) => effectiveDate },
  { name: 'Staff', width: 'minmax(9rem, 1.2fr)', phone: 'below', cell: ({ userId }) => nameOfUser(userId) },
  { name: 'Name', width: 'minmax(9rem, 1.2fr)', names: true, cell: ({ name }) => name },
  {
    name: 'Kind',
    width: '8rem',
    // The sign and the colour of the amount show the same.
    spare: true,
    // A kind that is not in KINDS is shown as its raw value.
    cell: ({ kind }) => (
      <span className={toneOf(kind)}>{KINDS.find(({ value }) => value === kind)?.label ?? kind}</span>
    ),
  },
  {
    name: 'Amount',
    width: '8rem',
    number: true,
    phone: 'amount',
    // The form takes only amounts above 0, so the sign comes from the kind alone.
    cell: ({ kind, amount }) => (
      <span className={cx('font-semibold', toneOf(kind))}>
        {kind === 'addition' ? '+' : '−'}
        {formatMoney(amount)}
      </span>
    ),
  },
  {
    name: 'Note',
    width: 'minmax(8rem, 1.5fr)',
    phone: 'line',
    className: 'text-ink-2 wide:pl-4',
    cell: ({ note }) => note ?? '',
  },
];

/**
 * Whatever is not an addition gets the tone of a deduction, in line with the minus sign above.
 */
const toneOf = (kind: Kind) => (kind === 'addition' ? 'text-good' : 'text-danger');

/**
 * Passes on the whole entry, because the confirmation shows its name and amount. The click itself
 * only opens that confirmation.
 */
const deleteColumn = (onDelete: (adjustment: PayPeriodAdjustment) => void): Column<PayPeriodAdjustment> =>
  actionsColumn({
    width: '4.5rem',
    phone: 'amount',
    cell: (adjustment) => (
      <Button
        kind="quiet"
        size="small"
        className={look.rowDelete}
        aria-label={`Delete ${adjustment.name}`}
        onClick={() => onDelete(adjustment)}
      >
        Delete
      </Button>
    ),
  });
