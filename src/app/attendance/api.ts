import { useQuery } from '@tanstack/react-query';
import type { Department, DepartmentForm } from '../../domain/attendance/departments.ts';
import type { Holiday, HolidayForm } from '../../domain/attendance/holidays.ts';
import type { Position, PositionForm } from '../../domain/attendance/positions.ts';
import type { AttendanceScanEvent, AttendanceScanResult } from '../../domain/attendance/records.ts';
import type { ScheduleLockStatus, UserSchedule, UserScheduleForm } from '../../domain/attendance/schedules.ts';
import { get, post, put, query, remove } from '../shell/api.ts';

export const checkScheduleLock = (now: { localDate: string; localTime: string }) =>
  get<ScheduleLockStatus>(`/api/attendance/schedule-lock-check${query(now)}`);

/** What happened at the time clock today. It answers before anybody has signed in. */
export const useRecentScans = (refetchInterval: number) =>
  useQuery({
    queryKey: ['attendanceScanRecent'],
    queryFn: () => get<{ items: AttendanceScanEvent[] }>('/api/attendance-scan/recent'),
    refetchInterval,
    retry: false,
  });
export const scanAttendanceBadge = (barcode: string) => post<AttendanceScanResult>('/api/attendance-scan', { barcode });

/** The same again after a lost answer is still one. */
interface New {
  syncId: string;
}

export const usePositions = () =>
  useQuery({ queryKey: ['positions'], queryFn: () => get<Position[]>('/api/positions') });
export const createPosition = (form: PositionForm & New) => post<Position>('/api/positions', form);
export const updatePosition = (id: number, form: PositionForm) => put<Position>(`/api/positions/${id}`, form);
export const deletePosition = (id: number) => remove(`/api/positions/${id}`);

export const useDepartments = () =>
  useQuery({ queryKey: ['departments'], queryFn: () => get<Department[]>('/api/departments') });
export const createDepartment = (form: DepartmentForm & New) => post<Department>('/api/departments', form);
export const updateDepartment = (id: number, form: DepartmentForm) => put<Department>(`/api/departments/${id}`, form);
export const deleteDepartment = (id: number) => remove(`/api/departments/${id}`);

export const useHolidays = () => useQuery({ queryKey: ['holidays'], queryFn: () => get<Holiday[]>('/api/holidays') });
export const createHoliday = (form: HolidayForm & New) => post<Holiday>('/api/holidays', form);
export const updateHoliday = (id: number, form: HolidayForm) => put<Holiday>(`/api/holidays/${id}`, form);
export const deleteHoliday = (id: number) => remove(`/api/holidays/${id}`);

/** The weekly schedules of one person. */
export const useUserSchedules = (userId: number) =>
  useQuery({
    queryKey: ['user-schedules', userId],
    queryFn: () => get<UserSchedule[]>(`/api/user-schedules${query({ userId })}`),
  });
/** Takes the place of the schedule that the person has in this slot. */
export const createUserSchedule = (form: UserScheduleForm) => post<UserSchedule>('/api/user-schedules', form);
export const deleteUserSchedule = (id: number) => remove(`/api/user-schedules/${id}`);
