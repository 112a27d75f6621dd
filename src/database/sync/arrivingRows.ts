import { getTableColumns } from 'drizzle-orm';
import type { SQLiteTable } from 'drizzle-orm/sqlite-core';

/** A row as it is sent: its fields by name, instants as text or milliseconds. */
export type ArrivingRecord = Readonly<Record<string, unknown>>;

export interface ArrivingRow {
  record: ArrivingRecord;
  /** The values to store, by field. `id` is that of the row in this database, once it is known. */
  values: Record<string, StoredValue> & { id?: number };
  /** Why the row is passed over. */
  objection?: string;
  outcome?: 'inserted' | 'updated';
  /** Why the row is refused. */
  error?: string;
}

export type StoredValue = string | number | null;

/** SQL: the rows of `jsonOf`, which are parameter 1, as a table "arriving" with the columns of the stored table. */
export function arrivingRowsSql(table: SQLiteTable): string {
  const columns = Object.values(getTableColumns(table)).map(({ name }, at) => `value ->> ${at} AS "${name}"`);
  return `WITH sent AS MATERIALIZED (SELECT key, value FROM json_each(?1)),
    arriving AS (SELECT key AS place, ${columns} FROM sent)`;
}

export function jsonOf(table: SQLiteTable, rows: readonly ArrivingRow[]): string {
  const fields = Object.keys(getTableColumns(table));
  return JSON.stringify(rows.map(({ values }) => fields.map((field) => values[field])));
}

/** Only years with four digits are read, so that days can be compared as texts. */
const FIRST = Date.parse('0001-01-02T00:00Z');
const LAST = Date.parse('9999-12-31T15:59Z');

/** Reads the instant in a field of a sent record, as milliseconds. Null if there is none. */
export function readRecordTime(value: unknown): number | null {
  const time = new Date(typeof value === 'string' ? value : Number(value ?? Number.NaN)).getTime();
  return time >= FIRST && time <= LAST ? time : null;
}
