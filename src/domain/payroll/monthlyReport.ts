import { WEEKDAY_NAMES } from '../attendance/schedules.ts';
import { sum } from '../numbers.ts';
import type { DayStatus, PayrollItem } from './payroll.ts';
import { payslipOf } from './payslip.ts';

/** People who are paid for the same days. */
export interface PayPeriodGroup {
  start: string;
  end: string;
  /** "Weekly (Friday)": the pay schedule of the first person. */
  label: string;
  items: PayrollItem[];
}

/** Groups the payroll by pay period, the earliest first. */
export function payPeriodGroups(items: readonly PayrollItem[]): PayPeriodGroup[] {
  const groups = new Map<string, PayPeriodGroup>();
  for (const item of items) {
    const { periodStartBucket: start, periodEndBucket: end } = item;
    const key = `${start}~${end}`;
    const group = groups.get(key) ?? { start, end, label: payScheduleLabel(item.paySchedule), items: [] };
    groups.set(key, { ...group, items: [...group.items, item] });
  }
  return [...groups.values()].sort((one, other) => one.start.localeCompare(other.start));
}

export function payScheduleLabel(schedule?: string | null): string {
  if (!schedule) return '—';
  const label = SCHEDULE_LABELS[schedule];
  if (label) return label;
  const [, unit, day = ''] = /^(weekly|monthly)_(.+)$/.exec(schedule) ?? [];
  if (unit === 'weekly') return `Weekly (${WEEKDAY_NAMES[Number(day)] ?? day})`;
  return unit ? `Monthly (${day})` : schedule;
}

const SCHEDULE_LABELS: Readonly<Record<string, string>> = {
  daily: 'Daily',
  kinsenas: 'Bi-Monthly (15th & last)',
  monthly_last: 'Monthly (last day)',
  monthly_15: 'Monthly (15th)',
  monthly_10_20_last: 'Tri-monthly (10th, 20th, last)',
};

export interface AttendanceCounts {
  fullDays: number;
  halfDays: number;
  /** Workdays, including leave, and days off on which the person came. */
  scheduled: number;
  absent: number;
  /** From 0 to 1; null if there was no scheduled day. */
  rate: number | null;
}

export function attendanceCounts(item: PayrollItem): AttendanceCounts {
  const daysWith = (isWanted: (status: DayStatus) => boolean) =>
    new Set(item.dailyBreakdown.flatMap(({ date, status }) => (isWanted(status) ? date : []))).size;
  const isEmpty = item.dailyBreakdown.length === 0;
  const absent = isEmpty ? item.absentInPeriod : daysWith((status) => status === 'absent');
  const scheduled = isEmpty ? item.daysInPeriod + absent : daysWith((status) => status !== 'day_off');
  return {
    fullDays: Math.max(0, item.daysInPeriod - item.halfDayCount),
    halfDays: item.halfDayCount,
    scheduled,
    absent,
    rate: scheduled > 0 ? Math.max(0, scheduled - absent) / scheduled : null,
  };
}

/**
 * The totals of all payslips. Each person's deductions are limited to their gross pay, because more can't be deducted.
 */
export function payrollTotals(items: readonly PayrollItem[]): PayrollTotals {
  const payslips = items.map((item) => payslipOf(item));
  return {
    gross: sum(payslips, ({ grossPay }) => grossPay),
    deductions: sum(payslips, ({ grossPay, totalDeductions }) => Math.min(grossPay, totalDeductions)),
    net: sum(items, ({ salary }) => salary),
  };
}

export interface PayrollTotals {
  gross: number;
  deductions: number;
  net: number;
}
