import { and, eq, getTableColumns, is, Param, Placeholder, type SQL, sql } from 'drizzle-orm';
import type { SQLiteColumn, SQLiteTable } from 'drizzle-orm/sqlite-core';
import type { Row, Statements } from './database.ts';
import { queries } from './drizzle.ts';

// The query layer builds the SQL text of each statement again, which takes longer than the write itself. Here the text
// is cached for each table and set of columns.

/** Inserts a row and returns it as it is stored. */
export async function insertStored<T extends SQLiteTable>(
  statements: Statements,
  table: T,
  row: T['$inferInsert'],
): Promise<T['$inferSelect']> {
  const values = valuesOf(row);
  const text = statement('insert', table, values, (open) =>
    wording
      .insert(table)
      .values(open as never)
      .returning()
      .toSQL(),
  );
  const [stored = []] = await statements.all(text.text, paramsOf(text, values));
  return readRow(table, stored);
}

/** A table whose rows belong to an account. */
type AccountTable = SQLiteTable & { id: SQLiteColumn; orvekAccountId: SQLiteColumn };

/** Changes a row of an account and returns it as it is then; undefined if the account has no such row. */
export async function updateStored<T extends AccountTable>(
  statements: Statements,
  table: T,
  key: { id: number; orvekAccountId: number },
  changes: Partial<T['$inferInsert']>,
): Promise<T['$inferSelect'] | undefined> {
  const values = valuesOf(changes);
  const { updatedAt } = getTableColumns(table as SQLiteTable);
  const text = statement('update', table, values, (open) =>
    wording
      .update(table)
      .set({ ...(updatedAt && { updatedAt: timeOfChange(updatedAt, sql.placeholder('$now')) }), ...open } as never)
      .where(and(eq(table.id, sql.placeholder('$id')), eq(table.orvekAccountId, sql.placeholder('$orvekAccountId'))))
      .returning()
      .toSQL(),
  );
  const named = new Map([...values, ['$now', Date.now()], ['$id', key.id], ['$orvekAccountId', key.orvekAccountId]]);
  const [stored] = await statements.all(text.text, paramsOf(text, named));
  return stored && readRow(table, stored);
}

/**
 * SQL: now, but always later than the row's last change, whatever the clock says. Otherwise the server would take
 * changes of a device whose clock is behind for outdated ones.
 */
export const timeOfChange = (updatedAt: SQLiteColumn, now: number | Placeholder = Date.now()): SQL =>
  sql`max(${now}, ${updatedAt} + 1)`;

type Values = ReadonlyMap<string, unknown>;

const valuesOf = (row: object): Values => new Map(Object.entries(row).filter(([, value]) => value !== undefined));

interface Statement {
  text: string;
  /** Default values, and open parameters for the rest. */
  params: unknown[];
}

const statementsOf = new WeakMap<SQLiteTable, Map<string, Statement>>();

function statement(
  verb: 'insert' | 'update',
  table: SQLiteTable,
  values: Values,
  word: (open: Record<string, Placeholder>) => { sql: string; params: unknown[] },
): Statement {
  const ofTable = statementsOf.get(table) ?? new Map<string, Statement>();
  statementsOf.set(table, ofTable);
  const names = [...values.keys()];
  const key = `${verb} ${names}`;
  const known = ofTable.get(key);
  if (known) return known;
  const { sql: text, params } = word(Object.fromEntries(names.map((name) => [name, sql.placeholder(name)])));
  const made = { text, params };
  ofTable.set(key, made);
  return made;
}

/** Builds statements, and never runs one. */
const wording = queries({ all: async () => [], run: async () => 0, exec: async () => undefined });

function paramsOf({ params }: Statement, values: Values): unknown[] {
  return params.map((param) => {
    if (is(param, Placeholder)) return values.get(param.name);
    return isOpen(param) ? written(param, values.get(param.value.name)) : param;
  });
}

type OpenParam = Param & { value: Placeholder };

const isOpen = (param: unknown): param is OpenParam => is(param, Param) && is(param.value, Placeholder);

const written = ({ encoder }: OpenParam, value: unknown): unknown =>
  value === null ? null : encoder.mapToDriverValue(value);

function readRow<T extends SQLiteTable>(table: T, stored: Row): T['$inferSelect'] {
  const fields = Object.entries(getTableColumns(table)).map(([name, column], at) => {
    const value = stored[at];
    return [name, value === null ? null : column.mapFromDriverValue(value)];
  });
  return Object.fromEntries(fields) as T['$inferSelect'];
}
