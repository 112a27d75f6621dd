import { eq } from 'drizzle-orm';
import type { SQLiteTable } from 'drizzle-orm/sqlite-core';
import { findRow } from '../../api/frame/changes.ts';
import type { Body } from '../../api/frame/request.ts';
import type { Work } from '../../api/frame/work.ts';
import { attendanceRequestsTable, shortageDeductionsTable } from '../../database/schema/index.ts';
import { timeIn } from '../../database/sync/arrivingRows.ts';
import { type Arrival, findRows } from '../../database/sync/knownRows.ts';
import { sendAgain, storeReceived, type Taken } from './receivedRows.ts';

/** What is decided once. A request that was rejected has changed nothing yet, so that an approval still counts. */
const FINAL = new Map<SQLiteTable, readonly unknown[]>([
  [attendanceRequestsTable, ['approved']],
  [shortageDeductionsTable, ['approved', 'declined']],
]);

type DecidedTable = typeof attendanceRequestsTable | typeof shortageDeductionsTable;

/**
 * Two devices may decide on the same before they hear of each other, or one may change what the other decides on. What is
 * final has changed schedules, leave and pay already, so it stands as it was decided.
 */
export async function storeDecided(work: Work, t: DecidedTable, record: Body, arrival: Arrival): Promise<Taken> {
  const [id] = await findRows(work.sql, t, [record], arrival);
  if (await keepDecided(work, t, id)) return { status: 'skipped' };
  const stored = await findRow(work, t, id);
  if (!stored || !FINAL.get(t)!.includes(record.status)) return storeReceived(work, t, record, arrival);
  const { changes, ...decided } = record;
  const updatedAt = Math.max(timeIn(record.updatedAt) ?? 0, stored.updatedAt.getTime() + 1);
  return storeReceived(work, t, { ...decided, updatedAt }, arrival);
}

/** Tells whether something is decided already. Then its device hears again how it stands. */
export async function keepDecided(work: Work, t: DecidedTable, id: number | undefined): Promise<boolean> {
  const isFinal = FINAL.get(t)!.includes((await findRow(work, t, id))?.status);
  if (isFinal) await sendAgain(work, t, eq(t.id, id!));
  return isFinal;
}
