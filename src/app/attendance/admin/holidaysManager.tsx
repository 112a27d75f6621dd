import {
  type Holiday,
  MAX_HOLIDAY_DESCRIPTION,
  MAX_HOLIDAY_NAME,
  RECURRENCE_VALUES,
  type Recurrence,
} from '../../../domain/attendance/holidays.ts';
import { readNumber } from '../../../domain/numbers.ts';
import type { Branch } from '../../../domain/store/branches.ts';
import { refresh } from '../../shell/queries.ts';
import { useBranches } from '../../store/api.ts';
import {
  Badge,
  type Column,
  Field,
  FormDialog,
  Input,
  latestOf,
  MobileDatePicker,
  NumberField,
  Select,
  useDraft,
} from '../../ui/index.ts';
import { createHoliday, deleteHoliday, updateHoliday, useHolidays } from '../api.ts';
import { EditableList, statusColumn } from './editableList.tsx';
import { InstantCheckbox } from './instantCheckbox.tsx';

export function HolidaysManager() {
  const branches = useBranches().data ?? [];
  return (
    <EditableList
      title="Holidays"
      explanation="Declare a paid-holiday date and its pay multiplier — applied automatically to whatever staff earn for hours/days actually worked on that date. Scope to one branch or leave it applying to all."
      act="+ Add Holiday"
      query={useHolidays()}
      resource="holidays"
      columns={columnsOf(branches)}
      tall
      empty="No holidays declared yet."
      deletion={({ name, date }) => [`Delete holiday "${name}" (${date})?`]}
      onDelete={deleteHoliday}
    >
      {(holiday, close) => <HolidayDialog holiday={holiday} branches={branches} onClose={close} />}
    </EditableList>
  );
}

function columnsOf(branches: readonly Branch[]): readonly Column<Holiday>[] {
  const branchName = ({ branchId }: Holiday) =>
    branchId === null ? 'All branches' : (branches.find(({ id }) => id === branchId)?.name ?? `Branch #${branchId}`);
  return [
    { name: 'Date', width: '6.5rem', phone: 'below', className: 'money', cell: ({ date }) => date },
    {
      name: 'Repeats',
      width: '6rem',
      phone: 'below',
      className: 'text-ink-2',
      cell: ({ recurrence }) =>
        recurrence === 'none' ? (
          'One-time'
        ) : (
          <Badge tone="Info">{recurrence === 'yearly' ? 'Yearly' : 'Monthly'}</Badge>
        ),
    },
    {
      name: 'Name',
      width: 'minmax(10rem, 1.5fr)',
      names: true,
      cell: ({ name, description }) => (
        <>
          <span className="block truncate font-semibold" title={name}>
            {name}
          </span>
          {description && (
            <span className="block truncate text-xs font-normal text-ink-3" title={description}>
              {description}
            </span>
          )}
        </>
      ),
    },
    { name: 'Branch', width: 'minmax(7rem, 1fr)', phone: 'below', className: 'text-ink-2', cell: branchName },
    {
      name: 'Multiplier',
      width: '6rem',
      number: true,
      phone: 'below',
      className: 'wide:pr-4',
      cell: ({ multiplier }) => `${Number(multiplier).toFixed(2)}x`,
    },
    statusColumn,
  ];
}

const REPEATS: Record<Recurrence, string> = {
  none: 'Does not repeat',
  yearly: 'Repeats yearly (same month + day)',
  monthly: 'Repeats monthly (same day of month)',
};

