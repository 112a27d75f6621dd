import { accessSync, constants, mkdirSync, statfsSync } from 'node:fs';
import { join } from 'node:path';
import { DatabaseSync } from '@photostructure/sqlite';
import { describeError } from '../api/frame/response.ts';
import type { Database } from '../database/database.ts';
import { openNodeDatabase } from '../database/node.ts';
import { SettingError } from './settings.ts';

/** What a server works with. Nobody else opens the folder before `release`. */
export interface OpenData {
  database: Database;
  /** The database, for other connections. */
  file: string;
  release(): void;
}

export function openData(dataDir: string): OpenData {
  makeWritable(dataDir);
  try {
    const release = occupy(dataDir);
    const file = join(dataDir, 'orvek.db');
    return { database: openNodeDatabase(file), file, release };
  } catch (error) {
    if (error instanceof SettingError) throw error;
    const text = `The data in ${dataDir} cannot be opened. Go back to a backup, or set DATA_DIR to another folder.`;
    throw new SettingError(`${text} (${describeError(error)})`);
  }
}

/** Where there is nearly no room left, SQLite may as well speak of an I/O error. */
export function isDiskFull(dataDir: string, error: unknown): boolean {
  const text = describeError(error);
  if (/disk is full|ENOSPC/.test(text)) return true;
  if (!text.includes('disk I/O error')) return false;
  const { bavail, bsize } = statfsSync(dataDir);
  return bavail * bsize < 1_000_000;
}

function makeWritable(dataDir: string): void {
  try {
    mkdirSync(dataDir, { recursive: true, mode: 0o700 });
    accessSync(dataDir, constants.R_OK | constants.W_OK | constants.X_OK);
  } catch (error) {
    const text = `The folder ${dataDir} cannot be written. Allow it to this user, or set DATA_DIR to another folder.`;
    throw new SettingError(`${text} (${describeError(error)})`);
  }
}

const SQLITE_BUSY = 5;

/** Two servers on one database would each miss what the other one does. The system frees it when the process dies. */
function occupy(dataDir: string): () => void {
  const lock = new DatabaseSync(join(dataDir, 'in-use.db'));
  try {
    lock.exec('BEGIN EXCLUSIVE');
  } catch (error) {
    lock.close();
    if ((error as { errcode?: number }).errcode !== SQLITE_BUSY) throw error;
    throw new SettingError(
      'This data folder is in use by another Orvek. End that one, or set DATA_DIR to another folder.',
    );
  }
  return () => lock.close();
}
