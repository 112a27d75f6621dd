import {
  closeSync,
  existsSync,
  fsyncSync,
  mkdirSync,
  openSync,
  readdirSync,
  renameSync,
  rmSync,
  statSync,
} from 'node:fs';
import { join, resolve } from 'node:path';
import { root } from './folders.mjs';
import { install, isInstalled } from './install.mjs';

// The server may be running with these packages, so a backup installs none if there are any.
if (!isInstalled()) install();
const { DatabaseSync } = await import('@photostructure/sqlite');
const dataDir = resolve(process.env.DATA_DIR || join(root, 'data'));
const folder = resolve(process.argv[2] || join(root, 'backups'));

// The backup holds all data of the shop, so other users must not read it.
process.umask(0o077);
try {
  console.log(`Backup saved: ${backUp(join(dataDir, 'orvek.db'), folder)}`);
} catch (error) {
  console.error(`No backup was made: ${error.message}`);
  process.exitCode = 1;
}

/** Copies the database as it is at this moment, even while the shop is busy. Returns the path of the new file. */
function backUp(file, folder) {
  if (!existsSync(file))
    throw new Error(`there is no shop data in ${dataDir}. Set DATA_DIR to the same folder as for the server.`);
  // Windows refuses to create the main folder of a disk, such as E:\, even though it exists.
  if (!existsSync(folder)) mkdirSync(folder, { recursive: true });
  removeHalfCopies(folder);
  const now = new Date().toLocaleString('sv', { timeZone: 'Asia/Manila' });
  const copy = join(folder, `orvek-${now.replace(' ', '-').replaceAll(':', '')}.db`);
  const unfinished = `${copy}.part`;
  const database = new DatabaseSync(file, { timeout: 5000 });
  try {
    database.prepare('VACUUM INTO ?').run(unfinished);
    // Force the copy to the disk: SQLite leaves that to the system, and somebody may pull out the USB stick at once.
    const written = openSync(unfinished, 'r+');
    fsyncSync(written);
    closeSync(written);
    renameSync(unfinished, copy);
  } catch (error) {
    rmSync(unfinished, { force: true });
    throw error;
  } finally {
    database.close();
  }
  return copy;
}

/** Removes what is left of backups that were killed. A new one may still be in progress, so it stays. */
function removeHalfCopies(folder) {
  const yesterday = Date.now() - 86_400_000;
  for (const name of readdirSync(folder).filter((name) => /^orvek-.*\.db\.part/.test(name))) {
    const path = join(folder, name);
    if (statSync(path, { throwIfNoEntry: false })?.mtimeMs < yesterday) rmSync(path, { force: true });
  }
}
