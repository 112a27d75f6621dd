import { useQuery } from '@tanstack/react-query';
import { addDays, earliest, todayLocalDate } from '../../domain/dates.ts';
import type { DataSource } from '../../domain/deviceSync.ts';
import type { UserPayAdjustment, UserPayAdjustmentForm } from '../../domain/payroll/payAdjustments.ts';
import type { PayPeriodAdjustment, PayPeriodAdjustmentForm } from '../../domain/payroll/payPeriodAdjustments.ts';
import {
  isPaidByHour,
  type ListedPayrollItem,
  type PayrollPayment,
  type PayrollReport,
} from '../../domain/payroll/payroll.ts';
import type { PaidDays } from '../../domain/payroll/payrollTexts.ts';
import type { ShortageDecision, ShortageDeduction } from '../../domain/payroll/shortageDeductions.ts';
import type { ThirteenthMonthEstimate, ThirteenthMonthRun } from '../../domain/payroll/thirteenthMonth.ts';
import type { Days } from '../../domain/period.ts';
import { filterQuery, get, type NewRecord, post, put, query, remove } from '../shell/api.ts';
import { download } from '../shell/download.ts';

/** The regular additions and deductions of a person's pay, paused ones included. */
export const useUserPayAdjustments = (userId: number) =>
  useQuery({
    queryKey: ['user-pay-adjustments', userId],
    queryFn: () => get<UserPayAdjustment[]>(`/api/user-pay-adjustments${query({ userId })}`),
  });
export const createUserPayAdjustment = (form: UserPayAdjustmentForm & NewRecord & { userId: number }) =>
  post<UserPayAdjustment>('/api/user-pay-adjustments', form);
export const updateUserPayAdjustment = (id: number, changes: Partial<UserPayAdjustmentForm>) =>
  put<UserPayAdjustment>(`/api/user-pay-adjustments/${id}`, changes);
export const deleteUserPayAdjustment = (id: number) => remove(`/api/user-pay-adjustments/${id}`);

/**
 * The payroll of the pay periods that include the day `asOf`. Without `asOf`, they include today, and the figures grow
 * while people work.
 */
export const usePayroll = ({ asOf, branchId }: { asOf?: string; branchId?: number }) =>
  useQuery({
    queryKey: ['attendance', 'payroll', asOf ?? 'current', branchId],
    queryFn: () =>
      get<PayrollReport<ListedPayrollItem> & { dataSource: DataSource }>(
        `/api/attendance/payroll${filterQuery({ asOf, branchId, dailyBreakdown: false })}`,
      ),
    refetchInterval: asOf ? false : 5 * 60_000,
  });
/** The payroll with all details for printing. */
export const loadPayroll = (filter: { asOf?: string; branchId?: number; userId?: number }) =>
  get<PayrollReport & { dataSource: DataSource }>(`/api/attendance/payroll${filterQuery(filter)}`);
/** A person's own payroll, whatever their branch. */
export const usePayOfPerson = (userId: number) =>
  useQuery({
    queryKey: ['attendance', 'payroll', 'own', userId],
    queryFn: () => get<PayrollReport>(`/api/attendance/payroll${query({ userId })}`),
  });
const NO_PAID_DAYS: PaidDays = { from: '', until: '', openUntil: '' };
/** Tells which days of a range are already paid for a person. */
export function usePaidDays(userId: number | undefined | null, from = '', to = from): PaidDays {
  const { data = NO_PAID_DAYS } = useQuery({
    queryKey: ['attendance', 'payroll', 'of-days', userId, from, to],
    queryFn: async () => {
      const paid = { ...NO_PAID_DAYS };
      for (let day = from; day <= to; ) {
        const filter = { userId, asOf: day, dailyBreakdown: false };
        const report = await get<PayrollReport<ListedPayrollItem>>(`/api/attendance/payroll${filterQuery(filter)}`);
        const [item] = report.items;
        const lastDay = item?.periodEndBucket ?? '';
        if (!item || lastDay < day) break;
        if (item.paid) {
          paid.isByHour = isPaidByHour(item);
          // A phone learns late that a pay is final, so it uses the calendar instead.
          const isOpen = globalThis.__orvekOffline ? undefined : item.isOpen;
          if (isOpen ?? (lastDay >= todayLocalDate() || item.forgottenClockOuts > 0)) paid.openUntil = lastDay;
          else {
            paid.from ||= day;
            paid.until = earliest(lastDay, to);
          }
        } else if (paid.from || paid.openUntil || lastDay >= todayLocalDate()) break;
        day = addDays(lastDay, 1);
      }
      return paid;
    },
    enabled: !!userId && from !== '',
  });
  return data;
}
export const isDayPaid = (
  { items }: PayrollReport<ListedPayrollItem>,
  userId: number | undefined | null,
  day: string,
) => items.some((item) => item.userId === userId && item.paid && day <= item.periodEndBucket);
/** What the staff earn on these days, regardless of pay periods. */
export const usePayrollOfDays = ({ from, to }: Days) =>
  useQuery({
    queryKey: ['attendance', 'payroll-kpi', from, to],
    queryFn: () =>
      get<PayrollReport<ListedPayrollItem>>(`/api/attendance/payroll${query({ from, to, dailyBreakdown: false })}`),
    refetchInterval: 5 * 60_000,
    enabled: from !== '' && to !== '',
  });
