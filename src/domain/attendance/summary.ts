import { formatLocalDate } from '../dates.ts';
import { roundToHundredths, sum } from '../numbers.ts';
import { computePayPeriod } from '../payroll/payPeriods.ts';
import { daysPerMonthlyRate } from '../payroll/wages.ts';
import type { PaySchedule, PayType } from '../store/staff.ts';
import type { AttendanceRecord } from './records.ts';

/** The hours and the staff of the branches that the caller may see. */
export interface AttendanceSummary {
  onDutyCount: number;
  totalStaff: number;
  hoursToday: number;
  /** The hours in the current pay periods, added up. */
  hoursPeriod: number;
  /** What today costs, for the people of the shown branches. */
  laborCostToday: number;
  /** Open time records, the latest clock-in first. */
  openRows: AttendanceRecord[];
  /** The hours of each person, the most first. */
  perUserPeriod: StaffHours[];
  /** The current pay period, if it is the same for all staff; otherwise null. */
  uniformPeriod: Days | null;
}

export interface StaffHours {
  userId: number;
  userName: string;
  minutes: number;
  hours: number;
  /** Null for people who no longer work here, or who belong to a branch that is not shown. */
  periodStart: string | null;
  periodEnd: string | null;
  periodDays: number;
  /** Whether the hours are fewer than ten for each week in `periodDays`. */
  lowHours: boolean;
}

interface Days {
  start: string;
  end: string;
}

export interface SummaryPerson {
  id: number;
  name: string;
  payType: PayType | null;
  payRate: string | null;
  paySchedule: PaySchedule | null;
  isFlexibleHours: boolean;
}

/** How long somebody worked on one day, including an open record until now. */
export interface DayMinutes {
  userId: number;
  userName: string;
  day: string;
  minutes: number;
}

/** Everybody's current pay period, and the earliest and the latest day of all these periods. */
export function currentPeriods(staff: readonly SummaryPerson[], now: Date) {
  const today = formatLocalDate(now);
  const periods = new Map(staff.map(({ id, paySchedule }) => [id, daysOf(paySchedule, now)]));
  const days = [today, ...[...periods.values()].flatMap(({ start, end }) => [start, end])].sort();
  return { today, periods, earliest: days[0]!, latest: days.at(-1)! };
}

function daysOf(paySchedule: PaySchedule | null, now: Date): Days {
  const { start, end } = computePayPeriod(paySchedule, now);
  return { start: formatLocalDate(start), end: formatLocalDate(end) };
}

/** Adds up the hours of everybody. `worked` must hold the days from `earliest` to `latest` of `currentPeriods`. */
export function summarize(
  staff: readonly SummaryPerson[],
  worked: readonly DayMinutes[],
  now: Date,
): Pick<AttendanceSummary, 'hoursToday' | 'hoursPeriod' | 'perUserPeriod' | 'uniformPeriod'> {
  const { today, periods, earliest, latest } = currentPeriods(staff, now);
  const minutes = new Map(staff.map(({ id, name }) => [id, { userName: name, minutes: 0 }]));
  for (const { userId, userName, day, minutes: more } of worked) {
    const { start, end } = periods.get(userId) ?? { start: earliest, end: latest };
    if (day < start || day > end) continue;
    const before = minutes.get(userId) ?? { userName, minutes: 0 };
    minutes.set(userId, { ...before, minutes: before.minutes + more });
  }
  const perUserPeriod = [...minutes]
    .sort(([, one], [, other]) => other.minutes - one.minutes)
    .map(([userId, worked]) => staffHours(userId, worked, periods.get(userId)));

  const workedToday = worked.filter(({ day }) => day === today);
  const [first, ...others] = periods.values();
  const isUniform = others.every(({ start, end }) => start === first?.start && end === first.end);
  return {
    hoursToday: roundToHundredths(sum(workedToday, ({ minutes }) => minutes) / 60),
    hoursPeriod: roundToHundredths(sum(perUserPeriod, ({ minutes }) => minutes) / 60),
    perUserPeriod,
    uniformPeriod: first && isUniform ? first : null,
  };
}

function staffHours(userId: number, { userName, minutes }: { userName: string; minutes: number }, period?: Days) {
  const hours = roundToHundredths(minutes / 60);
  const periodDays = period ? (Date.parse(period.end) - Date.parse(period.start)) / 86_400_000 + 1 : 7;
  const lowHours = hours < (periodDays / 7) * 10;
  const [periodStart, periodEnd] = [period?.start ?? null, period?.end ?? null];
  return { userId, userName, minutes, hours, periodStart, periodEnd, periodDays, lowHours };
}

/** What the work of these people has cost today. `paid` includes people who have left since. */
export function laborCostOf(today: string, worked: readonly DayMinutes[], paid: readonly SummaryPerson[]): number {
  const people = new Map(paid.map((person) => [person.id, person]));
  const workedToday = worked.filter(({ day }) => day === today);
  return roundToHundredths(sum(workedToday, ({ userId, minutes }) => costOfDay(people.get(userId), minutes)));
}

function costOfDay(person: SummaryPerson | undefined, minutes: number): number {
  const rate = Math.max(0, Number(person?.payRate) || 0);
  if (person?.payType === 'hourly') return (minutes / 60) * rate;
  if (person?.payType === 'daily') return rate;
  return person?.payType === 'monthly' ? rate / daysPerMonthlyRate(person, 30) : 0;
}
