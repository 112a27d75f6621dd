import { and, asc, eq, or } from 'drizzle-orm';
import { leaveLedgerTable, attendanceRequestsTable as t, usersTable } from '../../database/schema/index.ts';
import type { WorkingHours } from '../../domain/attendance/schedules.ts';
import { hoursForDayClose, isDayOff } from '../../domain/attendance/workingHours.ts';
import { datesInRange } from '../../domain/period.ts';
import { findSent, insertRows, loadParentSyncId, type NewRow, ofAccount } from '../frame/changes.ts';
import { refuse } from '../frame/response.ts';
import type { Work } from '../frame/work.ts';
import { ofPerson } from '../store/staffTravel.ts';
import { computeLeaveBalance } from './leaveBalances.ts';
import type { StoredRequest } from './requestTravel.ts';
import { saveOverride } from './scheduleOverrides.ts';
import { findOverride, schedulesOf } from './schedulesOf.ts';

/** What changes once a request is approved. Payroll and the schedule lock look at approved hours themselves. */
export async function takeEffect(work: Work, request: StoredRequest): Promise<void> {
  if (request.type === 'schedule_change') await changeSchedule(work, request);
  if (request.type === 'shift_swap') await swapShifts(work, request);
  if (request.type === 'leave') await grantLeave(work, request);
}

async function changeSchedule(work: Work, request: StoredRequest): Promise<void> {
  await saveOverride(work, request.requesterUserId, request.targetDate, {
    morningClockIn: request.newMorningClockIn,
    morningClockOut: request.newMorningClockOut,
    afternoonClockIn: request.newAfternoonClockIn,
    afternoonClockOut: request.newAfternoonClockOut,
  });
}

/** Each works the hours of the other. Of a day off they exchange both days, whichever of them the request gives away. */
async function swapShifts(work: Work, request: StoredRequest): Promise<void> {
  const { requesterUserId, targetDate, swapWithUserId } = request;
  if (!swapWithUserId) return;
  const otherDate = request.swapWithTargetDate ?? targetDate;
  const people = [requesterUserId, swapWithUserId] as const;
  const days = [targetDate, otherDate] as const;
  const ofBothDays = targetDate !== otherDate && (await isAnyOff(work, people, days));
  if (await isSwapped(work, request, people, days, ofBothDays)) return;
  if (ofBothDays) {
    await exchangeHours(work, people, [targetDate, targetDate]);
    await exchangeHours(work, people, [otherDate, otherDate]);
  } else {
    await exchangeHours(work, people, days);
  }
}

/**
 * Whether the same was asked for before and is done: both may ask before they hear of it, or one of them twice. Done twice, a
 * swap is undone. Who asks once it is done wants to swap back.
 */
async function isSwapped(
  work: Work,
  { createdAt }: StoredRequest,
  [one, other]: Pair<number>,
  [day, otherDay]: Pair<string>,
  ofBothDays: boolean,
): Promise<boolean> {
  const gives = (giver: number, given: string, taker: number, taken: string) =>
    and(
      eq(t.requesterUserId, giver),
      eq(t.targetDate, given),
      eq(t.swapWithUserId, taker),
      eq(t.swapWithTargetDate, taken),
    );
  const isSame = or(
    gives(one, day, other, otherDay),
    gives(other, otherDay, one, day),
    ofBothDays ? or(gives(one, otherDay, other, day), gives(other, day, one, otherDay)) : undefined,
  );
  const approved = await work.db
    .select({ createdAt: t.createdAt, decidedAt: t.decidedAt })
    .from(t)
    .where(and(ofAccount(work, t), eq(t.type, 'shift_swap'), eq(t.status, 'approved'), isSame))
    .orderBy(asc(t.decidedAt));
  // Of these, too, some changed nothing: they had been asked for before the first was approved.
  let swappedAt = new Date(0);
  for (const { createdAt, decidedAt } of approved) {
    if (decidedAt && createdAt >= swappedAt) swappedAt = decidedAt;
  }
  return createdAt < swappedAt;
}

type Pair<T> = readonly [T, T];

async function isAnyOff(work: Work, people: Pair<number>, days: Pair<string>): Promise<boolean> {
  for (const person of people) {
    for (const day of days) if (isDayOff(day, await schedulesOf(work, person, day))) return true;
  }
  return false;
}

/** The first of them gets for the first day what the other has on the second, and the other way round. */
async function exchangeHours(work: Work, [one, other]: Pair<number>, [day, otherDay]: Pair<string>): Promise<void> {
  const [own, others] = [await hoursOf(work, one, day), await hoursOf(work, other, otherDay)];
  await saveOverride(work, one, day, others);
  await saveOverride(work, other, otherDay, own);
}

async function hoursOf(work: Work, userId: number, day: string): Promise<WorkingHours> {
  const hours = hoursForDayClose(day, await schedulesOf(work, userId, day));
  const { morningClockIn, morningClockOut, afternoonClockIn, afternoonClockOut } = hours;
  return { morningClockIn, morningClockOut, afternoonClockIn, afternoonClockOut };
}

/** Marks each day; paid leave is taken off the balance at once. A day of paid leave stays one, and is taken off once. */
async function grantLeave(work: Work, request: StoredRequest): Promise<void> {
  const { requesterUserId: userId, targetDate, endDate, leaveKind } = request;
  if (!leaveKind) return;
  const dates: string[] = [];
  for (const date of datesInRange(targetDate, endDate ?? targetDate)) {
    const override = await findOverride(work, userId, date);
    if (!override?.isLeave || override.leaveKind !== 'paid') dates.push(date);
  }
  if (leaveKind === 'paid') await takeOffBalance(work, request, dates);
  for (const date of dates) await saveOverride(work, userId, date, { isLeave: true, leaveKind });
}

async function takeOffBalance(work: Work, request: StoredRequest, dates: readonly string[]): Promise<void> {
  const { id: relatedRequestId, requesterUserId: userId } = request;
  const person = await loadParentSyncId(work, usersTable, userId);
  const { userId: createdBy, userName: createdByName } = work.session;
  const usage = { userId, relatedRequestId, type: 'usage', days: '-1', createdBy, createdByName } as const;
  const taken: NewRow<typeof leaveLedgerTable>[] = [];
  for (const date of dates) {
    // Two devices may approve leave for one day before they hear of each other: with one name it is one entry.
    const name = `leave ${person ?? userId} ${date}`;
    // What was taken before and is no leave any more was given back: it is taken anew.
    const isTakenAnew = await findSent(work, leaveLedgerTable, name);
    taken.push({ ...usage, syncId: isTakenAnew ? `${name} ${request.syncId ?? request.id}` : name });
  }
  const { balance } = await computeLeaveBalance(work, userId);
  if (taken.length > balance) {
    refuse(
      400,
      `Cannot approve: requester's paid leave balance (${balance} days) is no longer enough for this ${taken.length}-day request. Approve as unpaid, or have the requester file a shorter range.`,
    );
  }
  await insertRows(work, leaveLedgerTable, taken, ofPerson(work));
}
