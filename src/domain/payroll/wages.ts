import { weekdaysIn } from '../attendance/schedules.ts';
import { dayShifts, totalShiftMinutesOf } from '../attendance/shifts.ts';
import { usualHours } from '../attendance/workingHours.ts';
import { groupedBy } from '../groups.ts';
import { sum } from '../numbers.ts';
import type { PayType } from '../store/staff.ts';
import { resolveHoliday } from './holidayPay.ts';
import type { ApprovedHours, PaidPerson, PayRecords, PayRules } from './payRecords.ts';
import type { HolidayPayLine } from './payroll.ts';
import { type MeasuredTime, type Missed, minutesOutside, type WorkedDay, type WorkedTime } from './workedTime.ts';

/** The pay rate of a person, and the usual hours and days by which it is converted. */
export interface Wage {
  type: PayType;
  /** The rate for an hour or a day, or a monthly rate (see `daysPerMonthlyRate`), depending on the `type`. */
  rate: number;
  /** The rate for one hour. */
  hourly: number;
  /** The hours of a usual day. */
  hoursPerDay: number;
  /** Whether a schedule is entered for the person. */
  hasHours: boolean;
  /** The workdays for which a monthly rate is paid. */
  daysPerRate: number;
}

const WORK_DAYS_PER_MONTH = 22;
const WEEKS_PER_MONTH = 4.345;
const HOURS_PER_DAY = 8;

export function wageOf({ person, weekly, hasOldRules }: PayRecords, type: PayType): Wage {
  const rate = Number(person.payRate);
  const { isFlexibleHours, flexStandardHoursPerDay, flexStandardDaysPerMonth } = person;
  const minutes = [...weekly, usualHours(person)].map((hours) => totalShiftMinutesOf(dayShifts(hours))).find(Boolean);
  const weekdays = new Set(weekly.flatMap(({ daysOfWeek }) => weekdaysIn(daysOfWeek))).size;
  const hoursPerDay = isFlexibleHours ? (flexStandardHoursPerDay ?? 0) : minutes ? minutes / 60 : HOURS_PER_DAY;
  const usualDays = weekdays > 0 ? weekdays * WEEKS_PER_MONTH : WORK_DAYS_PER_MONTH;
  const daysPerMonth = isFlexibleHours ? (flexStandardDaysPerMonth ?? 0) : usualDays;
  const daysPerRate = hasOldRules ? daysPerMonth : daysPerMonthlyRate(person, daysPerMonth);
  const hours = { hourly: 1, daily: hoursPerDay, monthly: daysPerRate * hoursPerDay }[type];
  return { type, rate, hourly: hours > 0 ? rate / hours : 0, hoursPerDay, hasHours: !!minutes, daysPerRate };
}

/**
 * For how many of a month's days a monthly rate is paid. It is the pay for one payday, so these are the days from one
 * payday to the next. With flexible hours, it is the pay for the whole month.
 */
export function daysPerMonthlyRate(
  { paySchedule, isFlexibleHours }: Pick<PaidPerson, 'paySchedule' | 'isFlexibleHours'>,
  daysPerMonth: number,
): number {
  if (isFlexibleHours) return daysPerMonth;
  if (paySchedule === 'daily') return 1;
  if (paySchedule?.startsWith('weekly_')) return daysPerMonth / WEEKS_PER_MONTH;
  return daysPerMonth / (paySchedule === 'kinsenas' ? 2 : paySchedule === 'monthly_10_20_last' ? 3 : 1);
}

/** What one day of a monthly rate is worth, whether it is paid for work or deducted for an absence. */
export const monthlyRatePerDay = ({ rate, daysPerRate }: Wage): number => rate / daysPerRate;

/**
 * The pay for the worked time, before additions and deductions. A monthly rate is already reduced by the missed days.
 */
export function grossSalary(worked: WorkedTime, wage: Wage, { isFlexibleHours }: PaidPerson): number {
  const { days, halfDays, paidLeave, absences, unpaidLeave, part } = worked;
  if (isFlexibleHours) return (sum(days, ({ creditedMinutes }) => creditedMinutes) / 60) * wage.hourly;
  switch (wage.type) {
    case 'hourly':
      return (sum(days, ({ minutes }) => minutes) / 60 + paidLeave * wage.hoursPerDay) * wage.rate;
    case 'daily':
      return (days.length - 0.5 * halfDays + paidLeave) * wage.rate;
    case 'monthly':
      // A pay period usually pays the whole rate, however short it is.
      return (
        wage.rate * (part ? part.workdays / part.of : 1) -
        (0.5 * halfDays + absences + unpaidLeave) * monthlyRatePerDay(wage)
      );
    default:
      // Records from other devices may have an unknown pay type.
      return 0;
  }
}

