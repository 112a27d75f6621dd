import { leaveLedgerTable, usersTable } from '../../database/schema/index.ts';
import { hoursForShiftSwap } from '../../domain/attendance/workingHours.ts';
import { datesInRange } from '../../domain/period.ts';
import { findRow, insertRow } from '../frame/changes.ts';
import { refuse } from '../frame/response.ts';
import type { Work } from '../frame/work.ts';
import { ofPerson } from '../store/staffTravel.ts';
import { computeLeaveBalance } from './leaveBalances.ts';
import type { StoredRequest } from './requestTravel.ts';
import { saveOverride } from './scheduleOverrides.ts';
import { findOverride } from './schedulesOf.ts';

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

async function swapShifts(work: Work, request: StoredRequest): Promise<void> {
  const { requesterUserId, targetDate, swapWithUserId, swapWithTargetDate } = request;
  if (!swapWithUserId) return;
  const otherDate = swapWithTargetDate ?? targetDate;
  const own = await hoursOf(work, requesterUserId, targetDate);
  const others = await hoursOf(work, swapWithUserId, otherDate);
  await saveOverride(work, requesterUserId, targetDate, others);
  await saveOverride(work, swapWithUserId, otherDate, own);
}

async function hoursOf(work: Work, userId: number, date: string) {
  const { morningClockIn, morningClockOut, afternoonClockIn, afternoonClockOut } = hoursForShiftSwap({
    override: await findOverride(work, userId, date),
    person: await findRow(work, usersTable, userId),
  });
  return { morningClockIn, morningClockOut, afternoonClockIn, afternoonClockOut };
}

/** Marks each day; paid leave is taken off the balance at once. */
async function grantLeave(work: Work, request: StoredRequest): Promise<void> {
  const { id, requesterUserId: userId, targetDate, endDate, leaveKind } = request;
  if (!leaveKind) return;
  const dates = datesInRange(targetDate, endDate ?? targetDate);
  const isPaid = leaveKind === 'paid';
  const { balance } = await computeLeaveBalance(work, userId);
  if (isPaid && dates.length > balance) {
    refuse(
      400,
      `Cannot approve: requester's paid leave balance (${balance} days) is no longer enough for this ${dates.length}-day request. Approve as unpaid, or have the requester file a shorter range.`,
    );
  }
  for (const date of dates) await saveOverride(work, userId, date, { isLeave: true, leaveKind });
  if (!isPaid) return;
  const { userId: createdBy, userName: createdByName } = work.session;
  const days = String(-dates.length);
  const usage = { userId, relatedRequestId: id, type: 'usage', days, createdBy, createdByName } as const;
  await insertRow(work, leaveLedgerTable, usage, ofPerson(work));
}
