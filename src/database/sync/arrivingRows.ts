import { getTableColumns } from 'drizzle-orm';
import type { SQLiteTable } from 'drizzle-orm/sqlite-core';

/** A row as it travels: its fields by name, instants as text or milliseconds. */
export type ArrivingRecord = Readonly<Record<string, unknown>>;

export interface ArrivingRow {
  record: ArrivingRecord;
  /** By field, as the table keeps them. The id is the one that the row has here, once that is known. */
  values: Record<string, StoredValue> & { id?: number };
  /** Why the row is passed over. */
  objection?: string;
  outcome?: 'inserted' | 'updated';
  /** Why the row is refused. */
  error?: string;
}

export type StoredValue = string | number | null;

/** SQL: the rows of `jsonOf`, given as parameter 1, as a table "arriving" with the columns of their own. */
export function arrivingRows(table: SQLiteTable): string {
  const columns = Object.values(getTableColumns(table)).map(({ name }, at) => `value ->> ${at} AS "${name}"`);
  return `WITH sent AS MATERIALIZED (SELECT key, value FROM json_each(?1)),
    arriving AS (SELECT key AS place, ${columns} FROM sent)`;
}

export function jsonOf(table: SQLiteTable, rows: readonly ArrivingRow[]): string {
  const fields = Object.keys(getTableColumns(table));
  return JSON.stringify(rows.map(({ values }) => fields.map((field) => values[field])));
}

/** As long as a year has four digits, days can be compared as texts. */
const FIRST = Date.parse('0001-01-02T00:00Z');
const LAST = Date.parse('9999-12-31T15:59Z');

/** The milliseconds of an instant as it travels; null for what is none. */
export function timeIn(value: unknown): number | null {
  const time = new Date(typeof value === 'string' ? value : Number(value ?? Number.NaN)).getTime();
  return time >= FIRST && time <= LAST ? time : null;
}
