import { may, type SessionUser } from '../people.ts';
import type { WorkingHours } from './schedules.ts';

export const VALID_TYPES = ['overtime', 'offset', 'schedule_change', 'shift_swap', 'leave'] as const;
export type RequestType = (typeof VALID_TYPES)[number];

export const LEAVE_KINDS = ['paid', 'unpaid'] as const;
export type LeaveKind = (typeof LEAVE_KINDS)[number];

/** Somebody asks for overtime before they work it (`pre`), or files it afterwards (`post`). */
export const OVERTIME_MODES = ['pre', 'post'] as const;

export const MAX_REQUEST_TEXT = 500;

/**
 * A request of somebody on the staff, such as for leave or overtime. Fields that don't belong to its `type` are null.
 */
export interface AttendanceRequest {
  id: number;
  /** The person for whom the request is made. Somebody else may have filed it. */
  requesterUserId: number;
  type: RequestType;
  /** "2026-12-23"; for leave, the first day. */
  targetDate: string;
  /** Only for leave: the last day. */
  endDate: string | null;
  leaveKind: LeaveKind | null;
  /** "1.50" */
  hoursDecimal: string | null;
  otMode: (typeof OVERTIME_MODES)[number] | null;
  /** "1.250"; null for the multiplier in the settings. */
  otMultiplier: string | null;
  newMorningClockIn: string | null;
  newMorningClockOut: string | null;
  newAfternoonClockIn: string | null;
  newAfternoonClockOut: string | null;
  swapWithUserId: number | null;
  swapWithTargetDate: string | null;
  reason: string | null;
  status: 'pending' | 'approved' | 'rejected';
  approvedByUserId: number | null;
  decidedAt: string | null;
  decisionNotes: string | null;
  createdAt: string;
  updatedAt: string;
}

/** Whether a role may approve or reject a request. Only an administrator decides on their own requests. */
export const mayDecide = (
  person: Partial<Pick<SessionUser, 'id' | 'role'>> | null,
  { requesterUserId }: Pick<AttendanceRequest, 'requesterUserId'>,
): boolean => may(person?.role, requesterUserId === person?.id ? 'runTheStore' : 'decideRequests');

/** The hours of one person on one day, in place of the weekly ones. */
export interface UserScheduleOverride extends WorkingHours {
  id: number;
  userId: number;
  date: string;
  isLeave: boolean;
  leaveKind: LeaveKind | null;
}
