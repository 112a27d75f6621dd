import { statSync } from 'node:fs';
import { getTableName } from 'drizzle-orm';
import type { Database } from '../database/database.ts';
import { reserveRowIds } from '../database/rowIds.ts';
import { ONBOARD_STEPS } from '../database/sync/steps.ts';

const NUMBERS_SKIPPED = 100_000;
const DEVICES_SKIPPED = 100;

/**
 * Skips many ids if the database was restored from a backup. Such a database doesn't know which ids were given after
 * the backup, and phones still have records with them. The file's inode and creation time, stored in `user_version`,
 * tell a copy from the original.
 */
export async function skipIdsAfterRestore(database: Database, file: string): Promise<void> {
  const { ino, birthtimeMs } = statSync(file);
  const identity = (ino + Math.floor(birthtimeMs)) % 2 ** 31;
  const [[known] = []] = await database.all('PRAGMA user_version');
  if (Number(known) === identity) return;
  if (known) {
    for (const { table } of ONBOARD_STEPS) await reserveRowIds(database, getTableName(table), 0, NUMBERS_SKIPPED);
    await database.run("UPDATE sqlite_sequence SET seq = seq + ? WHERE name = 'paired_devices'", [DEVICES_SKIPPED]);
  }
  await database.exec(`PRAGMA user_version = ${identity}`);
}
