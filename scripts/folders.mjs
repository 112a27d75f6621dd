import { accessSync, constants, existsSync, mkdirSync, readdirSync, renameSync, rmSync } from 'node:fs';
import { fileURLToPath } from 'node:url';

export const root = fileURLToPath(new URL('..', import.meta.url));

/**
 * Creates a folder of the project again unless it `isCurrent`. `make` writes it into a temporary folder and returns 0
 * on success; only then does it replace the old one. If two programs do this at once, the second keeps the result of
 * the first if that `isCurrent`.
 */
export function replaceFolder(name, isCurrent, make) {
  for (const found of readdirSync(root)) {
    const [of, pid] = found.split('.new-');
    if (of === name && pid && !isRunning(Number(pid))) cleanUp(name, root + found);
  }
  if (isCurrent()) return 0;

  const workshop = `${root}${name}.new-${process.pid}`;
  try {
    // Moving the old folder needs write permission in it, too. Check that first, because `make` takes minutes.
    if (existsSync(root + name)) accessSync(root + name, constants.W_OK);
    mkdirSync(workshop);
    return make(workshop) || moveIntoPlace(name, workshop, isCurrent);
  } catch (error) {
    console.error(`Orvek's folder could not be updated: ${error.message}`);
    const wayOut = 'make the user who starts Orvek the owner of everything in it, then start Orvek again.';
    console.error(`If a part of the folder belongs to root or another user, ${wayOut}`);
    return 1;
  } finally {
    cleanUp(name, workshop);
  }
}

/** Moves the new folder out of the temporary one, and the old folder into it. Returns 0 on success. */
function moveIntoPlace(name, workshop, isCurrent) {
  const folder = root + name;
  const started = Date.now();
  let isAnnounced = false;
  for (;;) {
    try {
      if (isCurrent()) return 0;
      if (existsSync(folder)) renameSync(folder, `${workshop}/old`);
      renameSync(`${workshop}/${name}`, folder);
      return 0;
    } catch (error) {
      // Windows refuses to move a folder while somebody reads a file in it, as virus scanners do with new files. Any
      // other error may come from a program that does this at the same moment, and is gone at once.
      const isInUse = process.platform === 'win32' && ['EPERM', 'EACCES', 'EBUSY'].includes(error.code);
      const seconds = (Date.now() - started) / 1000;
      if (seconds > (isInUse ? 60 : 1)) {
        console.error(`The folder ${name} could not be replaced: ${error.message}`);
        if (isInUse) console.error('Close other programs and other windows of Orvek, then start Orvek again.');
        return 1;
      }
      if (seconds > 1 && !isAnnounced) {
        console.log(`Waiting for a program that uses ${name}, such as a virus scanner …`);
        isAnnounced = true;
      }
      Atomics.wait(new Int32Array(new SharedArrayBuffer(4)), 0, 0, 100);
    }
  }
}

/**
 * Deletes a temporary folder. If the program was killed or refused between the two moves, the old folder is put back
 * first. Windows refuses both while somebody reads a file there. Then the next start does it.
 */
function cleanUp(name, workshop) {
  const old = `${workshop}/old`;
  try {
    if (!existsSync(root + name) && existsSync(old)) renameSync(old, root + name);
    rmSync(workshop, { recursive: true });
  } catch {}
}

function isRunning(pid) {
  try {
    return pid !== process.pid && process.kill(pid, 0);
  } catch (error) {
    return error.code === 'EPERM';
  }
}
