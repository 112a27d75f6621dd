import { and, asc, eq } from 'drizzle-orm';
import { userScheduleOverridesTable as o, userSchedulesTable as s, usersTable } from '../../database/schema/index.ts';
import { type DayShifts, dayShifts } from '../../domain/attendance/shifts.ts';
import { hoursForDayClose, type Schedules } from '../../domain/attendance/workingHours.ts';
import { addDays } from '../../domain/dates.ts';
import { belongsToAccount, findRow } from '../frame/changes.ts';
import type { Work } from '../frame/work.ts';

/** Loads the schedules of a person for a day, for functions such as `hoursForScheduleLock`. */
export async function loadSchedules(work: Work, userId: number, day: string): Promise<Schedules> {
  const weekly = work.db
    .select()
    .from(s)
    .where(and(belongsToAccount(work, s), eq(s.userId, userId)))
    .orderBy(asc(s.slot));
  return {
    override: await findOverride(work, userId, day),
    weekly: await weekly,
    person: await findRow(work, usersTable, userId),
  };
}

/**
 * The scheduled hours of a day, the day before and the day after. A night shift may reach into the next day, and
 * somebody may come before midnight for a duty that begins after it.
 */
export async function shiftsAround(work: Work, userId: number, day: string): Promise<(day: string) => DayShifts> {
  const shifts = new Map<string, DayShifts>();
  for (const each of [addDays(day, -1), day, addDays(day, 1)]) {
    shifts.set(each, dayShifts(hoursForDayClose(each, await loadSchedules(work, userId, each))));
  }
  return (day) => shifts.get(day) ?? { morning: null, afternoon: null };
}

export function findOverride(work: Work, userId: number, day: string) {
  return work.db
    .select()
    .from(o)
    .where(and(belongsToAccount(work, o), eq(o.userId, userId), eq(o.date, day)))
    .get();
}
