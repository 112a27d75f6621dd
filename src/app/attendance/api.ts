import { get, query } from '../shell/api.ts';

export interface ScheduleLockStatus {
  locked: boolean;
  /** Today's hours of the person; null when they don't work today. */
  scheduleWindow?: string | null;
}

export const checkScheduleLock = (now: { localDate: string; localTime: string }) =>
  get<ScheduleLockStatus>(`/api/attendance/schedule-lock-check${query(now)}`);