function HolidayDialog({
  holiday,
  branches,
  onClose,
}: {
  holiday: Holiday | undefined;
  branches: readonly Branch[];
  onClose: () => void;
}) {
  const latest = latestOf(holiday, useHolidays().data);
  const draft = useDraft(fieldsOf(latest));
  const { values: form, set: change } = draft;

  async function save(syncId: string) {
    await (holiday ? updateHoliday(holiday.id, draft.changesOf(formOf)) : createHoliday({ ...formOf(form), syncId }));
    await refresh('holidays');
  }

  return (
    <FormDialog
      className="max-w-2xl! phone:max-w-none!"
      title={holiday ? `Edit Holiday — ${holiday.name}` : 'Add Holiday'}
      act={holiday ? 'Save' : 'Create'}
      obstacle={obstacleOf(form)}
      save={save}
      onClose={onClose}
    >
      <div className="grid grid-cols-2 gap-x-5 gap-y-4 phone:grid-cols-1">
        <Field
          label="Date"
          required
          hint={
            form.recurrence === 'none'
              ? 'The date this holiday falls on.'
              : 'The first occurrence — used as the reference date. Repeats automatically after that (see below).'
          }
        >
          <MobileDatePicker value={form.date} onChange={(date) => change({ date })} />
        </Field>
        <Field
          label="Repeats"
          hint={`E.g. Christmas Day set to "Repeats yearly" applies every Dec 25 from now on — no need to re-declare it each year.`}
        >
          <Select
            options={RECURRENCE_VALUES.map((value) => ({ value, label: REPEATS[value] }))}
            value={form.recurrence}
            onChange={(recurrence) => change({ recurrence })}
          />
        </Field>
        <Field label="Name" required className="col-span-full">
          <Input
            placeholder="e.g. Regular Holiday, Christmas Day"
            maxLength={MAX_HOLIDAY_NAME}
            value={form.name}
            onChange={(name) => change({ name })}
          />
        </Field>
        <Field label="Description (optional)" className="col-span-full">
          <Input
            placeholder="e.g. Legally-mandated regular holiday — double pay"
            maxLength={MAX_HOLIDAY_DESCRIPTION}
            value={form.description}
            onChange={(description) => change({ description })}
          />
        </Field>
        <Field label="Branch">
          <Select
            options={[
              { value: '', label: 'All branches' },
              ...branches.map(({ id, name }) => ({ value: String(id), label: name })),
            ]}
            value={String(form.branchId ?? '')}
            onChange={(id) => change({ branchId: id ? Number(id) : null })}
          />
        </Field>
        <Field
          label="Pay Multiplier"
          required
          hint="E.g. 2.0 = double pay, 1.3 = +30%. Applies to whatever a staff member earns for hours/days actually worked on this date — no bonus for a day not worked."
        >
          <NumberField placeholder="2.0" value={form.multiplier} onChange={(multiplier) => change({ multiplier })} />
        </Field>
        {latest && (
          <InstantCheckbox
            checked={latest.isActive}
            resource="holidays"
            onChange={(isActive) => updateHoliday(latest.id, { isActive })}
          >
            {() => 'Active'}
          </InstantCheckbox>
        )}
        <p className="col-span-full text-sm text-ink-2">
          Monthly-paid staff who are scheduled on this day but do not work are marked absent and lose a day's pay. To
          prevent this, save this date for them under Schedules → Schedule Overrides and leave the times blank. Staff
          with Flexible Hours do not get holiday pay automatically. Add it under Attendance → Payroll → Pay Adjustments.
        </p>
      </div>
    </FormDialog>
  );
}

const fieldsOf = (holiday?: Holiday) => ({
  date: holiday?.date ?? '',
  name: holiday?.name ?? '',
  description: holiday?.description ?? '',
  branchId: holiday?.branchId ?? null,
  multiplier: holiday ? String(Number(holiday.multiplier)) : '2.0',
  recurrence: holiday?.recurrence ?? ('none' as const),
});
const formOf = (fields: ReturnType<typeof fieldsOf>) => ({
  ...fields,
  name: fields.name.trim(),
  description: fields.description.trim() || null,
  multiplier: Number(fields.multiplier),
});

function obstacleOf({ date, name, multiplier }: { date: string; name: string; multiplier: string }) {
  if (!date) return 'Date is required';
  if (!name.trim()) return 'Name is required';
  return !((readNumber(multiplier) ?? 0) > 0) && 'Multiplier must be a positive number';
}
