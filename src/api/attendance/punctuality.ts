import { inArray } from 'drizzle-orm';
import { usersTable } from '../../database/schema/index.ts';
import { isSlightlyLate } from '../../domain/attendance/greetings.ts';
import { addDays, earliest, latest } from '../../domain/dates.ts';
import type { PayRecords } from '../../domain/payroll/payRecords.ts';
import {
  deductedForArrival,
  isSecondPartUnpaid,
  type Punctuality,
  punctualityAt,
} from '../../domain/payroll/punctuality.ts';
import type { Work } from '../frame/work.ts';
import { listStaff, loadPayRecords, loadPayRules } from '../payroll/payRecords.ts';
import type { StoredRecord } from './clocking.ts';

type ClockIn = Pick<StoredRecord, 'userId' | 'clockIn' | 'dayBucket'>;

/**
 * Adds to each clock-in when the person was due and how late they came. Payroll ignores lateness if no end of work is
 * entered.
 */
export async function withPunctuality<Row extends ClockIn>(
  work: Work,
  rows: readonly Row[],
): Promise<(Row & Punctuality)[]> {
  if (rows.length === 0) return [];
  const recordsOf = await loadRecordsAround(work, rows);
  return rows.map((row) => {
    const ofPerson = recordsOf.get(row.userId);
    return { ...row, ...(ofPerson ? punctualityAt(ofPerson, row.clockIn.getTime()) : NOT_DUE) };
  });
}

/**
 * Measures how late a clock-in is. Somebody who is a few minutes late is greeted as on time, so the result then
 * includes the minutes that payroll deducts.
 */
export async function loadPunctuality(work: Work, row: ClockIn): Promise<Punctuality & { deductedMinutes?: number }> {
  const ofPerson = (await loadRecordsAround(work, [row])).get(row.userId);
  if (!ofPerson) return NOT_DUE;
  const clockIn = row.clockIn.getTime();
  const arrival = punctualityAt(ofPerson, clockIn);
  if (!isSlightlyLate(arrival.lateBy)) return arrival;
  return { ...arrival, deductedMinutes: deductedForArrival(ofPerson, await loadPayRules(work), clockIn) || undefined };
}

/** Whether payroll counts half a day for somebody who clocks out now, because they did not clock in after the break. */
export async function loadIsSecondPartUnpaid(work: Work, row: StoredRecord): Promise<boolean> {
  const ofPerson = (await loadRecordsAround(work, [row])).get(row.userId);
  if (!ofPerson || !row.clockOut) return false;
  const time = { clockIn: row.clockIn.getTime(), clockOut: row.clockOut.getTime() };
  return isSecondPartUnpaid(ofPerson, await loadPayRules(work), time);
}

const NOT_DUE: Punctuality = { due: null, lateBy: null };

async function loadRecordsAround(work: Work, rows: readonly ClockIn[]): Promise<Map<number, PayRecords>> {
  const days = rows.map(({ dayBucket }) => dayBucket);
  const staff = await listStaff(work, inArray(usersTable.id, [...new Set(rows.map(({ userId }) => userId))]));
  const records = await loadPayRecords(work, staff, { from: addDays(earliest(...days), -1), to: latest(...days) });
  return new Map(records.map((ofPerson) => [ofPerson.person.id, ofPerson]));
}
