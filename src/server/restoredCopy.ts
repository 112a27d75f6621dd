import { statSync } from 'node:fs';
import { getTableName } from 'drizzle-orm';
import type { Database } from '../database/database.ts';
import { nextRowIds } from '../database/rowIds.ts';
import { ONBOARD_STEPS } from '../database/sync/steps.ts';

const NUMBERS_SKIPPED = 100_000;
const DEVICES_SKIPPED = 100;

/**
 * A database that was restored from an older copy doesn't know which numbers were given since, and phones still name records
 * by them: it goes on far behind those. The disk tells a file from its copy.
 */
export async function skipGivenNumbers(database: Database, file: string): Promise<void> {
  const { ino, birthtimeMs } = statSync(file);
  const identity = (ino + Math.floor(birthtimeMs)) % 2 ** 31;
  const [[known] = []] = await database.all('PRAGMA user_version');
  if (Number(known) === identity) return;
  if (known) {
    for (const { table } of ONBOARD_STEPS) await nextRowIds(database, getTableName(table), 0, NUMBERS_SKIPPED);
    await database.run("UPDATE sqlite_sequence SET seq = seq + ? WHERE name = 'paired_devices'", [DEVICES_SKIPPED]);
  }
  await database.exec(`PRAGMA user_version = ${identity}`);
}
