import { inArray } from 'drizzle-orm';
import { usersTable } from '../../database/schema/index.ts';
import { addDays, earliest, latest } from '../../domain/dates.ts';
import { type Arrival, arrivalAt } from '../../domain/payroll/arrivals.ts';
import type { Work } from '../frame/work.ts';
import { findStaff, loadPayRecords } from '../payroll/payRecords.ts';
import type { StoredRecord } from './clocking.ts';

/** Clock-ins with when people were due, measured as their pay is. */
export async function withArrivals<Row extends Pick<StoredRecord, 'userId' | 'clockIn' | 'dayBucket'>>(
  work: Work,
  rows: readonly Row[],
): Promise<(Row & Arrival)[]> {
  if (rows.length === 0) return [];
  const days = rows.map(({ dayBucket }) => dayBucket);
  const staff = await findStaff(work, inArray(usersTable.id, [...new Set(rows.map(({ userId }) => userId))]));
  const records = await loadPayRecords(work, staff, { from: addDays(earliest(...days), -1), to: latest(...days) });
  const recordsOf = new Map(records.map((ofPerson) => [ofPerson.person.id, ofPerson]));
  return rows.map((row) => {
    const ofPerson = recordsOf.get(row.userId);
    return { ...row, ...(ofPerson ? arrivalAt(ofPerson, row.clockIn.getTime()) : { due: null, lateBy: null }) };
  });
}
