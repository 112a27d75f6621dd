/** What stands at a clock-in that ended because the person had another open one. */
const AUTO_MERGED = 'Auto-merged at clock-out: another open clock-in existed for this staff (cross-device race).';

/** The end of the older of two clock-ins that two devices opened for one person; times in milliseconds. */
export function endForNewer({ clockIn, notes }: { clockIn: number; notes: string | null }, clockOut: number) {
  return { clockOut, durationMinutes: durationMinutes(clockIn, clockOut), notes: appendNote(notes, AUTO_MERGED) };
}

const durationMinutes = (clockIn: number, clockOut: number) => Math.max(0, Math.round((clockOut - clockIn) / 60_000));

const appendNote = (notes: string | null, line: string) => (notes?.trim() ? `${notes.trim()}\n${line}` : line);
