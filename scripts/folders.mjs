import { existsSync, mkdirSync, readdirSync, renameSync, rmSync } from 'node:fs';
import { fileURLToPath } from 'node:url';

export const root = fileURLToPath(new URL('..', import.meta.url));

/**
 * Makes a folder of the project anew unless it `isCurrent`. `make` puts it into a workshop, and answers 0 when it is
 * complete; only then it takes the place of the old one. Two programs may do so at once: the first to be ready counts.
 */
export function replaceFolder(name, isCurrent, make) {
  const folder = root + name;
  // What is left of programs that were ended in the middle, perhaps between the two renames.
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
