import { type Shift, shiftsIn, timeOfMinute } from '../attendance/shifts.ts';
import { hoursForPayroll } from '../attendance/workingHours.ts';
import { formatLocalDate } from '../dates.ts';
import { sum } from '../numbers.ts';
import {
  type ClockedTime,
  creditedMinutes,
  type DayShifts,
  lateMinutesFor,
  mergeDuplicateAttendanceRows,
  presentMinutes,
  shiftMinutesOf,
  shiftWorked,
  totalShiftMinutesOf,
  undertimeMinutesFor,
  workedMinutes,
} from './clockedTime.ts';
import { between, earliest, type PayRecords, type PayRules, type WorkedPeriod } from './payRecords.ts';
import type { DailyBreakdownEntry, DayStatus } from './payroll.ts';

/** What somebody did in a period, measured against their schedule. */
export interface WorkedTime {
  days: readonly WorkedDay[];
  late: Missed;
  undertime: Missed;
  halfDays: number;
  absences: number;
  paidLeave: number;
  unpaidLeave: number;
  /** What flexible hours are paid for. */
  creditedMinutes: number;
  breakdown: DailyBreakdownEntry[];
}

interface Missed {
  minutes: number;
  /** What is deducted for them. */
  deducted: number;
}

export interface WorkedDay {
  day: string;
  minutes: number;
  isHalf: boolean;
  times: readonly MeasuredTime[];
}

interface MeasuredTime extends ClockedTime {
  minutes: number;
  /** The part of the day it counts for. */
  shift: Shift | null;
  late: Missed;
  undertime: Missed;
}

export function workedDuring(records: PayRecords, period: WorkedPeriod, rules: PayRules, now: Date): WorkedTime {
  const { person } = records;
  const overrides = new Map(between(records.overrides, period).map((override) => [override.day, override]));
  const shiftsOn = (day: string) =>
    shiftsIn(hoursForPayroll(day, { ...records, override: overrides.get(day) }, person.isFlexibleHours));

  const days = new Map<string, WorkedDay>();
  const clocked = mergeDuplicateAttendanceRows(between(records.clocked, period), now);
  for (const [day, ofDay] of byDay(clocked)) days.set(day, measureDay(day, ofDay, shiftsOn(day), rules, now));

  const overtime = between(records.approved, period).filter(({ type }) => type === 'overtime');
  const today = formatLocalDate(now);
  const statusWithoutWork = (day: string): DayStatus => {
    if (totalShiftMinutesOf(shiftsOn(day)) === 0) return 'day_off';
    if (day === today) return 'in_progress';
    const override = overrides.get(day);
    if (override?.isLeave) return override.leaveKind === 'paid' ? 'paid_leave' : 'unpaid_leave';
    const { employmentStatus: status } = person;
    return status === 'paid_leave' || status === 'unpaid_leave' ? status : 'absent';
  };
  const breakdown = daysFrom(period.expectedFrom, earliest(period.to, today)).flatMap((date) => {
    const day = { date, dayOfWeek: new Date(date).getUTCDay() };
    const worked = days.get(date);
    const [first, ...others] = worked ? worked.times.map(presence(worked)) : [{ status: statusWithoutWork(date) }];
    const otHours = sum(overtime, (request) => (request.day === date ? request.hours : 0));
    return [{ ...day, ...first!, ...(otHours > 0 && { otHours }) }, ...others.map((time) => ({ ...day, ...time }))];
  });

  const worked = [...days.values()];
  const times = worked.flatMap((day) => day.times);
  const countOf = (status: DayStatus) => breakdown.filter((entry) => entry.status === status).length;
  return {
    days: worked,
    late: totalOf(times, ({ late }) => late),
    undertime: totalOf(times, ({ undertime }) => undertime),
    halfDays: worked.filter(({ isHalf }) => isHalf).length,
    absences: countOf('absent'),
    paidLeave: countOf('paid_leave'),
    unpaidLeave: countOf('unpaid_leave'),
    creditedMinutes: person.isFlexibleHours ? sum(worked, ({ times }) => creditedOn(times, person, now)) : 0,
    breakdown,
  };
}

/** The days between two, both included. */
function daysFrom(from: string, to: string): string[] {
  const count = Math.floor((Date.parse(to) - Date.parse(from)) / DAY) + 1;
  return Array.from({ length: Math.max(0, count) }, (_, at) =>
    new Date(Date.parse(from) + at * DAY).toISOString().slice(0, 10),
  );
}

const DAY = 86_400_000;

const presence =
  ({ isHalf }: WorkedDay) =>
  ({ clockIn, clockOut, minutes, shift, late, undertime }: MeasuredTime) => ({
    status: 'present' as const,
    clockIn: clockIn.toISOString(),
    clockOut: clockOut?.toISOString() ?? null,
    durationMinutes: minutes,
    scheduledIn: shift && timeOfMinute(shift.start),
    scheduledOut: shift && timeOfMinute(shift.end),
    lateMinutes: late.minutes,
    undertimeMinutes: undertime.minutes,
    halfDay: isHalf,
  });

function byDay(clocked: readonly ClockedTime[]): Map<string, ClockedTime[]> {
  const days = new Map<string, ClockedTime[]>();
  for (const time of clocked) days.set(time.day, [...(days.get(time.day) ?? []), time]);
  return days;
}

function measureDay(day: string, clocked: ClockedTime[], shifts: DayShifts, rules: PayRules, now: Date): WorkedDay {
  const times = clocked.map((time) => measureTime(time, shiftWorked(shifts, time.clockIn), rules, now));
  const minutes = sum(times, (time) => time.minutes);
  // Whoever has a morning and an afternoon must clock in for both.
  const isHalf =
    shifts.morning && shifts.afternoon
      ? new Set(times.map(({ shift }) => shift)).size < 2
      : minutes < totalShiftMinutesOf(shifts) / 2;
  return { day, minutes, isHalf, times };
}

function measureTime(time: ClockedTime, shift: Shift | null, rules: PayRules, now: Date): MeasuredTime {
  const missed = (minutesFor: typeof undertimeMinutesFor, multiplier: number): Missed => {
    if (!shift || multiplier <= 0) return { minutes: 0, deducted: 0 };
    const minutes = minutesFor(shift, time);
    const deducted = Math.max(0, minutes - rules.graceMinutes) * multiplier;
    return { minutes, deducted: Math.min(deducted, shiftMinutesOf(shift)) };
  };
  return {
    ...time,
    minutes: workedMinutes(time, now),
    shift,
    late: missed(lateMinutesFor, rules.lateMultiplier),
    undertime: missed(undertimeMinutesFor, rules.undertimeMultiplier),
  };
}

function totalOf(times: readonly MeasuredTime[], missedIn: (time: MeasuredTime) => Missed): Missed {
  return {
    minutes: sum(times, (time) => missedIn(time).minutes),
    deducted: sum(times, (time) => missedIn(time).deducted),
  };
}

/** Whoever came at all is paid the least time of a day. */
function creditedOn(
  times: readonly MeasuredTime[],
  { flexRoundingMinutes, flexMinHoursPerVisit }: PayRecords['person'],
  now: Date,
) {
  const step = [30, 1].find((minutes) => minutes === flexRoundingMinutes) ?? 60;
  const isThere = times.some((time) => presentMinutes(time, now) > 0);
  return isThere
    ? Math.max(
        sum(times, (time) => creditedMinutes(time, step, now)),
        flexMinHoursPerVisit * 60,
      )
    : 0;
}
