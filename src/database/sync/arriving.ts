import { getTableColumns, getTableName, is, SQL } from 'drizzle-orm';
import type { SQLiteColumn, SQLiteTable } from 'drizzle-orm/sqlite-core';
import { groupedBy } from '../../domain/groups.ts';
import { CONSTRAINT_VIOLATED, DatabaseError, type Statements } from '../database.ts';
import { hasIdsLeftAfter, isIdOf, reserveRowIds } from '../rowIds.ts';
import {
  type ArrivingRecord,
  type ArrivingRow,
  arrivingRowsSql,
  jsonOf,
  readRecordTime,
  type StoredValue,
} from './arrivingRows.ts';
import { settleClash } from './clashes.ts';
import { type Arrival, isRowId, rememberIds, STORE_SERVER, setKnownIds, setParentIds } from './knownRows.ts';

export interface ArrivalRules {
  /** Leaves rows that are here already as they are. */
  keepKnown?: boolean;
  /** Fields that a row takes only when it is new here. */
  onlyWhenNew?: readonly string[];
  /** Returns a reason to pass over a row, if there is one. `id` is that of the row here; undefined for a new row. */
  objection?: (record: ArrivingRecord, id: number | undefined) => Promise<string | undefined>;
}

export interface RowOutcome {
  outcome: 'inserted' | 'updated' | 'unchanged' | 'passedOver' | 'refused';
  /** The id of the row in this database. */
  id?: number;
  /** Why the row was passed over or refused. */
  error?: string;
}

/**
 * Stores rows of one table that come from another database, and returns what became of each, in the same order. A row
 * with a sync id is looked up by it. A new row keeps its id if possible. Otherwise it gets a free one, and
 * `rememberIds` stores the old one. A refused row does not stop the others.
 *
 * Call this within a transaction, with some hundred rows at a time, and for parents before the rows that refer to them.
 */
export async function storeArriving(
  tx: Statements,
  table: SQLiteTable,
  records: readonly ArrivingRecord[],
  arrival: Arrival,
  { keepKnown = false, onlyWhenNew = [], objection }: ArrivalRules = {},
): Promise<RowOutcome[]> {
  const rows = records.map(rowReader(table, arrival));
  await setParentIds(tx, table, rows, arrival);
  const named = rows.filter(({ error }) => !error);
  await setKnownIds(tx, table, named, arrival);
  if (objection) for (const row of named) row.objection = await objection(row.record, row.values.id);
  const wanted = named.filter((row) => !row.objection);
  const [known, unknown] = [wanted.filter(({ values }) => values.id), wanted.filter(({ values }) => !values.id)];
  if (!keepKnown) await updateRows(tx, table, known, arrival, onlyWhenNew);
  await insertRows(tx, table, unknown, arrival);
  await rememberIds(tx, table, named, arrival);
  return rows.map(({ values: { id }, outcome, objection, error }): RowOutcome => {
    if (error) return { outcome: 'refused', error };
    return objection ? { outcome: 'passedOver', id, error: objection } : { outcome: outcome ?? 'unchanged', id };
  });
}

/** Returns a function that reads a sent record. It takes only fields that the table has. */
function rowReader(table: SQLiteTable, { orvekAccountId }: Arrival): (record: ArrivingRecord) => ArrivingRow {
  const fields = Object.entries(getTableColumns(table)).filter(([field]) => field !== 'id');
  return (record) => {
    const row: ArrivingRow = { record, values: {} };
    for (const [field, column] of fields) {
      if (record[field] === undefined) continue;
      const value = storedValue(column, record[field]);
      if (value === undefined) row.error = `${field} cannot be read`;
      else row.values[field] = value;
    }
    if ('orvekAccountId' in table) row.values.orvekAccountId = orvekAccountId;
    return row;
  };
}

function storedValue({ dataType }: SQLiteColumn, value: unknown): StoredValue | undefined {
  if (value === null) return null;
  switch (dataType) {
    case 'date':
      return readRecordTime(value);
    case 'boolean':
      return value ? 1 : 0;
    case 'json':
      return JSON.stringify(value);
    case 'number':
      // A larger number could be stored, but the row could not be read again.
      return typeof value === 'number' && Math.abs(value) <= Number.MAX_SAFE_INTEGER ? value : undefined;
    default:
      // The database reads a text up to the first NUL.
      return typeof value === 'string' || typeof value === 'number' ? String(value).replace(/\0.*/s, '') : undefined;
  }
}

