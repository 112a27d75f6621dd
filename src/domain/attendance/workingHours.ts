import type { UserSchedule, WorkingHours } from './schedules.ts';

// The hours of a person on a day depend on what they are needed for, so there are several functions here.

/** The records that say when somebody works. */
export interface Schedules {
  /** Hours that were entered for just this day. */
  override?: WorkingHours & { isLeave: boolean };
  /** The weekly schedules, in the order of their slots. */
  weekly: readonly WeeklyHours[];
  /** The usual hours in the record of the person. They apply if the person has no weekly hours. */
  person?: UsualHours;
}

export type WeeklyHours = WorkingHours & Pick<UserSchedule, 'daysOfWeek'>;

export interface UsualHours {
  scheduledClockIn: string | null;
  scheduledClockOut: string | null;
  afternoonClockIn: string | null;
  afternoonClockOut: string | null;
}

/**
 * The hours of somebody's duty, also for people with flexible hours. An open clock-in ends by them when its day is
 * closed for payroll, and two people exchange them in a shift swap. The time clock and the search for forgotten
 * clock-outs tell by them when a duty ends.
 */
export function hoursForDayClose(day: string, { override, weekly, person }: Schedules): WorkingHours {
  return override ?? hoursForOwnWeek(weekdayOf(day), { weekly, person });
}

/**
 * The hours around which somebody may use the shop's screens. A weekday without hours uses the hours of the first
 * weekly schedule.
 */
export function hoursForScheduleLock(day: string, { override, weekly, person }: Schedules): WorkingHours {
  return override ?? onWeekday(weekly, day) ?? weekly[0] ?? usualHours(person);
}

/**
 * The hours by which payroll measures lateness and absences. A day of leave keeps its usual hours, unless other hours
 * were entered for that day.
 */
export function hoursForPayroll(day: string, { override, weekly, person }: Schedules, isFlexible: boolean) {
  if (isFlexible) return DAY_OFF;
  if (override && (!override.isLeave || hasTimes(override))) return override;
  return hoursForOwnWeek(weekdayOf(day), { weekly, person });
}

/**
 * Whether somebody is off on a day. Without a weekly schedule, a day off must be entered for the date. Leave does not
 * make a workday a day off.
 */
export function isDayOff(day: string, schedules: Schedules): boolean {
  const { weekly, override } = schedules;
  const hours = hoursForPayroll(day, schedules, false);
  return (weekly.length > 0 || override?.isLeave === false) && !hasTimes(hours);
}

/** The hours on which attendance forms base their proposals. */
export function hoursForManualEntry(day: string, { weekly, person }: Omit<Schedules, 'override'>): WorkingHours {
  return onWeekday(weekly, day) ?? weekly[0] ?? usualHours(person);
}

/**
 * The hours that people see as their own week. People with weekly hours are off on the weekdays that these don't
 * include.
 */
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

/** Whether any time is entered in these hours. */
export const hasTimes = (hours: WorkingHours) => HOURS.some((field) => hours[field]);

const HOURS = ['morningClockIn', 'morningClockOut', 'afternoonClockIn', 'afternoonClockOut'] as const;

const DAY_OFF: WorkingHours = {
  morningClockIn: null,
  morningClockOut: null,
  afternoonClockIn: null,
  afternoonClockOut: null,
};
