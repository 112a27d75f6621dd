/*
 * Connects the attendance screens to the server: hooks read through React Query, and plain
 * functions send the writes. The writes here do not touch the cache, so the caller has to refresh
 * the affected query after they succeed. Query keys start with a resource name, followed by what
 * narrows the result, such as a person or a range of days. Edits of positions, departments,
 * holidays and time records pass through `change`, which skips the request when there is nothing
 * to send.
 */
import { keepPreviousData, useQuery } from '@tanstack/react-query';
import type { Department, DepartmentForm } from '../../domain/attendance/departments.ts';
import type { Holiday, HolidayForm } from '../../domain/attendance/holidays.ts';
import type { LeaveBalance } from '../../domain/attendance/leave.ts';
import type { Position, PositionForm } from '../../domain/attendance/positions.ts';
import type { AttendanceRecord } from '../../domain/attendance/records.ts';
import type { requestBody } from '../../domain/attendance/requestForm.ts';
import type { AttendanceRequest, RequestType, UserScheduleOverride } from '../../domain/attendance/requests.ts';
import type { UserSchedule, UserScheduleForm, WorkingHours } from '../../domain/attendance/schedules.ts';
import type { AttendanceSummary } from '../../domain/attendance/summary.ts';
import type { Days } from '../../domain/period.ts';
import { filterQuery, get, type NewRecord, patch, post, put, query, remove } from '../shell/api.ts';
import { download } from '../shell/download.ts';
import { useHistory } from '../shell/queries.ts';

/** Sends the changes of a form. If nothing was changed, no request is made. */
const change = async (path: string, changes: object) => Object.keys(changes).length > 0 && put(path, changes);

/**
 * The key is the name that the positions screen passes to `refresh` after a save, so the two must
 * stay the same.
 */
export const usePositions = () =>
  useQuery({ queryKey: ['positions'], queryFn: () => get<Position[]>('/api/positions') });
export const createPosition = (form: PositionForm & NewRecord) => post<Position>('/api/positions', form);
/**
 * With an empty `changes` object this resolves to `false` and nothing is sent. `change` counts
 * keys, not values: `{ canSell: false }` is one change and is sent.
 */
export const updatePosition = (id: number, changes: PositionForm) => change(`/api/positions/${id}`, changes);
export const deletePosition = (id: number) => remove(`/api/positions/${id}`);

/**
 * Departments follow the pattern of positions: a cached list, a create that also carries the
 * `NewRecord` fields, a partial update and a delete by id.
 */
export const useDepartments = () =>
  useQuery({ queryKey: ['departments'], queryFn: () => get<Department[]>('/api/departments') });
export const createDepartment = (form: DepartmentForm & NewRecord) => post<Department>('/api/departments', form);
export const updateDepartment = (id: number, changes: DepartmentForm) => change(`/api/departments/${id}`, changes);
export const deleteDepartment = (id: number) => remove(`/api/departments/${id}`);

export const useHolidays = () => useQuery({ queryKey: ['holidays'], queryFn: () => get<Holiday[]>('/api/holidays') });
export const createHoliday = (form: HolidayForm & NewRecord) => post<Holiday>('/api/holidays', form);
/**
 * Pass only the fields that differ. A complete form would count as changed even if each value were
 * the same as before.
 */
export const updateHoliday = (id: number, changes: HolidayForm) => change(`/api/holidays/${id}`, changes);
export const deleteHoliday = (id: number) => remove(`/api/holidays/${id}`);

/** The weekly schedules of one person. */
export const useUserSchedules = (userId: number | null) =>
  useQuery({
    queryKey: ['user-schedules', userId],
    // `enabled` keeps this from running by itself while nobody is chosen, so `null` is accepted
    // only to let the hook be called on each render. The key holds the id, which gives each person
    // a cache entry of their own.
    queryFn: () => listUserSchedules(userId),
    enabled: userId !== null,
  });
/**
 * Kept apart from the hook so that the schedules can also be fetched outside a component, without
 * the cache. `useAllUserSchedules` calls the same address without a person, and its key ends in
 * 'all', which can't collide with a numeric id. Both keys share their first part, so invalidating
 * `['user-schedules']` reaches both.
 */
