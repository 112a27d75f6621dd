import { type AssignedTime, isClockOutForgotten } from '../attendance/clockedTime.ts';
import {
  type DayPart,
  type DayShifts,
  shiftMinutesOf,
  shiftWorked,
  timeOfMinute,
  totalShiftMinutesOf,
} from '../attendance/shifts.ts';
import { earliest, formatLocalDate, isCalendarDay, latest } from '../dates.ts';
import { sum, withoutRoundingNoise } from '../numbers.ts';
import { clockedDuring, requiredHoursOf, shiftsOf } from './clockedDays.ts';
import { deductedMinutes } from './deductedMinutes.ts';
import {
  creditedMinutes,
  mergeDuplicateAttendanceRows,
  presentMinutes,
  punctualityOf,
  workedMinutes,
} from './measuredTime.ts';
import {
  type ApprovedHours,
  entriesBetween,
  isPaidLeave,
  type PayRecords,
  type PayRules,
  type WorkedPeriod,
} from './payRecords.ts';
import type { DailyBreakdownEntry, DayStatus, PartOfPeriod } from './payroll.ts';

/** What somebody did in a period, measured against their schedule. */
export interface WorkedTime {
  /** The days on which the person came. */
  days: readonly WorkedDay[];
  /** The days of employment until today, since the person was added here, and any other day on which they came. */
  calendar: readonly CalendarDay[];
  halfDays: number;
  absences: number;
  paidLeave: number;
  unpaidLeave: number;
  /** Only if the person wasn't employed for the whole period. */
  part?: PartOfPeriod;
}

interface CalendarDay {
  date: string;
  status: DayStatus;
  worked?: WorkedDay;
}

export interface Missed {
  minutes: number;
  /** How many minutes of pay the missed minutes cost. */
  deducted: number;
}

export interface WorkedDay {
  day: string;
  minutes: number;
  /** The minutes that people with flexible hours are paid for; 0 for others. */
  creditedMinutes: number;
  shifts: DayShifts;
  /** Whether payroll counts only half of the day. It never does so on paid leave. */
  isHalf: boolean;
  /** Whether the person missed half of the day, also on paid leave. The premium of a holiday is then halved. */
  isHalfMissed: boolean;
  /** The branch where they worked; null if it is unknown. */
  branchId: number | null;
  times: readonly MeasuredTime[];
}

export interface MeasuredTime {
  clocked: AssignedTime;
  minutes: number;
  /** The part of the day to which the time record belongs; null outside the schedule. */
  shift: DayPart | null;
  late: Missed;
  undertime: Missed;
}

export function workedDuring(records: PayRecords, period: WorkedPeriod, rules: PayRules, at: Date): WorkedTime {
  const now = at.getTime();
  const { person } = records;
  const shiftsOn = shiftsOf(records, period);
  const partOf = ({ day, minute }: AssignedTime) => shiftWorked(shiftsOn(day), minute);
  const isLunch = (before: AssignedTime, after: AssignedTime) => {
    const [first, second] = [partOf(before), partOf(after)];
    return first !== null && second !== null && first !== second;
  };
  const clocked = mergeDuplicateAttendanceRows(clockedDuring(records, period, shiftsOn, at), now, isLunch);
  const overrides = new Map(entriesBetween(records.overrides, period).map((override) => [override.day, override]));
  const days = byDay(clocked).map((ofDay) => {
    const { day } = ofDay[0]!;
    return measureDay(ofDay, shiftsOn(day), isPaidLeave(overrides.get(day)), person, rules, now);
  });

  const today = formatLocalDate(at);
  const statusWithoutWork = (day: string): DayStatus => {
    if (totalShiftMinutesOf(shiftsOn(day)) === 0) return 'day_off';
    if (day === today) return 'in_progress';
    const override = overrides.get(day);
    if (override?.isLeave) return override.leaveKind === 'paid' ? 'paid_leave' : 'unpaid_leave';
    return isLeave(person.employmentStatus) ? person.employmentStatus : 'absent';
  };
  const workedOn = new Map(days.map((worked) => [worked.day, worked]));
  const expected = daysFrom(latest(period.from, period.expectedFrom), earliest(period.to, today));
  // Only these days and the worked ones are listed, because a range may have thousands of years. Time records can be
  // entered for days before the person was added here, and for days to come.
  const known = [...new Set([...expected, ...workedOn.keys()])].sort();
  const listed = known.map((date): CalendarDay => {
    const worked = workedOn.get(date);
    return { date, status: worked ? 'present' : statusWithoutWork(date), worked };
  });
  // The hire date may be wrong, or later than the first day of work. A day with clocked time or leave shows that the
  // person was already employed.
  const here = [...days.map(({ day }) => day), ...listed.flatMap((day) => (isLeave(day.status) ? day.date : []))];
  const begun = isCalendarDay(person.hireDate) ? earliest(person.hireDate, ...here) : '';
  const calendar = listed.filter(({ date }) => date >= begun);
  const countOf = (status: DayStatus) => calendar.filter((day) => day.status === status).length;
  return {
    days,
    calendar,
    halfDays: days.filter(({ isHalf }) => isHalf).length,
    absences: countOf('absent'),
    paidLeave: countOf('paid_leave'),
    unpaidLeave: countOf('unpaid_leave'),
    part: partOfWhole(records, period, begun),
  };
}

