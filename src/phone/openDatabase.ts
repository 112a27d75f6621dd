import { type Database, DatabaseError, NOT_A_DATABASE } from '../database/database.ts';
import { openPageDatabase } from '../database/page.ts';
import { readOrCreateSecret } from './secrets.ts';
import { readText, storeText } from './session.ts';

export interface OpenedDatabase {
  database: Database;
  /** Why the previous data can't be read, if an empty database has taken its place; otherwise null. */
  recoveryReason: string | null;
}

const FIRST_NAME = 'orvek_pos';
/** The key in local storage for the name of the database that is in use. */
const NAME_KEY = 'orvek.offline.database';

/** Opens the encrypted database of this device; the first time it is empty. */
export async function openDeviceDatabase(onWaiting: () => void): Promise<OpenedDatabase> {
  const stage = (text: string) => globalThis.__orvekBootStage?.(`db:${text}`);
  stage('isSecretStored');
  const key = readOrCreateSecret('passphrase', () => {
    stage('setEncryptionSecret');
    return generateLocalPassphrase();
  }).then((secret) => {
    stage('open');
    return secret;
  });
  const open = async (name: string) => {
    const database = await openPageDatabase({ name, key, onWaiting });
    stage('opened');
    return database;
  };
  const name = readText(NAME_KEY) ?? FIRST_NAME;
  let recoveryReason = '';
  // Tries twice, because a file that can't be read once may be readable the next time.
  for (let attempt = 1; attempt <= 2; attempt++) {
    try {
      return { database: await open(name), recoveryReason: null };
    } catch (error) {
      if (!(error instanceof DatabaseError && error.code === NOT_A_DATABASE)) throw error;
      recoveryReason = error.message;
    }
  }
  const next = nameAfter(name);
  stage(`recover: ${name} is set aside, ${next} takes its place (${recoveryReason})`);
  const database = await open(next);
  storeText(NAME_KEY, next);
  return { database, recoveryReason };
}

/**
 * Names the database that takes the place of an unreadable one. The old files are kept, because they may hold sales
 * that never reached the server. The new name follows from the old one, because two tabs that find the files unreadable
 * must open the same database.
 */
function nameAfter(name: string): string {
  const [, number = '1'] = /-(\d+)$/.exec(name) ?? [];
  return `${FIRST_NAME}-${Number(number) + 1}`;
}

/**
 * Makes a random key. "raw:" tells the database engine to use it as it is. The key derivation that passwords need would
 * take time at every start.
 */
function generateLocalPassphrase(): string {
  const bytes = crypto.getRandomValues(new Uint8Array(32));
  return `raw:${Array.from(bytes, (byte) => byte.toString(16).padStart(2, '0')).join('')}`;
}