export const listUserSchedules = (userId: number | null) =>
  get<UserSchedule[]>(`/api/user-schedules${query({ userId })}`);
/** The weekly schedules of all staff. */
export const useAllUserSchedules = () =>
  useQuery({ queryKey: ['user-schedules', 'all'], queryFn: () => get<UserSchedule[]>('/api/user-schedules') });
/** Saves a weekly schedule in one of the person's five slots. A schedule that is already in this slot is replaced. */
export const createUserSchedule = (form: UserScheduleForm) => post<UserSchedule>('/api/user-schedules', form);
export const deleteUserSchedule = (id: number) => remove(`/api/user-schedules/${id}`);

/** The days on which somebody's hours differ from their weekly schedule. */
export const useScheduleOverrides = (userId: number | null, days?: Days) =>
  useQuery({
    queryKey: ['scheduleOverrides', userId, days],
    // Spreading `days` adds nothing to the address when no range is given. The range is also in
    // the key, so two ranges for one person are cached separately.
    queryFn: () => get<UserScheduleOverride[]>(`/api/user-schedule-overrides${query({ userId, ...days })}`),
    enabled: userId !== null,
  });
/**
 * The hours are partial because an override may leave some or all of them out; the person and the
 * date are required.
 */
export const createUserScheduleOverride = (form: Partial<WorkingHours> & { userId: number; date: string }) =>
  post<UserScheduleOverride>('/api/user-schedule-overrides', form);
export const deleteUserScheduleOverride = (id: number) => remove(`/api/user-schedule-overrides/${id}`);

/** Who is on duty, and what people have worked in their pay period. */
export const useAttendanceSummary = (enabled: boolean) =>
  useQuery({
    queryKey: ['attendance', 'summary'],
    // Fetched again each minute and whenever the window regains focus, so that the duty list
    // doesn't go stale on an open screen. While `enabled` is false the polling stops too. The key
    // begins with 'attendance' like that of `useAttendance`, so invalidating this first part
    // covers the summary and the lists together.
    queryFn: () => get<AttendanceSummary>('/api/attendance/summary'),
    refetchInterval: 60_000,
    refetchOnWindowFocus: true,
    enabled,
  });

/**
 * Shared by the list and both exports, so a file can be narrowed in the same way as the screen.
 */
interface RecordFilter extends Partial<Days> {
  /** Null if nobody is chosen. */
  userId?: number | null;
  /**
   * Left undefined for both kinds; there is no separate value for "all".
   */
  status?: 'open' | 'closed';
}
/** Up to a thousand time records, newest first. */
export const useAttendance = ({ from, to, userId, status }: RecordFilter, enabled = true) =>
  useHistory<AttendanceRecord>(`/api/attendance${filterQuery({ from, to, userId, status })}`, {
    queryKey: ['attendance', 'list', from, to, userId, status],
    refetchOnWindowFocus: true,
    enabled,
  });
/**
 * Spreads the whole filter into the address, whereas `useAttendance` picks out four fields by
 * name. A field added to `RecordFilter` therefore reaches the exports at once, but the list only
 * after it is added to both its address and its key.
 */
export const exportAttendance = (filter: RecordFilter) =>
  download(`/api/attendance/export.csv${filterQuery({ ...filter })}`);
/** Downloads the worked and the scheduled hours, without any pay. */
export const exportTimeRecords = (filter: RecordFilter) =>
  download(`/api/attendance/time-record-export.csv${filterQuery({ ...filter })}`);

/**
 * Only the id is sent, with no time, so the moment of clocking out is not chosen here.
 */
export const clockOut = (id: number) => post<AttendanceRecord>(`/api/attendance/${id}/clock-out`);
/** Ends somebody's day at its scheduled time, so that it can be paid. */
export const closeDay = (userId: number, date: string) => post('/api/attendance/close-day', { userId, date });
/**
 * Takes the person and the date like `closeDay`, not the id of a record, so it concerns the day as
 * a whole.
 */
