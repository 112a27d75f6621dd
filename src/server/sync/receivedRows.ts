import { getTableColumns, getTableName } from 'drizzle-orm';
import type { SQLiteTable } from 'drizzle-orm/sqlite-core';
import { resolveDefaultBranchId } from '../../api/catalog/branchStock.ts';
import { announceTable } from '../../api/frame/changes.ts';
import { refuse } from '../../api/frame/response.ts';
import type { Work } from '../../api/frame/work.ts';
import { branchesTable } from '../../database/schema/index.ts';
import { type ArrivalRules, storeArriving } from '../../database/sync/arriving.ts';
import { type ArrivingRecord, timeIn } from '../../database/sync/arrivingRows.ts';
import { type Arrival, findRows, isRowId, type RowName } from '../../database/sync/knownRows.ts';
import { parentsOf } from '../../database/sync/parents.ts';
import { EDITED_APART } from './changeTracking.ts';

/** What became of a change that a device has sent. Both mean that the device need not send it again. */
export interface Taken {
  status: 'applied' | 'skipped';
  error?: string;
  /** Of a row that was new. */
  insertedId?: number;
}

const OUTDATED = 'STALE_OUTDATED: this record was changed later elsewhere';
export const TOMBSTONED = 'STALE_TOMBSTONED: this record was deleted elsewhere';

/** Stores a record of a device, unless it is older than what the shop has. */
export async function storeReceived(
  work: Work,
  table: SQLiteTable,
  record: ArrivingRecord,
  arrival: Arrival,
  rules: ArrivalRules = {},
): Promise<Taken> {
  const [arrived] = await storeArriving(work.sql, table, [await atOpenBranch(work, table, record, arrival)], arrival, {
    // What has no time of change never changes.
    keepKnown: !('updatedAt' in table),
    objection: (_, id) => (id ? objectionToUpdate(work, table, record, id) : objectionToInsert(work, table, record)),
    ...rules,
  });
  const { outcome, id, error } = arrived!;
  if (outcome === 'refused') {
    return (await lostItsParent(work, table, record)) ? { status: 'skipped', error: TOMBSTONED } : refuse(409, error!);
  }
  if (outcome !== 'inserted' && outcome !== 'updated') return { status: 'skipped', error };
  announceTable(work, table);
  return { status: 'applied', insertedId: outcome === 'inserted' ? id : undefined };
}

async function objectionToUpdate(
  { sql }: Work,
  table: SQLiteTable,
  record: ArrivingRecord,
  id: number,
): Promise<string | undefined> {
  const { configUpdatedAt, updatedAt } = getTableColumns(table);
  const time = timeIn(configUpdatedAt ? record.configUpdatedAt : record.updatedAt);
  if (!updatedAt || time === null) return undefined;
  const name = getTableName(table);
  const [row] = EDITED_APART.has(table)
    ? await sql.all('SELECT at FROM row_edits WHERE table_name = ? AND row_id = ?', [name, id])
    : await sql.all(`SELECT ${(configUpdatedAt ?? updatedAt).name} FROM ${name} WHERE id = ?`, [id]);
  return time < Number(row?.[0] ?? 0) ? OUTDATED : undefined;
}

async function objectionToInsert(
  work: Work,
  table: SQLiteTable,
  { syncId }: ArrivingRecord,
): Promise<string | undefined> {
  return (await wasDeleted(work, table, { syncId })) ? TOMBSTONED : undefined;
}

export async function wasDeleted(
  { sql, orvekAccountId }: Work,
  table: SQLiteTable,
  { id, syncId }: RowName,
): Promise<boolean> {
  const [found] = await sql.all(
    `SELECT 1 FROM deleted_rows
     WHERE table_name = ? AND orvek_account_id = ? AND ${syncId ? 'sync_id' : 'row_id'} = ?`,
    [getTableName(table), orvekAccountId, syncId || id || 0],
  );
  return found !== undefined;
}

/** Keeps that a row is gone which never came: its insert may still be on the way. */
export async function noteDeletion(
  { sql, orvekAccountId }: Work,
  table: SQLiteTable,
  { id, syncId }: RowName,
): Promise<void> {
  await sql.run('INSERT INTO deleted_rows VALUES (?, ?, ?, ?, ?) ON CONFLICT DO NOTHING', [
    getTableName(table),
    syncId,
    orvekAccountId,
    isRowId(id) ? id : 0,
    Date.now(),
  ]);
}

/** What was done to a record can't be kept once that record is gone. */
async function lostItsParent(work: Work, table: SQLiteTable, record: ArrivingRecord): Promise<boolean> {
  for (const parent of parentsOf(table)) {
    const name = { id: record[parent.field], syncId: record[parent.syncIdField] };
    if (parent.isKey && parent.isRequired && (await wasDeleted(work, parent.table, name))) return true;
  }
  return false;
}

/** What happened at a branch that was closed meanwhile counts for the main one. */
async function atOpenBranch(
  work: Work,
  table: SQLiteTable,
  record: ArrivingRecord,
  arrival: Arrival,
): Promise<ArrivingRecord> {
  const branch = parentsOf(table).find(({ field, isKey }) => field === 'branchId' && !isKey);
  const { branchId: id, branchSyncId: syncId } = record;
  if (!branch || !id) return record;
  const [found] = await findRows(work.sql, branchesTable, [{ id, syncId }], arrival);
  return found ? record : { ...record, branchId: await resolveDefaultBranchId(work), branchSyncId: undefined };
}
