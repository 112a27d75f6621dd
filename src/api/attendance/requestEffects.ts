import { leaveLedgerTable, usersTable } from '../../database/schema/index.ts';
import type { WorkingHours } from '../../domain/attendance/schedules.ts';
import { hoursForDayClose, isDayOff } from '../../domain/attendance/workingHours.ts';
import { datesInRange } from '../../domain/period.ts';
import { findSent, insertRows, loadParentSyncId, type NewRow } from '../frame/changes.ts';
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

/** Each works the hours of the other. Who swaps a day off exchanges both days, whichever of them the request gives away. */
async function swapShifts(work: Work, request: StoredRequest): Promise<void> {
  const { requesterUserId, targetDate, swapWithUserId, swapWithTargetDate } = request;
  if (!swapWithUserId) return;
  const otherDate = swapWithTargetDate ?? targetDate;
  const days = [...new Set([targetDate, otherDate])];
  const own = await workingDays(work, requesterUserId, days);
  const others = await workingDays(work, swapWithUserId, days);
  const isOfDayOff = [...own.values(), ...others.values()].some(({ isOff }) => isOff);
  for (const [ownDay, othersDay] of isOfDayOff ? days.map((day) => [day, day] as const) : [[targetDate, otherDate]]) {
    await saveOverride(work, requesterUserId, ownDay, others.get(othersDay)!.hours);
    await saveOverride(work, swapWithUserId, othersDay, own.get(ownDay)!.hours);
  }
}

async function workingDays(work: Work, userId: number, days: readonly string[]) {
  const known = new Map<string, { hours: WorkingHours; isOff: boolean }>();
  for (const day of days) {
    const schedules = await schedulesOf(work, userId, day);
    const { morningClockIn, morningClockOut, afternoonClockIn, afternoonClockOut } = hoursForDayClose(day, schedules);
    const hours = { morningClockIn, morningClockOut, afternoonClockIn, afternoonClockOut };
    known.set(day, { hours, isOff: isDayOff(day, schedules) });
  }
  return known;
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
