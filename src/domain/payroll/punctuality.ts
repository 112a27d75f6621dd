import { minuteOfDay, timeOfMinute } from '../attendance/shifts.ts';
import { hoursForPayroll } from '../attendance/workingHours.ts';
import { addDays, formatLocalDate, instantOn } from '../dates.ts';
import { clockedDuring, shiftsOf } from './clockedDays.ts';
import { presentMinutes, punctualityOf } from './measuredTime.ts';
import { employedDuring, hasPayRate, isPaidLeave, type PayRecords, type PayRules } from './payRecords.ts';
import { isPaidByHour } from './payroll.ts';
import { type WorkedDay, workedDuring } from './workedTime.ts';

/** How punctual a clock-in is. */
export interface Punctuality {
  /** The scheduled start of the part of the day for which the person came, "08:00". */
  due: string | null;
  /**
   * How many minutes late the person came, negative if early. Null if `due` is null, and if the person was already
   * there in this part of the day.
   */
  lateBy: number | null;
}

export function punctualityAt(records: PayRecords, clockIn: number): Punctuality {
  const day = formatLocalDate(clockIn);
  const days = { from: addDays(day, -1), to: addDays(day, 1) };
  const shiftsOn = shiftsOf(records, days);
  const until = clockedDuring(records, days, shiftsOn, new Date(clockIn)).filter((time) => time.clockIn <= clockIn);
  const came = until.at(-1);
  const ofDay = until.filter((time) => time.day === came?.day);
  // Payroll deducts nothing on a day of paid leave, so nobody is late on it.
  const override = records.overrides.find((override) => override.day === came?.day);
  if (!came || isPaidLeave(override)) return { due: null, lateBy: null };
  const arrivals = punctualityOf(ofDay, shiftsOn(came.day));
  const { shift, late } = arrivals.at(-1)!;
  // Somebody who has worked into this part of the day is due later than its start. `late` counts from that minute.
  const due = shift && late > 0 ? Math.min(came.minute, shift.end) - late : shift?.start;
  const start = due ?? startWithoutEnd(records, came.day);
  if (start === null) return { due: null, lateBy: null };
  const isFirst = arrivals.findIndex((arrival) => arrival.shift === shift) === arrivals.length - 1;
  // Somebody who was already there in this part of the day is back from a break, and not late.
  const isBack = shift && came.minute > start && late === 0;
  const lateBy = shift && start > shift.start ? late : came.minute - start;
  return { due: timeOfMinute(start), lateBy: isFirst && !isBack ? lateBy : null };
}

/** How many minutes payroll deducts because somebody came late with this clock-in. */
export function deductedForArrival(records: PayRecords, rules: PayRules, clockIn: number): number {
  const times = workedAround(records, rules, clockIn, clockIn).flatMap((worked) => worked.times);
  return times.find(({ clocked }) => clocked.clockIn === clockIn)?.late.deducted ?? 0;
}

/**
 * Whether somebody clocks out after the middle of the second part of the day, but payroll counts half a day, because it
 * finds clock-ins only for the first part. People who are paid by the hour lose nothing by that.
 */
export function isSecondPartUnpaid(
  records: PayRecords,
  rules: PayRules,
  { clockIn, clockOut }: { clockIn: number; clockOut: number },
): boolean {
  if (isPaidByHour(records.person)) return false;
  // Payroll may have merged this time record with the one before it, so only the clock-out identifies it.
  const isLast = ({ times }: WorkedDay) => times.at(-1)!.clocked.clockOut === clockOut;
  const worked = workedAround(records, rules, clockIn, clockOut).find(isLast);
  const { morning, afternoon } = worked?.shifts ?? {};
  if (!worked?.isHalf || !morning || !afternoon) return false;
  const { shift, clocked } = worked.times.at(-1)!;
  const left = clocked.minute + presentMinutes(clocked, clockOut);
  return shift === morning && left > (afternoon.start + afternoon.end) / 2;
}

/** What payroll finds at a certain time on the day of a clock-in, and on the day before and after it. */
function workedAround(records: PayRecords, rules: PayRules, clockIn: number, at: number): readonly WorkedDay[] {
  const day = formatLocalDate(clockIn);
  const [start, end] = [addDays(day, -1), addDays(day, 1)].map((near) => instantOn(near)) as [Date, Date];
  const period =
    hasPayRate(records.person) && employedDuring(records.person, { start, end, payDate: end, isRange: true });
  return period ? workedDuring(records, period, rules, new Date(at)).days : [];
}

/**
 * The start of a morning for which no end is entered. Payroll ignores it, but screens show it, unless the person has
 * weekly hours.
 */
function startWithoutEnd({ person, weekly, overrides }: PayRecords, day: string): number | null {
  const override = overrides.find((override) => override.day === day);
  const hours = hoursForPayroll(day, { override, weekly, person }, person.isFlexibleHours);
  return weekly.length > 0 || hours.morningClockOut ? null : minuteOfDay(hours.morningClockIn);
}