const isLeave = (status: string): status is 'paid_leave' | 'unpaid_leave' =>
  status === 'paid_leave' || status === 'unpaid_leave';

/**
 * For how many workdays of a pay period somebody was employed; undefined if it was all of them. If no usual hours are
 * entered, every day is a workday. Other ranges of days have a result only if they end before the person's first day.
 * Their workdays are not counted, because a range may have thousands of years, and its pay doesn't depend on them.
 */
function partOfWhole(
  records: PayRecords,
  { from, to, payDate, isRange }: WorkedPeriod,
  begun: string,
): PartOfPeriod | undefined {
  const last = formatLocalDate(payDate);
  if (begun <= from && to >= last) return undefined;
  if (isRange) return begun > to ? { workdays: 0, of: 1 } : undefined;
  const all = daysFrom(from, last);
  const workdaysOf = (records: PayRecords) => {
    const shiftsOn = shiftsOf(records, { from, to: last });
    return all.filter((day) => totalShiftMinutesOf(shiftsOn(day)) > 0);
  };
  // Without usual hours, the hours that were entered for single days don't make the other days off.
  const hasUsualHours = workdaysOf({ ...records, overrides: [] }).length > 0;
  const workdays = hasUsualHours ? workdaysOf(records) : [];
  const counted = workdays.length > 0 ? workdays : all;
  const here = counted.filter((day) => day >= begun && day <= to);
  return here.length < counted.length ? { workdays: here.length, of: counted.length } : undefined;
}

/** All days from one to another, both included. */
function daysFrom(from: string, to: string): string[] {
  const days: string[] = [];
  const last = Date.parse(to);
  for (let time = Date.parse(from); time <= last; time += DAY) {
    days.push(new Date(time).toISOString().slice(0, 10));
  }
  return days;
}

const DAY = 86_400_000;

/**
 * Finds the time records whose clock-out seems to be missing: they are very long, or somebody has left the job without
 * clocking out.
 */
export function forgottenClockOuts({ days }: WorkedTime, records: PayRecords, now: Date): AssignedTime[] {
  const { person, clocked } = records;
  const dutyOn = requiredHoursOf(records);
  // `clockedDuring` may have ended the open record of somebody who has left. That record may have been merged with one
  // just before it.
  const open = person.employmentStatus === 'terminated' && clocked.find(({ clockOut }) => clockOut === null);
  const isEnded = ({ clockIn, clockOut }: AssignedTime) =>
    open && clockIn <= open.clockIn && open.clockIn < Number(clockOut);
  const times = days.flatMap((worked) => worked.times.map(({ clocked }) => clocked));
  return times.filter((time) => isEnded(time) || isClockOutForgotten(time, dutyOn, now.getTime()));
}

/**
 * Builds the daily breakdown of a payslip, with an entry for each time record that `mergeDuplicateAttendanceRows`
 * leaves, and for days without one.
 */
export function dailyBreakdown(
  { calendar }: WorkedTime,
  overtime: readonly Pick<ApprovedHours, 'day' | 'hours'>[],
): DailyBreakdownEntry[] {
  const entries: DailyBreakdownEntry[] = [];
  for (const { date, status, worked } of calendar) {
    const dayOfWeek = new Date(date).getUTCDay();
    if (worked) for (const time of worked.times) entries.push(presence(worked, time, dayOfWeek));
    else entries.push({ date, dayOfWeek, status });
  }
  for (const { day, hours } of overtime) {
    const first = entries.find(({ date }) => date === day);
    if (first) first.otHours = withoutRoundingNoise((first.otHours ?? 0) + hours);
  }
  return entries;
}

