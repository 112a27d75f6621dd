import { existsSync, readdirSync, readFileSync, statSync, utimesSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { replaceFolder, root } from './folders.mjs';
import { exitOnFailure, tryTool } from './install.mjs';

/** The file with the settings that were built into the page. Its date is the start of the build. */
const stamp = `${root}dist/built`;
const pageSettings = Object.entries(process.env)
  .filter(([name, value]) => name.startsWith('VITE_') && value)
  .map((setting) => setting.join('='))
  .sort()
  .join('\n');

export const isBuilt = () => existsSync(stamp);

/** Builds page and server when they are missing or older than their sources. */
export function build() {
  exitOnFailure(tryBuild());
}

/** Builds like `build`. Returns 0 on success; after a failure the previous build is still there. */
export function tryBuild() {
  const sources = [
    'src',
    'public',
    'index.html',
    'package-lock.json',
    'vite.config.ts',
    'vite.phone.config.ts',
    'vite.server.config.ts',
  ];
  const isCurrent = () =>
    isBuilt() &&
    readFileSync(stamp, 'utf8') === pageSettings &&
    statSync(stamp).mtimeMs > Math.max(...sources.map((source) => newest(join(root, source))));
  return replaceFolder('dist', isCurrent, (workshop) => {
    console.log('Building …');
    const started = new Date();
    const vite = (part, ...options) =>
      tryTool('vite', 'build', '--logLevel', 'warn', '--outDir', `${workshop}/dist/${part}`, ...options);
    const status =
      vite('page') ||
      vite('phone', '--config', 'vite.phone.config.ts') ||
      vite('server', '--config', 'vite.server.config.ts');
    if (status !== 0) {
      // The build tools fail in a folder with one of these characters in its path.
      const reason = /['#$?]/.test(root)
        ? `Its folder must not have ' # $ or ? in its path: ${root}\nRename or move the folder`
        : 'If there is no other error above, this computer has too little free memory: close other programs';
      console.error(`Orvek could not be built. ${reason}, then start Orvek again.`);
      return status;
    }
    const built = `${workshop}/dist/built`;
    writeFileSync(built, pageSettings);
    // With this date, a source that was changed during the build is newer, and the next start builds again.
    utimesSync(built, started, started);
    return 0;
  });
}

function newest(path) {
  const stats = statSync(path);
  if (!stats.isDirectory()) return stats.mtimeMs;
  return Math.max(stats.mtimeMs, ...readdirSync(path).map((name) => newest(join(path, name))));
}
