/*
 * Reads the part of a request form that depends on its type, and refuses unfit input with status
 * 400. The type picks a reader, whose result is laid over a full set of nulls. The type, the
 * person and the date come from the caller and must be checked before, because the readers rely on
 * them. Nothing is stored here.
 */
import { usersTable } from '../../database/schema/index.ts';
import { LEAVE_KINDS, OVERTIME_MODES } from '../../domain/attendance/requests.ts';
import { isCalendarDay } from '../../domain/dates.ts';
import { countOf } from '../../domain/numbers.ts';
import { datesInRange } from '../../domain/period.ts';
import { findRow } from '../frame/changes.ts';
import { knownChoice } from '../frame/fields.ts';
import type { Body, RouteRequest } from '../frame/request.ts';
import { refuse } from '../frame/response.ts';
import { computeLeaveBalance } from './leaveBalances.ts';
import type { StoredRequest } from './requestSync.ts';
import { readHours } from './userSchedules.ts';

type Subject = Pick<StoredRequest, 'type' | 'requesterUserId' | 'targetDate'>;

/** Reads the details that belong to the type of a request. All others are cleared. */
export async function readRequestDetails(req: RouteRequest, subject: Subject) {
  return { ...NOTHING, ...(await detailsOf[subject.type](req, subject)) };
}

/**
 * The columns to clear, and through `Details` also the only keys that a reader may return. A
 * detail that is missing here would not be cleared.
 */
const NOTHING = {
  hoursDecimal: null,
  otMode: null,
  otMultiplier: null,
  newMorningClockIn: null,
  newMorningClockOut: null,
  newAfternoonClockIn: null,
  newAfternoonClockOut: null,
  swapWithUserId: null,
  swapWithTargetDate: null,
  endDate: null,
  leaveKind: null,
};

type Details = Partial<Pick<StoredRequest, keyof typeof NOTHING>>;

const detailsOf: Record<Subject['type'], (req: RouteRequest, subject: Subject) => Details | Promise<Details>> = {
  overtime: ({ body }) => ({
    hoursDecimal: readHoursWorked(body),
    otMode: knownChoice(OVERTIME_MODES)(body.otMode ?? 'post') ?? refuse(400, "otMode must be 'pre' or 'post'"),
    otMultiplier: readMultiplier(body.otMultiplier),
  }),

  offset: ({ body }) => ({ hoursDecimal: readHoursWorked(body) }),

  // `readHours` knows the times by the names that a schedule uses, so they are renamed on the way
  // in and back.
  schedule_change({ body }) {
    const hours = readHours({
      morningClockIn: body.newMorningClockIn,
      morningClockOut: body.newMorningClockOut,
      afternoonClockIn: body.newAfternoonClockIn,
      afternoonClockOut: body.newAfternoonClockOut,
    });
    return {
      newMorningClockIn: hours.morningClockIn,
      newMorningClockOut: hours.morningClockOut,
      newAfternoonClockIn: hours.afternoonClockIn,
      newAfternoonClockOut: hours.afternoonClockOut,
    };
  },

  async shift_swap(req, { requesterUserId, targetDate }) {
    const { swapWithUserId, swapWithTargetDate } = req.body;
    const other = Number(swapWithUserId);
    if (!Number.isFinite(other) || other === requesterUserId) {
      refuse(400, 'swapWithUserId must be a different staff member');
    }
    if (!(await findRow(req, usersTable, other))) refuse(400, 'swapWithUserId not found in this account');
    // Without a valid date, both people swap on the same day. The date is filled in here, because
    // `isSwapped` compares this column.
    return {
      swapWithUserId: other,
      swapWithTargetDate: isCalendarDay(swapWithTargetDate) ? swapWithTargetDate : targetDate,
    };
  },

  async leave(req, { requesterUserId, targetDate }) {
    const endDate = req.body.endDate || targetDate;
    if (!isCalendarDay(endDate)) refuse(400, 'endDate must be YYYY-MM-DD');
    // Dates as YYYY-MM-DD sort as text in the order of the calendar.
    if (endDate < targetDate) refuse(400, 'endDate cannot be before targetDate');
    const leaveKind =
      knownChoice(LEAVE_KINDS)(req.body.leaveKind) ?? refuse(400, "leaveKind must be 'paid' or 'unpaid'");
    // From 2026-02-28 to 2026-03-02 are 3 days, so a balance of 2.5 is refused. Nothing is
    // reserved here, so the approval checks the balance again.
    if (leaveKind === 'paid') {
      const { length } = datesInRange(targetDate, endDate);
      const { balance } = await computeLeaveBalance(req, requesterUserId);
      if (length > balance) {
        refuse(400, `Not enough paid leave balance: requesting ${countOf(length, 'day')}, only ${balance} available.`);
      }
    }
    return { endDate, leaveKind };
  },
};

function readHoursWorked({ hoursDecimal }: Body): string {
  const hours = Number(hoursDecimal);
  // Text that is no number becomes NaN, which fails both comparisons. 1.5 becomes '1.50'.
  return hours > 0 && hours <= 24 ? hours.toFixed(2) : refuse(400, 'hoursDecimal must be a positive number ≤ 24');
}

function readMultiplier(value: unknown): string | null {
  // Blank means that no multiplier is given. 0 is not blank, and is refused as too small.
  if (value === undefined || value === null || value === '') return null;
  const multiplier = Number(value);
  return multiplier >= 0.5 && multiplier <= 5
    ? multiplier.toFixed(3)
    : refuse(400, 'otMultiplier must be a number between 0.5 and 5');
}
