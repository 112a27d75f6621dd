import { getTableName } from 'drizzle-orm';
import type { SQLiteTable } from 'drizzle-orm/sqlite-core';
import type { Statements } from '../database/database.ts';
import { orderItemsTable, ordersTable } from '../database/schema/index.ts';
import { parentsOf } from '../database/sync/parents.ts';
import { PUSHED_TABLES } from '../database/sync/steps.ts';

type Payload = Record<string, unknown>;

/**
 * Adds to records that are about to be sent the sync ids of the rows that they refer to. At a server that was restored
 * from a backup, the same id may belong to another row.
 */
export async function addSyncIds(database: Statements, sent: readonly { tableName: unknown; payload: unknown }[]) {
  const wanted = new Map<SQLiteTable, { record: Payload; field: string; id: unknown }[]>();
  for (const { tableName, payload } of sent) {
    const table = PUSHED_TABLES.get(String(tableName));
    for (const [ofTable, record] of table ? recordsIn(table, Object(payload)) : []) {
      for (const { field, syncIdField, table: parent } of parentsOf(ofTable)) {
        const id = record[field];
        if (!id || record[syncIdField]) continue;
        const ofParent = wanted.get(parent) ?? [];
        wanted.set(parent, ofParent);
        ofParent.push({ record, field: syncIdField, id });
      }
    }
  }
  for (const [table, names] of wanted) {
    const text = `SELECT id, sync_id FROM ${getTableName(table)} WHERE id IN (SELECT value FROM json_each(?))`;
    const found = await database.all(text, [JSON.stringify([...new Set(names.map(({ id }) => id))])]);
    const syncIds = new Map(found.map(([id, syncId]) => [Number(id), syncId]));
    for (const { record, field, id } of names) record[field] = syncIds.get(Number(id)) ?? undefined;
  }
}

/** Returns the records in a payload with their tables: a single record, or an order and its lines. */
function recordsIn(table: SQLiteTable, payload: Payload): [SQLiteTable, Payload][] {
  if (table !== ordersTable) return [[table, payload]];
  const items = Array.isArray(payload.items) ? payload.items : [];
  return [[table, Object(payload.order)], ...items.map((item): [SQLiteTable, Payload] => [orderItemsTable, item])];
}
