import { getTableColumns, getTableName } from 'drizzle-orm';
import type { SQLiteTable } from 'drizzle-orm/sqlite-core';
import { CONSTRAINT_VIOLATED, DatabaseError, type Statements } from '../database.ts';
import { auditLogTable, ordersTable } from '../schema/index.ts';
import { type ArrivingRow, arrivingRowsSql, jsonOf } from './arrivingRows.ts';
import { parentsOf } from './parents.ts';
import { syncRulesOf } from './steps.ts';

export interface Arrival {
  /** The account that the rows belong to. An account that the rows name themselves is ignored. */
  orvekAccountId: number;
  /** The number of the device with this database. */
  deviceNumber: number;
  /** The number of the device that sends the rows, and whose ids they have; the store server is 0. */
  sender: number;
  /**
   * Set for records that are created again, such as restored ones. They keep their old ids. Their parents are found
   * only by sync id.
   */
  keepsIds?: true;
  /**
   * Whether a row was deleted. Fields without a foreign key may keep its id. If they are optional, they drop other
   * unknown ids, because another row may get them later.
   */
  wasDeleted?: (table: SQLiteTable, ref: RowRef) => Promise<boolean>;
}

export const STORE_SERVER = 0;

export const isRowId = (value: unknown): value is number => Number.isSafeInteger(value) && Number(value) > 0;

/** The ids by which a sender refers to a row. */
export interface RowRef {
  id?: unknown;
  syncId?: unknown;
}

/**
 * Finds the ids that rows have in this database, in the order of `refs`; undefined for rows that are not here. The
 * sender's id is used only if there is no sync id, or for a record that was created twice (`sameBy`).
 */
export async function findRowIds(
  tx: Statements,
  table: SQLiteTable,
  refs: readonly RowRef[],
  { orvekAccountId, sender }: Arrival,
): Promise<(number | undefined)[]> {
  const name = getTableName(table);
  const syncIds = new Set(refs.flatMap(({ syncId }) => syncId || []));
  const bySyncId = new Map<unknown, unknown>();
  if (syncIds.size > 0) {
    const found = await tx.all(
      `SELECT sent.value, t.id FROM json_each(?1) sent
       CROSS JOIN "${name}" t ON t.sync_id = sent.value AND ${ofAccount(table)}`,
      [JSON.stringify([...syncIds]), orvekAccountId],
    );
    for (const [syncId, id] of found) bySyncId.set(syncId, id);
  }
  const byId = new Map<unknown, { id: unknown; isTwin: boolean }>();
  const ids = new Set(refs.flatMap(({ id, syncId }) => (bySyncId.has(syncId) ? [] : id || [])));
  if (ids.size > 0) {
    const found = await tx.all(
      `SELECT sent.value, t.id, r.id FROM json_each(?1) sent
       LEFT JOIN renumbered_rows r ON r.sender = ?3 AND r.table_name = '${name}' AND r.sent_id = sent.value
       CROSS JOIN "${name}" t ON t.id = coalesce(r.id, sent.value) AND ${ofAccount(table)}`,
      [JSON.stringify([...ids]), orvekAccountId, sender],
    );
    for (const [sentId, id, renumbered] of found) {
      byId.set(Number(sentId), { id, isTwin: renumbered !== null && syncRulesOf(table).sameBy !== undefined });
    }
  }
  return refs.map(({ id, syncId }) => {
    const found = byId.get(id);
    const known = bySyncId.get(syncId) ?? (!syncId || found?.isTwin ? found?.id : undefined);
    return known === undefined ? undefined : Number(known);
  });
}

/** SQL: whether row t belongs to account ?2. */
function ofAccount(table: SQLiteTable): string {
  const columns = getTableColumns(table);
  if ('orvekAccountId' in columns) return 't.orvek_account_id = ?2';
  return 'orderId' in columns
    ? 'EXISTS (SELECT 1 FROM orders WHERE orders.id = t.order_id AND orvek_account_id = ?2)'
    : 't.id = ?2';
}

/** Replaces the sender's ids of the parents by those that the parents have in this database. */
export async function setParentIds(
  tx: Statements,
  table: SQLiteTable,
  rows: readonly ArrivingRow[],
  arrival: Arrival,
): Promise<void> {
  const parents = parentsOf(table);
  for (const parentTable of new Set(parents.map((parent) => parent.table))) {
    const named = parents
      .filter((parent) => parent.table === parentTable)
      .flatMap((parent) =>
        rows.map((row) => ({ parent, row, id: row.record[parent.field], syncId: row.record[parent.syncIdField] })),
      )
      .filter(({ id, syncId }) => id || syncId);
    const refs = arrival.keepsIds ? named.map(({ syncId }) => ({ syncId })) : named;
    const ids = await findRowIds(tx, parentTable, refs, arrival);
    for (const [at, { parent, row, ...ref }] of named.entries()) {
      if (ids[at]) row.values[parent.field] = ids[at];
      else if (parent.isKey && parent.isRequired) row.error = `${parent.field} names a row that is not here`;
      else if (parent.isKey) row.values[parent.field] = null;
      else if (!parent.isRequired && (await arrival.wasDeleted?.(parent.table, ref)) === false) {
        row.values[parent.field] = null;
      }
    }
  }
  if (table === auditLogTable) await setAuditedSales(tx, rows, arrival);
}

