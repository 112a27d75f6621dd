import { and, eq, gt } from 'drizzle-orm';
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
  if (await isSwapped(work, request, otherDate)) return;
  const people = [requesterUserId, swapWithUserId] as const;
  if (targetDate !== otherDate && (await isAnyOff(work, people, [targetDate, otherDate]))) {
    await exchangeHours(work, people, [targetDate, targetDate]);
    await exchangeHours(work, people, [otherDate, otherDate]);
  } else {
    await exchangeHours(work, people, [targetDate, otherDate]);
  }
}

/** Whether the other has asked for the same, as both may before they hear of it: done twice, a swap is undone. */
async function isSwapped(work: Work, request: StoredRequest, otherDate: string): Promise<boolean> {
  const isSame = and(
    ofAccount(work, t),
    eq(t.type, request.type),
    eq(t.status, 'approved'),
    gt(t.decidedAt, request.createdAt),
    eq(t.requesterUserId, request.swapWithUserId!),
    eq(t.targetDate, otherDate),
    eq(t.swapWithUserId, request.requesterUserId),
    eq(t.swapWithTargetDate, request.targetDate),
  );
  return (await work.db.select({ id: t.id }).from(t).where(isSame).get()) !== undefined;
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
