import { eq } from 'drizzle-orm';
import type { SQLiteTable } from 'drizzle-orm/sqlite-core';
import { findRow } from '../../api/frame/changes.ts';
import type { Body } from '../../api/frame/request.ts';
import type { Work } from '../../api/frame/work.ts';
import { attendanceRequestsTable, shortageDeductionsTable, stockTransfersTable } from '../../database/schema/index.ts';
import { timeIn } from '../../database/sync/arrivingRows.ts';
import { type Arrival, findRows } from '../../database/sync/knownRows.ts';
import { sendAgain, storeReceived, type Taken } from './receivedRows.ts';

/**
 * What is decided once, step after step. A request that was rejected has changed nothing yet, so that an approval still
 * counts; nor has a transfer that was cancelled, while one that was sent has left its branch.
 */
const STEPS = new Map<SQLiteTable, readonly (readonly unknown[])[]>([
  [attendanceRequestsTable, [['approved']]],
  [shortageDeductionsTable, [['approved', 'declined']]],
  [stockTransfersTable, [['sent'], ['received']]],
]);

type DecidedTable = typeof attendanceRequestsTable | typeof shortageDeductionsTable | typeof stockTransfersTable;

/** How far a record has come; -1 while nothing is decided. */
const stepOf = (t: DecidedTable, status: unknown) => STEPS.get(t)!.findIndex((step) => step.includes(status));

/**
 * Two devices may decide on the same before they hear of each other, or one may change what the other decides on. What is
 * final has changed schedules, leave and pay already, so it stands as it was decided.
 */
export async function storeDecided(work: Work, t: DecidedTable, record: Body, arrival: Arrival): Promise<Taken> {
  const [id] = await findRows(work.sql, t, [record], arrival);
  if (await keepDecided(work, t, id, record.status)) return { status: 'skipped' };
  const stored = await findRow(work, t, id);
  if (!stored || stepOf(t, record.status) < 0) return storeReceived(work, t, record, arrival);
  const { changes, ...decided } = record;
  const updatedAt = Math.max(timeIn(record.updatedAt) ?? 0, stored.updatedAt.getTime() + 1);
  return storeReceived(work, t, { ...decided, updatedAt }, arrival);
}

/** Tells whether something is decided already that `status` is no step beyond. Then its device hears again how it stands. */
export async function keepDecided(
  work: Work,
  t: DecidedTable,
  id: number | undefined,
  status?: unknown,
): Promise<boolean> {
  const step = stepOf(t, (await findRow(work, t, id))?.status);
  const isFinal = step >= 0 && stepOf(t, status) <= step;
  if (isFinal) await sendAgain(work, t, eq(t.id, id!));
  return isFinal;
}
