import type { ComponentProps } from 'react';
import type { WorkingHours } from '../../domain/attendance/schedules.ts';
import { formatMinutesHM } from '../../domain/dates.ts';
import type { Role } from '../../domain/people.ts';
import type { StaffUser } from '../../domain/store/staff.ts';
import { Badge, Field, Select, TimeInput, type Tone, useNow } from '../ui/index.ts';

// Small parts that several tabs of the attendance screen use to show or choose people and hours.

const ROLE_TONES: Partial<Record<Role, Tone>> = { admin: 'Violet', manager: 'Amber', cashier: 'Accent' };

export function RoleBadge({ role }: { role?: Role }) {
  return role ? <Badge tone={ROLE_TONES[role]}>{role}</Badge> : '—';
}

/** The hours and minutes since `time`, "8:49". It updates automatically. */
export function ElapsedSince({ time }: { time: string }) {
  const minutes = (useNow(30_000).getTime() - Date.parse(time)) / 60_000;
  return formatMinutesHM(Math.max(0, Math.round(minutes)));
}

/** A list to choose a staff member from: "Ana Reyes (cashier)". `chosen` is null while nobody is chosen. */
export function StaffSelect({
  staff,
  none = '— pick staff —',
  labelOf = (person) => `${person.fullName || person.username} (${person.role})`,
  groupOf,
  chosen,
  onChange,
  ...rest
}: Omit<ComponentProps<typeof Select>, 'options' | 'value' | 'onChange'> & {
  staff: readonly StaffUser[];
  none?: string;
  labelOf?: (person: StaffUser) => string;
  /** People without a group come first. */
  groupOf?: (person: StaffUser) => string | undefined;
  chosen: number | null;
  onChange: (userId: number | null) => void;
}) {
  const people = staff
    .map((person) => ({ value: String(person.id), label: labelOf(person), group: groupOf?.(person) }))
    .sort((one, other) => (one.group ?? '').localeCompare(other.group ?? ''));
  return (
    <Select
      options={[{ value: '', label: none }, ...people]}
      value={String(chosen ?? '')}
      onChange={(id) => onChange(id ? Number(id) : null)}
      {...rest}
    />
  );
}

/** The fields for the working hours of a day. */
export function HoursFields({
  hours,
  onChange,
}: {
  hours: Record<keyof WorkingHours, string>;
  onChange: (hours: Partial<Record<keyof WorkingHours, string>>) => void;
}) {
  return HOURS.map(([label, field]) => (
    <Field key={field} label={label} className="w-24 phone:w-auto">
      <TimeInput value={hours[field]} onChange={(time) => onChange({ [field]: time })} />
    </Field>
  ));
}

const HOURS = [
  ['Morn. In', 'morningClockIn'],
  ['Morn. Out', 'morningClockOut'],
  ['Aftn. In', 'afternoonClockIn'],
  ['Aftn. Out', 'afternoonClockOut'],
] as const;
