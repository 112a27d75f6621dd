/*
 * Turns the daily breakdowns of payroll items into CSV text, with a header and then one line for
 * each person's day.
 */
import { csvLine } from '../csv.ts';
import type { PayrollItem } from './payroll.ts';

/**
 * The order must match the arguments of csvLine below, since nothing else ties a value to its
 * column.
 */
const COLUMNS =
  'date,employee,status,scheduled_in,scheduled_out,actual_in,actual_out,late_minutes,undertime_minutes,overtime_hours,hours_worked';

/** Writes the time records of people as CSV, day by day, without their pay. */
export function timeRecordCsv(items: readonly Pick<PayrollItem, 'userName' | 'dailyBreakdown'>[]): string {
  // Zero late or undertime minutes are passed as null. Minutes worked become hours, so 90 gives
  // 1.50.
  const lines = items.flatMap(({ userName, dailyBreakdown }) =>
    dailyBreakdown.map((entry) =>
      csvLine(
        entry.date,
        userName,
        entry.status,
        entry.scheduledIn,
        entry.scheduledOut,
        entry.clockIn,
        entry.clockOut,
        entry.lateMinutes || null,
        entry.undertimeMinutes || null,
        entry.otHours,
        entry.durationMinutes === undefined ? null : (entry.durationMinutes / 60).toFixed(2),
      ),
    ),
  );
  return [COLUMNS, ...lines].join('\n');
}
