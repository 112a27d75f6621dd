/*
 * Gathers the three sources that decide somebody's working hours on a day: the override for that
 * date, the weekly rows and the person's own record. It only loads them; choosing between them is
 * left to the caller.
 */
import { and, asc, eq } from 'drizzle-orm';
import { userScheduleOverridesTable as o, userSchedulesTable as s, usersTable } from '../../database/schema/index.ts';
import type { Schedules } from '../../domain/attendance/workingHours.ts';
import { findRow, ofAccount } from '../frame/changes.ts';
import type { Work } from '../frame/work.ts';

/** All that says when somebody works on a day: `hoursForDayClose(day, await schedulesOf(work, userId, day))`. */
export async function schedulesOf(work: Work, userId: number, day: string): Promise<Schedules> {
  // Holds all weekly rows of the person, not just those for this weekday, in the order of their
  // slots. The query runs only when it is awaited below.
  const weekly = work.db
    .select()
    .from(s)
    .where(and(ofAccount(work, s), eq(s.userId, userId)))
    .orderBy(asc(s.slot));
  return {
    override: await findOverride(work, userId, day),
    weekly: await weekly,
    person: await findRow(work, usersTable, userId),
  };
}

/**
 * Gives undefined if the person has no override on that day.
 */
export function findOverride(work: Work, userId: number, day: string) {
  return work.db
    .select()
    .from(o)
    .where(and(ofAccount(work, o), eq(o.userId, userId), eq(o.date, day)))
    .get();
}
