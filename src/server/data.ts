import { accessSync, constants, existsSync, mkdirSync, statSync } from 'node:fs';
import { userInfo } from 'node:os';
import { join } from 'node:path';
import { DatabaseSync } from '@photostructure/sqlite';
import { describeError } from '../api/frame/response.ts';
import {
  CANNOT_OPEN,
  type Database,
  type DatabaseError,
  DISK_FULL,
  FILE_DAMAGED,
  FILE_FAILED,
  NOT_A_DATABASE,
} from '../database/database.ts';
import { openNodeDatabase, withDatabaseErrors } from '../database/node.ts';
import { StartupError } from './settings.ts';

/** The opened data folder of a server. No other server can open it before `release`. */
export interface OpenData {
  database: Database;
  /** The path of the database file, for further connections. */
  file: string;
  release(): void;
}

/** The path of the database file in a data folder. */
export const databaseFileIn = (dataDir: string) => join(dataDir, 'orvek.db');

export function openData(dataDir: string): OpenData {
  const lock = join(dataDir, 'in-use.db');
  const file = databaseFileIn(dataDir);
  makeFolder(dataDir);
  refuseUnwritable([dataDir, lock, file, `${file}-wal`, `${file}-shm`]);
  const release = occupy(lock);
  return { database: openNodeDatabase(file), file, release };
}

/**
 * Turns an error into a `StartupError` for whoever runs the server, if the reason lies in the data or on the disk: it
 * says what to do. Other errors are returned as they are.
 */
export function explainFault(dataDir: string, error: unknown): unknown {
  for (let cause = error; cause instanceof Error; cause = cause.cause) {
    const { code = '' } = cause as NodeJS.ErrnoException | DatabaseError;
    if (code === DISK_FULL || code === 'ENOSPC') {
      return new StartupError(`The disk with ${dataDir} is full. Free some space on it, then start Orvek again.`);
    }
    if (code === FILE_DAMAGED || code === NOT_A_DATABASE) {
      const wayOut = 'First rename this folder and make a new one, then restore a backup there.';
      return new StartupError(`The data in ${dataDir} is damaged. ${wayOut} Or set DATA_DIR to another folder.`);
    }
    if (code === CANNOT_OPEN) {
      const wayOut = 'Check that orvek.db in that folder is a file, or set DATA_DIR to another folder.';
      return new StartupError(`The data in ${dataDir} cannot be opened. ${wayOut} (${cause.message})`);
    }
    if (code === FILE_FAILED) {
      const wayOut = 'Check the disk before you restore a backup: the data may still be good.';
      return new StartupError(`The disk with ${dataDir} has errors. ${wayOut}`);
    }
  }
  return error;
}

function makeFolder(dataDir: string): void {
  try {
    // Windows refuses to create the main folder of a disk, such as E:\, even though it exists.
    if (statSync(dataDir, { throwIfNoEntry: false })?.isDirectory()) return;
    mkdirSync(dataDir, { recursive: true, mode: 0o700 });
  } catch (error) {
    const text = `The folder ${dataDir} cannot be created. Create it for this user, or set DATA_DIR to another one.`;
    throw new StartupError(`${text} (${describeError(error)})`, { cause: error });
  }
}

/** Refuses files that can't be written, for example because somebody has restored a backup as root. */
function refuseUnwritable(paths: string[]): void {
  const unwritable = paths.filter((path) => existsSync(path) && refusalOf(path));
  const [first] = unwritable;
  if (!first) return;
  const refusal = refusalOf(first);
  const isReadOnly = refusal?.code === 'EROFS';
  const { uid } = statSync(first);
  if (isReadOnly || uid === process.getuid?.()) {
    const text = isReadOnly
      ? `The disk with ${first} is read-only. Check the disk`
      : `${first} cannot be changed by this user. Give this user write permission`;
    throw new StartupError(`${text}, or set DATA_DIR to another folder. (${describeError(refusal)})`);
  }
  const owner = uid === 0 ? 'root' : 'another user';
  const command = `sudo chown ${ownName()} ${unwritable.map((path) => `"${path}"`).join(' ')}`;
  throw new StartupError(`${first} belongs to ${owner}, and the shop is run by ${ownName()}. Type: ${command}`);
}

/** The name of the user who runs this process, or the user's number: in a container there may be no name. */
function ownName(): string {
  try {
    return userInfo().username;
  } catch {
    return String(process.getuid?.());
  }
}

function refusalOf(path: string): NodeJS.ErrnoException | undefined {
  const { R_OK, W_OK, X_OK } = constants;
  try {
    accessSync(path, statSync(path).isDirectory() ? R_OK | W_OK | X_OK : R_OK | W_OK);
    return undefined;
  } catch (error) {
    return error as NodeJS.ErrnoException;
  }
}

/**
 * Locks the data folder, because two servers on one database would each miss what the other one does. If the process
 * dies, the system releases the lock.
 */
function occupy(file: string): () => void {
  return withDatabaseErrors(file, () => {
    const lock = new DatabaseSync(file);
    try {
      lock.exec('BEGIN EXCLUSIVE');
    } catch (error) {
      lock.close();
      if ((error as { errcode?: number }).errcode !== SQLITE_BUSY) throw error;
      throw new StartupError('Another Orvek is using this data folder. Stop it, or set DATA_DIR to another folder.');
    }
    return () => lock.close();
  });
}

const SQLITE_BUSY = 5;
