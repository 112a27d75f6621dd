/*
 * Form fields for staff with flexible hours: how clock times are rounded, and the hours and days
 * used for their pay. The values come from `form` and go back through `change`, one key at a time.
 * Pay is not calculated here; the hints tell the user which fields matter for which pay type.
 */
import { Field, NumberField, Segments } from '../../ui/index.ts';
import type { PartProps } from './userParts.tsx';

/**
 * The values are minutes, kept as strings for `Segments`. For a day clocked from 10:08 to 17:50,
 * 60 counts 11:00 to 17:00, which is 6 hours; 30 counts 10:30 to 17:30, which is 7; and 1 counts
 * the full 7 hours 42 minutes. The first entry is also the fallback, so the order matters.
 */
const ROUNDING = [
  {
    value: '60',
    label: 'Per Hour',
    note: 'Clock-in rounds up to the next hour, clock-out rounds down to the previous hour (e.g. 10:08 in → starts 11:00).',
  },
  {
    value: '30',
    label: 'Half Hour',
    note: 'Clock-in rounds up to the next half-hour, clock-out rounds down (e.g. 10:08 in → starts 10:30).',
  },
  {
    value: '1',
    label: 'Per Minute',
    note: 'No rounding — exact clock-in and clock-out minute, both ends (e.g. 10:08 in → starts 10:08).',
  },
] as const;

/** The rules for people with flexible hours: standard hours, minimum and rounding. */
export function FlexibleHoursFields({ form, change }: PartProps) {
  // The form holds a number, so the strings are converted to compare. A value with no entry, such
  // as 15, is shown as Per Hour, but the form keeps it until an option is picked.
  const chosen = ROUNDING.find(({ value }) => Number(value) === form.flexRoundingMinutes) ?? ROUNDING[0];
  // The minimum applies to the day as a whole, as its hint says: with 4 set, a day that rounds to
  // 3 hours counts as 4.
  return (
    <>
      <Field label="Clock Rounding" className="col-span-full" hint={chosen.note}>
        <Segments
          label="Clock Rounding"
          options={ROUNDING}
          chosen={chosen.value}
          onChange={(minutes) => change({ flexRoundingMinutes: Number(minutes) })}
          className="max-w-md"
        />
      </Field>
      <Field
        label="Standard Hours per Day"
        hint="Used for Per Day / Per Month pay only — converts the rate to an hourly-equivalent."
      >
        <NumberField
          placeholder="e.g. 8"
          value={form.flexStandardHoursPerDay}
          onChange={(flexStandardHoursPerDay) => change({ flexStandardHoursPerDay })}
        />
      </Field>
      <Field label="Standard Days per Month" hint="Used for Per Month pay only.">
        <NumberField
          placeholder="e.g. 22"
          value={form.flexStandardDaysPerMonth}
          onChange={(flexStandardDaysPerMonth) => change({ flexStandardDaysPerMonth })}
        />
      </Field>
      <Field
        label="Minimum Hours per Day"
        hint="If a day's total clocked time (across every clock-in/out that day) rounds to less than this, the whole day is bumped up to it instead. 0 disables the floor (strict rounding, can pay 0 for a short day)."
      >
        <NumberField
          placeholder="0 = no minimum"
          value={form.flexMinHoursPerVisit}
          onChange={(flexMinHoursPerVisit) => change({ flexMinHoursPerVisit })}
        />
      </Field>
      {!form.payType && (
        <p className="col-span-full text-sm text-ink-2">
          Set a Pay Type below to see which of these fields actually apply.
        </p>
      )}
    </>
  );
}