function presence({ day, isHalf }: WorkedDay, time: MeasuredTime, dayOfWeek: number): DailyBreakdownEntry {
  const { clocked, minutes, shift, late, undertime } = time;
  return {
    date: day,
    dayOfWeek,
    status: 'present',
    clockIn: new Date(clocked.clockIn).toISOString(),
    clockOut: clocked.clockOut === null ? null : new Date(clocked.clockOut).toISOString(),
    durationMinutes: minutes,
    scheduledIn: shift && timeOfMinute(shift.start),
    scheduledOut: shift && timeOfMinute(shift.end),
    lateMinutes: late.minutes,
    undertimeMinutes: undertime.minutes,
    halfDay: isHalf,
  };
}

function byDay(clocked: readonly AssignedTime[]): AssignedTime[][] {
  const days: AssignedTime[][] = [];
  for (const time of clocked) {
    const last = days.at(-1);
    if (last && last[0]?.day === time.day) last.push(time);
    else days.push([time]);
  }
  return days;
}

function measureDay(
  clocked: AssignedTime[],
  shifts: DayShifts,
  isOnPaidLeave: boolean,
  person: PayRecords['person'],
  rules: PayRules,
  now: number,
): WorkedDay {
  // Somebody who helps for an hour on a day of paid leave must not get less than for staying at home.
  const missed = isOnPaidLeave ? () => NOTHING : missedOf;
  const times = punctualityOf(clocked, shifts).map(({ shift, late, undertime }, at): MeasuredTime => {
    const minutes = workedMinutes(clocked[at]!, now);
    return {
      clocked: clocked[at]!,
      minutes,
      shift,
      late: missed(shift, late, rules.lateMultiplier, rules),
      undertime: missed(shift, undertime, rules.undertimeMultiplier, rules),
    };
  });
  const minutes = sum(times, (time) => time.minutes);
  // If the schedule has a morning and an afternoon, a whole day needs a clock-in for each.
  const isHalfMissed =
    shifts.morning && shifts.afternoon
      ? times.every(({ shift }) => shift === times[0]!.shift)
      : minutes < totalShiftMinutesOf(shifts) / 2;
  return {
    day: clocked[0]!.day,
    minutes,
    creditedMinutes: person.isFlexibleHours ? creditedOn(times, person, now) : 0,
    shifts,
    isHalf: isHalfMissed && !isOnPaidLeave,
    isHalfMissed,
    branchId: clocked.find(({ branchId }) => branchId !== null)?.branchId ?? null,
    times,
  };
}

/** The worked minutes of a day that lie outside its schedule. */
export function minutesOutside({ times, shifts: { morning, afternoon } }: WorkedDay): number {
  return sum(times, ({ clocked: { minute }, minutes }) => {
    const inside = sum([morning, afternoon], (shift) =>
      shift ? Math.max(0, Math.min(minute + minutes, shift.end) - Math.max(minute, shift.start)) : 0,
    );
    return minutes - inside;
  });
}

function missedOf(shift: DayPart | null, minutes: number, multiplier: number, { graceMinutes }: PayRules): Missed {
  if (!shift || minutes === 0 || multiplier <= 0) return NOTHING;
  return { minutes, deducted: Math.min(deductedMinutes(minutes, multiplier, graceMinutes), shiftMinutesOf(shift)) };
}

const NOTHING: Missed = { minutes: 0, deducted: 0 };

/** The minutes that a person with flexible hours is paid for on one day. */
function creditedOn(
  times: readonly MeasuredTime[],
  { flexRoundingMinutes, flexMinHoursPerVisit }: PayRecords['person'],
  now: number,
) {
  const step = [30, 1].find((minutes) => minutes === flexRoundingMinutes) ?? 60;
  const isThere = times.some(({ clocked }) => presentMinutes(clocked, now) > 0);
  return isThere
    ? Math.max(
        sum(times, ({ clocked }) => creditedMinutes(clocked, step, now)),
        flexMinHoursPerVisit * 60,
      )
    : 0;
}