export const reopenDay = (userId: number, date: string) => post('/api/attendance/reopen-day', { userId, date });
export const deleteAttendance = (id: number) => remove(`/api/attendance/${id}`);
/** Adds a time record by hand. Without a clock-out the person is on duty. */
export const createAttendance = (
  form: Partial<NewRecord> & { userId: number; clockIn: string; clockOut: string | null; notes?: string },
) => post<AttendanceRecord>('/api/attendance', form);
/**
 * A missing `clockOut` and a `clockOut` of `null` differ: the first leaves the field out of the
 * request, the second is a change of its own and is sent.
 */
export const updateAttendance = (id: number, changes: { clockIn?: string; clockOut?: string | null; notes?: string }) =>
  change(`/api/attendance/${id}`, changes);

const listAttendanceRequests = (filter: { status?: string; most?: number }) =>
  get<AttendanceRequest[]>(`/api/attendance-requests${query(filter)}`);
/** The newest requests, at most `most`. */
export const useAttendanceRequests = (most: number) =>
  useQuery({
    queryKey: ['all-attendance-requests', most],
    // Each value of `most` has its own cache entry. When it rises from 50 to 100, the 50 rows stay
    // on screen as placeholder data until the longer list arrives, instead of the list going
    // blank.
    queryFn: () => listAttendanceRequests({ most }),
    placeholderData: keepPreviousData,
  });
/**
 * Takes no arguments, so `usePendingRequests` can pass it directly as its `queryFn`: the context
 * object that React Query supplies is ignored.
 */
export const listPendingRequests = () => listAttendanceRequests({ status: 'pending' });
export const usePendingRequests = () =>
  useQuery({ queryKey: ['all-pending-attendance-requests'], queryFn: listPendingRequests });
/**
 * Derived from the function that builds the body, so a field added there is required here as well.
 */
type RequestBody = ReturnType<typeof requestBody>;
export const createAttendanceRequest = (form: RequestBody & NewRecord & { userId: number | null; type: RequestType }) =>
  post<AttendanceRequest>('/api/attendance-requests', form);
/**
 * Sends the body as it is, without `change`, so a request goes out even if nothing was edited.
 */
export const updateAttendanceRequest = (id: number, form: RequestBody) =>
  patch<AttendanceRequest>(`/api/attendance-requests/${id}`, form);
/** The request as the screen shows it. If it has changed since, the server refuses to delete or decide it. */
type ShownRequest = Pick<AttendanceRequest, 'id' | 'updatedAt'>;
export const deleteAttendanceRequest = ({ id, updatedAt: shownAt }: ShownRequest) =>
  remove(`/api/attendance-requests/${id}`, { shownAt });
/**
 * `updatedAt` is sent under the name `shownAt`, as in the deletion. Pass the request that is on
 * screen, not a freshly fetched one, or the comparison no longer covers what the person saw when
 * deciding.
 */
export const decideAttendanceRequest = (
  { id, updatedAt: shownAt }: ShownRequest,
  decision: { approve: boolean; decisionNotes?: string },
) => post<AttendanceRequest>(`/api/attendance-requests/${id}/decide`, { ...decision, shownAt });

export const useLeaveBalance = (userId: number | null, enabled: boolean) =>
  useQuery({
    queryKey: ['leave-balance', userId],
    // Unlike the schedule hooks, this one doesn't check for `null` itself, so the caller's
    // `enabled` has to cover that. With `retry` off, a failure is reported after the first attempt
    // instead of after several.
    queryFn: () => get<LeaveBalance>(`/api/leave-balance${filterQuery({ userId })}`),
    enabled,
    retry: false,
  });
export const useAllLeaveBalances = () =>
  useQuery({
    queryKey: ['leave-balance', 'all'],
    // Cached under 'all', beside the entries of single people, so invalidating `['leave-balance']`
    // after an adjustment refreshes both views.
    queryFn: () => get<LeaveBalance[]>(`/api/leave-balance${query({ all: true })}`),
  });
export const adjustLeaveBalance = (
  form: NewRecord & { userId: number; days: number; type: 'adjustment'; note?: string },
) => post('/api/leave-balance/adjust', form);