/** Marks a pay as paid or not paid. It sends the salary as the screen shows it, and the part that was already paid. */
export const markPayrollPaid = (
  { userId, periodStartBucket, periodEndBucket, salary, handedOut }: ListedPayrollItem,
  paid: boolean,
) =>
  post<PayrollPayment>('/api/attendance/payroll/mark-paid', {
    userId,
    periodStartBucket,
    periodEndBucket,
    salary,
    handedOut,
    paid,
  });

/** The one-time additions and deductions of a period. */
export const usePayPeriodAdjustments = (filter: { userId: number | null; from: string; to: string }) =>
  useQuery({
    queryKey: ['pay-period-adjustments', filter.userId, filter.from, filter.to],
    queryFn: () => get<PayPeriodAdjustment[]>(`/api/pay-period-adjustments${filterQuery(filter)}`),
  });
export const createPayPeriodAdjustment = (form: PayPeriodAdjustmentForm & { syncId: string }) =>
  post<PayPeriodAdjustment>('/api/pay-period-adjustments', form);
export const deletePayPeriodAdjustment = (id: number) => remove(`/api/pay-period-adjustments/${id}`);

/** The 13th month pay of a year. It is an estimate until the year is finalized. */
export const useThirteenthMonth = (year: number) =>
  useQuery({
    queryKey: ['thirteenth-month', year],
    queryFn: () => get<ThirteenthMonthEstimate>(`/api/thirteenth-month${query({ year })}`),
  });
export const exportThirteenthMonth = (year: number) => download(`/api/thirteenth-month/export.csv${query({ year })}`);
export const finalizeThirteenthMonth = (year: number) => post('/api/thirteenth-month/finalize', { year });
export const useThirteenthMonthRuns = () =>
  useQuery({
    queryKey: ['thirteenth-month-runs'],
    queryFn: async () => (await get<{ runs: ThirteenthMonthRun[] }>('/api/thirteenth-month/runs')).runs,
  });
export const deleteThirteenthMonthRun = (id: number) => remove(`/api/thirteenth-month/runs/${id}`);

/** The deductions for register shortages that are approved or not yet decided. */
export const useActiveShortageDeductions = () =>
  useQuery({
    queryKey: ['shortage-deductions-active'],
    queryFn: () => listShortageDeductions('pending,delayed,approved'),
  });
/** Shortage deductions that an admin still has to decide on. */
export const usePendingShortageDeductions = () =>
  useQuery({
    queryKey: ['all-pending-shortage-deductions'],
    queryFn: () => listShortageDeductions('pending,delayed'),
  });
const listShortageDeductions = (status: string) =>
  get<ShortageDeduction[]>(`/api/shortage-deductions${query({ status })}`);
/** Proposes a deduction for a shortage: the whole amount, unless another one is given. */
export const createShortageDeduction = (closingReportId: number, amount?: number) =>
  post<ShortageDeduction>('/api/shortage-deductions', { closingReportId, amount });
export const decideShortageDeduction = (
  id: number,
  decision: { decision: ShortageDecision; decisionNotes?: string; installments?: number; delayedFrom?: string },
) => post<ShortageDeduction>(`/api/shortage-deductions/${id}/decide`, decision);
