import type { Database } from '../database/database.ts';

/** Creates the tables that only phones have, beside those of the shop. */
export async function createOwnTables(database: Database): Promise<void> {
  await database.exec(OWN_TABLES);
  const columns = (await database.all("SELECT name FROM pragma_table_info('orvek_pull_marker')")).flat();
  for (const column of ['noted_at', 'restored_to', 'history_from', 'last_migration']) {
    if (!columns.includes(column)) await database.exec(`ALTER TABLE orvek_pull_marker ADD COLUMN ${column} integer`);
  }
  if (!columns.includes('last_migration')) await database.exec(NOTE_LAST_MIGRATION);
}

/**
 * Sets `last_migration` on a phone that pulled before this column existed. This start may have run newer migrations,
 * so those of the last minutes don't count.
 */
const NOTE_LAST_MIGRATION = `
  UPDATE orvek_pull_marker SET last_migration =
    (SELECT max(idx) FROM __offline_migrations WHERE applied_at < (unixepoch() - 600) * 1000)`;

const OWN_TABLES = `
  CREATE TABLE IF NOT EXISTS orvek_pull_marker (
    orvek_account_id integer PRIMARY KEY,
    device_number integer NOT NULL,
    pulled_at text,
    history_windowed integer NOT NULL DEFAULT 0,
    references_after integer NOT NULL DEFAULT 0,
    references_done integer NOT NULL DEFAULT 0
  );
  CREATE INDEX IF NOT EXISTS sync_outbox_account_idx ON sync_outbox (orvek_account_id, status);
  CREATE TABLE IF NOT EXISTS sent_changes (
    id integer PRIMARY KEY,
    sync_id text NOT NULL,
    table_name text NOT NULL,
    op text NOT NULL,
    payload text,
    orvek_account_id integer,
    enqueued_at integer NOT NULL,
    noted_at integer NOT NULL
  );
  CREATE INDEX IF NOT EXISTS sent_changes_noted_idx ON sent_changes (orvek_account_id, noted_at);
  DELETE FROM sent_changes WHERE noted_at < (unixepoch() - 30 * 86400) * 1000`;
