import { existsSync, mkdirSync, readdirSync, renameSync, rmSync } from 'node:fs';
import { fileURLToPath } from 'node:url';

export const root = fileURLToPath(new URL('..', import.meta.url));

/**
 * Creates a folder of the project again unless it `isCurrent`. `make` writes it into a temporary folder and returns 0
 * on success; only then does it replace the old one. If two programs do this at once, the second keeps the result of
 * the first if that `isCurrent`.
 */
export function replaceFolder(name, isCurrent, make) {
  const folder = root + name;
  // Clean up after programs that were killed, perhaps between the two renames: then the old folder is put back.
  for (const found of readdirSync(root)) {
    const [of, pid] = found.split('.new-');
    if (of !== name || !pid || isRunning(Number(pid))) continue;
    const old = `${root}${found}/old`;
    if (!existsSync(folder) && existsSync(old)) renameSync(old, folder);
    rmSync(root + found, { recursive: true });
  }
  if (isCurrent()) return 0;

  const workshop = `${folder}.new-${process.pid}`;
  mkdirSync(workshop);
  const status = make(workshop);
  if (status === 0 && !isCurrent()) {
    if (existsSync(folder)) renameSync(folder, `${workshop}/old`);
    renameSync(`${workshop}/${name}`, folder);
  }
  rmSync(workshop, { recursive: true });
  return status;
}

function isRunning(pid) {
  try {
    return pid !== process.pid && process.kill(pid, 0);
  } catch (error) {
    return error.code === 'EPERM';
  }
}
