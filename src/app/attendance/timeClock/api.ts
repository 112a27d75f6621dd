import { useQuery } from '@tanstack/react-query';
import type { AttendanceScanEvent, AttendanceScanResult } from '../../../domain/attendance/records.ts';
import type { ScheduleLockStatus } from '../../../domain/attendance/schedules.ts';
import { get, post, query } from '../../shell/api.ts';

// The sign-in page loads this file. If these requests were in `../api.ts`, it would load all the others with them.

export const checkScheduleLock = (now: { localDate: string; localTime: string }) =>
  get<ScheduleLockStatus>(`/api/attendance/schedule-lock-check${query(now)}`);

/** Recent clock-ins and clock-outs, one for each time record. They can be read before anybody has signed in. */
export const useRecentScans = (refetchInterval: number) =>
  useQuery({
    queryKey: ['attendanceScanRecent'],
    queryFn: () => get<{ items: AttendanceScanEvent[] }>('/api/attendance-scan/recent'),
    refetchInterval,
    retry: false,
  });
export const scanAttendanceBadge = (barcode: string) => post<AttendanceScanResult>('/api/attendance-scan', { barcode });
