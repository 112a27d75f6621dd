import { countOf } from '../numbers.ts';
import { datesInRange } from '../period.ts';
import type { AttendanceRequest, LeaveKind, RequestType, UserScheduleOverride } from './requests.ts';
import { isTimeOfDay, type UserSchedule, type WorkingHours } from './schedules.ts';
import { MINUTES_PER_DAY, minuteOfDay } from './shifts.ts';
import { isDayOff } from './workingHours.ts';

/** An attendance request while somebody types it. */
export interface RequestDraft extends Record<keyof WorkingHours, string> {
  /** The person for whom the request is made. */
  userId: number | null;
  type: RequestType;
  targetDate: string;
  hours: string;
  /** The time at which the overtime ends. The form only computes the hours from it, and doesn't send it. */
  otEnd: string;
  otMode: 'pre' | 'post';
  otMultiplier: string;
  swapWithUserId: number | null;
  swapWithTargetDate: string;
  endDate: string;
  leaveKind: LeaveKind;
  reason: string;
}

/** The details that depend on the type of a request. They are cleared when another type is chosen. */
export const NO_DETAILS = {
  hours: '',
  otEnd: '',
  otMultiplier: '',
  morningClockIn: '',
  morningClockOut: '',
  afternoonClockIn: '',
  afternoonClockOut: '',
  swapWithUserId: null,
  swapWithTargetDate: '',
  endDate: '',
  leaveKind: 'paid',
  reason: '',
} satisfies Partial<RequestDraft>;

export function draftOf(request: AttendanceRequest): RequestDraft {
  return {
    userId: request.requesterUserId,
    type: request.type,
    targetDate: request.targetDate,
    hours: request.hoursDecimal ?? '',
    otEnd: '',
    otMode: request.otMode ?? 'post',
    otMultiplier: request.otMultiplier ?? '',
    morningClockIn: request.newMorningClockIn ?? '',
    morningClockOut: request.newMorningClockOut ?? '',
    afternoonClockIn: request.newAfternoonClockIn ?? '',
    afternoonClockOut: request.newAfternoonClockOut ?? '',
    swapWithUserId: request.swapWithUserId,
    swapWithTargetDate: request.swapWithTargetDate ?? '',
    endDate: request.endDate ?? '',
    leaveKind: request.leaveKind ?? 'paid',
    reason: request.reason ?? '',
  };
}

/**
 * The fields of a request that can be edited. An empty reason clears the stored one, and a missing one would keep it.
 */
export function requestBody(draft: RequestDraft) {
  const { type, targetDate, reason } = draft;
  const hoursDecimal = Number.parseFloat(draft.hours);
  const details = {
    overtime: {
      hoursDecimal,
      otMode: draft.otMode,
      ...(draft.otMultiplier.trim() && { otMultiplier: Number.parseFloat(draft.otMultiplier) }),
    },
    offset: { hoursDecimal },
    schedule_change: {
      newMorningClockIn: draft.morningClockIn || null,
      newMorningClockOut: draft.morningClockOut || null,
      newAfternoonClockIn: draft.afternoonClockIn || null,
      newAfternoonClockOut: draft.afternoonClockOut || null,
    },
    shift_swap: {
      swapWithUserId: draft.swapWithUserId,
      ...(draft.swapWithTargetDate && { swapWithTargetDate: draft.swapWithTargetDate }),
    },
    leave: { endDate: draft.endDate || targetDate, leaveKind: draft.leaveKind },
  }[type];
  return { targetDate, reason, ...details };
}

export const leaveDays = ({ targetDate, endDate }: Pick<RequestDraft, 'targetDate' | 'endDate'>): number =>
  datesInRange(targetDate, endDate || targetDate).length;

/**
 * The number of days off for which a request would use up paid leave. Days that are already paid leave use up no more.
 * Cashiers get only their own hours from the server, so the result is 0 if they ask for a co-worker.
 */
export function paidDaysOff(
  { userId, targetDate, endDate, leaveKind }: Pick<RequestDraft, 'userId' | 'targetDate' | 'endDate' | 'leaveKind'>,
  schedules: readonly UserSchedule[],
  overrides: readonly UserScheduleOverride[],
): number {
  if (leaveKind !== 'paid') return 0;
  const weekly = schedules.filter((schedule) => schedule.userId === userId);
  const ofPerson = new Map(overrides.flatMap((own) => (own.userId === userId ? [[own.date, own]] : [])));
  return datesInRange(targetDate, endDate || targetDate).filter((day) => {
    const override = ofPerson.get(day);
    return !(override?.isLeave && override.leaveKind === 'paid') && isDayOff(day, { weekly, override });
  }).length;
}

/** Why a request can't be sent yet. `balance` is the paid leave that is left, if known. */
export function requestObstacle(draft: RequestDraft, balance?: number): string | undefined {
  if (!draft.userId) return 'Pick a staff member';
  if (!draft.targetDate) return 'Pick a date';
  switch (draft.type) {
    case 'overtime':
    case 'offset':
      return Number.parseFloat(draft.hours) > 0 ? undefined : 'Enter the hours';
    case 'schedule_change': {
      const times = [draft.morningClockIn, draft.morningClockOut, draft.afternoonClockIn, draft.afternoonClockOut];
      return times.every((time) => !time || isTimeOfDay(time)) ? undefined : 'Times are HH:MM, such as 06:00 or 22:30';
    }
    case 'shift_swap':
      if (!draft.swapWithUserId || draft.swapWithUserId === draft.userId) return 'Pick a co-worker';
      return draft.swapWithTargetDate ? undefined : "Pick the co-worker's date";
    case 'leave': {
      if (draft.endDate && draft.endDate < draft.targetDate) return 'The end date is before the start date';
      const days = leaveDays(draft);
      if (draft.leaveKind === 'unpaid' || balance === undefined || days <= balance) return undefined;
      return `Not enough paid leave balance for ${countOf(days, 'day')}`;
    }
  }
}

/** When a day's work is scheduled to end, in minutes after midnight; 0 when that is not known. */
export function endOfWorkingHours({ morningClockOut, afternoonClockOut }: WorkingHours): number {
  const end = minuteOfDay(afternoonClockOut) ?? minuteOfDay(morningClockOut);
  return end === 0 ? MINUTES_PER_DAY : (end ?? 0);
}

const LONGEST_OVERTIME_MINUTES = 720;

/**
 * "2.50" if somebody stays until 19:30 on a day that ends at 17:00. The end may be past midnight. Undefined if it is no
 * overtime.
 */
export function overtimeHours(scheduledEnd: number, until: string): string | undefined {
  if (scheduledEnd <= 0 || !isTimeOfDay(until)) return undefined;
  const minutes = (minuteOfDay(until)! - scheduledEnd + MINUTES_PER_DAY) % MINUTES_PER_DAY;
  return minutes > 0 && minutes <= LONGEST_OVERTIME_MINUTES ? (minutes / 60).toFixed(2) : undefined;
}
