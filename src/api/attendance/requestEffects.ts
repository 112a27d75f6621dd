import { and, asc, eq, or } from 'drizzle-orm';
import { leaveLedgerTable, attendanceRequestsTable as t, usersTable } from '../../database/schema/index.ts';
import type { WorkingHours } from '../../domain/attendance/schedules.ts';
import { hoursForDayClose, isDayOff } from '../../domain/attendance/workingHours.ts';
import { datesInRange } from '../../domain/period.ts';
import { belongsToAccount, findBySyncId, insertRows, loadParentSyncId, type NewRow } from '../frame/changes.ts';
import { refuse } from '../frame/response.ts';
import type { Work } from '../frame/work.ts';
import { withPersonSyncId } from '../store/staffSync.ts';
import { computeLeaveBalance } from './leaveBalances.ts';
import { findOverride, loadSchedules } from './loadSchedules.ts';
import type { StoredRequest } from './requestSync.ts';
import { saveOverride } from './scheduleOverrides.ts';

/**
 * Applies an approved request. Overtime and offset hours need nothing here: payroll and the schedule lock read them
 * from the request.
 */
export async function applyApprovedRequest(work: Work, request: StoredRequest): Promise<void> {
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

/**
 * Exchanges the hours of two people. If one of them is off on one of the two days, they exchange their hours on both
 * days, because otherwise both would lose a day's pay.
 */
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
 * Whether the same swap was already approved. Both people may have asked for it, or one of them twice, and a second
 * exchange would undo the first. Only a request that was filed after the approval means to swap back.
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
    .where(and(belongsToAccount(work, t), eq(t.type, 'shift_swap'), eq(t.status, 'approved'), isSame))
    .orderBy(asc(t.decidedAt));
  // An approved request that was filed before an earlier exchange has exchanged nothing, so its approval is skipped.
  let swappedAt = new Date(0);
  for (const { createdAt, decidedAt } of approved) {
    if (decidedAt && createdAt >= swappedAt) swappedAt = decidedAt;
  }
  return createdAt < swappedAt;
}

type Pair<T> = readonly [T, T];

async function isAnyOff(work: Work, people: Pair<number>, days: Pair<string>): Promise<boolean> {
  for (const person of people) {
    for (const day of days) if (isDayOff(day, await loadSchedules(work, person, day))) return true;
  }
  return false;
}

/** Gives the first person for `day` the hours that the second one has on `otherDay`, and the other way round. */
async function exchangeHours(work: Work, [one, other]: Pair<number>, [day, otherDay]: Pair<string>): Promise<void> {
  const [own, others] = [await loadScheduledHours(work, one, day), await loadScheduledHours(work, other, otherDay)];
  await saveOverride(work, one, day, others);
  await saveOverride(work, other, otherDay, own);
}

async function loadScheduledHours(work: Work, userId: number, day: string): Promise<WorkingHours> {
  const hours = hoursForDayClose(day, await loadSchedules(work, userId, day));
  const { morningClockIn, morningClockOut, afternoonClockIn, afternoonClockOut } = hours;
  return { morningClockIn, morningClockOut, afternoonClockIn, afternoonClockOut };
}

/**
 * Marks the days as leave, at most 366, and takes paid leave off the balance at once. A day that is already paid leave
 * stays as it is, and is not taken off again.
 */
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
    // Two devices may approve leave for the same day before they sync. With the same sync id it is one entry.
    const name = `leave ${person ?? userId} ${date}`;
    // If the day was taken off before but is no longer leave, somebody has added it to the balance again. So it is
    // taken off once more.
    const isTakenAnew = await findBySyncId(work, leaveLedgerTable, name);
    taken.push({ ...usage, syncId: isTakenAnew ? `${name} ${request.syncId ?? request.id}` : name });
  }
  const { balance } = await computeLeaveBalance(work, userId);
  if (taken.length > balance) {
    refuse(
      400,
      `Cannot approve: requester's paid leave balance (${balance} days) is no longer enough for this ${taken.length}-day request. Approve as unpaid, or have the requester file a shorter range.`,
    );
  }
  await insertRows(work, leaveLedgerTable, taken, withPersonSyncId(work));
}
