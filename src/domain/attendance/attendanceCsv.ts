import { csvLine } from '../csv.ts';

interface Exported {
  dayBucket: string;
  userName: string;
  clockIn: string | Date;
  clockOut: string | Date | null;
  durationMinutes: number | null;
  notes: string | null;
}

const COLUMNS = 'date,staff,clock_in_iso,clock_out_iso,duration_minutes,duration_hours,notes';

/** Writes time records as CSV, for a spreadsheet. */
export function attendanceCsv(records: readonly Exported[]): string {
  const lines = records.map(({ dayBucket, userName, clockIn, clockOut, durationMinutes, notes }) => {
    const hours = durationMinutes === null ? null : (durationMinutes / 60).toFixed(2);
    return csvLine(dayBucket, userName, isoTime(clockIn), clockOut && isoTime(clockOut), durationMinutes, hours, notes);
  });
  return [COLUMNS, ...lines].join('\n');
}

const isoTime = (time: string | Date) => new Date(time).toISOString();
