import type { UserSchedule, WorkingHours } from './schedules.ts';

// When does somebody work on a day? It depends on what the answer is for, so each use has its own rule here.

/** All that says when somebody works. */
export interface Schedules {
  /** The hours of the very day. */
  override?: WorkingHours & { isLeave: boolean };
  /** In the order of their slots. */
  weekly: readonly WeeklyHours[];
  /** The record of the person. */
  person?: UsualHours;
}

export type WeeklyHours = WorkingHours & Pick<UserSchedule, 'daysOfWeek'>;

export interface UsualHours {
  scheduledClockIn: string | null;
  scheduledClockOut: string | null;
  afternoonClockIn: string | null;
  afternoonClockOut: string | null;
}

/** When a clock-in ends that is still open while the day is closed for payroll, and what two people exchange. */
export function hoursForDayClose(day: string, { override, weekly, person }: Schedules): WorkingHours {
  return override ?? hoursForOwnWeek(weekdayOf(day), { weekly, person });
}

/** When somebody may use the shop's screens. A weekday without hours has those of the first schedule. */
export function hoursForScheduleLock(day: string, { override, weekly, person }: Schedules): WorkingHours {
  return override ?? onWeekday(weekly, day) ?? weekly[0] ?? usualHours(person);
}

/** What payroll measures late and missing hours by. Leave without hours of its own leaves the day as it is. */
export function hoursForPayroll(day: string, { override, weekly, person }: Schedules, isFlexible: boolean) {
  if (isFlexible) return DAY_OFF;
  if (override && (!override.isLeave || hasTimes(override))) return override;
  return hoursForOwnWeek(weekdayOf(day), { weekly, person });
}

/** Who has no weekly hours is off only on a day for which that was told. Leave is taken from a day of work. */
export function isDayOff(day: string, schedules: Schedules): boolean {
  const { weekly, override } = schedules;
  const hours = hoursForPayroll(day, schedules, false);
  return (weekly.length > 0 || override?.isLeave === false) && !hasTimes(hours);
}

/** What is proposed to whoever enters the time records of a day by hand. */
export function hoursForManualEntry(day: string, { weekly, person }: Omit<Schedules, 'override'>): WorkingHours {
  return onWeekday(weekly, day) ?? weekly[0] ?? usualHours(person);
}

/** What people see as their own week. Who has weekly hours is off on all other days. */
export function hoursForOwnWeek(weekday: number, { weekly, person }: Omit<Schedules, 'override'>): WorkingHours {
  return covering(weekly, weekday) ?? (weekly.length > 0 ? DAY_OFF : usualHours(person));
}

const weekdayOf = (day: string) => new Date(day).getUTCDay();

const onWeekday = (weekly: readonly WeeklyHours[], day: string) => covering(weekly, weekdayOf(day));

const covering = (weekly: readonly WeeklyHours[], weekday: number) =>
  weekly.find(({ daysOfWeek }) => `,${daysOfWeek.replaceAll(' ', '')},`.includes(`,${weekday},`));

export function usualHours(person?: UsualHours): WorkingHours {
  return {
    morningClockIn: person?.scheduledClockIn ?? null,
    morningClockOut: person?.scheduledClockOut ?? null,
    afternoonClockIn: person?.afternoonClockIn ?? null,
    afternoonClockOut: person?.afternoonClockOut ?? null,
  };
}

/** Whether somebody is expected at any time. */
export const hasTimes = (hours: WorkingHours) => HOURS.some((field) => hours[field]);

const HOURS = ['morningClockIn', 'morningClockOut', 'afternoonClockIn', 'afternoonClockOut'] as const;

const DAY_OFF: WorkingHours = {
  morningClockIn: null,
  morningClockOut: null,
  afternoonClockIn: null,
  afternoonClockOut: null,
};