async function insertRows(
  tx: Statements,
  table: SQLiteTable,
  rows: readonly ArrivingRow[],
  arrival: Arrival,
): Promise<void> {
  const { deviceNumber, sender, keepsIds } = arrival;
  if (rows.length === 0) return;
  const name = getTableName(table);
  const sentIds = JSON.stringify(rows.map(({ record }) => record.id));
  const taken = await tx.all(`SELECT id FROM "${name}" WHERE id IN (SELECT value FROM json_each(?))`, [sentIds]);
  const takenIds = new Set(taken.map(([id]) => Number(id)));
  const defaults = defaultsOf(table);
  const renumbered: ArrivingRow[] = [];
  for (const row of rows) {
    const { id } = row.record;
    for (const [field, value] of defaults) row.values[field] ??= value;
    // A device may only use ids of its own range. The store server passes on the rows of all devices, and restored rows
    // keep the ids that they had.
    const mayStay =
      isRowId(id) &&
      !takenIds.has(id) &&
      (sender === STORE_SERVER || isIdOf(sender, id) || (keepsIds && hasIdsLeftAfter(id)));
    if (mayStay) row.values.id = id;
    else renumbered.push(row);
  }
  if (renumbered.length > 0) {
    const freeId = await reserveRowIds(tx, name, deviceNumber, renumbered.length);
    for (const [at, { values }] of renumbered.entries()) values.id = freeId + at;
  }
  const columns = Object.values(getTableColumns(table)).map((column) => `"${column.name}"`);
  await storeTogether(tx, table, rows, arrival, async (together) => {
    const insert = `INSERT INTO "${name}" (${columns}) SELECT ${columns} FROM arriving`;
    await tx.run(`${arrivingRowsSql(table)} ${insert}`, [jsonOf(table, together)]);
    for (const row of together) row.outcome = 'inserted';
  });
}

/**
 * The default values of a table, from the schema in the code. The database itself may have other ones for columns that
 * were added later.
 */
function defaultsOf(table: SQLiteTable): [string, StoredValue][] {
  const now = Math.floor(Date.now() / 1000) * 1000;
  return Object.entries(getTableColumns(table)).flatMap(([field, column]): [string, StoredValue][] => {
    const value = is(column.default, SQL) ? now : storedValue(column, column.default ?? null);
    return value === null || value === undefined ? [] : [[field, value]];
  });
}

async function updateRows(
  tx: Statements,
  table: SQLiteTable,
  rows: readonly ArrivingRow[],
  arrival: Arrival,
  onlyWhenNew: readonly string[],
): Promise<void> {
  const columns = getTableColumns(table);
  const namesOf = ({ values }: ArrivingRow) => {
    const fields = Object.keys(values).filter((field) => field !== 'id' && !onlyWhenNew.includes(field));
    return fields.map((field) => columns[field]!.name);
  };
  const alike = groupedBy(rows, (row) => namesOf(row).join());
  for (const [names, ofNames] of alike) {
    if (!names) continue;
    await storeTogether(tx, table, ofNames, arrival, (together) =>
      updateColumns(tx, table, namesOf(together[0]!), together),
    );
  }
}

async function updateColumns(
  tx: Statements,
  table: SQLiteTable,
  columns: readonly string[],
  rows: readonly ArrivingRow[],
): Promise<void> {
  const name = getTableName(table);
  const differs = (names: readonly string[]) =>
    names.map((column) => `t."${column}" IS NOT arriving."${column}"`).join(' OR ') || '0';
  // A row of which only `updated_at` differs is updated, but not reported as changed.
  const differing = await tx.all(
    `${arrivingRowsSql(table)} SELECT t.id, ${differs(columns.filter((column) => column !== 'updated_at'))}
     FROM arriving CROSS JOIN "${name}" t ON t.id = arriving.id WHERE ${differs(columns)}`,
    [jsonOf(table, rows)],
  );
  const hasNews = new Map(differing.map(([id, isNews]) => [Number(id), isNews !== 0]));
  const changed = rows.filter(({ values }) => hasNews.has(Number(values.id)));
  if (changed.length === 0) return;
  const update = (names: readonly string[]) =>
    tx.run(
      `${arrivingRowsSql(table)} UPDATE "${name}" AS t SET ${names.map((column) => `"${column}" = arriving."${column}"`)}
       FROM arriving WHERE t.id = arriving.id AND (${differs(names)})`,
      [jsonOf(table, changed)],
    );
  await update(columns);
  // If `updated_at` stays the same, a trigger sets it to the current time. So it is written once more.
  if (columns.includes('updated_at')) await update(['updated_at']);
  for (const row of changed) if (hasNews.get(Number(row.values.id))) row.outcome = 'updated';
}

/** Runs a task for all rows at once, or for each separately if the database refuses any of them. */
export async function togetherOrEach<T>(
  rows: readonly T[],
  task: (rows: readonly T[]) => Promise<void>,
  onRefusal: (row: T, error: DatabaseError) => Promise<void>,
): Promise<void> {
  try {
    await task(rows);
  } catch (error) {
    if (!(error instanceof DatabaseError) || error.code !== CONSTRAINT_VIOLATED) throw error;
    if (rows.length === 1) await onRefusal(rows[0]!, error);
    else for (const row of rows) await togetherOrEach([row], task, onRefusal);
  }
}

function storeTogether(
  tx: Statements,
  table: SQLiteTable,
  rows: readonly ArrivingRow[],
  arrival: Arrival,
  store: (together: readonly ArrivingRow[]) => Promise<void>,
): Promise<void> {
  const giveUp = async (row: ArrivingRow, { message }: DatabaseError) => {
    row.error = message;
  };
  return togetherOrEach(rows, store, async (row, error) => {
    // A row that is refused again has another problem than the clash.
    if (await settleClash(tx, table, row, arrival)) await togetherOrEach([row], store, giveUp);
    else await giveUp(row, error);
  });
}