/**
 * Replaces the sender's ids of sales in the audit trail. `parentsOf` leaves `entityId` out, because other entries have
 * ids of other tables there.
 */
async function setAuditedSales(tx: Statements, rows: readonly ArrivingRow[], arrival: Arrival): Promise<void> {
  const ofSales = rows.filter(({ record }) => record.entityType === 'order');
  const refs = ofSales.map(({ record }) => ({ id: Number(record.entityId) }));
  const ids = await findRowIds(tx, ordersTable, refs, arrival);
  for (const [at, { values }] of ofSales.entries()) if (ids[at]) values.entityId = String(ids[at]);
}

/** Sets `values.id` of each arriving row that this database has already. */
export async function setKnownIds(
  tx: Statements,
  table: SQLiteTable,
  rows: readonly ArrivingRow[],
  arrival: Arrival,
): Promise<void> {
  // A row with a sync id is not found by its id, because a device that lost its data gives the same ids again.
  const refs = rows.map(({ record: { id, syncId } }) => (syncId ? { syncId } : { id }));
  const ids = await findRowIds(tx, table, refs, arrival);
  for (const [at, { values }] of rows.entries()) if (ids[at]) values.id = ids[at];
  const missing = rows.filter(({ values }) => !values.id);
  // A stored row that is among the arriving ones is not the twin of another: this update may give it a new name.
  const named = new Set(rows.map(({ values }) => values.id));
  if (missing.length > 0) await mergeTwins(tx, table, missing, named, arrival);
}

/** Finds records that were created twice, each time with another sync id (`sameBy`), and makes them one. */
async function mergeTwins(
  tx: Statements,
  table: SQLiteTable,
  rows: readonly ArrivingRow[],
  named: ReadonlySet<number | undefined>,
  { orvekAccountId, sender }: Arrival,
): Promise<void> {
  const columns = syncRulesOf(table).sameBy;
  if (!columns) return;
  const isSame = columns.map((column) => {
    const [here, sent] = ['t', 'arriving'].map((name) => column.replace(/\w+(?=\)?$)/, `${name}.$&`));
    return ` AND ${here} = ${sent}`;
  });
  const found = await tx.all(
    `${arrivingRowsSql(table)} SELECT place, t.id FROM arriving CROSS JOIN "${getTableName(table)}" t
     ON t.orvek_account_id = ?2${isSame.join('')}`,
    [jsonOf(table, rows), orvekAccountId],
  );
  for (const [place, id] of found) {
    if (named.has(Number(id))) continue;
    const { record, values } = rows[Number(place)]!;
    // If possible, a device uses the id that the record has at the store server.
    if (sender === STORE_SERVER) {
      values.id = await renumber(tx, table, Number(id), record.id);
    } else {
      values.id = Number(id);
      delete values.syncId;
    }
  }
}

/**
 * Gives a row another id, unless the new id is taken or other rows refer to the old one. Returns the id that the row
 * has then.
 */
async function renumber(tx: Statements, table: SQLiteTable, id: number, wanted: unknown): Promise<number> {
  if (!isRowId(wanted)) return id;
  try {
    await tx.run(`UPDATE "${getTableName(table)}" SET id = ? WHERE id = ?`, [wanted, id]);
    return wanted;
  } catch (error) {
    if (error instanceof DatabaseError && error.code === CONSTRAINT_VIOLATED) return id;
    throw error;
  }
}

/** Stores the sender's id of each row that has another id here. Older notes about these ids are deleted. */
export async function rememberIds(
  tx: Statements,
  table: SQLiteTable,
  rows: readonly ArrivingRow[],
  { sender }: Arrival,
): Promise<void> {
  const stored = rows.filter(({ record, values, error }) => !error && values.id && isRowId(record.id));
  if (stored.length === 0) return;
  const ids = [sender, getTableName(table), JSON.stringify(stored.map(({ record, values }) => [record.id, values.id]))];
  const isNamed = 'sender = ?1 AND table_name = ?2 AND sent_id IN (SELECT value ->> 0 FROM json_each(?3))';
  await tx.run(`DELETE FROM renumbered_rows WHERE ${isNamed}`, ids);
  if (stored.every(({ record, values }) => record.id === values.id)) return;
  await tx.run(
    `INSERT INTO renumbered_rows (sender, table_name, sent_id, id)
     SELECT ?1, ?2, value ->> 0, value ->> 1 FROM json_each(?3) WHERE value ->> 0 <> value ->> 1`,
    ids,
  );
}
