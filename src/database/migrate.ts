import type { Database, Statements } from './database.ts';
import bundle from './migrations/bundle.json' with { type: 'json' };

/** One SQL statement; "query" marks the ones that return rows. */
interface MigrationStatement {
  sql: string;
  kind: string;
}

/** A migration. A shipped one must never change, because databases that have applied it don't run it again. */
interface MigrationEntry {
  idx: number;
  tag: string;
  statements: readonly MigrationStatement[];
}

export interface MigrationBundle {
  migrations: readonly MigrationEntry[];
}

/** All migrations, from the first table on. */
export const migrationBundle: MigrationBundle = bundle;

export const LAST_MIGRATION = Math.max(...bundle.migrations.map(({ idx }) => idx));

/**
 * Applies the migrations that the database has not recorded yet, all in one commit: a start that is interrupted applies
 * none of them. A migration that fails is undone, and with `allOrNothing` the ones before it, too.
 */
export async function runOfflineMigrations(
  database: Database,
  { migrations }: MigrationBundle,
  { onStage, allOrNothing }: { onStage?: (stage: string) => void; allOrNothing?: boolean } = {},
): Promise<{ applied: number[]; skipped: number[] }> {
  await database.exec(LOCAL_TABLES);
  const recorded = new Set((await database.all('SELECT idx FROM __offline_migrations')).map(([idx]) => Number(idx)));
  const sorted = [...migrations].sort((a, b) => a.idx - b.idx);
  const skipped = sorted.filter(({ idx }) => recorded.has(idx)).map(({ idx }) => idx);
  const pending = sorted.filter(({ idx }) => !recorded.has(idx));
  if (pending.length === 0) return { applied: [], skipped };

  const failure = await database.withTransaction(async (tx) => {
    for (const entry of pending) {
      onStage?.(`migrate:${entry.tag}`);
      await tx.exec('SAVEPOINT entry');
      try {
        await apply(tx, entry);
      } catch (error) {
        if (allOrNothing) throw error;
        // After a full disk `tx` runs no more statements.
        await tx.exec('ROLLBACK TO entry').catch(() => {
          throw error;
        });
        return error;
      }
      await tx.exec('RELEASE entry');
    }
  });
  if (failure) throw failure;
  return { applied: pending.map(({ idx }) => idx), skipped };
}

const LOCAL_TABLES = `
  CREATE TABLE IF NOT EXISTS __offline_migrations (
    idx integer PRIMARY KEY,
    tag text NOT NULL,
    applied_at integer NOT NULL
  );
  CREATE TABLE IF NOT EXISTS row_ids (
    table_name text,
    device_number integer,
    last_id integer NOT NULL,
    PRIMARY KEY (table_name, device_number)
  );
  CREATE TABLE IF NOT EXISTS renumbered_rows (
    sender integer,
    table_name text,
    sent_id integer,
    id integer NOT NULL,
    PRIMARY KEY (sender, table_name, sent_id)
  ) WITHOUT ROWID;`;

async function apply(tx: Statements, { idx, tag, statements }: MigrationEntry): Promise<void> {
  for (const { sql } of statements) {
    try {
      if (!(await isDropOfMissingColumn(tx, sql))) await tx.exec(sql);
    } catch (error) {
      const message = error instanceof Error ? error.message : String(error);
      if (isToleratedDdlError(message)) continue;
      throw new Error(`Offline migration ${tag} failed on statement: ${sql.slice(0, 120)}… → ${message}`);
    }
  }
  await tx.run('INSERT OR REPLACE INTO __offline_migrations VALUES (?, ?, unixepoch() * 1000)', [idx, tag]);
}

/**
 * Whether an error only says that what a statement adds exists already. Some databases already have a part of a
 * migration when it runs.
 */
export function isToleratedDdlError(message: string): boolean {
  return /already exists|duplicate column/i.test(message);
}

/** SQLite has no DROP COLUMN IF EXISTS. */
async function isDropOfMissingColumn(tx: Statements, sql: string): Promise<boolean> {
  const [, table, column] = /^\s*ALTER TABLE (\w+) DROP COLUMN (\w+)/i.exec(sql) ?? [];
  if (!table || !column) return false;
  const found = await tx.all('SELECT 1 FROM pragma_table_info(?) WHERE name = ?', [table, column]);
  return found.length === 0;
}
