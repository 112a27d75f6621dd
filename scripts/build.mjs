import { existsSync, readdirSync, rmSync, statSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { root, tool } from './install.mjs';

const stamp = `${root}dist/built`;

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
  const built = existsSync(stamp) ? statSync(stamp).mtimeMs : 0;
  if (built > Math.max(...sources.map((source) => newest(join(root, source))))) return;
  console.log('Building …');
  rmSync(`${root}dist`, { recursive: true, force: true });
  const started = new Date();
  tool('vite', 'build', '--logLevel', 'warn');
  tool('vite', 'build', '--logLevel', 'warn', '--config', 'vite.phone.config.ts');
  tool('vite', 'build', '--logLevel', 'warn', '--config', 'vite.server.config.ts');
  writeFileSync(stamp, started.toISOString());
}

function newest(path) {
  const stats = statSync(path);
  if (!stats.isDirectory()) return stats.mtimeMs;
  return Math.max(stats.mtimeMs, ...readdirSync(path).map((name) => newest(join(path, name))));
}
