/*
 * Compares clock-ins with the pay records of their people, to tell when somebody was due and how
 * many minutes payroll deducts. Both exported functions go through `loadRecordsAround`, which
 * loads the records of all given rows together and keys them by person, so a long list needs no
 * load per row.
 */
import { inArray } from 'drizzle-orm';
import { usersTable } from '../../database/schema/index.ts';
import { addDays, earliest, latest } from '../../domain/dates.ts';
import { type Arrival, arrivalAt, deductedForArrival } from '../../domain/payroll/arrivals.ts';
import type { PayRecords } from '../../domain/payroll/payRecords.ts';
import type { Work } from '../frame/work.ts';
import { findStaff, loadPayRecords, loadPayRules } from '../payroll/payRecords.ts';
import type { StoredRecord } from './clocking.ts';

type ClockIn = Pick<StoredRecord, 'userId' | 'clockIn' | 'dayBucket'>;

/** Clock-ins with when people were due, measured as their pay is. */
export async function withArrivals<Row extends ClockIn>(work: Work, rows: readonly Row[]): Promise<(Row & Arrival)[]> {
  if (rows.length === 0) return [];
  const recordsOf = await loadRecordsAround(work, rows);
  return rows.map((row) => {
    const ofPerson = recordsOf.get(row.userId);
    // Somebody without pay records keeps their row with two nulls, so the result has the length
    // and order of `rows`.
    return { ...row, ...(ofPerson ? arrivalAt(ofPerson, row.clockIn.getTime()) : { due: null, lateBy: null }) };
  });
}

/** The minutes that payroll deducts for it. */
export async function loadLateDeduction(work: Work, row: ClockIn): Promise<number> {
  const ofPerson = (await loadRecordsAround(work, [row])).get(row.userId);
  return ofPerson ? deductedForArrival(ofPerson, await loadPayRules(work), row.clockIn.getTime()) : 0;
}

/**
 * Needs at least one row, because the earliest and latest day set the range to load.
 */
async function loadRecordsAround(work: Work, rows: readonly ClockIn[]): Promise<Map<number, PayRecords>> {
  const days = rows.map(({ dayBucket }) => dayBucket);
  const staff = await findStaff(work, inArray(usersTable.id, [...new Set(rows.map(({ userId }) => userId))]));
  // Clock-ins of 5 and 9 March load 4 to 9 March, since a night shift of the day before may reach
  // into the first day.
  const records = await loadPayRecords(work, staff, { from: addDays(earliest(...days), -1), to: latest(...days) });
  return new Map(records.map((ofPerson) => [ofPerson.person.id, ofPerson]));
}
