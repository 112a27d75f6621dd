import { existsSync, readdirSync, readFileSync, rmSync, statSync, utimesSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { root, tool } from './install.mjs';

/** Holds the settings that were built into the page, and is as old as the sources were. */
const stamp = `${root}dist/built`;
const pageSettings = Object.entries(process.env)
  .filter(([name, value]) => name.startsWith('VITE_') && value)
  .map((setting) => setting.join('='))
  .sort()
  .join('\n');

export const isBuilt = () => existsSync(stamp);

/** Builds page and server when they are missing or older than their sources. */
export function build() {
  const sources = [
    'src',
    'public',
    'index.html',
    'package-lock.json',
    'vite.config.ts',
    'vite.phone.config.ts',
    'vite.server.config.ts',
  ];
  const isCurrent = isBuilt() && readFileSync(stamp, 'utf8') === pageSettings;
  const built = isCurrent ? statSync(stamp).mtimeMs : 0;
  if (built > Math.max(...sources.map((source) => newest(join(root, source))))) return;
  console.log('Building …');
  rmSync(`${root}dist`, { recursive: true, force: true });
  const started = new Date();
  tool('vite', 'build', '--logLevel', 'warn');
  tool('vite', 'build', '--logLevel', 'warn', '--config', 'vite.phone.config.ts');
  tool('vite', 'build', '--logLevel', 'warn', '--config', 'vite.server.config.ts');
  writeFileSync(stamp, pageSettings);
  // A source that was changed in the meantime is newer.
  utimesSync(stamp, started, started);
}

function newest(path) {
  const stats = statSync(path);
  if (!stats.isDirectory()) return stats.mtimeMs;
  return Math.max(stats.mtimeMs, ...readdirSync(path).map((name) => newest(join(path, name))));
}