/**
 * The lateness and undertime of a period. Once somebody has clocked out, these cost at most what the day brings, because
 * going home early must not cost more than staying away. By the hour, this limit applies to each part of the day, or a
 * short afternoon would cost the morning's pay.
 */
export function missedTimeOf(
  { days }: WorkedTime,
  wage: Wage,
  { hasOldRules }: PayRecords,
): { late: Missed; undertime: Missed } {
  const missed = days.flatMap(({ times, isHalf }) => {
    if (hasOldRules) return missedDuring(times, Number.POSITIVE_INFINITY);
    if (wage.type !== 'hourly') return missedDuring(times, wage.hoursPerDay * (isHalf ? 30 : 60));
    const parts = [...groupedBy(times, ({ shift }) => shift).values()];
    return parts.map((ofPart) => missedDuring(ofPart));
  });
  return {
    late: totalOf(missed.map(({ late }) => late)),
    undertime: totalOf(missed.map(({ undertime }) => undertime)),
  };
}

function missedDuring(times: readonly MeasuredTime[], paidMinutes = sum(times, ({ minutes }) => minutes)) {
  const late = totalOf(times.map((time) => time.late));
  const undertime = totalOf(times.map((time) => time.undertime));
  // Until they clock out, nobody knows what the day brings.
  if (times.some(({ clocked }) => clocked.clockOut === null)) return { late, undertime };
  const forLate = Math.min(late.deducted, paidMinutes);
  const forUndertime = Math.min(undertime.deducted, paidMinutes - forLate);
  return { late: { ...late, deducted: forLate }, undertime: { ...undertime, deducted: forUndertime } };
}

const totalOf = (missed: readonly Missed[]): Missed => ({
  minutes: sum(missed, ({ minutes }) => minutes),
  deducted: sum(missed, ({ deducted }) => deducted),
});

/** What work on holidays adds to the gross salary, which already pays for the day itself. */
export function holidayPremiums(
  { days }: WorkedTime,
  wage: Wage,
  person: PaidPerson,
  { holidays }: PayRules,
): HolidayPayLine[] {
  if (person.isFlexibleHours) return [];
  return days.flatMap(({ day, minutes, isHalfMissed, branchId }) => {
    const holiday = resolveHoliday(holidays, day, branchId ?? person.branchId);
    const hours = wage.type === 'hourly' ? minutes / 60 : wage.hoursPerDay * (isHalfMissed ? 0.5 : 1);
    const amount = holiday ? hours * wage.hourly * (holiday.multiplier - 1) : 0;
    return holiday && amount > 0 ? [{ date: day, ...holiday, amount }] : [];
  });
}

interface Overtime {
  hours: number;
  pay: number;
  /** How many of the `hours` the gross salary already pays. For these, only the premium is added. */
  hoursInGross: number;
}

/**
 * The pay for approved overtime. It is paid whether or not somebody clocked in for it, and at a higher rate on a
 * holiday.
 */
export function overtimeOf(
  approved: readonly ApprovedHours[],
  { days }: WorkedTime,
  wage: Wage,
  person: PaidPerson,
  { holidays, overtimeMultiplier }: PayRules,
): Overtime {
  const overtime: Overtime = { hours: 0, pay: 0, hoursInGross: 0 };
  if (approved.length === 0) return overtime;
  const workedOn = new Map(days.map((worked) => [worked.day, worked]));
  const inGross = new Map(days.map((worked) => [worked.day, overtimeInGross(worked, wage, person)]));
  for (const { day, hours, multiplier } of approved) {
    const ofDay = resolveHoliday(holidays, day, workedOn.get(day)?.branchId ?? person.branchId)?.multiplier ?? 1;
    const perHour = (multiplier ?? overtimeMultiplier) * ofDay;
    const left = inGross.get(day) ?? 0;
    const paid = Math.min(hours, left);
    inGross.set(day, left - paid);
    const paidPerHour = person.isFlexibleHours ? 1 : Math.max(1, ofDay);
    overtime.hours += hours;
    overtime.hoursInGross += paid;
    overtime.pay += ((hours - paid) * perHour + paid * Math.max(0, perHour - paidPerHour)) * wage.hourly;
  }
  return overtime;
}

/** The hours of a day that the gross salary already pays although they are outside the usual hours. */
function overtimeInGross(worked: WorkedDay, wage: Wage, { isFlexibleHours }: PaidPerson): number {
  // With flexible hours, any hour can be overtime that is already paid.
  if (isFlexibleHours) return worked.creditedMinutes / 60;
  if (wage.type === 'hourly') {
    return wage.hasHours ? minutesOutside(worked) / 60 : Math.max(0, worked.minutes / 60 - wage.hoursPerDay);
  }
  const isDayOff = wage.hasHours && totalShiftMinutesOf(worked.shifts) === 0;
  return wage.type === 'daily' && isDayOff ? wage.hoursPerDay : 0;
}
